/*
 * Follows the records that rest on papers, such as equipment, suppliers, contracts and bank
 * accounts, when such a paper is corrected, read as another kind, reversed or deleted. The tests
 * share one desk that is opened before the first and closed after the last, and they run in the
 * order written. The lists of parties, contracts and accounts are read whole, so a test that
 * leaves its papers behind changes what later ones count. The two tests on IBANs build on each
 * other: the second works on the account that the first leaves.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { correlationOf, undo } from "../testing/recorder";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const entity = (name: string, action: string, params: object) =>
  desk.books.done("entity_action", {
    entity: name,
    action,
    params,
    context: { reason: "Essai" },
  });
const remove = (id: string) => entity("document", "DELETE", { id });
const priced = (net: number) => ({
  montants: {
    ttc: net * 1.2,
    has_taxes: true,
    detail_ht: [{ montant_ht: net, taux_tva: "20.00" }],
  },
});
/**
 * The left join keeps a party without papers, and counting document.id gives it 0 instead of 1.
 * Sorted by name, so that a test may look at the first row.
 */
const parties = () =>
  desk.books.rows(
    `SELECT name, registration_number AS siren, count(document.id)::int AS pieces
     FROM third_party party LEFT JOIN document ON third_party_id = party.id
     GROUP BY party.id ORDER BY name`,
  );

test("equipment follows the kind that its bill tells, and goes when that is none", async () => {
  const bill = await desk.invoice({
    ...priced(6000),
    accounting_category: "immo_corporelle_materiel",
  });
  const { id } = await entity("fixed_asset", "CREATE", {
    label: "Four",
    source_doc_id: bill,
    account_code: "2154",
    useful_life_months: 36,
    acquisition_date: `${desk.year}-03-12`,
    acquisition_amount: 6000,
  });
  const account = async () =>
    (
      await desk.books.rows<{ account_code: string }>(
        "SELECT account_code FROM fixed_asset WHERE id = $1",
        [id],
      )
    )[0]?.account_code;
  // The account follows from the category: furniture moves the oven from 2154 to 2184. Fees are no
  // equipment, so that the record goes and the 6000 are booked to 6226.
  await desk.correct(bill, { accounting_category: "immo_corporelle_mobilier" });
  expect(await account()).toBe("2184");
  await desk.correct(bill, { accounting_category: "honoraires" });
  expect(await account()).toBeUndefined();
  expect((await desk.entriesOf(bill))[0]?.lines).toContain("6226 6000");
  await remove(bill);
});

test.each([
  ["before", ["note", "asset"]],
  ["after", ["asset", "note"]],
])(
  "what a credit note took off equipment is off its price in the register: %s",
  async (_, order) => {
    const oven = {
      accounting_category: "immo_corporelle_materiel",
      sender: { nom: "Fours Blanc" },
    };
    const bill = await desk.invoice({ ...oven, ...priced(6000) });
    const params = {
      label: "Four",
      source_doc_id: bill,
      account_code: "2154",
      useful_life_months: 36,
      acquisition_date: `${desk.year}-03-12`,
      acquisition_amount: 6000,
    };
    // Both orders start from a bill that is already there. The loop then files the note and the
    // equipment one way or the other, and the results have to be the same.
    let [note, asset] = ["", ""];
    for (const step of order) {
      if (step === "note") note = await desk.invoice({ ...oven, ...priced(2000), is_avoir: true });
      else asset = String((await entity("fixed_asset", "CREATE", params)).id);
    }
    const price = async () =>
      (
        await desk.books.rows<{ price: number; lost: number }>(
          `SELECT acquisition_amount AS price, sum(amount) AS lost FROM fixed_asset asset
         JOIN depreciation_schedule ON fixed_asset_id = asset.id WHERE asset.id = $1 GROUP BY asset.id`,
          [asset],
        )
      )[0];
    // The price is that of the bill less the note: 6000 - 2000 here, then 6000 - 1000, 7000 -
    // 1000, and the full 7000 once the note is removed. Nothing is approved on the way, as a part
    // credit doesn't wait for that.
    expect(await price()).toEqual({ price: 4000, lost: 4000 });
    await desk.correct(note, priced(1000));
    expect(await price()).toEqual({ price: 5000, lost: 5000 });
    await desk.correct(bill, priced(7000));
    expect(await price()).toEqual({ price: 6000, lost: 6000 });
    await remove(note);
    expect(await price()).toEqual({ price: 7000, lost: 7000 });
    await entity("fixed_asset", "DELETE", { id: asset });
    await remove(bill);
  },
);

