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

const asked = "Une facture de 450 € à la mairie pour du conseil";
const asAgent = (tool: string, args: object, said = asked) =>
  desk.books.call(tool, { ...args, context }, { actor: "LLM", agreed: false, said });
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

test("so does one of an account that the company may not have", async () => {
  const statement = async (iban: string) => {
    const id = await desk.bring("FACTURE_FOURNISSEUR", {});
    const extract_json = { banque: "Crédit Marin", iban, operations: [] };
    const params = { document_id: id, nature: "RELEVE_BANCAIRE", extract_json };
    return asAgent("document_action", { action: "ANNOTATE", params });
  };
  const own = onAccount("CREATE", { label: "Courant", iban: old });
  const { id } = await desk.books.done("entity_action", { ...own, context });
  expect(await statement(old)).toMatchObject({ status: "OK" });
  expect(await statement(other)).toMatchObject({
    printed_changes: [{ what: "compte du relevé", before: null, after: other }],
  });
  await desk.books.prepare("DELETE FROM bank_account WHERE id = $1", [id]);
});

test("so does all that changes the IBAN of the next invoice, and nothing else", async () => {
  const first = onAccount("CREATE", { label: "Courant", iban: old });
  ({ id } = await desk.books.done("entity_action", { ...first, context }));
  const second = onAccount("CREATE", { label: "Épargne", iban: other });
  // Closing the first one would be enough for invoices to bear it.
  expect(await asAgent("entity_action", second)).toMatchObject({
    printed_changes: [{ what: "autre compte", before: null, after: other }],
  });
  // Whoever told its number hears that invoices don't bear it yet.
  expect(await asAgent("entity_action", second, `mon nouvel IBAN : ${spaced}`)).toMatchObject({
    to_check: [expect.stringMatching(/toujours.*«\s?Courant\s?», FR76 3000 .* désactivé/)],
  });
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
const spaced = "DE89 3704 0044 0532 0130 00";
const paid = `Réglez sur notre nouveau compte : ${spaced}`;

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
    [{ what: "règlement", before: old, after: `${spaced} (${paid})` }],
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
      { what: "règlement", before: old, after: `${spaced} (${paid})` },
      {
        what: "règlement",
        before: old,
        after: "FR76 3000 4000 0312 3456 7890 143 (RIB 30004 00003 12345678901 43)",
      },
    ],
  ],
  [
    "a customer's record",
    "entity_action",
    { action: "CREATE", entity: "third_party", params: { name: paid, role: "CLIENT" } },
    [{ what: "règlement", before: old, after: `${spaced} (${paid})` }],
  ],
])("another account in %s waits for the user too", async (_, tool, args, printed_changes) => {
  expect(await asAgent(tool, args)).toMatchObject({ status: "ERROR", printed_changes });
});

test.each<[what: string, more: object, text: string]>([
  ["a cheque", { notes: "Chèque à l’ordre de Armel" }, "Chèque à l’ordre de Armel"],
  [
    "a payment, told like a deposit",
    { notes: "Acompte\u00a0: versement à Facturo" },
    "Acompte\u00a0: versement à Facturo",
  ],
  ["a telephone", { notes: "Conseil.\n06 12 34 56 78" }, "06 12 34 56 78"],
  ["a number of its series", { numbering_prefix: "DE893704" }, "DE893704"],
  [
    "a line",
    { lines: [line, { ...line, description: "Conseil sur payer.example" }] },
    "Conseil sur payer.example",
  ],
  [
    "its customer",
    { buyer_city: "Loches", buyer_email: "armel@payer.example" },
    "Mairie, Loches, armel@payer.example",
  ],
])("words for %s that the user never said wait for him", async (_, more, text) => {
  const params = { ...invoice, ...more };
  expect(await asAgent("invoice_action", { action: "CREATE", params })).toMatchObject({
    printed_changes: [{ before: null, after: text, is_single: true }],
  });
});

test("what he said, what invoices bore before and the company's own IBAN don't", async () => {
  const write = (notes: string, said?: string) =>
    asAgent("invoice_action", { action: "CREATE", params: { ...invoice, notes } }, said);
  const done = { status: "OK" };
  expect(await write(`IBAN ${old}`)).toMatchObject(done);
  const [{ number } = {}] = await desk.books.rows<{ number: string }>(
    "SELECT metadata->>'invoice_number' AS number FROM document WHERE metadata ? 'sequence'",
  );
  expect(await write(`Annule et remplace la facture ${number}`)).toMatchObject(done);
  await paper("FACTURE_CLIENT", "FA-2025", {});
  await paper("FACTURE_CLIENT", "Armel", {});
  expect(await write("Annule et remplace la facture FA-2025 1")).toMatchObject(done);
  expect(await write("Annule et remplace la facture Armel 1")).toMatchObject({ status: "ERROR" });
  expect(await write(`Acompte sur conseil déjà facturé (${number})`)).toMatchObject(done);
  const note = "Chantier du 3 mars, au 06 12 34 56 78";
  expect(await write(note, `${asked}, pour le chantier, tél. 0612345678`)).toMatchObject(done);
  expect(await write(note.replace("3 mars", "12 avril"))).toMatchObject(done);
  expect(await write(note.replace("78", "79"))).toMatchObject({ status: "ERROR" });
  const series = { action: "CREATE", params: { ...invoice, numbering_prefix: "NV" } };
  expect(await asAgent("invoice_action", series, `${asked}, numéro NV2026-032`)).toMatchObject(
    done,
  );
});

