/*
 * Checks which remarks a return makes, and above all when they stop: once the fact is booked, the
 * amount is told or the case doesn't apply. The remarks are read as text from PREPARE, or from
 * `remarksOn` directly where a period can't be prepared yet. Several tests share one set of books
 * and add to it, so a new booking there can change what a later test finds. Tests that change the
 * settings or need untouched books open their own.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { Database } from "../core/database";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { taxed } from "../testing/monthly-papers";
import { findFiling } from "./filing";
import { loadFacts } from "./load-facts";
import { loadReturn } from "./load-return";
import { remarksOn } from "./remarks";

/**
 * Shared by the tests that don't open books of their own; what one of them books is still there
 * for the next.
 */
let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const us = { nom: "Atelier Lumen" };
/**
 * No VAT in it, so the 900 is also the net amount that the credit note's remark shows below.
 */
const untaxed = { ttc: 900, has_taxes: false };
const operation = (value: string) => ({
  fiscal_categories: [{ category_type: "type_operation_tva", value }],
});

/**
 * Finds a period by the month in which it ends. The default year is read at the time of the call,
 * when `desk` has been opened. An unknown period gives an empty id.
 */
const periodOf = async (type: string, month: string, year = desk.year) =>
  (
    await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = $1 AND to_char(end_date, 'YYYY-MM') = $2",
      [type, `${year}-${month}`],
    )
  )[0]?.id ?? "";

/**
 * Approves whatever waits first, since incomplete books would be refused, then joins the remarks
 * so that one pattern can search them all.
 */
async function remarks(form_code: string, period_id: string): Promise<string> {
  await desk.approveAll();
  const { to_check } = await desk.done("fiscal_action", "PREPARE", { period_id, form_code });
  return (to_check as string[]).join("\n");
}

// The last value says whether the "état récapitulatif" is expected: for services to Germany and
// Ireland, not for those to America or for building work at home. The second case sets `intra_eu`
// without an operation type, to show that the switch is enough. Each case has its own month, so
// that the bills don't meet in one return.
test.each([
  ["01", "a company in Germany", { country_code: "DE" }, operation("prestation_etranger"), true],
  ["02", "one in Ireland, by its switch", { country_code: "IE" }, { intra_eu: true }, true],
  ["03", "one in America", { country_code: "US" }, operation("prestation_etranger"), false],
  ["04", "a builder next door", {}, operation("sous_traitance_btp"), false],
])("month %s: a bill without VAT for %s", async (month, _, place, more, isDeclared) => {
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: month,
    date_facture: `${desk.year}-${month}-10`,
    montants: untaxed,
    sender: us,
    receiver: { nom: `Client ${month}`, ...place },
    ...more,
    accounting_category: "prestation_services",
  });
  const told = await remarks("CA3", await periodOf("TVA", month));
  expect(told.includes("état récapitulatif")).toBe(isDeclared);
});