test("equipment left as the invoice says that sold it, and is there when that one sold goods", async () => {
  const { id } = await entity("fixed_asset", "CREATE", {
    label: "Presse",
    account_code: "2154",
    useful_life_months: 60,
    acquisition_date: `${desk.year}-01-01`,
    acquisition_amount: 6000,
  });
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-1",
    date_facture: `${desk.year}-02-28`,
    ...priced(2000),
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Atelier Voisin" },
  });
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: sale,
    code: "asset_sold_pending",
    resolution: { action: id },
  });
  const left = () =>
    desk.books.rows(
      "SELECT status, disposal_date AS day, disposal_amount AS price FROM fixed_asset WHERE id = $1",
      [id],
    );
  // Day and price of the disposal are taken from the invoice again after the question was
  // answered, and the answer itself holds: 2000 in February becomes 2500 on 30 June without
  // asking.
  await desk.correct(sale, { date_facture: `${desk.year}-06-30`, ...priced(2500) });
  expect(await left()).toEqual([{ status: "DISPOSED", day: `${desk.year}-06-30`, price: 2500 }]);
  await desk.correct(sale, { accounting_category: "vente_marchandises" });
  expect(await left()).toEqual([{ status: "ACTIVE", day: null, price: null }]);
  await remove(sale);
});

test("of two machines on an invoice, only the one that it didn't sell is there again", async () => {
  // One line for each net, and their sum as the total: 5000 and 3000 give 8000 net, 9600 with tax.
  // It needs at least one net, as reduce has no start value and throws on an empty list.
  const sold = (...nets: readonly number[]) => ({
    ...priced(nets.reduce((sum, net) => sum + net)),
    lignes_economiques: nets.map((montant_ht) => ({
      montant_ht,
      taux_tva: "20.00",
      accounting_category: "vente_immobilisation",
    })),
  });
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-2",
    date_facture: `${desk.year}-02-28`,
    ...sold(5000, 3000),
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Atelier Voisin" },
  });
  const machines: unknown[] = [];
  // The same question is answered twice, once for each line: the Fraiseuse takes the 5000 and the
  // Four the 3000.
  for (const label of ["Fraiseuse", "Four"]) {
    const { id } = await entity("fixed_asset", "CREATE", {
      label,
      account_code: "2154",
      useful_life_months: 60,
      acquisition_date: `${desk.year}-01-01`,
      acquisition_amount: 9000,
    });
    const answer = { code: "asset_sold_pending", resolution: { action: id } };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: sale, ...answer });
    machines.push(id);
  }
  // The line of 3000 is now the first and sole one. Matched by its place it would fall to the
  // Fraiseuse, which was told first; it has to stay with the Four.
  await desk.correct(sale, sold(3000));
  const left = await desk.books.rows(
    "SELECT label, disposal_amount AS price FROM fixed_asset WHERE id = ANY ($1) ORDER BY created_at",
    [machines],
  );
  expect(left).toEqual([
    { label: "Fraiseuse", price: null },
    { label: "Four", price: 3000 },
  ]);
  await remove(sale);
});

