/*
 * Checks which remarks on odd VAT a return gives, and when they go away, by playing whole months
 * of bookkeeping. A test opens books of its own and closes them at its end, brings papers and bank
 * movements, books or matches these, approves, then prepares the CA3 return of a month and reads
 * what it asks to check. Several then add what was lacking, such as a credit note, an invoice or a
 * match, and prepare the same return again. Sums rest on 20 % of VAT: a paper that tells no amount
 * is 500 before tax and 600 with it.
 */
import { expect, onTestFinished, test } from "vitest";
import type { SettlementCandidate } from "../records/reconciliation";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { takeOver } from "../testing/former-books";
import { taxed } from "../testing/monthly-papers";
import { playMonths } from "../testing/played-months";
import { asCategory, type Movement, openMovements, statement } from "../testing/tellings";
import { bill, credit, sale } from "../testing/usual-papers";

/**
 * Makes a paper one of services, whose VAT is due or deducted with its payment and not with its
 * invoice.
 */
const ofServices = { accounting_category: "prestation_services" };
/**
 * The number stands beside the party's name in a remark, as in “Mairie V-2”, so the patterns below
 * can tell one party's papers apart.
 */
const numbered = (numero_facture: string) => ({ numero_facture });
/** Of which the books know nothing else. */
const lessDeposit = {
  montants: taxed(1000),
  lignes_economiques: [
    { description: "Comptoir", montant_ht: 1000, taux_tva: "20.00" },
    {
      description: "Acompte versé",
      montant_ht: -300,
      taux_tva: "20.00",
      accounting_category: "acompte_fournisseur",
    },
  ],
};
/** Nothing is left to pay, nor any VAT. */
const allDeposit = {
  montants: taxed(0),
  lignes_economiques: lessDeposit.lignes_economiques.map((line) => ({
    ...line,
    montant_ht: Math.sign(line.montant_ht) * 300,
  })),
};

/**
 * Finds the VAT period by the month it ends in, so “03” is March of the year played. Tests call
 * this again for the same month after something was put right, and count on the remarks being
 * worked out anew.
 */
async function remarksOf({ books, done, year }: Bookkeeping, month: string): Promise<string[]> {
  const [period] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND to_char(end_date, 'YYYY-MM') = $1",
    [`${year}-${month}`],
  );
  const params = { period_id: period?.id, form_code: "CA3" };
  return (await done("fiscal_action", "PREPARE", params)).to_check as string[];
}

/**
 * Books the movements of one statement straight to a category, with no invoice behind them, which
 * is what several signs look for. A movement gets its category by its place, so openMovements has
 * to give them back in the order told.
 */
async function tellStatement(desk: Bookkeeping, told: readonly (readonly [Movement, string])[]) {
  const id = await statement(...told.map(([movement]) => movement)).tell(desk);
  for (const [place, txn] of (await openMovements(desk, id)).entries()) {
    await asCategory(told[place]?.[1] ?? "")(desk, txn);
  }
}