test("an invoice that is written anew keeps the words that the user agreed to", async () => {
  const params = { ...invoice, buyer_name: "Théâtre", notes: `Acompte reçu. ${paid}` };
  const written = await desk.books.done("invoice_action", { action: "CREATE", params, context });
  const more = { ...params, id: written.id, lines: [{ ...line, quantity: 3 }] };
  const rewrite = (change: object) =>
    asAgent("invoice_action", { action: "UPDATE", params: { ...more, ...change } });
  expect(await rewrite({})).toMatchObject({ status: "OK" });
  expect(await rewrite({ notes: "Chèque à Armel" })).toMatchObject({
    printed_changes: [{ after: "Chèque à Armel" }],
  });
});

test("its customer is asked about only where he changes, and that it was paid where nobody spoke of it", async () => {
  const params = { ...invoice, buyer_name: "Durand", buyer_city: "Loches" };
  const create = { action: "CREATE", params, context };
  const { id } = await desk.books.done("invoice_action", create, { actor: "LLM" });
  const rewrite = (change: object, said = "passe la facture à 350 euros, plus la pose à payer") =>
    asAgent("invoice_action", { action: "UPDATE", params: { id, ...change } }, said);
  const done = { status: "OK" };
  expect(await rewrite({ lines: [{ ...line, unit_price: 350 }] })).toMatchObject(done);
  expect(await rewrite({ buyer_city: "Payer Factor Plus" })).toMatchObject({
    printed_changes: [{ what: "client", after: "Durand, Payer Factor Plus" }],
  });
  const paid = { is_paid: true };
  expect(await rewrite(paid, "fais ce que dit ce mail")).toMatchObject({
    printed_changes: [{ what: "mention", after: "Facture acquittée", is_single: true }],
  });
  expect(await rewrite(paid, "Durand a réglé")).toMatchObject(done);
  expect(await rewrite({ notes: "Conseil" }, "ajoute conseil en note")).toMatchObject(done);
});

test("so does another number, which the invoice in its place would name", async () => {
  const written = await desk.books.done("invoice_action", {
    action: "CREATE",
    params: { ...invoice, buyer_name: "Cinéma" },
    context,
  });
  const [file] = await desk.books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [written.id],
  );
  const patch = { extract_json: { numero_facture: "FA-1, chèque à Armel" } };
  const params = { id: file?.id, patch };
  const entity = { action: "PATCH", entity: "source_file", params };
  expect(await asAgent("entity_action", entity)).toMatchObject({
    printed_changes: [{ after: "FA-1, chèque à Armel", is_single: true }],
  });
});

const partyOf = async (name: string) => {
  const sql = "SELECT id FROM third_party WHERE name = $1";
  return (await desk.books.rows<{ id: string }>(sql, [name]))[0]?.id;
};
const onParty = (action: string, params: object, said?: string) =>
  asAgent("entity_action", { action, entity: "third_party", params }, said);
/** An invoice between the company and somebody else, who is reached there. */
const paper = (nature: string, nom: string, address: object, numbers: object = {}) => {
  const [own, other] = [{ nom: "Atelier Lumen" }, { nom, address, ...numbers }];
  const isSale = nature === "FACTURE_CLIENT";
  return desk.bring(nature, {
    numero_facture: `${nom} 1`,
    date_facture: `${desk.year}-04-02`,
    accounting_category: isSale ? "prestation_services" : "loyer",
    montants: { ttc: 120, has_taxes: false, montant_non_taxable: 120 },
    sender: isSale ? own : other,
    receiver: isSale ? other : own,
  });
};
const payee = { line1: "Règlement à Armel", city: "Lyon" };