test("the sale of the wrong machine leaves nothing on it once the right one is told", async () => {
  const machine = (label: string) =>
    entity("fixed_asset", "CREATE", {
      label,
      account_code: "2154",
      useful_life_months: 60,
      acquisition_date: `${desk.year}-01-01`,
      acquisition_amount: 6000,
    });
  const [{ id: wrong }, { id: right }] = [await machine("Four"), await machine("Presse")];
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-2",
    date_facture: `${desk.year}-02-28`,
    ...priced(2000),
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Atelier Voisin" },
  });
  const tell = (action: unknown) =>
    desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: sale,
      code: "asset_sold_pending",
      resolution: { action },
    });
  await tell(wrong);
  // Clearing the day takes the sale off the wrong machine by hand, so that the question can be
  // answered anew.
  await entity("fixed_asset", "PATCH", { id: wrong, patch: { disposal_date: null } });
  await tell(right);
  // Both machines were named for this sale at some time. The new price may reach just the one that
  // was named last.
  await desk.correct(sale, priced(2500));
  expect(
    await desk.books.rows(
      "SELECT disposal_amount AS price FROM fixed_asset WHERE id IN ($1, $2) ORDER BY label",
      [wrong, right],
    ),
  ).toEqual([{ price: null }, { price: 2500 }]);
  await remove(sale);
});

const wholesaler = { nom: "Grossiste", registration_number: "732829320" };

test.each([
  [
    "its number is another one",
    { nom: "SCI des Quais", registration_number: "552100554" },
    "552100554",
  ],
  ["it bears none", { nom: "SCI des Quais", registration_number: null }, null],
])(
  "a supplier read with another's number leaves that one's bills alone: %s",
  async (_, sender, siren) => {
    // The first bill opens a record under the wholesaler's number. If that number stayed on it
    // after the correction, the wholesaler's own bill would land there as well, and SCI des Quais
    // would have three pieces.
    const misread = { ...wholesaler, nom: "SCI des Quais" };
    const bill = await desk.invoice({ sender: misread });
    await desk.correct(bill, { sender });
    const others = [await desk.invoice({ sender: wholesaler }), await desk.invoice({ sender })];
    expect(await parties()).toEqual([
      { name: "Grossiste", siren: "732829320", pieces: 1 },
      { name: "SCI des Quais", siren, pieces: 2 },
    ]);
    for (const id of [bill, ...others]) await remove(id);
    expect(await parties()).toEqual([]);
  },
);

test("whom a misread bill has brought goes, unless he is known otherwise", async () => {
  const known = await desk.invoice({ sender: wholesaler });
  const bills = [await desk.invoice({ sender: { nom: "Grosiste" } })];
  const [misread] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM third_party WHERE name = 'Grosiste'",
  );
  // An edit by hand would keep the record alive. Undone, it counts no more, so Grosiste goes as
  // soon as its one bill is corrected.
  const change = { id: misread?.id, patch: { name: "Grossistes" } };
  await undo(desk.books, correlationOf(await entity("third_party", "PATCH", change)));
  await desk.correct(bills[0] ?? "", { sender: wholesaler });
  bills.push(await desk.invoice({ sender: { nom: "Papeterie" } }));
  const [paper] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM third_party WHERE name = 'Papeterie'",
  );
  // This edit is not undone: Papeterie stays with 0 pieces, and has to be deleted on its own
  // below.
  await entity("third_party", "PATCH", { id: paper?.id, patch: { phone: "0102030405" } });
  await desk.correct(bills[1] ?? "", { sender: wholesaler });
  expect(await parties()).toEqual([
    { name: "Grossiste", siren: "732829320", pieces: 3 },
    { name: "Papeterie", siren: null, pieces: 0 },
  ]);
  await entity("third_party", "DELETE", { id: paper?.id });
  for (const id of [known, ...bills]) await remove(id);
});

