/*
 * Plays sales of second-hand goods through the books, from the paper over its questions to
 * approval, and checks the VAT that ends up on account 44571. The helper tell answers the
 * questions in a row until none of its kind is left, while answer settles a single one. The
 * amounts expected are totals of the whole account, so each test relies on books that hold no VAT
 * from another.
 */
import { expect, test } from "vitest";
import { monthlyRegime } from "../testing/books";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed, untaxed } from "../testing/monthly-papers";
import { correlationOf, undo } from "../testing/recorder";
import { deposit, sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const bike = sale({ montants: untaxed(350), receiver: { nom: "Jean Roux" } });
/** A new bike for 1 200, and a second-hand one. */
const closing = (number: string, day: string) =>
  takings(number, day, 0, { montants: { ...taxed(1000), ttc: 1550, montant_non_taxable: 350 } });

const codesOf = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);

const answer = (document_id: string, code: string, resolution: object) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });

/** Says that it was second-hand goods, what they cost, and `more` that is asked. */
async function tell(id: string, cost: number, more: Readonly<Record<string, string>> = {}) {
  // Gathers the codes in the order in which they were asked, since that order is what several
  // tests compare. Questions are read again on each turn because one answer can raise the next:
  // "second_hand_cost" appears only after "second_hand" was chosen.
  const asked: string[] = [];
  for (;;) {
    // Questions outside these prefixes and `more` are left open, and the loop ends although they
    // remain.
    const [code] = (await codesOf(id)).filter(
      (one) => one in more || /^(untaxed|second_hand|booked)/.test(one),
    );
    if (!code) return asked;
    asked.push(code);
    const action = more[code] ?? "second_hand";
    // The cost is a field with a number; the other questions take an action.
    await answer(id, code, code === "second_hand_cost" ? { cost } : { action });
  }
}

/**
 * VAT owed stands in credit, so the sign is turned. Subtracting from 0 matters: a plain minus
 * would turn an empty account into -0, which toBe(0) refuses.
 */
const vat = async () => 0 - ((await desk.balances("^44571"))["44571"] ?? 0);

/**
 * Starts from the monthly regime each time, so settings({}) also undoes a franchise set earlier.
 */
const settings = (more: object) =>
  desk.books.done("init_fiscal_config", { ...monthlyRegime, ...more });

// The margin includes its VAT. Sold for 350 and bought for 150 leaves 200, of which 200 × 20 / 120
// = 33.33 is VAT; the closing adds 200 on its taxed 1,000. Goods that cost nothing bear it on all
// 350, which gives 58.33. Overseas the rate is 8.5 %: 200 × 8.5 / 108.5 = 15.67. A loss counts as
// a margin of zero and doesn't lower the VAT on the other sales.
test.each([
  ["an invoice", bike, 150, "france_continentale", 33.33],
  ["a closing, beside what bears VAT", closing("Z1", "03-07"), 150, "france_continentale", 233.33],
  ["goods that were found", bike, 0, "france_continentale", 58.33],
  ["goods sold at a loss", bike, 400, "france_continentale", 0],
  ["a closing with a loss", closing("Z1", "03-07"), 400, "france_continentale", 200],
  ["a shop overseas", bike, 150, "dom", 15.67],
] as const)(
  "second-hand goods bear VAT on their margin: %s",
  async (_, paper, cost, zone, expected) => {
    // Set before the paper comes, because the rate is taken from the company's facts when the cost
    // is told and is kept with the answer.
    await desk.books.prepare(`UPDATE fiscal_settings SET zone_geo = '${zone}'`);
    await tell(await paper.tell(desk), cost);
    await desk.approveAll();
    expect(await vat()).toBe(expected);
  },
);

test("their margin bears it once where a deposit comes off", async () => {
  const advance = deposit({
    montants: untaxed(200),
    date_facture: "03-02",
    receiver: { nom: "Jean Roux" },
  });
  // No cost is asked of the deposit, so the 0 passed here is never used.
  expect(await tell(await advance.tell(desk), 0)).toEqual(["untaxed_sale"]);
  // The margin is taken on the full 350 and not on the 150 that the deposit leaves, which would
  // show no margin at all.
  await tell(await bike.tell(desk), 150, { advance_to_deduct: "deduct" });
  await desk.approveAll();
  expect(await vat()).toBe(33.33);
});

test("what they cost is asked of each closing, also after other sales without VAT", async () => {
  const first = await closing("Z1", "03-07").tell(desk);
  expect(await tell(first, 150)).toEqual(["untaxed_takings", "second_hand_cost"]);
  // An ordinary sale in between must not settle the question for the next closing.
  await answer(await closing("Z2", "03-14").tell(desk), "untaxed_takings", { action: "sale" });
  expect(await codesOf(await closing("Z3", "03-21").tell(desk))).toEqual(["untaxed_takings"]);
});

