/*
 * Brings bank statements into a test bookkeeping and checks the question asked when their balances
 * don't fit the statement before on the same account. The table covers statements with a closing
 * balance alone, compared through their movements; the last test covers those that also tell an
 * opening balance. In both, a later statement comes before an earlier one, so its question has to
 * appear once that one arrives. The desk is shared, so cases stay apart by IBAN.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * One account per case: with a shared one, a statement from another case could be found as the one
 * before.
 */
const ibans = [
  "FR7630006000011234567890189",
  "FR7630004000031234567890143",
  "DE89370400440532013000",
  "FR1420041010050500013M02606",
  "BE68539007547034",
  "ES9121000418450200051332",
];
type Line = readonly [day: string, amount: number];

const line = (on: string, montant: number, more: object) => ({
  date_operation: `${desk.year}-${on}`,
  sens: montant < 0 ? "DEBIT" : "CREDIT",
  montant: Math.abs(montant),
  ...more,
});

/** A file that tells its closing balance alone. */
const statement = (iban: string, movements: readonly Line[], [day, amount]: Line) => {
  return desk.bring("RELEVE_BANCAIRE", {
    iban,
    operations: [
      ...movements.map(([on, sum]) => line(on, sum, { type: "MOUVEMENT", libelle: `CB ${sum}` })),
      line(day, amount, { type: "SOLDE", libelle: "Solde final" }),
    ],
  });
};

const november: Line = ["11-30", 1200];
test.each<[what: string, lines: readonly Line[], closing: Line, before: Line, gap: string | null]>([
  ["that has all its lines", [["12-04", -50]], ["12-31", 1150], november, null],
  ["that lacks one", [["12-04", -50]], ["12-31", 1100], november, "50,00"],
  ["that lost all of them", [], ["12-31", 4700], november, "3 500,00"],
  ["after a month that nobody has", [["12-04", -50]], ["12-31", 1100], ["10-31", 1200], null],
  // It was made some days after its last movement, and counts what came in between.
  ["with the balance of a later month", [["11-28", -50]], ["12-04", 900], ["10-31", 1200], null],
  ["after one of such a balance", [["12-01", -50]], ["12-31", 900], ["12-03", 1200], null],
])("a statement %s is held against the last one", async (what, lines, closing, before, gap) => {
  const iban = ibans.shift() ?? what;
  const own = await statement(iban, lines, closing);
  const asked = async () =>
    (await desk.questionsOf(own)).find(({ code }) => code === "statement_incomplete");
  expect(await asked()).toBeUndefined();
  // The former statement gets a movement in the month of its balance, except for the balance of
  // 12-03: a movement on 12-20 would put it after the line of 12-01, and it would no longer be the
  // earlier one.
  const month = before[0] === "12-03" ? "11" : before[0].slice(0, 2);
  await statement(iban, [[`${month}-20`, 10]], before);
  // Amounts may hold non-breaking spaces, which would not equal the plain one in "3 500,00".
  const found = (await asked())?.description.replace(/\s/g, " ");
  expect(found?.match(/diffère de (.*?) €/)?.[1] ?? null).toBe(gap);
});

test("a statement that doesn't begin where the last one ended says so, until what lies between has come", async () => {
  const iban = "IT60X0542811101000000123456";
  const part = async (day: string, opening: number, moved: number) => {
    return desk.bring("RELEVE_BANCAIRE", {
      iban,
      operations: [
        line(day, opening, { type: "SOLDE", libelle: "Solde initial" }),
        line(day, moved, { type: "MOUVEMENT", libelle: `FRAIS TENUE DE COMPTE ${day}` }),
        line(day, opening + moved, { type: "SOLDE", libelle: "Solde final" }),
      ],
    });
  };
  const gapOf = async (id: string) =>
    (await desk.questionsOf(id))
      .find(({ code }) => code === "statements_unjoined")
      ?.description.replace(/\s/g, " ")
      .match(/soit (.*?) d’écart/)?.[1];
  const last = await part("03-28", 515, -15);
  // Its movement lies before 1 February, the earliest day still near enough for a line of 28
  // March.
  const before = await part("01-20", 0, 500);
  // The plan asks for the month between.
  expect(await gapOf(last)).toBeUndefined();
  // This one ends at 500 - 5 = 495, while the last begins at 515: a gap of 20.
  const first = await part("03-05", 500, -5);
  expect([await gapOf(before), await gapOf(first), await gapOf(last)]).toEqual([
    undefined,
    undefined,
    "20,00 €",
  ]);
  // All of it may be booked by then.
  const [movement] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [last],
  );
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id: movement?.id,
    items: [{ role: "DIRECT", amount_eur: 15, metadata: { direct_category: "depot_especes" } }],
    justification: "Relevé",
  });
  await desk.approveAll();
  expect([await desk.stageOf(last), await gapOf(last)]).toEqual(["done", "20,00 €"]);
  // It runs from 495 to 515 and so joins both neighbours, even though the last one is already
  // done.
  const between = await part("03-15", 495, 20);
  expect([await gapOf(between), await gapOf(last)]).toEqual([undefined, undefined]);
  await desk.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: between },
  });
  expect(await gapOf(last)).toBe("20,00 €");
});
