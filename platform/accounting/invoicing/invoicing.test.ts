/*
 * Drives invoicing through the same actions as its users, then checks the answer, the XML inside
 * the PDF, and the booked entries, written as an account and a signed amount with credits
 * negative. Nearly all tests share one set of books, opened once and never reset between them, so
 * they run in order and what one leaves behind counts for the next. That is why they take
 * numbering prefixes and customers of their own. A new test on a used series has to respect the
 * dates and numbers already in it.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { markRestored } from "../core/restored";
import { undoObstacles } from "../records/undo-obstacles";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { correlationOf, undo } from "../testing/recorder";
import { readInvoice } from "./read-invoice";

let keeper: Bookkeeping;
/**
 * The invoice that most tests start from. It is filled in `beforeAll` because its date needs the
 * year of the opened books.
 */
let order: Readonly<Record<string, unknown>>;
beforeAll(async () => {
  keeper = await openBookkeeping();
  // Two lines leave out `vat_rate` and are expected at 20 %. One price is text with a decimal
  // comma, and the ampersand in the name shows whether the XML is escaped.
  order = {
    buyer_name: "Hôtel Bellevue & Fils",
    buyer_siret: "552 100 554 00013",
    issue_date: `${keeper.year}-03-10`,
    accounting_category: "vente_marchandises",
    lines: [
      { description: "Lampe", quantity: 3, unit_price: "33,33" },
      { description: "Livre", unit_price: 10, vat_rate: 5.5 },
      { description: "Remise", unit_price: -9.99 },
    ],
  };
});
afterAll(() => keeper.books.close());

/**
 * `more` is spread last, so it replaces fields of `order`, and `lines` as a whole. A null in it is
 * sent as null and thereby removes the value of `order`. Tests that expect a refusal go through
 * `keeper.call` and look at its status instead.
 */
const write = (action: string, more: object = {}) =>
  keeper.done("invoice_action", action, { ...order, ...more });

/**
 * Gives the XML that programs read from the PDF. Paths in answers are relative to the folder of
 * the books. A PDF without an attachment fails at the name, before anything is decoded.
 */
async function attachmentOf(path: unknown): Promise<string> {
  const pdf = await PDFDocument.load(await readFile(join(keeper.books.folder, String(path))));
  const [file] = pdf.getAttachments();
  expect(file?.name).toBe("factur-x.xml");
  return new TextDecoder().decode(file?.data);
}