// Goes from a year that raises none of these questions to one that raises them all, then answers
// them one by one. The final step looks at the next year, which should know the partners without
// being told again.
test("the annual return asks what no paper tells, and who holds the capital only once", async () => {
  const year = await periodOf("EXERCICE", "12");
  const date_piece = `${desk.year}-12-10`;
  const entry = { type_od: "autre", date_piece, libelle: "Décembre", justification: "Essai" };
  // A manager's pay stands in the same box as wages.
  const pay = [
    { compte: "644", debit: 1000 },
    { compte: "512", credit: 1000 },
  ];
  await desk.done("od_manual_action", "CREATE", { ...entry, lignes: pay });
  const before = await remarks("LIASSE_RSI", year);
  // With a manager's pay alone, there is nothing to ask about stock, leasing or paid leave.
  expect(before).not.toMatch(/stock|crédit-bail|congés payés/);
  // Each debit is there to raise a question: goods bought, leasing, wages and a car. The bank line
  // is their sum: 9000 + 3600 + 2000 + 30,000 = 44,600.
  const lignes = [
    { compte: "601", debit: 9000 },
    { compte: "6122", debit: 3600 },
    { compte: "641", debit: 2000 },
    { compte: "2182", debit: 30_000 },
    { compte: "512", credit: 44_600 },
  ];
  await desk.done("od_manual_action", "CREATE", { ...entry, lignes });
  // Dated the first day after the year, so the 900 € may belong to the year being declared.
  await desk.bring("AVOIR_CLIENT", {
    numero_facture: "AV-1",
    date_facture: `${Number(desk.year) + 1}-01-01`,
    montants: untaxed,
    sender: us,
    receiver: { nom: "Musée" },
    accounting_category: "prestation_services",
  });
  const told = await remarks("LIASSE_RSI", year);
  expect(told).toMatch(/stock/);
  expect(told).toMatch(/crédit-bail.*loueur/);
  expect(told).toMatch(/Voitures de tourisme.*case 318/);
  expect(told).toMatch(/congés payés/);
  expect(told).toMatch(/avoirs à faire.*900.€/);
  expect(told).toMatch(/Qui sont les associés/);
  expect(told).toMatch(/pertes des années précédentes/);
  const { to_tell } = await desk.done("fiscal_action", "PREPARE", {
    period_id: year,
    form_code: "LIASSE_RSI",
  });
  // Form and cell in one string, so that a failing comparison can be read at a glance.
  const places = (to_tell as { form_code: string; cell_ref: string }[]).map(
    ({ form_code, cell_ref }) => `${form_code} ${cell_ref}`,
  );
  const partners = ["2033F 903", "2033F 904", "2033F 901", "2033F 902"];
  // The comparison is exact: no other amount is asked for, and the order counts too.
  expect(places).toEqual(["2033D 982", ...partners, "2033G 905"]);
  // They are asked for until it is filed, whoever has prepared it.
  expect(await desk.remarksOf("LIASSE_RSI")).toMatchObject({ to_tell });

  // Counting the stock at the year's end answers the question about it, so the remark must go.
  const stock = [{ compte: "31", montant: 1200 }];
  const counted = { ...entry, type_od: "variation_stock", date_piece: `${desk.year}-12-31`, stock };
  await desk.done("od_manual_action", "CREATE", counted);
  expect(await remarks("LIASSE_RSI", year)).not.toMatch(/stock/);

  // Writes amounts the way a user fills in cells, each under its own form, though the return is
  // prepared as one LIASSE_RSI.
  const tell = (form_code: string, inputs: object[]) =>
    desk.done("fiscal_action", "UPSERT_INPUTS", { period_id: year, form_code, inputs });
  await tell("2033F", [
    { cell_ref: "903", amount: 2 },
    { cell_ref: "904", amount: 100 },
  ]);
  // 0 is an answer: it says that there are no such losses, and silences the remark as any other
  // amount does.
  await tell("2033G", [{ cell_ref: "905", amount: 0 }]);
  await tell("2033D", [{ cell_ref: "982", amount: 0 }]);
  await tell("2033B", [{ cell_ref: "318", amount: 1140 }]);
  const left = await remarks("LIASSE_RSI", year);
  expect(left).not.toMatch(/associés|autre société|pertes|case 318/);
  // The next year got no input of its own, so the 100 in cell 904 can come from this year's answer
  // alone.
  const next = await periodOf("EXERCICE", "12", String(Number(desk.year) + 1));
  const kept = await desk.books.rows(
    `SELECT cell_ref, amount FROM form_cell_values($1, '2033F')
     WHERE amount IS NOT NULL ORDER BY cell_ref`,
    [next],
  );
  expect(kept).toContainEqual({ cell_ref: "904", amount: 100 });
});

const small = "petit_materiel";
const mixer = "immo_corporelle_materiel";