// Odd papers stand beside near ones that mustn't be named: A-1 takes off a deposit with VAT, A-3
// the same without any. A-2 has more VAT than its rate gives, while the 240 of A-4 is 20 % of its
// 1200. So a sign that names too much fails here as well as one that names too little.
test("a month's return names what is odd and changes its VAT, and the next one doesn't", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  for (const paper of [
    bill({ ...numbered("A-1"), ...lessDeposit }),
    bill({
      ...numbered("A-3"),
      sender: { nom: "Sans TVA" },
      montants: { ttc: 1000, has_taxes: false, montant_non_taxable: 1000 },
      lignes_economiques: lessDeposit.lignes_economiques.map(({ taux_tva, ...line }) => line),
    }),
    sale({ ...numbered("V-1"), ...allDeposit }),
    sale({ ...numbered("V-2"), ...ofServices, receiver: { nom: "Mairie" } }),
    // Read with a rate that its own VAT denies.
    bill({
      ...numbered("A-2"),
      sender: { nom: "Carte Europe" },
      montants: {
        ttc: 1200,
        tva: 200,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000, taux_tva: "10.00" }],
      },
    }),
    // One of its rates wasn't read, and a rate of France explains it.
    bill({
      ...numbered("A-4"),
      sender: { nom: "Papier Sud" },
      montants: {
        ttc: 1440,
        tva: 240,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }, { montant_ht: 200 }],
      },
    }),
  ]) {
    await paper.tell(desk);
  }
  // Three of these seven mustn't be named: the 90 taken by the tax office itself, the 700, which
  // is more than the 600 that V-2 owes, and the 900, whose label holds a year but no invoice.
  await tellStatement(desk, [
    [["03-20", "VIR LION FACTOR BORD 7", 240], "affacturage"],
    [["03-21", "VIR TVA FACTURE 12 GARAGE LENOIR", -80], "tva_paiement"],
    [["03-22", "PRLV DGFIP TVA", -90], "tva_paiement"],
    [["03-23", "VIR ANA LE GALL", 600], "emprunt_versement"],
    [["03-24", "VIR ANA LE GALL", 700], "emprunt_versement"],
    [["03-25", "VIR ALBA FA 2026 31", 960], "produit_exceptionnel"],
    [["03-26", "VIR PRIME INNOVATION 2026", 900], "produit_exceptionnel"],
  ]);
  await desk.approveAll();
  // Keeps the sum and the names of a remark and drops its wording. A remark of another form
  // vanishes without a failure: a sum with a space inside, or a word such as “payés” before the
  // bracket, doesn't match.
  const named = (remarks: readonly string[]) =>
    remarks.flatMap((remark) => /: (\S+)\s€ \((.+?)\)\. /.exec(remark)?.slice(1).join(" ") ?? []);
  // The order is that of the kinds of remark, not of the papers. 840 is 240 + 600, two movements
  // under one remark. The 100 of A-2 is its 200 of VAT less the 100 that 10 % of 1000 allows.
  expect(named(await remarksOf(desk, "03"))).toEqual([
    "300 Quincaillerie Merle A-1",
    "300 Librairie du Port V-1",
    "840 VIR LION FACTOR BORD 7 et VIR ANA LE GALL",
    "960 VIR ALBA FA 2026 31",
    "80 VIR TVA FACTURE 12 GARAGE LENOIR",
    "100 Carte Europe A-2",
  ]);
  // Looks up what each name opens: the movement if the entry has one, else the paper by its
  // number. The inner joins lose an entry whose document isn't found, and the comparison then
  // fails on the missing row. The ordinality restores the order of the list, which a join doesn't
  // promise to keep.
  const opened = await desk.books.rows(
    `SELECT one->>'name' AS name, coalesce(txn.label, file.extract_json->>'numero_facture') AS opens
     FROM jsonb_array_elements($1) WITH ORDINALITY AS listed (one, place)
     JOIN document ON document.id = one->>'doc_id' JOIN source_file file ON file.id = source_file_id
     LEFT JOIN bank_transaction txn ON txn.id = one->>'movement' AND document_id = document.id
     ORDER BY place`,
    [JSON.stringify((await desk.remarksOf("CA3")).named)],
  );
  // Seven entries for six remarks, because the two movements behind the 840 are opened apart.
  expect(opened).toEqual([
    { name: "Quincaillerie Merle A-1", opens: "A-1" },
    { name: "Librairie du Port V-1", opens: "V-1" },
    { name: "VIR LION FACTOR BORD 7", opens: "VIR LION FACTOR BORD 7" },
    { name: "VIR ANA LE GALL", opens: "VIR ANA LE GALL" },
    { name: "VIR ALBA FA 2026 31", opens: "VIR ALBA FA 2026 31" },
    { name: "VIR TVA FACTURE 12 GARAGE LENOIR", opens: "VIR TVA FACTURE 12 GARAGE LENOIR" },
    { name: "Carte Europe A-2", opens: "A-2" },
  ]);
  // Nothing has been put right yet, and still April mustn't repeat what belongs to March.
  expect(named(await remarksOf(desk, "04"))).toEqual([]);

  const [advance] = await desk.books.rows<{ txn_id: string; header_id: string }>(
    "SELECT id AS txn_id, header_id FROM bank_transaction WHERE amount = 240",
  );
  // The movement already has an entry from its category, so this is reversed before the match, in
  // the order that the remark itself asks for.
  await desk.done("accounting_action", "REVERSE_ENTRY", { header_id: advance?.header_id });
  const [invoice] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'invoice_number' = 'V-2'",
  );
  const items = [{ role: "PAYMENT", document_id: invoice?.id, amount_eur: 240 }];
  const paid = { txn_id: advance?.txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", paid);
  // The 240 leaves 360 due on V-2, less than the 600 that came in without a paper. The whole
  // remark of 840 goes, and five of the six stay.
  expect(named((await desk.remarksOf("CA3")).to_check)).toHaveLength(5);
});

