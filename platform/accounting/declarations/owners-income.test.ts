/*
 * Plays through small sets of books and checks what the owner's income paper prints for them. Each
 * test opens its own books, brings in bills, bank movements and manual entries through the desk,
 * settles and approves them, then reads the paper through a separate Database opened on the same
 * address. Payments dated the first of January of the next year decide which year a sum falls in.
 * Several tests set the fiscal configuration again over the same entries, so the order of steps
 * matters: an expectation holds for the settings made last before it.
 */
import { expect, test } from "vitest";
import { Database } from "../core/database";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { comeInJuly } from "../testing/newcomer";
import { amountsToTell } from "./amounts-to-tell";
import { amountIn } from "./cells";
import { findFiling } from "./filing";
import { formalitySections } from "./formalities";
import { loadFacts } from "./load-facts";
import { loadReturn } from "./load-return";
import { takings } from "./owners-income";
import { salesAcross } from "./regime-change";

test("who is taxed on his receipts counts what was paid, without VAT, in the year of its payment", async () => {
  const desk = await openBookkeeping();
  // Two years are read from one set of books: bills are all dated in this one, and some are paid
  // on the first day of the next.
  const { books, year } = desk;
  // Of this year only its first day is past, whenever the tests run.
  const next = String(Number(year) + 1);
  // The whole configuration is sent each time, on top of the monthly regime and IR. A setting
  // given in an earlier call and left out of a later one is therefore not sent again, which is why
  // the calls below repeat the activity.
  const settle = (settings: object) =>
    books.done("init_fiscal_config", { ...monthlyRegime, regime_imposition: "IR", ...settings });
  await settle({ categorie_activite: "BNC" });

  // The name serves as invoice number and as the other party, so the bills don't share a third
  // party. The total is the net at 20 % VAT: 1 000 becomes 1 200. Expectations below are in net
  // amounts, payments in totals.
  const bill = (name: string, category: string, net: number, isSale: boolean) => {
    const [us, other] = [{ nom: "Atelier Lumen" }, { nom: name }];
    return desk.bring(isSale ? "FACTURE_CLIENT" : "FACTURE_FOURNISSEUR", {
      numero_facture: name,
      date_facture: `${year}-03-12`,
      accounting_category: category,
      ...(category === "loyer" && { rent_details: { local_type: "commercial" } }),
      ...(isSale ? { sender: us, receiver: other } : { sender: other, receiver: us }),
      montants: {
        ttc: net * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: net, taux_tva: "20.00" }],
      },
    });
  };
  // The month is cut out of the ISO date, "05" from a tenth of May. The sign tells the direction
  // on the bank movement alone; the line that settles the bill takes the amount without it, so -60
  // is settled as 60.
  const pay = async (doc_id: string, amount: number, on: string) => {
    const { txn_id } = await desk.movement(on.slice(5, 7), amount, undefined, on);
    const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  };
  // His landlord was a customer too, and paid what was left.
  const advice = await bill("Conseil 1", "prestation_services", 1000, true);
  const rent = await bill("Loyer", "loyer", 300, false);
  // One receipt of 840 settles both bills in full: 1 200 owed by him less 360 owed to him. Net of
  // VAT that makes 1 000 received and 300 paid in this year, though the bank shows neither sum.
  const { txn_id } = await desk.movement("04", 840);
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items: [
      { role: "PAYMENT", document_id: advice, amount_eur: 1200 },
      { role: "PAYMENT", document_id: rent, amount_eur: 360 },
    ],
    justification: "Compensation",
  });
  // Billed in March, paid on the first day of the next year. Together with "Livres 2", paid in
  // cash on that day, it makes the 1 300 net that this year's receipts must leave out.
  await pay(await bill("Conseil 2", "prestation_services", 1000, true), 1200, `${next}-01-01`);
  await pay(await bill("Livres 1", "vente_marchandises", 500, true), 600, `${year}-05-10`);
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: await bill("Livres 2", "vente_marchandises", 300, true),
    lignes: [{ type: "CASH", amount: 360, date: `${next}-01-01` }],
  });
  await pay(await bill("Papier", "petit_materiel", 50, false), -60, `${next}-01-01`);
  // The building and its loan don't touch the result, but the 78 of depreciation does. It is a
  // cost that nobody pays, which lets the test tell apart the activities that deduct it from those
  // that don't.
  await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${year}-12-31`,
    libelle: "Atelier et son amortissement",
    justification: "Essai",
    lignes: [
      { compte: "2131", debit: 1560 },
      { compte: "164", credit: 1560 },
      { compte: "6811", debit: 78 },
      { compte: "2813", credit: 78 },
    ],
  });
  await desk.approveAll();

  const database = new Database(books.address);
  // The year is found by the end of its period. Where there is none the id becomes an empty
  // string, so that the types hold without a further check.
  const sectionsOf = (of: string) =>
    database.read(async (tx) => {
      const [{ id = "" } = {}] = await books.rows<{ id: string }>(
        "SELECT id FROM period WHERE type = 'EXERCICE' AND extract(year FROM end_date) = $1",
        [of],
      );
      const sections = await formalitySections(tx, await findFiling(tx, id, "REVENU_DIRIGEANT"));
      return sections.flat();
    });
  // Table rows alone are kept, one string for each. French amounts are printed with no-break
  // spaces, which \s matches too, so the expected texts can be typed with plain ones.
  const printed = async (of: string) =>
    (await sectionsOf(of))
      .flatMap((one) => (one.kind === "table" ? one.rows : []))
      .map(({ cells }) => cells.join(" ").replace(/\s/g, " "));
  // Billed 2 800, of which 1 300 came later; 428 of costs, of which 50 were paid later.
  expect(await printed(year)).toEqual([
    "Résultat d’après les comptes (2033B, case 370) 2 372,00 €",
    "Recettes pas encore encaissées −1 300,00 €",
    "Dépenses pas encore payées 50,00 €",
    "Recettes encaissées, moins les dépenses payées 1 122,00 €",
  ]);
  // What was left out of the first year turns up here: 1 000 and 300 received, less the 50 paid
  // for paper. Nothing is lost or counted twice between the two years.
  expect((await printed(next)).at(-1)).toMatch(/payées 1 250,00/);
  const asksPrivateShare = async () =>
    JSON.stringify(await sectionsOf(year)).includes("part privée");
  expect(await asksPrivateShare()).toBe(true);

  await settle({ categorie_activite: "SCI" });
  // The same books under another activity: 1 500 received less 300 of rent paid. The 78 of
  // depreciation, which lowered the 1 122 above, doesn't come off here.
  expect((await printed(year)).at(-1)).toBe(
    "Loyers encaissés, moins les charges payées 1 200,00 €",
  );

  await settle({ categorie_activite: "BNC", regime_fiscal: "MICRO" });
  // Receipts alone, split by kind: 500 from "Livres 1" and 1 000 from "Conseil 1". The latter
  // counts whole, though the bank only got it less the rent.
  expect(await printed(year)).toEqual([
    "Ventes de marchandises 500,00 €",
    "Prestations de services 1 000,00 €",
  ]);
  // No expense lowers what it is taxed on.
  expect(await asksPrivateShare()).toBe(false);
  const untold = /règlement n’est pas connu ici\s: 1\s300,00\s€/;
  // The sales still unpaid at the end of this year are named there with their sum. In the next
  // year they are settled, so the remark has to be gone.
  expect(JSON.stringify(await sectionsOf(year))).toMatch(untold);
  expect(JSON.stringify(await sectionsOf(next))).not.toContain("n’est pas connu ici");
  expect(await printed(next)).toEqual([
    "Ventes de marchandises 300,00 €",
    "Prestations de services 1 000,00 €",
  ]);

  // Of 2 800 that were billed 1 300 came in the next year, under another regime.
  const BIC = { categorie_activite: "BIC" };
  // Looked up by its first day, which is also the day from which the regime changes below.
  const exercise = async () => {
    const [{ id = "" } = {}] = await books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
      [`${next}-01-01`],
    );
    return id;
  };
  // The later regime is set first and the earlier one second, so that the earlier one is in force
  // when the dated change follows. The other way round, there would be no change left to find at
  // that date.
  const change = async (before: string, after: string) => {
    // Without a day each one was always so.
    for (const regime_fiscal of [after, before]) await settle({ ...BIC, regime_fiscal });
    await settle({ ...BIC, regime_fiscal: after, regime_fiscal_depuis: `${next}-01-01` });
    const id = await exercise();
    return database.read((tx) => salesAcross(tx, id));
  };
  // Before the change sales are taxed when paid, after it when billed. The 1 300 billed in the
  // first year and paid in the second falls under neither rule.
  expect(await change("MICRO", "RSI")).toMatchObject({ never_taxed: 1300, taxed_twice: 0 });
  // The return takes them where it asks for them, and taxes them.
  const period_id = await exercise();
  // Run once before the cells are filled and once after, to compare what is still asked for and
  // what reaches cell 370. It needs the change to RSI just made, so it has to come before the next
  // change.
  const annualReturn = () =>
    database.read(async (tx) => {
      const filing = await findFiling(tx, period_id, "LIASSE_RSI");
      const { cells } = await loadReturn(tx, filing);
      const { facts } = await loadFacts(tx, filing, cells);
      return { asked: amountsToTell(facts), taxed: amountIn(cells, "370") };
    });
  const { asked, taxed } = await annualReturn();
  // Were nothing asked for, this loop would do nothing and the rise of 1 300 expected below would
  // fail. An empty list can't pass unnoticed.
  for (const { cell_ref, form_code } of asked) {
    const inputs = [{ cell_ref, amount: 1300 }];
    await desk.done("fiscal_action", "UPSERT_INPUTS", { period_id, form_code, inputs });
  }
  expect(await annualReturn()).toEqual({ asked: [], taxed: taxed + 1300 });
  // The other way round the same sales are taxed in the first year because they were billed, and
  // in the second because they were paid.
  expect(await change("RSI", "MICRO")).toMatchObject({ never_taxed: 0, taxed_twice: 1300 });
  // Between these two regimes no sale changes its year, so there is no result at all rather than
  // one with two zeros.
  expect(await change("RSI", "RN")).toBeUndefined();
  await database.close();
  await books.close();
});

test("works on a let dwelling come off the rents of the year in which they were paid, the fees of buying it never", async () => {
  const desk = await openBookkeeping();
  const { books, year } = desk;
  const exempt = { assujetti_tva: false, regime_tva: "FRANCHISE" };
  const taxes = { regime_imposition: "IR", categorie_activite: "SCI", ...exempt };
  await books.done("init_fiscal_config", { ...monthlyRegime, ...taxes });
  const rent = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Loyer 04",
    date_facture: `${year}-04-05`,
    accounting_category: "revenus_immeubles",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Nadir Benali" },
    montants: { ttc: 400, has_taxes: false, montant_non_taxable: 400, detail_ht: [] },
  });
  // The bill of 400 is settled twice on purpose: 800 is received for 400 owed, and the paper has
  // to name the tenant for the excess.
  for (const on of [`${year}-04-06`, `${year}-04-08`]) {
    const { txn_id } = await desk.movement("04", 400, undefined, on);
    const lignes = [{ type: "TXN", txn_id, amount: 400 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: rent, lignes });
  }
  // The 8 000 of fees stand in an expense account and lower the book result. If they came off the
  // rents too, the figure below would be −10 500 instead of −2 500.
  await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${year}-02-01`,
    libelle: "Achat de la maison",
    justification: "Acte",
    lignes: [
      { compte: "213", debit: 100_000 },
      { compte: "6227", debit: 8000 },
      { compte: "164", credit: 108_000 },
    ],
  });
  const works = await desk.invoice({
    accounting_category: "immo_agencement",
    rent_details: undefined,
    montants: { ttc: 6600, has_taxes: true, detail_ht: [{ montant_ht: 6000, taux_tva: "10.00" }] },
  });
  // Entered at 6 600, VAT included, as the company is exempt and can't deduct it. The link to the
  // bill ties the asset to its payments.
  const bathroom = {
    label: "Salle de bains",
    acquisition_date: `${year}-03-12`,
    acquisition_amount: 6600,
    account_code: "2181",
    source_doc_id: works,
  };
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: bathroom,
  });
  // Half of it in this year, the rest later.
  const paid = await desk.movement("05", -3300);
  const lignes = [{ type: "TXN", txn_id: paid.txn_id, amount: 3300 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: works, lignes });
  await desk.approveAll();
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${year}-12-31`],
  );
  const period_id = exercise?.id ?? "";
  // Posting adds entries of its own, hence the second approval. The figure below is exactly 800
  // less 3 300, so this depreciation doesn't come off on top of the payment.
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id });
  await desk.approveAll();
  const database = new Database(books.address);
  const printed = async (form = "REVENU_DIRIGEANT") =>
    JSON.stringify(
      await database.read(async (tx) =>
        formalitySections(tx, await findFiling(tx, period_id, form)),
      ),
    );
  // 800 of rent less the half that was paid; returns round their figures.
  const before = await printed();
  expect(before).toMatch(/moins les charges payées","−2\s500,/);
  expect(before).toMatch(/payé de plus.*Nadir Benali.*400,00/);
  expect(await printed("DAS2")).toMatch(/ne déclarez que ses honoraires/);

  // What he had paid twice goes back to him in the next year.
  const back = await desk.movement("01", -400, undefined, `${Number(year) + 1}-01-01`);
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: rent,
    lignes: [{ type: "TXN", txn_id: back.txn_id, amount: 400 }],
  });
  await desk.approveAll();
  // The refund is dated in the next year, yet it lowers the rents of the year in which the excess
  // came in: 400 less 3 300.
  expect(await printed()).toMatch(/moins les charges payées","−2\s900,/);
  await database.close();
  await books.close();
});

test("a tenant's deposit on an open bill never was income, nor equipment on one a cost", async () => {
  const desk = await openBookkeeping();
  const { books, year } = desk;
  const exempt = { assujetti_tva: false, regime_tva: "FRANCHISE" };
  const taxes = { regime_imposition: "IR", categorie_activite: "SCI", ...exempt };
  await books.done("init_fiscal_config", { ...monthlyRegime, ...taxes });
  // The total is the sum of the parts, and each part keeps its own category in the economic lines.
  // The bill as a whole takes the category of the first, so the order of the parts matters.
  const bill = (nature: string, day: string, parts: readonly (readonly [string, number])[]) => {
    const ttc = parts.reduce((sum, [, amount]) => sum + amount, 0);
    const [us, other] = [{ nom: "Atelier Lumen" }, { nom: "Nadir Benali" }];
    const isSale = nature === "FACTURE_CLIENT";
    return desk.bring(nature, {
      numero_facture: day,
      date_facture: `${year}-${day}`,
      accounting_category: parts[0]?.[0],
      ...(isSale ? { sender: us, receiver: other } : { sender: other, receiver: us }),
      montants: { ttc, has_taxes: false, montant_non_taxable: ttc, detail_ht: [] },
      lignes_economiques: parts.map(([accounting_category, montant_ttc]) => ({
        description: accounting_category,
        montant_ttc,
        accounting_category,
      })),
    });
  };
  const pay = async (doc_id: string, amount: number, on: string) => {
    const { txn_id } = await desk.movement(on.slice(5, 7), amount, undefined, on);
    const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  };
  const rent = "revenus_immeubles";
  // Paid out by who manages the flat, less his own bill.
  const let_out = await bill("FACTURE_CLIENT", "11-05", [[rent, 600]]);
  const fee = await bill("FACTURE_FOURNISSEUR", "11-05", [["honoraires", 40]]);
  // The bank shows 560, the 600 of rent less the fee of 40. Both bills are settled in full by it,
  // which matters once costs no longer count.
  const { txn_id } = await desk.movement("11", 560);
  const parts = [
    [let_out, 600],
    [fee, 40],
  ] as const;
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items: parts.map(([document_id, amount_eur]) => ({ role: "PAYMENT", document_id, amount_eur })),
    justification: "Compte rendu de gérance",
  });
  const first = [
    [rent, 500],
    ["depot_garantie_recu", 900],
  ] as const;
  // A bill of 1 400 with two kinds of money in it: 500 of rent and 900 of deposit. It stays open
  // over the end of the year.
  const open = await bill("FACTURE_CLIENT", "12-20", first);
  const tools = [
    ["petit_materiel", 40],
    ["immo_materiel_informatique", 700],
  ] as const;
  const source_doc_id = await bill("FACTURE_FOURNISSEUR", "12-22", tools);
  const computer = {
    label: "Ordinateur",
    acquisition_date: `${year}-12-22`,
    acquisition_amount: 700,
    account_code: "2183",
    source_doc_id,
  };
  const creation = { entity: "fixed_asset", action: "CREATE", params: computer };
  await books.done("entity_action", creation);
  // No payment of this bill is booked in the test, so neither its 40 of small tools nor its 700 of
  // equipment may lower the income.
  await desk.skipPayment(source_doc_id);
  await desk.approveAll();
  const database = new Database(books.address);
  const income = async (of: string) => {
    const [{ id = "" } = {}] = await books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND extract(year FROM end_date) = $1",
      [of],
    );
    const sections = await database.read(async (tx) =>
      formalitySections(tx, await findFiling(tx, id, "REVENU_DIRIGEANT")),
    );
    // Either label may carry the figure, depending on the regime. Without a match the result is
    // undefined, which fails the comparison instead of hiding a missing row.
    const told = /(moins les charges payées|Prestations de services)","([^"]*)"/;
    return told.exec(JSON.stringify(sections))?.[2]?.replace(/\s/g, " ");
  };
  const next = String(Number(year) + 1);
  await pay(open, 1400, `${next}-01-01`);
  await desk.approveAll();
  // This year 600 less 40; the next one 500 of the 1 400 received, as the deposit of 900 is left
  // out.
  expect([await income(year), await income(next)]).toEqual(["560,00 €", "500,00 €"]);
  // Who lets furnished rooms under the micro regime is taxed on all that his tenants paid.
  await books.done("init_fiscal_config", {
    ...monthlyRegime,
    ...taxes,
    categorie_activite: "BIC",
    regime_fiscal: "MICRO",
  });
  // The fee of 40 no longer comes off, so the first year rises to 600. The deposit stays out of
  // the second under this regime too.
  expect([await income(year), await income(next)]).toEqual(["600,00 €", "500,00 €"]);
  await database.close();
  await books.close();
});

test("a micro business's income paper waits for its receipts, and names those whose kind nobody told", async () => {
  const desk = await openBookkeeping();
  const { books, year } = desk;
  const micro = { regime_imposition: "IR", regime_fiscal: "MICRO" };
  const untaxed = { assujetti_tva: false, regime_tva: "FRANCHISE" };
  await comeInJuly(desk, "2015-05-04", { ...micro, ...untaxed });
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${year}-12-31`],
  );
  const filing = { period_id: exercise?.id, form_code: "REVENU_DIRIGEANT" };
  // Asked again after each step, since the answer itself is what is tested: a refusal with its
  // code, or OK.
  const prepared = () => desk.call("fiscal_action", "PREPARE", filing);
  const { txn_id } = await desk.movement("01", 640);
  expect(await prepared()).toMatchObject({ code: "incomplete_books" });
  const item = { role: "DIRECT", amount_eur: 640, metadata: { direct_category: "avant_reprise" } };
  const settlement = { txn_id, items: [item], justification: "Marchés de décembre" };
  await desk.done("reconciliation_action", "CREATE_GROUP", settlement);
  // One sale of goods and one of services, both paid in cash, so the books hold receipts of both
  // kinds beside the 640 that has neither.
  for (const accounting_category of ["vente_marchandises", "prestation_services"]) {
    const sale = await desk.bring("FACTURE_CLIENT", {
      numero_facture: accounting_category,
      date_facture: `${year}-02-01`,
      accounting_category,
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Mme Auray" },
      montants: { ttc: 100, has_taxes: false },
    });
    const lignes = [{ type: "CASH", amount: 100 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: sale, lignes });
  }
  // Everything is explained by now, but the entries aren't approved yet, and that alone still
  // holds the paper back.
  expect(await prepared()).toMatchObject({ code: "incomplete_books" });
  await desk.approveAll();
  expect(await prepared()).toMatchObject({ status: "OK" });
  const database = new Database(books.address);
  const paper = await database.read((tx) => takings(tx, exercise?.id ?? ""));
  expect(JSON.stringify(paper)).toMatch(/640,00\s€ viennent de ventes d’avant ces comptes/);

  // A liberal profession's paper counts its costs too, and is its only return.
  const liberal = { ...micro, regime_fiscal: "RSI", categorie_activite: "BNC" };
  await books.done("init_fiscal_config", { ...monthlyRegime, ...untaxed, ...liberal });
  // Now a payment that nobody explained blocks the paper as the receipt did before. Giving it a
  // category and approving its entry frees it again.
  const rent = await desk.movement("08", -300);
  expect(await prepared()).toMatchObject({ code: "incomplete_books" });
  const spent = { role: "DIRECT", amount_eur: 300, metadata: { direct_category: "loyer" } };
  const told = { txn_id: rent.txn_id, items: [spent], justification: "Cabinet" };
  await desk.done("reconciliation_action", "CREATE_GROUP", told);
  await desk.approveAll();
  expect(await prepared()).toMatchObject({ status: "OK" });
  await database.close();
  await books.close();
});