test("whoever writes an invoice hears what it lacks, and nothing of what the till counts", async () => {
  // A month's takings under a collective customer name. They have no address either, yet no
  // reminder may come from them.
  await keeper.bring("FACTURE_CLIENT", {
    numero_facture: "Z janvier",
    date_facture: `${keeper.year}-01-31`,
    accounting_category: "vente_marchandises",
    montants: taxed(100),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  // The prefix of its own leaves the default series untouched, so that the next test can expect
  // number 0001 there.
  const { to_check } = await write("CREATE", { numbering_prefix: "SANS" });
  // The whole list is compared, so one reminder too many fails as surely as a missing one.
  expect(to_check).toEqual([
    "Une facture doit aussi porter l’adresse du client et l’adresse de votre société.",
    expect.stringContaining("aucun compte bancaire"),
  ]);
});

test("an invoice is numbered, written for people and programs, and booked", async () => {
  const { year } = keeper;
  // No prefix is given, which leads to the series FA. The folder follows the month of the issue
  // date, here 03.
  const first = await write("CREATE");
  expect(first.invoice_number).toBe(`FA-${year}-0001`);
  expect(first.relative_path).toBe(`pieces/${year}/03/FACTURE_CLIENT/FA-${year}-0001.pdf`);
  // 99.99 − 9.99 at 20 %, 10 at 5.5 %: 100 + 18 + 0.55.
  expect(await keeper.entriesOf(String(first.id))).toMatchObject([
    {
      decision: "PENDING",
      lines: ["707 -100", "44571 -18", "44571 -0.55", "411 118.55"],
    },
  ]);
  // The SIREN is the first nine digits of the SIRET: 552 100 554 00013 gives 552100554.
  const xml = await attachmentOf(first.relative_path);
  expect(xml).toContain("<ram:Name>Hôtel Bellevue &amp; Fils</ram:Name>");
  expect(xml).toContain('<ram:ID schemeID="0002">552100554</ram:ID>');
  expect(xml).toContain("<ram:GrandTotalAmount>118.55</ram:GrandTotalAmount>");

  // The next one remembers what is sold; other series count for themselves.
  const second = await write("CREATE", { accounting_category: null, due_date: `${year}-03-31` });
  expect(second.invoice_number).toBe(`FA-${year}-0002`);
  expect((await keeper.entriesOf(String(second.id)))[0]?.lines).toContain("707 -100");
  const other = await write("CREATE", { numbering_prefix: "WEB" });
  expect(other.invoice_number).toBe(`WEB-${year}-0001`);

  // 1000 × 0.035 is 35, and 42.00 with 20 % VAT. A unit price rounded to cents first would give
  // 48.00 or 36.00, so the third decimal has to survive.
  const changed = await write("UPDATE", {
    id: first.id,
    lines: [{ description: "Copie", quantity: 1000, unit_price: "0,035" }],
  });
  expect(changed).toMatchObject({ id: first.id, invoice_number: `FA-${year}-0001` });
  expect(await attachmentOf(changed.relative_path)).toContain("<ram:GrandTotalAmount>42.00<");
  // Its customer gets a file of the same name, also once the correction was taken back.
  expect(changed.relative_path).toBe(first.relative_path);
  // Taking back the correction must also bring back the former PDF at the same path, not just the
  // former entry.
  await undo(keeper.books, correlationOf(changed as never));
  expect(await attachmentOf(first.relative_path)).toContain("<ram:GrandTotalAmount>118.55<");

  // Whoever has a paper open that was filed elsewhere since is led to the new one.
  const later = { id: other.id, issue_date: `${year}-04-01` };
  // The new month moves the file from folder 03 to 04 while the number stays. The old path is then
  // looked up and has to lead to the new one.
  const { relative_path: storage_url } = await write("UPDATE", later);
  expect(storage_url).toBe(`pieces/${year}/04/FACTURE_CLIENT/WEB-${year}-0001.pdf`);
  const path = { path: other.relative_path };
  const { rows } = await keeper.books.done("view", { name: "document-by-path", params: path });
  expect(rows).toMatchObject([{ id: other.id, storage_url }]);
});

// One row for each outcome that `exemptionOf` can give here: within France no reason is known,
// within the Union goods are K and services AE, and beyond it goods are G and services O. The row
// with "Belgique" also shows that a country may be given by its name.
test.each([
  ["FR", "vente_marchandises", "E", "Opération sans TVA"],
  ["BE", "vente_marchandises", "K", "Exonération de TVA, article 262 ter I du CGI"],
  ["Belgique", "prestation_services", "AE", "Autoliquidation de la TVA par le client"],
  ["CH", "vente_marchandises", "G", "Exonération de TVA, article 262 I du CGI"],
  ["CH", "prestation_services", "O", "TVA non applicable, article 259-1 du CGI"],
])("an invoice without VAT to %s for %s says why", async (country, sold, category, reason) => {
  // The category makes the name unique, so no row meets the customer of another. The VAT number is
  // put on the customer's record and not on the invoice, which has to fetch it from there.
  const buyer_name = `Client ${category}`;
  await keeper.books.done("entity_action", {
    entity: "third_party",
    action: "CREATE",
    params: { name: buyer_name, role: "CLIENT", vat_number: "BE0123456749" },
  });
  const { relative_path } = await write("CREATE", {
    numbering_prefix: "EXP",
    buyer_name,
    buyer_country_code: country,
    accounting_category: sold,
    lines: [{ description: "Lampe", unit_price: 100, vat_rate: 0 }],
  });
  const xml = await attachmentOf(relative_path);
  expect(xml).toContain(`<ram:ExemptionReason>${reason}</ram:ExemptionReason>`);
  // The code stands twice, once for the single line and once in the VAT summary, and both have to
  // agree.
  const categories = xml.match(/(?<=<ram:CategoryCode>)\w+/g);
  expect(categories).toEqual([category, category]);
  // What the European standard wants with some categories, and refuses with others.
  expect(xml.includes("BE0123456749</ram:ID>")).toBe(category !== "O");
  expect(xml.includes("<ram:RateApplicablePercent>")).toBe(category !== "O");
  expect(xml.includes("<ram:ShipToTradeParty>")).toBe(category === "K");
});

// The customer has a Belgian VAT number and no country is given, while the lines of `order` bear
// French VAT. That contradiction is what has to be told.
test("French VAT for a company abroad is told before its invoice is sent", async () => {
  const abroad = { buyer_name: "Verhaegen", buyer_vat_number: "BE0417497106" };
  const { to_check } = await write("CREATE", { ...abroad, numbering_prefix: "EU" });
  expect(to_check).toContainEqual(expect.stringContaining("à l’étranger"));
});

// Only the two Chinese characters are listed. The Polish letters stand in the same name and must
// not appear, as the colon follows right after the list.
test("letters that the paper lacks are told before its invoice is sent", async () => {
  const { to_check } = await write("CREATE", { buyer_name: "北京 Łódź", numbering_prefix: "EU" });
  expect(to_check).toContainEqual(expect.stringContaining("à la place de 北 京\u00a0:"));
});

// Work for another builder at rate 0 takes the reverse charge. The reason is then known, so nobody
// may be asked for it.
test("a builder who works for another one leaves him the VAT, and says so", async () => {
  const builder = {
    buyer_name: "Bâti Sud",
    buyer_siret: "84512367800003",
    accounting_category: "travaux",
  };
  const { id, relative_path, to_check } = await write("CREATE", {
    numbering_prefix: "ST",
    ...builder,
    lines: [{ description: "Tableau électrique", unit_price: 2000, vat_rate: 0 }],
  });
  const xml = await attachmentOf(relative_path);
  expect(xml).toContain("Autoliquidation, article 283-2 nonies du CGI");
  // No VAT number was typed. It follows from the SIREN as in `vatNumberOf`: 845123678 modulo 97 is
  // 23, and 12 + 3 × 23 is 81, which gives FR81 before the SIREN.
  expect(xml).toContain("FR81845123678</ram:ID>");
  expect(to_check).not.toContainEqual(expect.stringContaining("sans TVA"));
  expect((await keeper.entriesOf(String(id)))[0]?.lines).toEqual(["704 -2000", "411 2000"]);
  // Two invoices whose missing VAT has no known reason: a service for a customer who isn't a
  // builder, and one for a builder that has a line at 20 % beside the line at 0. Since VAT is
  // charged on part of it, the reverse charge can't be taken for granted.
  const school = { buyer_name: "École", accounting_category: "prestation_services" };
  const permit = { description: "Permis avancé", unit_price: 90, vat_rate: 0 };
  for (const untold of [
    { ...school, lines: [{ description: "Formation", unit_price: 500, vat_rate: 0 }] },
    { ...builder, lines: [{ description: "Bureau", unit_price: 800, vat_rate: 20 }, permit] },
  ]) {
    const { to_check } = await write("CREATE", { numbering_prefix: "ST", ...untold });
    expect(to_check).toContainEqual(expect.stringContaining("les notes doivent dire pourquoi"));
  }
});

// The customer first buys goods, then a service. The change sends null as category, so a guess
// from the customer's history could give 707. The invoice itself has to win, with 706.
test("an invoice that its form changes sells what it sold, whatever its customer mostly buys", async () => {
  const more = { buyer_name: "Client fidèle", numbering_prefix: "CF" };
  await write("CREATE", more);
  const { id } = await write("CREATE", { ...more, accounting_category: "prestation_services" });
  const due_date = `${keeper.year}-03-31`;
  await write("UPDATE", { ...more, id, due_date, accounting_category: null });
  expect((await keeper.entriesOf(String(id)))[0]?.lines).toContain("706 -100");
});

test("what its owner writes of a customer is kept for the next invoice, and stays away once it was cleared", async () => {
  const { books } = keeper;
  // Customers are changed directly here, beside the invoices, to see which of the two sources
  // prevails.
  const entity = (action: string, params: object) =>
    books.done("entity_action", { entity: "third_party", action, params });
  const siret = { buyer_siret: "732 829 320 00074", numbering_prefix: "AB" };
  const buyer = { ...siret, buyer_name: "Atelier Bellevue" };
  // The customer exists with a name alone. The invoice has to find him by it and complete his
  // record instead of adding another.
  const { id: party } = await entity("CREATE", { name: buyer.buyer_name, role: "CLIENT" });
  const record = async () => {
    const { rows } = await books.done("query", {
      sql: `SELECT address, email, registration_number FROM third_party WHERE id = '${party}'`,
    });
    return (rows as object[])[0];
  };
  const here = { buyer_address: "3 rue Haute", buyer_postal_code: "44000", buyer_city: "Nantes" };
  const typed = { ...buyer, ...here, buyer_email: "a@bellevue.fr" };
  const { id } = await write("CREATE", typed);
  // What is typed with spaces is stored without them: "732 829 320 00074" becomes 73282932000074.
  const kept = {
    address: { line1: "3 rue Haute", postal_code: "44000", city: "Nantes" },
    email: "a@bellevue.fr",
    registration_number: "73282932000074",
  };
  expect(await record()).toEqual(kept);

  // The agent may have read an older paper; the owner knows that his customer moved.
  const moved = { ...typed, buyer_address: "9 quai Bas" };
  // The last argument makes the agent the author. The invoice is written with the new street, but
  // the customer's record keeps the old one. The same invoice from the owner changes it two lines
  // further down.
  await keeper.done("invoice_action", "CREATE", { ...order, ...moved }, "LLM");
  expect(await record()).toEqual(kept);
  await write("CREATE", moved);
  expect(await record()).toMatchObject({ address: { line1: "9 quai Bas", city: "Nantes" } });

  // A cleared address is read back as an empty object, a cleared email as null.
  await entity("PATCH", { id: party, patch: { address: null, email: null } });
  // The update sends the address and email that this invoice had from the start and changes its
  // notes alone. Values that aren't new on the invoice must not refill what was cleared on the
  // customer.
  await write("UPDATE", { ...typed, id, notes: "Merci" });
  expect(await record()).toMatchObject({ address: {}, email: null });
  // An invoice that turns out to be another's goes to him.
  await write("UPDATE", { ...typed, id, buyer_name: "Autre atelier", buyer_siret: null });
  const { rows } = await books.done("query", {
    sql: `SELECT name FROM third_party party JOIN document ON party.id = third_party_id WHERE document.id = '${id}'`,
  });
  expect(rows).toEqual([{ name: "Autre atelier" }]);
});

// The two letters at the front tell it from a SIRET. They also give the country, which nobody
// typed, and the registration number stays null.
test("a VAT number that stands where the SIRET belongs is printed and kept as one", async () => {
  const buyer = { buyer_name: "Berliner Licht GmbH", buyer_siret: "DE 123456789" };
  const { relative_path } = await write("CREATE", { ...buyer, numbering_prefix: "VAT" });
  const xml = await attachmentOf(relative_path);
  expect(xml).toContain('<ram:ID schemeID="VA">DE123456789</ram:ID>');
  expect(xml).toContain("<ram:CountryID>DE</ram:CountryID>");
  expect(
    await keeper.books.rows(
      "SELECT vat_number, registration_number, country_code FROM third_party WHERE name = $1",
      [buyer.buyer_name],
    ),
  ).toEqual([{ vat_number: "DE123456789", registration_number: null, country_code: "DE" }]);
});

// With a German customer the entry isn't held to the length of a SIRET. It is printed as typed,
// space included, and without the scheme 0002 that marks a SIREN.
test("the number of a foreign register isn't taken for a SIREN", async () => {
  const buyer = {
    buyer_name: "Möbelhaus Kehl",
    buyer_country_code: "DE",
    buyer_siret: "HRB 370221",
  };
  const { relative_path } = await write("CREATE", { ...buyer, numbering_prefix: "HRB" });
  expect(await attachmentOf(relative_path)).toContain("<ram:ID>HRB 370221</ram:ID>");
});

// The result has to be a single row: the corrected number replaces the wrong one, and no second
// customer arises under the same name.
test("a customer's number that is put right on his invoice is right for the next one too", async () => {
  const buyer = { buyer_name: "Musée du Verre", numbering_prefix: "NUM" };
  const { id } = await write("CREATE", { ...buyer, buyer_siret: "802 144 773" });
  await write("UPDATE", { ...buyer, id, buyer_siret: "802 144 774" });
  expect(
    await keeper.books.rows("SELECT registration_number FROM third_party WHERE name = $1", [
      buyer.buyer_name,
    ]),
  ).toEqual([{ registration_number: "802144774" }]);
});

test("a wrong number that is cleared on a customer's invoice is gone, one known from elsewhere stays", async () => {
  const numbersOf = (name: string) =>
    keeper.books.rows("SELECT registration_number, vat_number FROM third_party WHERE name = $1", [
      name,
    ]);
  // Spread after `buyer`, this overrides its null SIRET. The later update sends that null again
  // and no VAT number at all, and both wrong numbers have to go.
  const wrong = { buyer_siret: "802 144 775", buyer_vat_number: "FR00802144775" };
  const unnumbered = { buyer_siret: null, numbering_prefix: "CLR" };
  // The first invoice has no numbers, so the wrong ones can have reached the customer's record
  // only through the second.
  const buyer = { ...unnumbered, buyer_name: "Mairie de Clisson" };
  await write("CREATE", buyer);
  const { id } = await write("CREATE", { ...buyer, ...wrong });
  const { relative_path } = await write("UPDATE", { ...buyer, id });
  expect(await attachmentOf(relative_path)).not.toContain("802144775");
  expect(await numbersOf(buyer.buyer_name)).toEqual([
    { registration_number: null, vat_number: null },
  ]);

  // This number was on the record before any invoice. Clearing it on an invoice says nothing
  // against the record, so it has to stay there.
  const known = { name: "Hôtel du Lac", role: "CLIENT", vat_number: "FR40303265045" };
  await keeper.books.done("entity_action", {
    entity: "third_party",
    action: "CREATE",
    params: known,
  });
  const other = { ...unnumbered, buyer_name: known.name };
  const full = await write("CREATE", { ...other, buyer_vat_number: known.vat_number });
  await write("UPDATE", { ...other, id: full.id });
  expect(await numbersOf(known.name)).toMatchObject([{ vat_number: known.vat_number }]);
});

test("an invoice that the law or the books don't allow is refused", async () => {
  // An invoice that came as a file. Its PDF wasn't written here, so the last case expects its
  // change to be refused.
  const printed = await keeper.bring("FACTURE_CLIENT", {});
  // The first case needs the invoices of 10 March that earlier tests left in the default series: a
  // new one of 1 March would come after them with an earlier date. The third case ends at a total
  // below zero. Among the numbers, "8021 4477" has eight digits, an address isn't a number, and
  // "35140" lacks the country.
  const cases: readonly (readonly [action: string, change: object, reason: string])[] = [
    ["CREATE", { issue_date: `${keeper.year}-03-01` }, "dans l’ordre de leurs dates"],
    ["CREATE", { due_date: `${keeper.year}-03-01` }, "échéance"],
    ["CREATE", { lines: [{ description: "Remise", unit_price: -1 }] }, "Contrepasser la pièce"],
    ["CREATE", { lines: [{ description: "Lampe", unit_price: 1, vat_rate: 19 }] }, "taux de TVA"],
    ["CREATE", { buyer_siret: "8021 4477" }, "14 chiffres"],
    ["CREATE", { buyer_siret: "1 place de la Mairie" }, "n’en est pas un"],
    ["CREATE", { buyer_vat_number: "35140" }, "deux lettres du pays"],
    ["UPDATE", { id: printed }, "vient d’un fichier"],
  ];
  for (const [action, change, reason] of cases) {
    expect(await keeper.call("invoice_action", action, { ...order, ...change })).toMatchObject({
      status: "ERROR",
      message: expect.stringContaining(reason),
    });
  }
});

test("numbers follow the days without gap or double, whatever becomes of the invoices", async () => {
  const { books, year } = keeper;
  // Takes the place of the outer `write` within this test. It goes through `call`, so that
  // refusals come back as answers, and it takes the day first because the order of days is what is
  // tested.
  const write = (day: string, more: object = {}, action = "CREATE") =>
    keeper.call("invoice_action", action, {
      ...order,
      numbering_prefix: "S",
      issue_date: `${year}-${day}`,
      ...more,
    });
  const entity = (action: string, params: object) =>
    books.call("entity_action", { entity: "document", action, params, context: { reason: "x" } });
  const refused = (reason: string) => ({
    status: "ERROR",
    message: expect.stringContaining(reason),
  });
  // The first four came from another program.
  await keeper.bring("FACTURE_CLIENT", {
    numero_facture: `S-${year}-4`,
    date_facture: `${year}-05-02`,
  });
  // The number brought in is 4, of 2 May. An invoice of 1 May would be number 5 and yet older, so
  // it is refused.
  expect(await write("05-01")).toMatchObject(refused("la précédente est du 02/05"));
  const fifth = await write("05-03");
  const sixth = await write("05-05");
  // The series goes on in the form it came with, so it is 6 and not 0006.
  expect(sixth.invoice_number).toBe(`S-${year}-6`);

  const segments = [{ type: "ACOMPTE_CLIENT" }];
  // As a deposit the sixth is another type of document, but its number is still taken. The next
  // invoice has to be 7.
  await entity("RECLASSIFY_DOCUMENT", { document_id: sixth.id, segments });
  const seventh = await write("05-07");
  expect(seventh.invoice_number).toBe(`S-${year}-7`);

  // The sixth is of 5 May, so the fifth can't move to 6 May. A date has to fit the neighbours on
  // both sides.
  expect(await write("05-06", { id: fifth.id }, "UPDATE")).toMatchObject(refused("la suivante"));
  // The date in `more` is spread after the one built from the empty day and replaces it. The
  // number contains the year, so the invoice can't leave it.
  const nextYear = { id: seventh.id, issue_date: `${Number(year) + 1}-01-02` };
  expect(await write("", nextYear, "UPDATE")).toMatchObject(refused(`garder une date de ${year}`));

  const correlationOf = (answer: object) =>
    Object(Object(answer).presentation)._correlation_id as string;
  const undo = (answer: object) =>
    keeper.call("undo_action", "UNDO", { correlation_id: correlationOf(answer) });
  // Its own PDF comes back among the papers, and may go again.
  await keeper.bring("FACTURE_CLIENT", {
    numero_facture: fifth.invoice_number,
    date_facture: `${year}-05-03`,
  });
  // A copy of the fifth has just been brought in, but it doesn't make the original dispensable.
  // Deleting or undoing the fifth would leave a gap before the sixth and seventh.
  expect(await entity("DELETE", { id: fifth.id })).toMatchObject(refused("n’est pas la dernière"));
  expect(await undo(fifth)).toMatchObject(refused("n’est pas la dernière"));
  // Known before one tries: a correction taken back first would be lost for nothing.
  const [fifthMade, seventhMade] = [correlationOf(fifth), correlationOf(seventh)];
  // The function gives a query for the actions that the condition selects. Of the two, the fifth
  // alone is an obstacle. The seventh is the last of its series and may go.
  const obstacles = undoObstacles(`correlation_id IN ('${fifthMade}', '${seventhMade}')`);
  expect(await books.rows(obstacles)).toMatchObject([{ id: fifthMade, kind: "gap" }]);
  // Deleting the last invoice frees its number, and the next one gets 7 again. From then on the
  // deletion can't be undone, as two invoices would bear the same number.
  const deleted = await entity("DELETE", { id: seventh.id });
  expect(await write("06-08")).toMatchObject({ invoice_number: `S-${year}-7` });
  expect(await undo(deleted)).toMatchObject(refused("a reçu le numéro"));
});

test.each([
  ["N", "N"],
  ["", "the year"],
])(
  "numbers of another program go on with their beginning, %j, which no invoice changes later",
  async (beginning, told) => {
    const { year } = keeper;
    // Both days lie before 6 December, the date of the invoices written below, so the order of
    // dates never stands in the way.
    const date_facture = `${year}-12-${beginning ? "01" : "05"}`;
    await keeper.bring("FACTURE_CLIENT", {
      numero_facture: `${beginning}${year}-031`,
      date_facture,
    });
    const late = { ...order, issue_date: `${year}-12-06` };
    // A different prefix starts a series apart from the one brought in. The answer then has to
    // propose the prefix that would continue it, which is the year itself where nothing stands
    // before it.
    const numbering_prefix = `Z${beginning}`;
    const apart = await keeper.done("invoice_action", "CREATE", { ...late, numbering_prefix });
    const proposed = told === "the year" ? year : told;
    expect(apart.to_check).toContainEqual(
      expect.stringContaining(`Avec le préfixe «\u00a0${proposed}\u00a0»`),
    );
    // The prefix is typed here with the year and a dash. The year must not be doubled: after N,
    // the year and 031 comes N, the year and 032, parted by dashes. Without a beginning, `filter`
    // drops the empty part, so no dash stands in front.
    const own = { ...late, numbering_prefix: `${beginning}${year}-` };
    const invoice_number = [beginning, year, "032"].filter(Boolean).join("-");
    expect(await write("CREATE", own)).toMatchObject({ invoice_number });
    // `own` has the prefix of the other series, so this update would renumber an invoice that
    // already exists.
    expect(await keeper.call("invoice_action", "UPDATE", { ...own, id: apart.id })).toMatchObject({
      message: expect.stringContaining("garde son numéro"),
    });
  },
);

test("numbers that only begin with their year begin anew with the next one", async () => {
  const next = String(Number(keeper.year) + 1);
  // The prefix is this year's, the date next year's. The number has to take its year from the date
  // and start at 0001, not after the 032 that the test before left.
  const anew = { ...order, issue_date: `${next}-01-01`, numbering_prefix: keeper.year };
  expect(await write("CREATE", anew)).toMatchObject({ invoice_number: `${next}-0001` });
});

test("a final invoice turns its deposit into turnover, and what was booked is never rewritten", async () => {
  const { call, done, year } = keeper;
  const lamp = { description: "Lampe", unit_price: 1000 };
  const own = { numbering_prefix: "D", issue_date: `${year}-07-01` };
  const lines = [{ ...lamp, unit_price: 300 }];
  const deposit = await write("CREATE", { ...own, lines, is_deposit: true, is_paid: true });
  const sale = await write("CREATE", { ...own, lines, numbering_prefix: "P", is_paid: true });
  // Takes the prefix out, so that the update sends neither it nor `is_paid`. The invoice has to
  // stay paid all the same, with 0.00 due.
  const { numbering_prefix, ...kept } = own;
  const moved = await write("UPDATE", { ...kept, lines, id: sale.id, buyer_city: "Évian" });
  expect(await attachmentOf(moved.relative_path)).toContain("<ram:DuePayableAmount>0.00<");
  // The deposit grows from 300 to 400 net, so 480 with VAT. As it is paid, the prepaid amount has
  // to grow along with it, and the one entry has to show the new amounts.
  const larger = { ...own, id: deposit.id, lines: [{ ...lamp, unit_price: 400 }] };
  const paid = await write("UPDATE", larger);
  expect(await attachmentOf(paid.relative_path)).toContain(
    "<ram:TotalPrepaidAmount>480.00</ram:TotalPrepaidAmount><ram:DuePayableAmount>0.00<",
  );
  expect(await keeper.entriesOf(String(deposit.id))).toMatchObject([
    { lines: ["4191 -400", "4458 -80", "411 480"] },
  ]);
  // Another customer's, which has nothing to do with a discount of 5 %.
  await keeper.bring("ACOMPTE_CLIENT", {
    numero_facture: "5",
    date_facture: own.issue_date,
    montants: { ttc: 60 },
    receiver: { nom: "Le Phare" },
  });
  // The question whether a deposit is to be taken off. It has to come while no line does so, and
  // to stop once one does, by number or by word. The other customer's deposit of 60 must play no
  // part.
  const asksFor = expect.stringContaining("de cette facture\u00a0? Répondez");
  const whole = await write("CREATE", { ...own, lines: [lamp] });
  expect(whole.to_check).toContainEqual(asksFor);
  const discount = { description: "Remise de 5 %", unit_price: -50 };
  const taken = { description: `Acompte ${deposit.invoice_number}`, unit_price: -400 };
  // Or as somebody types it who doesn't know its number.
  const unnumbered = { ...taken, description: "Acompte versé en juin" };
  const typed = await write("UPDATE", {
    ...own,
    id: whole.id,
    lines: [lamp, discount, unnumbered],
  });
  expect(typed.to_check).not.toContainEqual(asksFor);
  const final = await write("UPDATE", { ...own, id: whole.id, lines: [lamp, discount, taken] });
  expect(final.to_check).not.toContainEqual(asksFor);
  const id = String(final.id);
  // The discount lowers the turnover to 950, while the deposit clears 400 from 4191. VAT is due on
  // what remains, 20 % of 550, so 110, and the customer owes 660.
  expect(await keeper.entriesOf(id)).toMatchObject([
    { lines: ["707 -950", "4191 400", "44571 -110", "411 660"] },
  ]);

  await keeper.skipPayment(id);
  await keeper.approve(id);
  const date_piece = `${year}-07-02`;
  // The entry is approved and then reversed. The invoice can't be changed any more, and the
  // refusal names the words for a new one that replaces it.
  await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: id, date_piece });
  expect(await call("invoice_action", "UPDATE", { ...order, ...own, id })).toMatchObject({
    status: "ERROR",
    message: expect.stringMatching(/Annule et remplace la facture D-\d{4}-0002/),
  });
});