test("a deposit paid on a quote leaves no odd VAT on an invoice that prints the rest alone", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const paid = statement(["02-12", "VIR QUINCAILLERIE MERLE ACOMPTE", -360]);
  const [txn_id] = await openMovements(desk, await paid.tell(desk));
  // montants comes after the spread so that 700 replaces the 1000 of lessDeposit. The lines still
  // tell 1000 less 300, and the invoice asks for 840.
  const printed = { ...numbered("A-1"), ...lessDeposit, montants: taxed(700) };
  const document_id = await bill(printed).tell(desk);
  const items = [{ role: "PAYMENT", document_id, amount_eur: 360 }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approveAll();
  // 200 is the VAT of the whole 1000: 140 on the 700 printed, and 60 within the 360 paid before.
  // No other 445 account may keep a balance.
  expect(await desk.balances("^445")).toEqual({ 44566: 200 });
  expect(await remarksOf(desk, "03")).not.toContainEqual(expect.stringContaining("Merle"));
});

test("what a supplier gives back is named until its credit note comes, unless the bank refused his debit", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const [lenoir, sud] = [{ nom: "Garage Lenoir" }, { nom: "Papier Sud" }];
  const papers = [
    bill(numbered("A-1")),
    bill({ ...numbered("B-1"), montants: taxed(300), sender: lenoir }),
    bill({ ...numbered("C-1"), ...ofServices, montants: taxed(700), sender: sud }),
  ];
  // Three sums come back and one is to be named. Merle returns 240 of 600. The rejected debit
  // undoes the 360 of Lenoir in full, so that bill is unpaid again. The 120 of Papier Sud is for
  // services, and mustn't join the sum.
  const moved: Movement[] = [
    ["03-15", "VIR QUINCAILLERIE MERLE", -600],
    ["03-16", "PRLV GARAGE LENOIR", -360],
    ["03-17", "VIR PAPIER SUD", -840],
    ["03-25", "VIR QUINCAILLERIE MERLE REMBOURSEMENT", 240],
    ["03-26", "REJET PRLV GARAGE LENOIR", 360],
    ["03-27", "VIR PAPIER SUD REMBOURSEMENT", 120],
  ];
  await playMonths(desk, [{ papers, moved }]);
  const given = expect.stringMatching(/^Remboursements/);
  // Sum and name are checked together, so another refund counted in would break the pattern.
  expect(await remarksOf(desk, "03")).toContainEqual(
    expect.stringMatching(/^Remboursements .* 240.€ \(Quincaillerie Merle A-1\)/),
  );
  // 200 before tax makes 240, as much as was given back. The note is dated in April, yet it ends
  // the remark on March.
  await credit({ ...numbered("A-2"), date_facture: "04-02", montants: taxed(200) }).tell(desk);
  await desk.approveAll();
  expect(await remarksOf(desk, "03")).not.toContainEqual(given);
});

test("goods that are paid in the month before their invoice owe their VAT there, as services do", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const dated = { date_facture: "04-03" };
  const papers = [
    sale({ ...numbered("V-1"), ...dated, montants: taxed(1000) }),
    sale({ ...numbered("V-2"), ...dated, ...ofServices, receiver: { nom: "Mairie" } }),
    sale({
      ...numbered("V-3"),
      ...dated,
      montants: taxed(500),
      receiver: { nom: "Lycée Brizeux" },
    }),
  ];
  const moved: Movement[] = [
    ["03-27", "VIR LIBRAIRIE DU PORT V-1", 1200],
    ["03-28", "VIR MAIRIE V-2", 600],
    ["03-29", "VIR LYCEE BRIZEUX V-3", 240],
  ];
  const { vat } = await playMonths(desk, [{ papers, moved }]);
  // March has 200 for V-1 and 100 for V-2, both paid in full before their April invoices. V-3 had
  // 240 of its 600 paid, and its VAT of 100 stays whole in April.
  expect(vat).toEqual([300, 100]);
  // A part that was paid ahead is only named.
  const paid = expect.stringMatching(/^Marchandises payées avant .* 240.€ \(Lycée Brizeux V-3\)/);
  expect(await remarksOf(desk, "03")).toContainEqual(paid);
  // April counts the VAT of V-3 with its invoice, so there is nothing to name there.
  expect(await remarksOf(desk, "04")).not.toContainEqual(
    expect.stringMatching(/^Marchandises payées/),
  );
});