// All three bills come to 1400 without VAT, as 450 + 450 + 500 does. What differs is whether one
// line reaches a notable amount, and whether the owner has decided on it himself.
test.each([
  ["a mixer filed as small equipment", [[small, 1400]], true],
  [
    "as many tools in lines of their own",
    [
      [small, 450],
      [small, 450],
      [small, 500],
    ],
    false,
  ],
  ["a mixer that its owner calls a charge", [[mixer, 1400]], false],
])("the annual return names %s: %j, %s", async (_, lines, isTold) => {
  // Its own books, so that the remark can come from this one bill alone.
  const own = await openBookkeeping();
  const bill = await own.invoice({
    accounting_category: lines[0]?.[0],
    montants: taxed(1400),
    lignes_economiques: lines.map(([accounting_category, montant_ht]) => ({
      accounting_category,
      montant_ht,
      taux_tva: "20.00",
    })),
  });
  // Filed as equipment, the mixer blocks the bill until somebody decides. Answering "expense" is
  // that decision, and the return must not question it again.
  if (lines[0]?.[0] === mixer) {
    await own.done("document_action", "RESOLVE_BLOCKING", {
      document_id: bill,
      code: "immobilisation_pending",
      resolution: { action: "expense" },
    });
  }
  await own.approveAll();
  const [year] = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${own.year}-12-31`],
  );
  const form = { period_id: year?.id, form_code: "LIASSE_RSI" };
  const { to_check } = await own.done("fiscal_action", "PREPARE", form);
  // The amount and the supplier must both be named, or the user couldn't find the bill.
  expect(/1.400.€ de petit matériel.*SCI des Quais/.test(String(to_check))).toBe(isTold);
  await own.books.close();
});

// The instalment of March looks two years back: in 2025 it asks for the tax of 2023. These books
// don't hold that year, so the remark must name it and the form where it stands.
test("an instalment names the tax that it lacks", async () => {
  const first = await periodOf("IS_ACOMPTE", "03");
  const before = Number(desk.year) - 2;
  expect(await remarks("2571", first)).toContain(`l’impôt de ${before} (relevé de solde 2572`);
});

// The server is bought with 4000 of deducted VAT, and the switch to the franchise is told after
// the December return was prepared. The remark must then show up in that return and in no other.
test("who enters the franchise gives a part of the VAT on his equipment back", async () => {
  const own = await openBookkeeping();
  await own.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${own.year}-10-05`,
    libelle: "Serveur",
    justification: "Facture",
    lignes: [
      { compte: "2183", debit: 20_000 },
      { compte: "44562", debit: 4000 },
      { compte: "512", credit: 24_000 },
    ],
  });
  await own.approveAll();
  // Prepares the CA3 of the month that starts on the first, and gives its remarks as one text.
  const told = async (month: string) => {
    const [period] = await own.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
      [`${own.year}-${month}-01`],
    );
    const params = { period_id: period?.id, form_code: "CA3" };
    return String((await own.done("fiscal_action", "PREPARE", params)).to_check);
  };
  // Joins the summaries that the global plan watches, to see whether the remark has found its way
  // there.
  const planned = async () => {
    const { presentation } = await own.books.done("workflow_status", { scope: "global" });
    const { watch } = (presentation as WorkflowPresentation).action_plan;
    return watch.map(({ summary }) => summary).join();
  };
  expect(await told("12")).not.toMatch(/franchise/);
  // Takes effect on the first day of the next year, which makes December the last period with VAT.
  await own.books.done("init_fiscal_config", {
    ...monthlyRegime,
    regime_tva: "FRANCHISE",
    assujetti_tva: false,
    tva_depuis: `${Number(own.year) + 1}-01-01`,
  });
  // The last return was prepared before anybody told. Four years of five are left.
  expect(String((await own.remarksOf("CA3")).to_check)).toMatch(/environ 3\s200\s€.*ligne 15/);
  // Of the 4000 deducted, four fifths are given back: 3200. The plan doesn't repeat it.
  expect(await planned()).not.toMatch(/ligne 15/);
  // November is followed by another month with VAT, so nothing is given back there.
  expect(await told("11")).not.toMatch(/franchise/);
  await own.books.close();
});