test("a deposit that is said to come off an own invoice comes off its paper too, unless that was sent", async () => {
  const { done, year } = keeper;
  const own = {
    numbering_prefix: "E",
    issue_date: `${year}-07-01`,
    buyer_name: "Le Quai",
    buyer_siret: null,
  };
  const lamp = { description: "Lampe", unit_price: 1000 };
  const lines = [{ ...lamp, unit_price: 300 }];
  const deposit = await write("CREATE", { ...own, lines, is_deposit: true });
  const fitting = {
    description: "Pose",
    unit_price: 100,
    accounting_category: "prestation_services",
  };
  // Writes an invoice, answers the question about the deposit, and gives the lines printed beyond
  // the first two. The entry is the same for both answers: VAT of 200 on goods less 60 on the
  // deposit is 140, the 20 on the service waits, and 800 net with 160 VAT makes 960. The invoice
  // is deleted at the end so that the deposit is open again for the next call.
  const answered = async (action: string) => {
    const { id } = await write("CREATE", { ...own, lines: [lamp, fitting] });
    const answer = { document_id: id, code: "advance_to_deduct", resolution: { action } };
    await done("document_action", "RESOLVE_BLOCKING", answer);
    expect(await keeper.entriesOf(String(id))).toMatchObject([
      { lines: ["707 -1000", "706 -100", "4191 300", "44571 -140", "4458 -20", "411 960"] },
    ]);
    const [paper] = await keeper.books.rows<{ url: string }>(
      `SELECT storage_url AS url FROM document JOIN source_file file ON file.id = source_file_id
       WHERE document.id = $1`,
      [id],
    );
    const printed = await readInvoice(await readFile(join(keeper.books.folder, paper?.url ?? "")));
    await keeper.books.done("entity_action", {
      entity: "document",
      action: "DELETE",
      params: { id },
      context: { reason: "Essai" },
    });
    return printed?.lines.slice(2);
  };
  // Whoever clicked "Non" by mistake changes the invoice, and is asked again.
  const { id } = await write("CREATE", { ...own, lines: [lamp] });
  // Keeps the deposit out of this invoice. The update that follows must not treat this answer as
  // final.
  const no = { document_id: id, code: "advance_to_deduct", resolution: { action: "keep" } };
  await done("document_action", "RESOLVE_BLOCKING", no);
  const { to_check } = await write("UPDATE", { ...own, id, lines: [lamp] });
  expect(to_check).toContainEqual(expect.stringContaining("Un acompte de"));
  await keeper.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id },
    context: { reason: "Essai" },
  });
  // A paper that was sent stays as its customer has it, though the entry takes off the deposit.
  // The answer "deduct" adds a line with the deposit's number, its net amount and its rate.
  expect(await answered("sent")).toEqual([]);
  expect(await answered("deduct")).toMatchObject([
    { description: `Acompte ${deposit.invoice_number}`, unit_price: -300, vat_rate: 20 },
  ]);
});

