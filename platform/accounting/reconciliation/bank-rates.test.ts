/*
 * Checks that a bill in dollars gets its euros from the bank statement that shows its payment.
 * Bills and statements are brought in either order, then the booked amount is read with its
 * source. The tests share one bookkeeping, so each keeps to months of its own, and the rates that
 * earlier ones left are known to later ones.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const bill = (month: string, ttc: number) =>
  desk.invoice({
    numero_facture: `PC-${month}`,
    date_facture: `${desk.year}-${month}-06`,
    accounting_category: "abonnement_logiciel",
    montants: { ttc, has_taxes: false },
    sender: { nom: "Pixel Cloud", country_code: "US" },
    reverse_charge: true,
    devise: "USD",
  });
const statement = (month: string, ...told: readonly (readonly [string, number, day?: string])[]) =>
  desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: told.map(([libelle, montant, day = "07"]) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-${month}-${day}`,
      libelle,
      sens: "DEBIT",
      montant,
    })),
  });
const inEuros = async (id: string) =>
  (
    await desk.books.rows<{ amount: number; source: string }>(
      "SELECT amount, booking_rate_source AS source FROM document WHERE id = $1",
      [id],
    )
  )[0];

test.each([
  ["02", 22, "CB PIXEL CLOUD 06/02 22,00 USD", 20.24],
  ["04", 1200, "PIXEL CLOUD USD 1,200.00", 1104.5],
  ["06", 35, "CB PIXEL CLOUD 35 USD", 32.1],
])("a bill in dollars costs what the bank took for it: %s", async (month, total, label, euros) => {
  const id = await bill(month, total);
  // The bill stands without its euros until the statement comes, so it is the statement's arrival
  // that must set the amount.
  expect(await desk.questionsOf(id)).toMatchObject([{ code: "extraction_failed" }]);
  await statement(month, [label, euros]);
  expect(await inEuros(id)).toEqual({ amount: euros, source: "bank_statement" });
});

test("a bill in dollars doesn't cost the bank's fee, though that stands nearer to the bill's day", async () => {
  const id = await bill("05", 22);
  // The fee falls on the bill's day and the payment two days before. Both name 22 dollars within
  // five days of each other, so the larger sum gives the rate: 20.46 / 22 = 0.93.
  await statement(
    "05",
    ["FRAIS PAIEMENT HORS ZONE EURO 22,00 USD", 0.61, "06"],
    ["CB PIXEL CLOUD 22,00 USD", 20.46, "04"],
  );
  expect(await inEuros(id)).toEqual({ amount: 20.46, source: "bank_statement" });
});

test("another sum tells nothing, and a typed rate goes before the bank's", async () => {
  // The label's "1 200,00" ends like a sum of 200, which mustn't count as a match.
  await statement("08", ["CB PIXEL CLOUD 1 200,00 USD", 1104]);
  expect(await inEuros(await bill("08", 200))).toEqual({ amount: null, source: null });
  await statement("10", ["CB PIXEL CLOUD 40,00 USD", 36.8]);
  const id = await bill("10", 40);
  await desk.correct(id, { booking_rate: 0.95 });
  expect(await inEuros(id)).toEqual({ amount: 38, source: "annotation" });
});

test("a bank that prints no dollars tells their rate too, once another bill has told about as much", async () => {
  const papers = [await bill("11", 60), await bill("12", 60)];
  const rates = async () => (await Promise.all(papers.map(inEuros))).map((one) => one?.amount);
  // 55.60 for 60 dollars makes about 0.927, within 6 percent of the 0.95 typed for October; 21
  // would make 0.35 and is passed over.
  await statement("12", ["CARTE 07/12 PIXEL CLOUD", 55.6], ["CARTE 07/12 PIXEL CLOUD", 21]);
  await statement("11", ["CARTE 07/11 PIXEL CLOUD", 41.1], ["VIR PIXEL CLOUD", 55.1]);
  // What was paid in November is another sum, or came by a transfer, which has a fee in it.
  expect(await rates()).toEqual([null, 55.6]);
});
