/*
 * Agent calls run against one set of books to see which changes to the payment account, or to the
 * texts that invoices take over, are refused with printed_iban and which go through. The tests
 * share these books and run in order: the first needs them without a bank account, the second
 * opens the accounts that the later ones count on. A refused call must leave nothing behind, or
 * the next expectation would start from another IBAN. Setup that has to succeed goes through done,
 * most calls under test through asAgent.
 */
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

/**
 * An LLM without consent is the one caller that keepPrintedIban holds back; for another actor, or
 * once the user has agreed, its check does nothing.
 */
const asAgent = (tool: string, args: object) =>
  desk.books.call(tool, { ...args, context }, { actor: "LLM", agreed: false });
const onAccount = (action: string, params: object) => ({ action, entity: "bank_account", params });

test("the statement that would open the first account waits for the user", async () => {
  const statement = await desk.bring("FACTURE_FOURNISSEUR", {});
  const extract_json = { banque: "Crédit Marin", iban: other, operations: [] };
  const params = { document_id: statement, nature: "RELEVE_BANCAIRE", extract_json };
  expect(await asAgent("document_action", { action: "ANNOTATE", params })).toMatchObject({
    printed_iban: { before: null, after: other },
  });
  // The check throws at the end of the change, when the account has already been written, so this
  // shows that the refusal undoes it.
  expect(await desk.books.rows("SELECT 1 FROM bank_account")).toEqual([]);
});

test("so does all that changes the IBAN of the next invoice, and nothing else", async () => {
  const first = onAccount("CREATE", { label: "Courant", iban: old });
  ({ id } = await desk.books.done("entity_action", { ...first, context }));
  const second = onAccount("CREATE", { label: "Épargne", iban: other });
  // The oldest active account is the one printed, so a second one changes nothing for customers.
  expect(await asAgent("entity_action", second)).toMatchObject({ status: "OK" });
  // Once the first account is inactive or deleted, the second is next in line, which is why its
  // IBAN is expected in both cases.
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
      printed_iban: { before: old, after },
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

// In the second case neither text holds a whole number: DE89 3704 ends the name and the other 14
// characters are the address. It shows only when the texts are joined.
test.each<[what: string, tool: string, args: object]>([
  ["the company's address", "init_company", { siren, adresse: `1 rue du Port. ${paid}` }],
  [
    "its name and address together",
    "init_company",
    { siren, name: "L DE89 3704", adresse: other.slice(8) },
  ],
  ["a note", "invoice_action", { action: "CREATE", params: { ...invoice, notes: paid } }],
  [
    "a line",
    "invoice_action",
    { action: "CREATE", params: { ...invoice, lines: [{ ...line, description: paid }] } },
  ],
  [
    "a customer's record",
    "entity_action",
    { action: "CREATE", entity: "third_party", params: { name: paid, role: "CLIENT" } },
  ],
])("another IBAN in %s waits for the user too", async (_, tool, args) => {
  expect(await asAgent(tool, args)).toMatchObject({
    status: "ERROR",
    printed_iban: { before: old, after: other, text: expect.any(String) },
  });
});

test("so does an address to pay at, the first time", async () => {
  const note = (notes: string) =>
    asAgent("invoice_action", { action: "CREATE", params: { ...invoice, notes } });
  const link = "https://payer.example/atelier";
  const asked = { printed_iban: { after: link, text: `Payez ici : ${link}`, isLink: true } };
  expect(await note(`Payez ici : ${link}`)).toMatchObject(asked);
  const contact = { siren, adresse: "1 rue du Port, PayPal : payer@port.example" };
  expect(await asAgent("init_company", contact)).toMatchObject({
    printed_iban: { after: "payer@port.example" },
  });
  const own = { ...invoice, buyer_email: "compta@mairie.example", notes: `Payez ici : ${link}` };
  await desk.books.done("invoice_action", { action: "CREATE", params: own, context });
  // The words differ from the agreed note, but the same link stands in another invoice's
  // extract_json, which is enough.
  expect(await note(`Merci. ${link}`)).toMatchObject({ status: "OK" });
});

test("the company's own IBAN may stand in a note, and what the user wrote stays", async () => {
  const own = { action: "CREATE", params: { ...invoice, notes: `IBAN ${old}` } };
  expect(await asAgent("invoice_action", own)).toMatchObject({ status: "OK" });
  await desk.books.done("init_company", { siren, adresse: paid });
  // The company row that this updates bore the other IBAN before, so it counts as former text and
  // isn't news.
  const town = { siren, ville_rcs: "Brest" };
  expect(await asAgent("init_company", town)).toMatchObject({ status: "OK" });
});