test("the VAT of a repair is named where its insurer pays the rest, with an excess or not", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const repair = {
    accounting_category: "entretien_reparation",
    repair_details: { vehicle_type: "vu" },
  };
  // The id of Lesage's bill is dropped because that bill stays unmatched: its payment is booked to
  // a category instead.
  const [, document_id] = [
    await bill({ ...numbered("L-1"), ...repair, sender: { nom: "Lesage" } }).tell(desk),
    await bill({ ...numbered("P-1"), ...repair, sender: { nom: "Pontivy" } }).tell(desk),
  ];
  // 100 is just the VAT of a bill of 600, and 150 is that VAT with an excess of 50.
  const paid = statement(["03-20", "LESAGE TVA L-1", -100], ["03-21", "PONTIVY P-1", -150]);
  const [first = "", txn_id = ""] = await openMovements(desk, await paid.tell(desk));
  await asCategory("tva_paiement")(desk, first);
  const items = [{ role: "PAYMENT", document_id, amount_eur: 150 }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approveAll();
  // One situation, two signs: VAT booked without its bill, and a matched bill of which little more
  // than the VAT is paid. Other remarks may stand beside these.
  expect(await remarksOf(desk, "03")).toEqual(
    expect.arrayContaining([
      expect.stringMatching(/^Payé comme TVA .* 100.€ \(LESAGE TVA L-1\)/),
      expect.stringMatching(/^Factures dont seule la TVA .* 150.€ \(Pontivy P-1\)/),
    ]),
  );
});

test.each(["answered", "claimed by the company"])(
  "the VAT of a repair that was paid before its bill came is named in the month of that, until the rest is %s",
  async (way) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    const paid = statement(["03-20", "VIR LESAGE", -100]);
    const [txn_id] = await openMovements(desk, await paid.tell(desk));
    const repair = bill({
      ...numbered("L-1"),
      date_facture: "04-02",
      accounting_category: "entretien_reparation",
      repair_details: { vehicle_type: "vu" },
      sender: { nom: "Lesage" },
    });
    const document_id = await repair.tell(desk);
    const items = [{ role: "PAYMENT", document_id, amount_eur: 100 }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    await desk.approveAll();
    const named = expect.stringMatching(/^Factures dont seule la TVA .* 100.€ \(Lesage L-1\)/);
    // The money left in March, but the bill it falls short of is dated in April, so the remark
    // waits for April's return.
    expect(await remarksOf(desk, "03")).not.toContainEqual(named);
    expect(await remarksOf(desk, "04")).toContainEqual(named);
    if (way === "answered") {
      // The question about the part payment is answered on the document, and no money moves.
      const owed = { document_id, code: "partial_payment", resolution: { action: "keep" } };
      await desk.done("document_action", "RESOLVE_BLOCKING", owed);
    } else {
      // Here the company receives the insurance money itself: 500 is the 600 of the bill less the
      // 100 paid. It comes in May and still ends the remark on April.
      const { txn_id: received } = await desk.movement("05", 500);
      const claim = { txn_id: received, category: "indemnite_assurance", justification: "Relevé" };
      await desk.done("reconciliation_action", "MATCH_DIRECT", claim);
    }
    expect(await remarksOf(desk, "04")).not.toContainEqual(named);
  },
);

test("a bill that was paid while its supplier is owed the same since the former books is named", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // The old debt is 1200 and the payment below 600, so the remark must come without the two being
  // equal: a debt of two such bills is enough.
  const lignes = [
    // Two months.
    { compte: "401", tiers_name: "Nettoyage du Port", credit: 1200 },
    { compte: "512", debit: 1200 },
  ];
  const balances = { date_piece: `${desk.year}-03-01`, lignes };
  // Approved before the bill and its payment are brought, so the old debt is already on the books
  // when these are matched.
  await desk.approve(await desk.bring("OPENING_BALANCES", balances));
  const next = { ...numbered("N-3"), ...ofServices, sender: { nom: "Nettoyage du Port" } };
  const document_id = await bill({ ...next, date_facture: "03-31" }).tell(desk);
  const { txn_id } = await desk.movement("03", -600);
  const items = [{ role: "PAYMENT", document_id, amount_eur: 600 }];
  const paid = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", paid);
  await desk.approveAll();
  // The payment settles the new bill in full, and the remark comes all the same, since the 600 may
  // have been meant for an older one.
  expect(await remarksOf(desk, "03")).toContainEqual(
    expect.stringMatching(/même somme.*600.€ \(Nettoyage du Port N-3\)/),
  );
});