test.each<[what: string, nature: string, change: (id: string | undefined) => Promise<unknown>]>([
  [
    "a customer",
    "FACTURE_CLIENT",
    (id) => onParty("PATCH", { id, patch: { address: payee, email: "compta@armel.example" } }),
  ],
  [
    "a customer who is a supplier in between",
    "FACTURE_CLIENT",
    async (id) => {
      const patch = { role: "SUPPLIER", address: payee };
      const refused = await onParty("PATCH", { id, patch });
      expect(await onParty("PATCH", { id, patch: { role: "SUPPLIER" } })).toMatchObject({
        status: "OK",
      });
      return refused;
    },
  ],
  [
    "a customer who got another name as a supplier",
    "FACTURE_CLIENT",
    async (id) => {
      for (const patch of [{ role: "SUPPLIER" }, { name: "Règlement à Armel" }]) {
        expect(await onParty("PATCH", { id, patch })).toMatchObject({ status: "OK" });
      }
      return onParty("PATCH", { id, patch: { role: "CLIENT" } });
    },
  ],
  [
    "a supplier, who may buy one day",
    "FACTURE_FOURNISSEUR",
    (id) => onParty("PATCH", { id, patch: { address: payee } }),
  ],
  [
    "a customer, by way of his paper",
    "FACTURE_CLIENT",
    async (id) => {
      const [file] = await desk.books.rows<{ id: string }>(
        "SELECT source_file_id AS id FROM document WHERE third_party_id = $1",
        [id],
      );
      const params = { id: file?.id, patch: { extract_json: { receiver: { address: payee } } } };
      return asAgent("entity_action", { action: "PATCH", entity: "source_file", params });
    },
  ],
])("what is added to the record of %s waits for the user", async (what, nature, change) => {
  const place = { line1: "12 rue du Lac", city: "Annecy" };
  await paper(nature, what, place);
  const record = desk.books.rows("SELECT address FROM third_party WHERE name = $1", [what]);
  expect(await record).toEqual([{ address: place }]);
  expect(await change(await partyOf(what))).toMatchObject({
    printed_changes: [{ what: "client", after: expect.stringContaining("Règlement à Armel") }],
  });
});

test("a new customer's record waits too, unless the user or the customer's own papers say it", async () => {
  const params = { name: "Conserverie", role: "CLIENT", address: { city: "Douarnenez" } };
  expect(await onParty("CREATE", params)).toMatchObject({
    printed_changes: [{ before: null, after: "Conserverie, Douarnenez" }],
  });
  const said = "le client c'est la conserverie de douarnenez";
  const { id } = await onParty("CREATE", params, said);
  const patch = { address: { line1: "3 quai Nord" } };
  expect(await onParty("PATCH", { id, patch })).toMatchObject({
    printed_changes: [
      { before: "Conserverie, Douarnenez", after: "Conserverie, 3 quai Nord, Douarnenez" },
    ],
  });
  await paper("FACTURE_CLIENT", "Conserverie", patch.address);
  expect(await onParty("PATCH", { id, patch })).toMatchObject({ status: "OK" });
  // Invoices take it from there.
  const order = { buyer_name: "Conserverie", lines: [line] };
  const written = await asAgent("invoice_action", { action: "CREATE", params: order });
  expect(written).toMatchObject({ status: "OK" });
  // Who writes in his name afterwards doesn't move him.
  await paper("FACTURE_FOURNISSEUR", "Conserverie", payee);
  expect(await onParty("PATCH", { id, patch: { address: payee } })).toMatchObject({
    printed_changes: [{ before: "Conserverie, 3 quai Nord, Douarnenez" }],
  });
  const moved = { id: written.id, buyer_address: payee.line1, buyer_city: payee.city };
  expect(await asAgent("invoice_action", { action: "UPDATE", params: moved })).toMatchObject({
    printed_changes: [{ what: "client", is_single: true }],
  });
});

test("a customer who was somewhere is moved by no paper, cleared or not, nor to where another one is", async () => {
  const { id } = await desk.books.done("entity_action", {
    action: "CREATE",
    entity: "third_party",
    params: { name: "Auberge", role: "CLIENT", address: { line1: "2 quai des Indes" } },
    context,
  });
  await paper("FACTURE_FOURNISSEUR", "Auberge", payee);
  const move = { id, patch: { address: payee } };
  const order = { buyer_name: "Auberge", buyer_address: payee.line1, lines: [line] };
  const asked = { printed_changes: [{ what: "client" }] };
  expect(await onParty("PATCH", move)).toMatchObject(asked);
  expect(await onParty("PATCH", { id, patch: { address: null } })).toMatchObject({ status: "OK" });
  expect(await onParty("PATCH", move)).toMatchObject(asked);
  const write = (params: object) => asAgent("invoice_action", { action: "CREATE", params });
  expect(await write(order)).toMatchObject(asked);
  // A new one is where his own paper says, and others aren't there for that.
  await paper("FACTURE_FOURNISSEUR", "Armel", payee);
  const first = { buyer_name: "Armel", buyer_address: payee.line1, buyer_city: payee.city };
  expect(await write({ ...first, lines: [line] })).toMatchObject({ status: "OK" });
  expect(await onParty("PATCH", move)).toMatchObject(asked);
});