test("what they cost is asked of each closing of a shop that sells nothing else", async () => {
  const week = (number: string, day: string) => takings(number, day, 0, { montants: untaxed(350) });
  // With nothing taxed on the closing, the first question is "untaxed_sale" instead of
  // "untaxed_takings".
  const both = ["untaxed_sale", "second_hand_cost"];
  expect(await tell(await week("Z1", "03-07").tell(desk), 150)).toEqual(both);
  await answer(await week("Z2", "03-14").tell(desk), "untaxed_sale", { action: "exempt" });
  expect(await tell(await week("Z3", "03-21").tell(desk), 250)).toEqual(both);
});

test.each(["first", "last"])(
  "a card statement that comes %s leaves the invoices that it counts their VAT",
  async (place) => {
    const ofCard = {
      settlement_channel: "bank",
      description: "Relevé mensuel du lecteur de cartes",
    };
    // The statement's 590 holds the helmet's 240, VAT included, and 350 of second-hand goods. The
    // 40 of the helmet must count once, and the margin is 350 - 150 = 200.
    const statement = takings("R3", "03-31", 0, { ...ofCard, montants: untaxed(590) });
    const invoice = sale({
      ...ofCard,
      montants: taxed(200),
      description: "Casque, payé par carte",
    });
    for (const paper of place === "first" ? [statement, invoice] : [invoice, statement]) {
      await paper.tell(desk);
      // Every paper with open questions is visited, since the second to arrive can raise one on
      // the first.
      const asked = await desk.books.rows<{ id: string }>(
        "SELECT id FROM document WHERE blocking_reasons IS NOT NULL",
      );
      for (const { id } of asked) await tell(id, 150, { invoices_counted: "paid" });
    }
    await desk.approveAll();
    expect(await vat()).toBe(40 + 33.33);
  },
);

test("who takes the cost back is asked for it again, and who takes back what it was for, for that", async () => {
  const id = await bike.tell(desk);
  const told = await answer(id, "untaxed_sale", { action: "second_hand" });
  const cost = await answer(id, "second_hand_cost", { cost: 1200 });
  // Mistyped, most likely, and no screen shows it afterwards.
  expect(cost.to_check).toEqual([expect.stringMatching(/vendu 350,00.€.: sans marge/)]);
  // Undoing the cost leaves "second_hand" standing, so only the cost is open again. Undoing that
  // answer as well brings back the first question.
  await undo(desk.books, correlationOf(cost));
  expect(await codesOf(id)).toEqual(["second_hand_cost"]);
  await undo(desk.books, correlationOf(told));
  expect(await codesOf(id)).toEqual(["untaxed_sale"]);
});

test("a franchise asks nothing, and who has left it says what they cost", async () => {
  await settings({ regime_tva: "FRANCHISE", assujetti_tva: false });
  const id = await bike.tell(desk);
  expect(await tell(id, 150)).toEqual([]);
  await desk.approveAll();
  await settings({});
  // The paper was already approved under the franchise; the change of regime opens it again.
  expect(await tell(id, 150)).toEqual(["booked_in_franchise", "second_hand_cost"]);
  await desk.approveAll();
  expect(await vat()).toBe(33.33);
  await settings({ regime_tva: "FRANCHISE", assujetti_tva: false });
  await answer(id, "taxed_in_franchise", { action: "untax" });
  await desk.approveAll();
  expect(await vat()).toBe(0);
});

test("a closing that prints the VAT on their margin among the other isn't asked for it again", async () => {
  // Here 233.33 is the 200 on taxed goods plus 33.33 on the margin, and 316.67 is 350 less that
  // 33.33. Offering "second_hand" would tax the margin twice.
  const montants = { ...taxed(1000), ttc: 1550, tva: 233.33, montant_non_taxable: 316.67 };
  const id = await takings("Z1", "03-07", 0, { montants }).tell(desk);
  const [question] = await desk.questionsOf(id);
  const values = question?.resolution_schema?.choices?.map(({ value }) => value);
  expect(values).toContain("sale");
  expect(values).not.toContain("second_hand");
});

test("an invoice that names the margin in its notes still asks for the cost", async () => {
  const lines = [{ description: "VTT", unit_price: 350, vat_rate: 0 }];
  const sold = { buyer_name: "Jean Roux", issue_date: `${desk.year}-03-10`, lines };
  const idOf = async (notes: string) =>
    String(
      (
        await desk.done("invoice_action", "CREATE", {
          ...sold,
          accounting_category: "vente_marchandises",
          notes,
        })
      ).id,
    );
  // Words in the notes don't stand in for the answer. The cost comes only after "untaxed_sale" is
  // answered, so that question has to be open.
  expect(await codesOf(await idOf("Régime particulier – Biens d’occasion"))).toContain(
    "untaxed_sale",
  );
});