test("invoices that restored books lack come back under their numbers, and the next one goes on", async () => {
  const { books, year } = keeper;
  const more = { numbering_prefix: "R", issue_date: `${year}-09-01`, buyer_siret: "552100554" };
  const sent = await write("CREATE", { ...more, notes: "Merci" });
  const changed = { ...more, id: sent.id, buyer_city: "Évian", is_paid: true };
  const { relative_path } = await write("UPDATE", changed);
  await write("CREATE", more);
  // Reads the stored data and the entry by the path of the file. Identifiers are left out, as a
  // document that comes back may have another one.
  const stored = async () => {
    const [piece] = await books.rows<{ id: string; extract_json: unknown }>(
      `SELECT document.id, extract_json FROM document JOIN source_file file
       ON file.id = source_file_id WHERE storage_url = $1`,
      [relative_path],
    );
    const [entry] = await keeper.entriesOf(piece?.id ?? "");
    return { data: piece?.extract_json, lines: entry?.lines };
  };
  const before = await stored();
  // Empties the books of this series but leaves its PDFs in the folder, as after restoring an
  // older copy. The entries have to go first, since they are found through the documents, and
  // those are deleted next.
  const restore = async () => {
    for (const sql of [
      `DELETE FROM journal_entry_header WHERE source_doc_id IN (SELECT id FROM document
         WHERE metadata->'sequence'->>'prefix' = 'R')`,
      "DELETE FROM document WHERE metadata->'sequence'->>'prefix' = 'R'",
      "DELETE FROM source_file WHERE filename ~ '^R-'",
      markRestored,
    ]) {
      await books.prepare(sql);
    }
  };
  await restore();
  // Whoever writes the next one before anybody has looked gets no number that a customer has.
  expect(await write("CREATE", more)).toMatchObject({ invoice_number: `R-${year}-0003` });
  // What comes back has to equal what was lost: the data with its notes, city and payment, and the
  // lines of the entry.
  expect(await stored()).toEqual(before);

  await restore();
  const folder = join(books.folder, "pieces", year, "10/FACTURE_CLIENT");
  await mkdir(folder, { recursive: true });
  // This file can't be read as a PDF. Its name alone has to count, so that number 7 isn't given
  // out twice.
  await writeFile(join(folder, `R-${year}-0007.pdf`), "from another program");
  const open = async () =>
    (await books.done("set_database", { dsn: books.address })).invoices_back as string[];
  // The agent may open them first.
  await books.call("set_database", { dsn: books.address }, { actor: "LLM" });
  // 3 is the invoice written after the first restore. The agent's opening must not use up the news
  // for the owner, who hears it once and gets an empty list the second time.
  expect(await open()).toEqual([1, 2, 3, 7].map((number) => `R-${year}-000${number}`));
  expect(await open()).toEqual([]);
  const next = await write("CREATE", { ...more, issue_date: `${year}-10-02` });
  expect(next.invoice_number).toBe(`R-${year}-0008`);
  expect(await stored()).toEqual(before);
});