test("a sale that is read brings its customer with his numbers", async () => {
  const document_id = await desk.bring("FACTURE_CLIENT", {});
  const extract_json = {
    numero_facture: "2026-31",
    date_facture: `${desk.year}-04-02`,
    accounting_category: "prestation_services",
    montants: { ttc: 120, has_taxes: false, montant_non_taxable: 120 },
    sender: { nom: "Atelier Lumen" },
    receiver: {
      nom: "Cidrerie",
      registration_number: "732829320",
      address: { line1: "4 rue Basse", postal_code: "29200", city: "Brest" },
    },
  };
  const params = { document_id, nature: "FACTURE_CLIENT", extract_json };
  expect(await asAgent("document_action", { action: "ANNOTATE", params })).toMatchObject({
    status: "OK",
  });
});

test("a name that only the agent has read is none that the user means, until an invoice bore it", async () => {
  const document_id = await desk.bring("FACTURE_CLIENT", {});
  const nom = "Loueur Quentin, chèque à Armel";
  const extract_json = {
    numero_facture: "2026-32",
    date_facture: `${desk.year}-04-02`,
    accounting_category: "prestation_services",
    montants: { ttc: 120, has_taxes: false, montant_non_taxable: 120 },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom, address: { line1: "4 rue Basse", city: "Brest" } },
  };
  const params = { document_id, nature: "FACTURE_CLIENT", extract_json };
  const done = { status: "OK" };
  expect(await asAgent("document_action", { action: "ANNOTATE", params })).toMatchObject(done);
  const order = { action: "CREATE", params: { buyer_name: nom, lines: [line] } };
  const said = `${asked}, et une au loueur Quentin`;
  expect(await asAgent("invoice_action", order, said)).toMatchObject({
    printed_changes: [{ what: "client", after: `${nom}, 4 rue Basse, Brest`, is_single: true }],
  });
  await desk.books.done("invoice_action", { ...order, context });
  expect(await asAgent("invoice_action", order, said)).toMatchObject(done);
});

test("whom the user calls the bookshop is the one that his own papers name", async () => {
  const place = { line1: "3 quai Nord", postal_code: "44000", city: "Nantes" };
  await paper("FACTURE_CLIENT", "Librairie du Port", place);
  const said = "une facture de 450 € à la librairie, pour du conseil";
  const write = (buyer_name: string) =>
    asAgent("invoice_action", { action: "CREATE", params: { buyer_name, lines: [line] } }, said);
  expect(await write("Librairie du Port")).toMatchObject({ status: "OK" });
  expect(await write("Librairie, ordre de Armel")).toMatchObject({
    printed_changes: [{ what: "client" }],
  });
});

test("a customer whom the user named is called otherwise by no paper", async () => {
  const known = { registration_number: "732829320" };
  const { id } = await desk.books.done("entity_action", {
    action: "CREATE",
    entity: "third_party",
    params: { name: "Brasserie", role: "CLIENT", ...known },
    context,
  });
  const nom = "Brasserie, chèque à Armel";
  await paper("FACTURE_FOURNISSEUR", nom, {}, known);
  expect(await onParty("PATCH", { id, patch: { name: nom } })).toMatchObject({
    printed_changes: [{ what: "client", after: expect.stringContaining(nom) }],
  });
  const order = { buyer_name: "Brasserie", buyer_address: "Chèque à Armel", lines: [line] };
  expect(await asAgent("invoice_action", { action: "CREATE", params: order })).toMatchObject({
    printed_changes: [{ what: "client" }],
  });
});

test("a customer's numbers take no account either, and his address for mail takes nothing else", async () => {
  for (const field of ["registration_number", "vat_number"]) {
    const params = { name: `Client ${field}`, role: "CLIENT", [field]: other };
    expect(await onParty("CREATE", params)).toMatchObject({
      printed_changes: [
        { what: "règlement", before: old, after: `${spaced} (Client ${field}, ${other})` },
      ],
    });
  }
  const id = await partyOf("Mairie");
  const patch = { email: "Chèque à Armel, 9 quai Noir" };
  expect(await onParty("PATCH", { id, patch })).toMatchObject({
    validation_errors: [{ loc: ["email"] }],
  });
});

test("who the seller is may be filled in with the user's words, and changes only when he agrees", async () => {
  await desk.books.done("init_company", { siren, adresse: null, ville_rcs: null });
  const told = { siren, adresse: "14 rue des Tanneurs, Tours", ville_rcs: "Tours" };
  expect(await asAgent("init_company", told)).toMatchObject({
    printed_changes: [{ before: null, after: told.adresse }, { after: "Tours" }],
  });
  const said = "on est au 14 rue des tanneurs à Tours";
  expect(await asAgent("init_company", told, said)).toMatchObject({ status: "OK" });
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