test.each(["balances", "another program’s entries"])(
  "what a customer pays beyond his debt of before may be for a sale that lacks: known by %s",
  async (kept) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    // Either way Mairie owes 1200 from before: as a bare balance on 411, or as a sale of 1000 with
    // 200 of VAT among the former entries. The same remark has to follow from both.
    if (kept === "balances") {
      const lignes = [
        { compte: "411", tiers_name: "Mairie", debit: 1200 },
        { compte: "101", credit: 1200 },
      ];
      const balances = { date_piece: `${desk.year}-03-01`, lignes };
      await desk.approve(await desk.bring("OPENING_BALANCES", balances));
    } else await takeOver(desk, [["0228 VE", "411 Mairie 1200", "707 -1000", "44571 -200"]]);
    await playMonths(desk, [{ papers: [], moved: [["03-10", "VIR MAIRIE", 1560]] }]);
    // 1560 less the 1200 owed leaves 360 that no old debt explains.
    expect(await remarksOf(desk, "03")).toContainEqual(
      expect.stringMatching(/^Payé au-delà.* 360.€ \(VIR MAIRIE\)/),
    );
    // Its invoice ends what he is owed.
    await sale({ montants: taxed(300), receiver: { nom: "Mairie" } }).tell(desk);
    // The sale is 300 before tax and 360 with it, just the surplus. Nobody matches it by hand in
    // this test.
    await desk.approveAll();
    expect(String(await remarksOf(desk, "03"))).not.toContain("Payé au-delà");
  },
);

test("what came in for sales of before is named where the former books show nobody who owes it, and no deposit that they hold under another name", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // The former books hold a deposit of 240 with its VAT under ROUX, and 500 on 411 with no name.
  await takeOver(desk, [
    ["0215 BQ", "512 240", "4191 ROUX -200", "44571 -40"],
    ["0228 VE", "411 500", "707 -500"],
  ]);
  const [bought, paid] = lessDeposit.lignes_economiques;
  // Both totals and lines follow the deposit: 300 gives 700 before tax, from lines of 1000 and
  // -300.
  const lessOf = (deposit: number) => ({
    montants: taxed(1000 - deposit),
    lignes_economiques: [bought, { ...paid, montant_ht: -deposit }],
  });
  for (const [number, nom, deposit] of [
    ["V-1", "M. et Mme Roux", 200],
    ["V-2", "Mairie", 300],
  ] as const) {
    await sale({ ...numbered(number), ...lessOf(deposit), receiver: { nom } }).tell(desk);
  }
  await tellStatement(desk, [
    [["03-05", "VIR DURAND", 500], "avant_reprise"],
    [["03-12", "VIR THOMAS", 1100], "avant_reprise"],
  ]);
  await desk.approveAll();
  // V-1 is not in the sum of deposits, as its 200 is found under ROUX though the invoice says “M.
  // et Mme Roux”. The 500 of DURAND equals the nameless balance on 411, while the 1100 of THOMAS
  // has nothing behind it.
  expect(await remarksOf(desk, "03")).toEqual(
    expect.arrayContaining([
      expect.stringMatching(/^Acomptes déduits de ventes.* 300.€ \(Mairie V-2\)/),
      expect.stringMatching(/^Reçu pour des ventes d’avant.* 1.100.€ \(VIR THOMAS\)/),
    ]),
  );
});

test("VAT that was paid back is named until the return of its credit asks for it", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await bill().tell(desk);
  await desk.approveAll();
  const [march] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND end_date = $1",
    [`${desk.year}-03-31`],
  );
  // Prepares March's return and submits it. It runs twice, and regenerate has the second run build
  // the return again with the input added in between.
  const file = async () => {
    const params = { ...march, form_code: "CA3", regenerate: true };
    const { declaration_id } = await desk.done("fiscal_action", "PREPARE", params);
    await desk.done("fiscal_action", "SUBMIT", { declaration_id });
    await desk.approveAll();
  };
  // The one bill leaves a credit of 100, and this first return doesn't ask for it back.
  await file();
  await tellStatement(desk, [
    [["04-15", "VIR DGFIP REMB TVA", 100], "remboursement_tva"],
    // Asked for by the accountant of before.
    [["04-16", "VIR DGFIP REMB TVA OCTOBRE", 70], "remboursement_tva"],
  ]);
  await desk.approveAll();
  // The pattern fits the 100 alone, so adding the 70 to it would fail.
  const named = expect.stringMatching(/^Crédit de TVA remboursé.* 100.€ \(VIR DGFIP REMB TVA\)/);
  expect(await remarksOf(desk, "04")).toContainEqual(named);
  // The request goes into March's return, where the credit arose, not into April's, where the
  // money came. April's remark ends once March is filed again.
  const inputs = [{ cell_ref: "26_TAXE", amount: 100 }];
  await desk.done("fiscal_action", "UPSERT_INPUTS", { ...march, form_code: "CA3", inputs });
  await file();
  expect(await remarksOf(desk, "04")).not.toContainEqual(named);
});