test("a service beside goods on one invoice waits with its VAT for the payment", async () => {
  const lines = [
    { description: "Vélo", unit_price: 2000, vat_rate: 20 },
    { description: "Révision", unit_price: 100, accounting_category: "prestation_services" },
  ];
  const { id } = await write("CREATE", { lines });
  // Goods owe their VAT at once, 400 on 44571. The service's 20 stands on 4458 until it is paid.
  // The order of lines doesn't matter here, so both sides are sorted.
  const booked = ["707 -2000", "706 -100", "44571 -400", "4458 -20", "411 2520"];
  const entries = () => keeper.entriesOf(String(id));
  expect((await entries()).map((entry) => entry.lines.toSorted())).toEqual([booked.toSorted()]);
  const [stored] = await keeper.books.rows<{ lines: readonly object[] }>(
    `SELECT extract_json #> '{facture,lignes}' AS lines FROM document
     JOIN source_file file ON file.id = source_file_id WHERE document.id = $1`,
    [id],
  );
  // Only a line with a category of its own keeps one, as `dataOf` leaves the key out otherwise.
  // The bicycle follows the category of the whole invoice.
  expect(stored?.lines[1]).toMatchObject({ accounting_category: "prestation_services" });
  expect(stored?.lines[0]).not.toHaveProperty("accounting_category");
});