// The sale is booked and reversed in the old year, then billed anew on 1 January. The old year
// therefore lacks it until an accrual brings it back.
test("a sale that was billed anew after the year is missing from it until somebody adds it", async () => {
  // One exhibition at 4800 without VAT; the notes are what can tie a new invoice to the one it
  // replaces.
  const bill = async (issue_date: string, notes = "") =>
    (
      await desk.done("invoice_action", "CREATE", {
        buyer_name: "Musée",
        issue_date,
        accounting_category: "prestation_services",
        lines: [{ description: "Exposition", quantity: 1, unit_price: 4800, vat_rate: 20 }],
        notes,
      })
    ).id as string;
  const former = await bill(`${desk.year}-11-15`);
  await desk.approve(former);
  const taken = { document_id: former, date_piece: `${desk.year}-11-15` };
  // Takes the sale out of the year again, so that its turnover lacks the 4800.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
  // The new invoice quotes this number in its notes, so it has to be read back from the stored
  // document.
  const [{ number } = { number: "" }] = await desk.books.rows<{ number: string }>(
    "SELECT metadata->>'invoice_number' AS number FROM document WHERE id = $1",
    [former],
  );
  const next = Number(desk.year) + 1;
  await bill(`${next}-01-01`, `Annule et remplace la facture ${number}`);
  const year = await periodOf("EXERCICE", "12");
  expect(await remarks("LIASSE_RSI", year)).toMatch(/refacturées après sa fin, pour 4.800.€/);
  // Dated the last day of the year and for the same 4800, the accrual puts the sale where it
  // belongs, and the remark has nothing left to say.
  await desk.done("od_manual_action", "CREATE", {
    type_od: "produit_a_recevoir",
    date_piece: `${desk.year}-12-31`,
    libelle: "Exposition du musée",
    justification: "Refacturée en janvier",
    lignes: [
      { compte: "418", debit: 4800 },
      { compte: "706", credit: 4800 },
    ],
  });
  expect(await remarks("LIASSE_RSI", year)).not.toMatch(/refacturées/);
});

// Buys a van, then a car, and looks at five remarks after each step. A last step changes the legal
// form, which ends the tax on cars but raises the question of private use.
test("the tax on cars is asked about with December's VAT, though the year of their purchase is open; vans aren't", async () => {
  const own = await openBookkeeping();
  // Takes a vehicle all the way: invoice, answer on its VAT, entry in the asset register,
  // approval. `cost` stands apart from the net price because it can include the VAT, as with the
  // car: 15,000 × 1.2 = 18,000.
  const buy = async (
    numero_facture: string,
    rule_key: string,
    montant_ht: number,
    cost: number,
  ) => {
    const montants = {
      ttc: montant_ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht, taux_tva: "20.00" }],
    };
    const accounting_category = "immo_corporelle_vehicule";
    const id = await own.invoice({ numero_facture, accounting_category, montants });
    // The rule tells a van from a car; the category is the same for both.
    const resolution = { rule_key, rate: 100 };
    const told = { document_id: id, code: "qualification_pending", resolution };
    await own.done("document_action", "RESOLVE_BLOCKING", told);
    // The asset names the invoice as its source, which ties the register to the booked purchase.
    await own.books.done("entity_action", {
      entity: "fixed_asset",
      action: "CREATE",
      params: {
        label: numero_facture,
        acquisition_date: `${own.year}-03-12`,
        acquisition_amount: cost,
        account_code: "2182",
        useful_life_months: 60,
        source_doc_id: id,
      },
    });
    await own.approveAll();
  };
  // A connection of its own to the same books, to load the facts without going through PREPARE and
  // its refusals.
  const database = new Database(own.books.address);
  // Next year's return can't be prepared yet, when this runs.
  const told = (code: string, type: string, end: string, year = own.year) =>
    database.read(async (tx) => {
      // The period is found by its last day, so the same helper serves months and whole years.
      const sql = "SELECT id FROM period WHERE type = $1 AND end_date = $2";
      const period = await tx.first<{ id: string }>(sql, [type, `${year}-${end}`]);
      const filing = await findFiling(tx, period?.id ?? "", code);
      const { cells } = await loadReturn(tx, filing);
      return remarksOn((await loadFacts(tx, filing, cells)).facts).join();
    });
  // In order: the car tax in December, in next year's December and in November, then the passenger
  // car and its private part in the annual return.
  const remarksOf = async () => [
    /taxe annexe/.test(await told("CA3", "TVA", "12-31")),
    /taxe annexe/.test(await told("CA3", "TVA", "12-31", String(Number(own.year) + 1))),
    /taxe annexe/.test(await told("CA3", "TVA", "11-30")),
    /Voitures de tourisme/.test(await told("LIASSE_RSI", "EXERCICE", "12-31")),
    /part privée/.test(await told("LIASSE_RSI", "EXERCICE", "12-31")),
  ];
  // A van raises none of the five.
  await buy("Fourgon", "vehicule_utilitaire", 20_000, 20_000);
  expect(await remarksOf()).toEqual([false, false, false, false, false]);
  await buy("Berline", "vehicule_tourisme", 15_000, 18_000);
  // The car brings the tax up in both Decembers but not in November, and the annual return
  // mentions the car.
  expect(await remarksOf()).toEqual([true, true, false, true, false]);
  // Who works in his own name is exempt, and drives it in private too.
  const { siren } = monthlyRegime;
  // The same `siren`, so it is still the same company, now under another legal form.
  const owner = { siren, name: "Ana Petit", forme_juridique: "Entrepreneur individuel" };
  await own.books.done("init_company", owner);
  // The tax is gone from both Decembers, the car is still mentioned, and the private part is asked
  // about.
  expect(await remarksOf()).toEqual([false, false, false, true, true]);
  await database.close();
  await own.books.close();
});

