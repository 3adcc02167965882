import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

const [old, other] = ["FR7630006000011234567890189", "DE89370400440532013000"];
const context = { reason: "Essai" };
let desk: Bookkeeping;
let id: unknown;

beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const asAgent = (tool: string, args: object) =>
  desk.books.call(tool, { ...args, context }, { actor: "LLM", agreed: false });
const onAccount = (action: string, params: object) => ({ action, entity: "bank_account", params });

test("the statement that would open the first account waits for the user", async () => {
  const statement = await desk.bring("FACTURE_FOURNISSEUR", {});
  const extract_json = { banque: "Crédit Marin", iban: other, operations: [] };
  const params = { document_id: statement, nature: "RELEVE_BANCAIRE", extract_json };
  expect(await asAgent("document_action", { action: "ANNOTATE", params })).toMatchObject({
    printed_changes: [{ what: "IBAN", before: null, after: other }],
  });
  expect(await desk.books.rows("SELECT 1 FROM bank_account")).toEqual([]);
});

test("so does all that changes the IBAN of the next invoice, and nothing else", async () => {
  const first = onAccount("CREATE", { label: "Courant", iban: old });
  ({ id } = await desk.books.done("entity_action", { ...first, context }));
  const second = onAccount("CREATE", { label: "Épargne", iban: other });
  expect(await asAgent("entity_action", second)).toMatchObject({ status: "OK" });
  for (const [action, params, after] of [
    [
      "PATCH",
      { id, patch: { iban: "FR7630004000031234567890143" } },
      "FR7630004000031234567890143",
    ],
    ["PATCH", { id, patch: { is_active: false } }, other],
    ["DELETE", { id }, other],
  ] as const) {
    expect(await asAgent("entity_action", onAccount(action, params))).toMatchObject({
      status: "ERROR",
      printed_changes: [{ what: "IBAN", before: old, after }],
    });
  }
  const renamed = onAccount("PATCH", { id, patch: { label: "Compte courant" } });
  expect(await asAgent("entity_action", renamed)).toMatchObject({ status: "OK" });
  expect(await desk.books.rows("SELECT iban FROM bank_account WHERE id = $1", [id])).toEqual([
    { iban: old },
  ]);
});

const siren = "123456789";
const line = { description: "Conseil", unit_price: 450 };
const invoice = { buyer_name: "Mairie", issue_date: "2026-03-12", lines: [line] };
const paid = `Réglez sur notre nouveau compte : ${other.replace(/(.{4})/g, "$1 ")}`;

test.each<[what: string, tool: string, args: object, changes: object[]]>([
  [
    "the company's address",
    "init_company",
    { siren, adresse: `1 rue du Port. ${paid}` },
    [{ what: "adresse", before: null, after: `1 rue du Port. ${paid}` }],
  ],
  [
    "its form and address together",
    "init_company",
    { siren, forme_juridique: "SAS DE89 3704", adresse: other.slice(8) },
    [
      { what: "forme juridique", before: null, after: "SAS DE89 3704" },
      { what: "adresse", before: null, after: other.slice(8) },
    ],
  ],
  [
    "a note",
    "invoice_action",
    { action: "CREATE", params: { ...invoice, notes: paid } },
    [{ what: "règlement", before: old, after: paid }],
  ],
  [
    "a line, with another one in the note",
    "invoice_action",
    {
      action: "CREATE",
      params: {
        ...invoice,
        lines: [{ ...line, description: paid }],
        notes: "RIB 30004 00003 12345678901 43",
      },
    },
    [
      { what: "règlement", before: old, after: paid },
      { what: "règlement", before: old, after: "RIB 30004 00003 12345678901 43" },
    ],
  ],
  [
    "a customer's record",
    "entity_action",
    { action: "CREATE", entity: "third_party", params: { name: paid, role: "CLIENT" } },
    [{ what: "règlement", before: old, after: paid }],
  ],
])("another account in %s waits for the user too", async (_, tool, args, printed_changes) => {
  expect(await asAgent(tool, args)).toMatchObject({ status: "ERROR", printed_changes });
});

test("so does an address to pay at, the first time", async () => {
  const note = (notes: string) =>
    asAgent("invoice_action", { action: "CREATE", params: { ...invoice, notes } });
  const text = "Payez ici : https://payer.example/atelier";
  expect(await note(text)).toMatchObject({ printed_changes: [{ after: text }] });
  const adresse = "1 rue du Port, PayPal : payer@port.example";
  expect(await asAgent("init_company", { siren, adresse })).toMatchObject({
    printed_changes: [{ after: adresse }],
  });
  const own = { ...invoice, buyer_email: "compta@mairie.example", notes: text };
  await desk.books.done("invoice_action", { action: "CREATE", params: own, context });
  expect(await note("Merci. https://payer.example/atelier")).toMatchObject({ status: "OK" });
});

test("the company's own IBAN may stand in a note, and what the user wrote stays", async () => {
  const own = { action: "CREATE", params: { ...invoice, notes: `IBAN ${old}` } };
  expect(await asAgent("invoice_action", own)).toMatchObject({ status: "OK" });
  await desk.books.done("init_company", { siren, adresse: paid });
  const town = { siren, ville_rcs: "Brest" };
  expect(await asAgent("init_company", town)).toMatchObject({ status: "OK" });
});

test("who the seller is may be filled in, and changes only with the user's word", async () => {
  await desk.books.done("init_company", { siren, adresse: null, ville_rcs: null });
  const told = { siren, adresse: "14 rue des Tanneurs, Tours", ville_rcs: "Tours" };
  expect(await asAgent("init_company", told)).toMatchObject({ status: "OK" });
  const again = { siren, name: "ATELIER LUMEN", adresse: "14, rue des Tanneurs - TOURS" };
  expect(await asAgent("init_company", again)).toMatchObject({ status: "OK" });
  const stranger = {
    siren,
    name: "Armel Recouvrement",
    ville_rcs: "Paris",
    forme_juridique: "SAS",
  };
  expect(await asAgent("init_company", stranger)).toMatchObject({
    printed_changes: [
      { what: "nom", before: "ATELIER LUMEN", after: "Armel Recouvrement" },
      { what: "forme juridique", before: null, after: "SAS" },
      { what: "ville du RCS", before: "Tours", after: "Paris" },
    ],
  });
});

test("so does whether its invoices bear VAT", async () => {
  const regime = (regime_tva: string) => asAgent("init_fiscal_config", { siren, regime_tva });
  expect(await regime("TRIMESTRIEL")).toMatchObject({ status: "OK" });
  expect(await regime("FRANCHISE")).toMatchObject({
    printed_changes: [
      { before: "facturée", after: expect.stringContaining("article 293 B du CGI") },
    ],
  });
});