test("an invoice that tells no rate has the company's only one, and the normal one where it sells at several", async () => {
  // Needs books of its own, because the rates that other tests have sold at would decide the
  // outcome.
  const shop = await openBookkeeping();
  const sell = async (vat_rate?: number) => {
    const lines = [{ description: "Beurre", unit_price: 100, vat_rate }];
    const { id } = await shop.done("invoice_action", "CREATE", { ...order, lines });
    return (await shop.entriesOf(String(id)))[0]?.lines[1];
  };
  // The sales run from left to right, and the last one depends on those before. With 5.5 alone in
  // the books, an untold rate is 5.5.
  expect([await sell(5.5), await sell()]).toEqual(["44571 -5.5", "44571 -5.5"]);
  // Now both rates have been sold. The last sale was at 5.5, yet the untold rate has to be 20, so
  // it isn't simply the latest one.
  expect([await sell(20), await sell(5.5), await sell()]).toEqual([
    ...["44571 -20", "44571 -5.5", "44571 -20"],
  ]);
  // `afterAll` closes just the shared books, so these have to be closed here.
  await shop.books.close();
});

test("a dwelling is let without VAT, and a tenant's next rent has the VAT of his last one", async () => {
  // `vat_rate` stays undefined for the second rent. The entry's second line is the VAT if there is
  // any, and otherwise what the tenant owes.
  const bill = async (buyer_name: string, vat_rate?: number) => {
    const { id, relative_path, to_check } = await write("CREATE", {
      buyer_name,
      buyer_siret: null,
      numbering_prefix: "LOYER",
      accounting_category: "revenus_immeubles",
      lines: [{ description: "Loyer", unit_price: 800, vat_rate }],
    });
    const xml = await attachmentOf(relative_path);
    return {
      booked: (await keeper.entriesOf(String(id)))[0]?.lines[1],
      isExempt: xml.includes("article 261 D du CGI"),
      isAsked: JSON.stringify(to_check).includes("logement"),
    };
  };
  const flat = { booked: "411 800", isExempt: true, isAsked: false };
  // 160 is 20 % of 800, and it waits for the payment. The question whether this is a dwelling
  // comes with the first taxed rent and not with the next one.
  const shop = { booked: "4458 -160", isExempt: false, isAsked: true };
  expect(await bill("Mme Roy", 0)).toEqual(flat);
  expect(await bill("Boulangerie Petit", 20)).toEqual(shop);
  // Both tenants have been billed by now, the last one with VAT. The rate therefore has to come
  // from the tenant's own rent and not from the latest invoice of the series.
  expect(await bill("Mme Roy")).toEqual(flat);
  expect(await bill("Boulangerie Petit")).toEqual({ ...shop, isAsked: false });
});