test("a number that belongs to somebody else is asked about once, or told to who read it", async () => {
  const bills = [
    await desk.invoice({ sender: wholesaler }),
    await desk.invoice({ sender: { nom: "Papeterie" } }),
  ];
  const doubtful = { sender: { ...wholesaler, nom: "Papeterie" } };
  // Files a doubtful bill, expects exactly one question, and answers it with the party of that
  // name. As it insists on being asked, the second call also shows that the earlier answer no
  // longer counts.
  const billOf = async (name: string) => {
    const bill = await desk.invoice(doubtful);
    bills.push(bill);
    const code = "counterparty_ambiguous";
    expect(await desk.questionsOf(bill)).toMatchObject([{ code }]);
    const [party] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM third_party WHERE name = $1",
      [name],
    );
    const resolution = { third_party_id: party?.id };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: bill, code, resolution });
    return bill;
  };
  // Once the name is put right, nobody is asked any more.
  await desk.correct(await billOf("Papeterie"), { sender: wholesaler });
  expect((await parties())[0]).toMatchObject({ name: "Grossiste", pieces: 2 });
  await billOf("Grossiste");
  bills.push(await desk.invoice(doubtful));
  // These are the wholesaler's first bill, the corrected one, the one answered with Grossiste, and
  // the last, which followed that answer unasked.
  expect((await parties())[0]).toMatchObject({ name: "Grossiste", pieces: 4 });

  // A name that nobody knows may be that of a shop, or a new one.
  const renamed = await desk.invoice({ sender: { ...wholesaler, nom: "Halles du Sud" } });
  const [file] = await desk.books.rows<{ extract_json: object }>(
    "SELECT extract_json FROM document JOIN source_file file ON file.id = source_file_id WHERE document.id = $1",
    [renamed],
  );
  const reading = { document_id: renamed, nature: "FACTURE_FOURNISSEUR", ...file };
  // The guillemets hold no-break spaces, written as escapes since an ordinary space would not
  // match.
  expect(await desk.done("document_action", "ANNOTATE", reading, "LLM")).toMatchObject({
    to_check: [expect.stringContaining("celui du tiers «\u00a0Grossiste\u00a0»")],
  });
  for (const id of [...bills, renamed]) await remove(id);
  expect(await parties()).toEqual([]);
});

test("who came to another's record by a misread number has his own once that is put right", async () => {
  const mason = { nom: "Maçon Leroy" };
  // The nine digits at the end of a French VAT number are the company's registration number, here
  // that of the wholesaler. His bill therefore lands in the mason's record, which gets all three.
  const misread = await desk.invoice({ sender: { ...mason, tax_id: "FR39732829320" } });
  const bills = [await desk.invoice({ sender: wholesaler }), await desk.invoice({ sender: mason })];
  expect(await parties()).toMatchObject([{ name: "Maçon Leroy", pieces: 3 }]);
  // Without the number, the wholesaler's bill has to leave for a record of its own, though that
  // bill itself was not touched.
  await desk.correct(misread, { sender: { ...mason, tax_id: null } });
  expect(await parties()).toMatchObject([
    { name: "Grossiste", pieces: 1 },
    { name: "Maçon Leroy", pieces: 2 },
  ]);
  for (const id of [misread, ...bills]) await remove(id);
});