test("what was paid too much and taken off the next bill is named with that one, whose VAT waits for it", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const museum = { nom: "Musée" };
  // Paid too much are 600 to Merle, by paying A-1 twice, 100 by the Librairie on V-1, and 60 by
  // the museum on both V-2 and V-4. To take these up, A-3 owes 600, V-3 has 100 left after its
  // 500, and V-5 is 60.
  const invoices = [
    bill({ ...numbered("A-1"), ...ofServices, date_facture: "02-10" }),
    sale({ ...numbered("V-1"), ...ofServices, date_facture: "02-10" }),
    sale({ ...numbered("V-2"), ...ofServices, date_facture: "02-11", receiver: museum }),
    bill({ ...numbered("A-3"), ...ofServices, date_echeance: "03-31" }),
    sale({ ...numbered("V-3"), ...ofServices, date_facture: "03-13" }),
    sale({ ...numbered("V-4"), ...ofServices, date_facture: "02-12", receiver: museum }),
    // He took off one of two such sums.
    sale({
      ...{ ...numbered("V-5"), ...ofServices, date_facture: "02-13", receiver: museum },
      ...{ montants: taxed(50), date_echeance: "02-25" },
    }),
  ];
  const ids: string[] = [];
  // Told one after another, so the ids keep the order of invoices, from which the names below take
  // them by place.
  for (const invoice of invoices) ids.push(await invoice.tell(desk));
  const [bought, sold, other, nextBought = "", nextSold = "", another] = ids;
  const paid = [
    [["02-12", "VIR MERLE", -600], bought],
    [["02-20", "VIR MERLE", -600], bought],
    [["02-21", "VIR LIBRAIRIE", 700], sold],
    [["02-22", "VIR MUSEE", 660], other],
    [["02-23", "VIR MUSEE", 660], another],
    [["03-20", "VIR LIBRAIRIE", 500], nextSold],
  ] as const;
  const movements = await openMovements(
    desk,
    await statement(...paid.map(([movement]) => movement)).tell(desk),
  );
  for (const [place, txn_id] of movements.entries()) {
    // The amount is given without its sign, for money in and out alike.
    const [[, , amount], document_id] = paid[place] ?? [[], undefined];
    const items = [{ role: "PAYMENT", document_id, amount_eur: Math.abs(amount ?? 0) }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
  await desk.approveAll();
  const named = async (month: string) =>
    (await remarksOf(desk, month)).flatMap(
      (remark) =>
        /^(Des clients|Factures encore dues).*? (\d+)\s€.*?\((.+?)\)/
          .exec(remark)
          ?.slice(1)
          .join(" ") ?? [],
    );
  // V-5 takes up one of the museum's two surpluses of 60. The other is named with the 100 of V-1,
  // which makes 160.
  expect(await named("02")).toEqual([
    "Des clients 160 Librairie du Port V-1 et Musée V-4",
    "Factures encore dues 60 Musée V-5",
  ]);
  // The query has no filter and relies on February's declaration being the sole one, so it has to
  // run before March is prepared.
  const [{ id: declaration_id } = { id: "" }] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM fiscal_declaration",
  );
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  // 700 is the 600 of A-3 and the 100 still due on V-3.
  expect(await named("03")).toEqual([
    "Factures encore dues 700 Quincaillerie Merle A-3 et Librairie du Port V-3",
  ]);
  for (const doc_id of [nextBought, nextSold]) {
    const found = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", { doc_id });
    // The surplus has to be the first candidate, and its whole amount is matched. An empty list
    // would throw here.
    const [{ txn_id, amount_eur: amount }] = found.candidates as [SettlementCandidate];
    const lignes = [{ type: "TXN", txn_id, amount }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  }
  await desk.approveAll();
  expect(await named("03")).toEqual([]);
  // The month that was filed stays as it was, and the museum still owes its last invoice.
  expect(await desk.balances("^445[678]")).toEqual({ 4458: -10, 44566: 100, 44571: -100 });
});
