import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

async function codesOf(id: string): Promise<string[]> {
  const { document } = await desk.books.done("database_document", { id });
  return (document as { blocking_reasons: { code: string }[] }).blocking_reasons.map(
    ({ code }) => code,
  );
}

const untaxed = (ttc: number) => ({ montants: { ttc, has_taxes: false } });
const ticket = (day: string, ttc: number, more: object = {}) => ({
  date_frais: `${desk.year}-${day}`,
  emetteur: "Café de la Gare",
  accounting_category: "postaux",
  settlement_channel: "manager_personal_455",
  ...untaxed(ttc),
  ...more,
});
const bill = (day: string, ttc: number, numero_facture: string) => ({
  numero_facture,
  date_facture: `${desk.year}-${day}`,
  accounting_category: "postaux",
  sender: { nom: "Café de la Gare" },
  receiver: { nom: "Atelier Lumen" },
  ...untaxed(ttc),
});
const payslip = (day: string, net: number) => ({
  periode: `${desk.year}-${day}`,
  employe: "Léo Roux",
  salaire_brut: 2000,
  net_a_payer: net,
});
const notice = () => ({
  type_impot: "CFE",
  date_emission: `${desk.year}-02-10`,
  montant_a_payer: 315,
});

type Data = () => object;
test.each<[string, [string, Data], [string, Data], boolean]>([
  [
    "a receipt without number, photographed twice",
    ["FRAIS", () => ticket("03-01", 12)],
    ["FRAIS", () => ticket("03-01", 12)],
    true,
  ],
  [
    "the same coffee on another day",
    ["FRAIS", () => ticket("03-02", 13)],
    ["FRAIS", () => ticket("03-03", 13)],
    false,
  ],
  [
    "one bill as an invoice and as an expense",
    ["FACTURE_FOURNISSEUR", () => bill("03-04", 14, "F-77")],
    ["FRAIS", () => ticket("03-04", 14)],
    true,
  ],
  [
    "a number written in two ways",
    ["FACTURE_FOURNISSEUR", () => bill("03-05", 15, "F-78")],
    ["FACTURE_FOURNISSEUR", () => bill("03-06", 15, "f 78")],
    true,
  ],
  [
    "two bills of one day, told apart by their numbers",
    ["FACTURE_FOURNISSEUR", () => bill("03-07", 16, "F-79")],
    ["FACTURE_FOURNISSEUR", () => bill("03-07", 16, "F-80")],
    false,
  ],
  [
    "two payslips of a month",
    ["BULLETIN_PAIE", () => payslip("04-30", 1560)],
    ["BULLETIN_PAIE", () => payslip("04-30", 1561)],
    true,
  ],
  ["a tax notice", ["AVIS_FISCAL", notice], ["AVIS_FISCAL", notice], true],
])("%s", async (_, [nature, data], [secondNature, secondData], suspect) => {
  await desk.bring(nature, data());
  const second = await desk.bring(secondNature, secondData());
  expect((await codesOf(second)).includes("duplicate_suspect")).toBe(suspect);
});

test("a movement on the day that two statements share counts once", async () => {
  const statement = (...movements: readonly (readonly [day: string, label: string])[]) =>
    desk.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: movements.map(([day, libelle]) => ({
        type: "MOUVEMENT",
        date_operation: `${desk.year}-${day}`,
        libelle,
        sens: "DEBIT",
        montant: 50,
      })),
    });
  await statement(["05-12", "CB GARAGE"], ["05-31", "CB PRESSE"]);
  const june = await statement(["05-31", "CB PRESSE"], ["05-31", "CB TABAC"], ["06-04", "CB A"]);
  expect(await codesOf(june)).toEqual(["duplicate_suspect"]);
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: june,
    code: "duplicate_suspect",
    resolution: { action: "drop" },
  });
  expect(
    await desk.books.rows(
      "SELECT label FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
      [june],
    ),
  ).toEqual([{ label: "CB TABAC" }, { label: "CB A" }]);
});