// Two payments are told for one February fee. The second is too much for it, so March must name it
// until its own invoice exists. The last part shows that a till gets another question.
test("a client's fee that came before its invoice, and was told for the last one, is named until it is billed", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  // The month gives both the number and the date; the client can be changed for the till below.
  const fee = (month: string, nom = "Mairie") =>
    own.bring("FACTURE_CLIENT", {
      numero_facture: `H-${month}`,
      date_facture: `${own.year}-${month}-01`,
      montants: taxed(1000),
      sender: us,
      receiver: { nom },
      accounting_category: "prestation_services",
    });
  // Puts the whole 1200 on one document, which is what a single fee comes to with its VAT.
  const pay = (doc_id: string, txn_id: string) =>
    own.done("reconciliation_action", "RECONCILE_DOC", {
      doc_id,
      lignes: [{ type: "TXN", txn_id, amount: 1200 }],
    });
  // Keeps the two remarks about payments above the invoice and drops the others, so that the lists
  // can be compared exactly. The end of the month is reckoned from its first day: 1 April + 1
  // month - 1 day = 30 April.
  const told = async (month: string) => {
    await own.approveAll();
    const [period] = await own.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1::date + interval '1 month' - interval '1 day'",
      [`${own.year}-${month}-01`],
    );
    const params = { period_id: period?.id, form_code: "CA3" };
    const { to_check } = await own.done("fiscal_action", "PREPARE", params);
    return (to_check as string[]).filter((remark) =>
      /plus que leurs factures|autre jour/.test(remark),
    );
  };
  const february = await fee("02");
  await pay(february, (await own.movement("02", 1200)).txn_id);
  const { txn_id } = await own.movement("03", 1200);
  // The first payment has already settled the fee, so this one is 1200 more than was billed.
  await pay(february, txn_id);
  // The surplus belongs to the month in which it came in, so February says nothing.
  expect(await told("02")).toEqual([]);
  expect(await told("03")).toEqual([expect.stringMatching(/1.200.€.*\(Mairie H-02\)/)]);
  const march = await fee("03");
  // The same movement is now told for the March fee, and no longer counts as surplus on the
  // February one.
  await pay(march, txn_id);
  expect(await told("03")).toEqual([]);

  // A till has no other sale to bill.
  const closing = await fee("04", "Clients de passage");
  await pay(closing, (await own.movement("04", 1200)).txn_id);
  // Too much again, this time on the closing of a till.
  await pay(closing, (await own.movement("05", 1200)).txn_id);
  // The remark asks about another day instead of a missing invoice, and appears in May, when the
  // second payment came.
  expect(await told("05")).toEqual([expect.stringMatching(/^Des versements.*1.200.€.*autre jour/)]);
});
