import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test("the agent hears with its correction what the piece asks next, and what it may answer", async () => {
  const id = await desk.invoice({
    accounting_category: "abonnement_logiciel",
    devise: "USD",
    montants: { ttc: 22, has_taxes: false, montant_non_taxable: 22 },
    sender: { nom: "Pixelform Inc.", country_code: "US" },
  });
  const [piece] = await desk.books.rows<{ file: string }>(
    "SELECT source_file_id AS file FROM document WHERE id = $1",
    [id],
  );
  const patch = { extract_json: { booking_rate: 0.92 } };
  const told = await desk.books.done(
    "entity_action",
    {
      entity: "source_file",
      action: "PATCH",
      params: { id: piece?.file, patch },
      context: { reason: "Taux du débit" },
    },
    { actor: "LLM" },
  );
  expect(told.questions).toMatchObject([
    {
      document_id: id,
      code: "tva_treatment_undetermined",
      resolution_schema: { choices: [{ value: "usual" }, { value: "exempt" }] },
    },
  ]);
  const usual = {
    document_id: id,
    code: "tva_treatment_undetermined",
    resolution: { action: "usual" },
  };
  // What is left is its payment and its entry.
  expect(await desk.done("document_action", "RESOLVE_BLOCKING", usual, "LLM")).not.toHaveProperty(
    "questions",
  );
});

test("whoever reads a till's closing hears that a card statement may tell the same sales", async () => {
  const sales = (numero_facture: string, ttc: number, more: object) => ({
    numero_facture,
    date_facture: `${desk.year}-06-30`,
    accounting_category: "vente_marchandises",
    montants: { ttc, has_taxes: true, detail_ht: [{ montant_ht: ttc / 1.2, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
    ...more,
  });
  const statement = await desk.bring(
    "FACTURE_CLIENT",
    sales("Relevé 06", 1200, { description: "Paylane, lecteur de cartes" }),
  );
  const closing = await desk.bring(
    "FACTURE_CLIENT",
    sales("Brouillon", 60, { date_facture: `${desk.year}-01-31` }),
  );
  const told = await desk.done(
    "document_action",
    "ANNOTATE",
    {
      document_id: closing,
      nature: "FACTURE_CLIENT",
      extract_json: sales("Z 06", 1800, { paid_by_card: 1200 }),
    },
    "LLM",
  );
  expect(told.questions).toMatchObject([{ document_id: statement, code: "sales_told_twice" }]);
});