test("whom an own entry has named goes with it", async () => {
  const { id } = await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${desk.year}-05-20`,
    libelle: "Conseil",
    justification: "Devis",
    lignes: [
      { compte: "6226", debit: 55 },
      { compte: "401", credit: 55, tiers_name: "Cabinet Sarda" },
    ],
  });
  // The name stands on a line of the entry and not on the document, so the party counts 0 pieces
  // and still has to go with the entry.
  expect(await parties()).toEqual([{ name: "Cabinet Sarda", siren: null, pieces: 0 }]);
  await remove(String(id));
  expect(await parties()).toEqual([]);
});

test("a supplier who was renamed is known by the name that he prints", async () => {
  const sender = { nom: "Papeterie Lambert" };
  const bills = [await desk.invoice({ sender })];
  const [party] = await desk.books.rows<{ id: string }>("SELECT id FROM third_party");
  // Bills go on printing the old name. It has to lead to the renamed record, or the second bill
  // would open another Papeterie Lambert beside Lambert.
  await entity("third_party", "PATCH", { id: party?.id, patch: { name: "Lambert" } });
  bills.push(await desk.invoice({ sender }));
  expect(await parties()).toEqual([{ name: "Lambert", siren: null, pieces: 2 }]);
  for (const id of bills) await remove(id);
});

test("a customer's record says what the one invoice says that was written to him", async () => {
  const order = {
    buyer_name: "Licht AG",
    issue_date: `${desk.year}-03-10`,
    numbering_prefix: "L",
    lines: [{ description: "Lampe", unit_price: 10 }],
  };
  const german = { buyer_siret: "552 100 554 00013", buyer_vat_number: "DE111111111" };
  const { id } = await desk.done("invoice_action", "CREATE", { ...order, ...german });
  const swiss = { buyer_siret: "732 829 320 00074", buyer_vat_number: "CHE123456789" };
  // The update replaces number, VAT number and country on the record that the first version
  // brought; the SIRET loses its spaces on the way.
  await desk.done("invoice_action", "UPDATE", { ...order, ...swiss, id, buyer_country_code: "CH" });
  const sql = `SELECT registration_number AS siret, vat_number AS vat, country_code
    FROM third_party WHERE name = 'Licht AG'`;
  expect(await desk.books.rows(sql)).toEqual([
    { siret: "73282932000074", vat: "CHE123456789", country_code: "CH" },
  ]);
  await remove(String(id));
});

/**
 * The total due is the sum of the instalments: 1000 in April and in May make 2000. Each holds 10
 * of interest, the rest is capital.
 */
const loan = (amount: number, months = ["04", "05", "06"]) => ({
  type_engagement: "emprunt",
  organisme: "Banque du Port",
  objet: "Prêt",
  date_debut: `${desk.year}-03-01`,
  echeances: months.map((month) => ({
    date_echeance: `${desk.year}-${month}-05`,
    montant_total: amount,
    montant_capital: amount - 10,
    montant_interets: 10,
  })),
});
const due = () =>
  desk.books.rows(
    `SELECT label, total_amount AS total, count(due_date)::int AS parts
     FROM commitment LEFT JOIN commitment_schedule ON commitment_id = commitment.id
     GROUP BY commitment.id ORDER BY label`,
  );

test("a contract makes due what its paper says, as long as it is one and nobody wrote otherwise", async () => {
  const paper = await desk.bring("ENGAGEMENT", loan(10_000));
  await desk.correct(paper, { ...loan(1000, ["04", "05"]), objet: "Prêt four" });
  expect(await due()).toEqual([{ label: "Prêt four", total: 2000, parts: 2 }]);
  await remove(paper);
  expect(await due()).toEqual([]);

  const again = await desk.bring("ENGAGEMENT", loan(1000));
  const annotate = (nature: string, extract_json: object) =>
    desk.done("document_action", "ANNOTATE", { document_id: again, nature, extract_json }, "LLM");
  // A tax notice is no contract, so what it made due goes; read as a contract again, it is
  // recorded anew.
  await annotate("AVIS_FISCAL", { type_impot: "CFE" });
  expect(await due()).toEqual([]);
  await annotate("ENGAGEMENT", loan(1000));
  const [commitment] = await desk.books.rows<{ id: string }>("SELECT id FROM commitment");
  await entity("commitment", "PATCH", { id: commitment?.id, patch: { label: "Four" } });
  await desk.correct(again, loan(900));
  // Three times 900 would be 2700. Since somebody changed the label, the record is his and stays
  // at 3000.
  expect(await due()).toEqual([{ label: "Four", total: 3000, parts: 3 }]);
  await entity("commitment", "DELETE", { id: commitment?.id });
  await remove(again);
});

/**
 * The account's true IBAN, and the one that the papers are misread with. The label shows the last
 * four digits of the first, 0189.
 */
const [own, slip] = ["FR7630006000011234567890189", "FR1420041010050500013M02606"];
const accounts = () =>
  desk.books.rows(
    `SELECT account.label, iban, count(txn.id)::int AS movements
     FROM bank_account account LEFT JOIN bank_transaction txn ON bank_account_id = account.id
     GROUP BY account.id ORDER BY account.label`,
  );

test("an account bears the IBAN that its statement prints, and goes with a paper that is none", async () => {
  const { statement } = await desk.movement("01", -10, slip);
  await desk.correct(statement, { iban: own });
  expect(await accounts()).toEqual([{ label: "Compte 0189", iban: own, movements: 1 }]);
  // Comes in under the misread IBAN again. Once corrected it has to join the account there is, and
  // leave no second one behind.
  const second = await desk.movement("02", -20, slip);
  await desk.correct(second.statement, { iban: own });
  expect(await accounts()).toEqual([{ label: "Compte 0189", iban: own, movements: 2 }]);
  const paper = await desk.movement("03", -30, slip);
  const bill = { nature: "AVIS_FISCAL", extract_json: { type_impot: "CFE" } };
  // A tax notice has no account, so the one opened for the third paper goes. The first two
  // statements stay for the next test.
  await desk.done("document_action", "ANNOTATE", { document_id: paper.statement, ...bill }, "LLM");
  expect(await accounts()).toHaveLength(1);
});

test("an account whose IBAN is changed keeps its statements, and may get the former one back", async () => {
  const [account] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_account");
  for (const iban of [slip, null, own]) {
    await entity("bank_account", "PATCH", { id: account?.id, patch: { iban } });
    expect(await accounts()).toEqual([{ label: "Compte 0189", iban, movements: 2 }]);
  }
});

test("who was named by a bill that was reversed is known by the number on his own", async () => {
  const misread = await desk.invoice({ sender: { nom: "Grossiste" } });
  await desk.approve(misread);
  const reversal = { document_id: misread, date_piece: `${desk.year}-12-31` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  await desk.invoice({ sender: wholesaler });
  // The reversed bill is the one that brought Grossiste. Its correction must neither take the
  // record away nor move the wholesaler's own bill.
  await desk.correct(misread, { sender: { nom: "SCI des Quais" } });
  expect(await parties()).toContainEqual({ name: "Grossiste", siren: "732829320", pieces: 1 });
});

test("equipment that was sent back as a whole leaves the register once both papers are approved", async () => {
  const press = {
    accounting_category: "immo_corporelle_materiel",
    sender: { nom: "Presses Noir" },
    ...priced(6000),
  };
  const bill = await desk.invoice(press);
  const { id } = await entity("fixed_asset", "CREATE", {
    label: "Presse",
    source_doc_id: bill,
    account_code: "2154",
    useful_life_months: 36,
    acquisition_date: `${desk.year}-03-12`,
    acquisition_amount: 6000,
  });
  const isThere = async () =>
    (await desk.books.rows("SELECT 1 FROM fixed_asset WHERE id = $1", [id])).length > 0;
  const note = await desk.invoice({ ...press, is_avoir: true });
  // Approval of the bill alone isn't enough: 6000 - 6000 leaves nothing, and equipment credited in
  // full is removed only when its bill and the credit note are both approved. The check at the
  // start of each round sees it still there before the note's turn.
  for (const piece of [bill, note]) {
    expect(await isThere()).toBe(true);
    await desk.skipPayment(piece);
    await desk.approve(piece);
  }
  expect(await isThere()).toBe(false);
  // Its bill must not ask for the equipment to be recorded again.
  expect(await desk.questionsOf(bill)).toEqual([]);
});
