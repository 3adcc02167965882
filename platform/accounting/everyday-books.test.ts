/*
 * Books two months of a small company from its documents and bank statement, then compares the
 * whole journal and two VAT returns with hand-written results. The tables at the top hold
 * documents and movements with days but no year, and refer to each other by invoice number or
 * short name. Helpers bring them in and collect the document ids in one map, which then ties each
 * movement to what it paid. All tests share one desk, and the VAT returns read what the first test
 * booked, so they can't run without it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const taxed = (ttc: number, ...detail: readonly (readonly [ht: number, rate: string])[]) => ({
  ttc,
  has_taxes: true,
  detail_ht: detail.map(([montant_ht, taux_tva]) => ({ montant_ht, taux_tva })),
});
const untaxed = (ttc: number) => ({ ttc, has_taxes: false });
/**
 * A negative montant_ht takes off a down payment already billed: 1000 and -300 leave 700 before
 * tax.
 */
const line = (montant_ht: number, accounting_category: string) => ({
  montant_ht,
  taux_tva: "20.00",
  accounting_category,
});

/** Day, other party, category, amounts. */
type Invoice = readonly [string, string, string, object, object?];

/**
 * The totals must agree with their details. FA-1 is 700 plus 140 of VAT, 840 in all; Z-1 mixes two
 * rates, 1200 plus 105.50, which makes 1305.50.
 */
const sales: Readonly<Record<string, Invoice>> = {
  "AC-1": ["01-12", "Mairie de Sète", "prestation_services", taxed(360, [300, "20.00"])],
  "FA-1": [
    "02-20",
    "Mairie de Sète",
    "prestation_services",
    taxed(840, [700, "20.00"]),
    {
      lignes_economiques: [line(1000, "prestation_services"), line(-300, "acompte_fournisseur")],
    },
  ],
  "Z-1": ["01-31", "Comptoir", "vente_marchandises", taxed(1305.5, [1000, "20.00"], [100, "5.50"])],
};

const abroad = (country_code: string, more: object) => ({ country_code, ...more });
/**
 * US-9 is 200 dollars at 0.9, so it is booked at 180 euros with 36 of VAT both owed and deducted.
 * SZ-1 does the same with 200 of import VAT. ME-2 bills 3000 of works less the 1000 that ME-1
 * asked for ahead.
 */
const purchases: Readonly<Record<string, Invoice>> = {
  "SZ-1": [
    "01-10",
    "Shenzhen Lamps",
    "achat_marchandises",
    untaxed(1000),
    abroad("CN", {
      fiscal_categories: [{ category_type: "type_operation_tva", value: "importation" }],
    }),
  ],
  "US-9": [
    "01-06",
    "Cloudy",
    "abonnement_logiciel",
    untaxed(200),
    abroad("US", { reverse_charge: true, devise: "USD", booking_rate: 0.9 }),
  ],
  "ME-1": ["01-18", "Menuisier", "immo_agencement", taxed(1200, [1000, "20.00"])],
  "ME-2": [
    "02-15",
    "Menuisier",
    "immo_agencement",
    taxed(2400, [2000, "20.00"]),
    { lignes_economiques: [line(3000, "immo_agencement"), line(-1000, "acompte_fournisseur")] },
  ],
};

/**
 * The payslip has to add up: 2000 gross less 440 and 60 gives the 1500 paid out, while 440 and 800
 * together make the 1240 that the bank later pays to URSSAF. The two FRAIS were not paid from the
 * bank, so no movement below refers to them.
 */
const others: Readonly<Record<string, readonly [nature: string, data: object]>> = {
  hotel: [
    "FRAIS",
    {
      date_frais: "01-20",
      emetteur: "Hôtel du Lac",
      accounting_category: "hebergement",
      settlement_channel: "manager_personal_455",
      montants: taxed(110, [100, "10.00"]),
    },
  ],
  stamps: [
    "FRAIS",
    {
      date_frais: "01-22",
      emetteur: "Tabac",
      accounting_category: "postaux",
      settlement_channel: "company_cash_530",
      montants: untaxed(12.5),
    },
  ],
  pay: [
    "BULLETIN_PAIE",
    {
      periode: "01-31",
      employe: "Léo Roux",
      salaire_brut: 2000,
      cotisations_salariales: 440,
      cotisations_patronales: 800,
      prelevement_source: 60,
      net_a_payer: 1500,
    },
  ],
  cfe: ["AVIS_FISCAL", { type_impot: "CFE", date_emission: "02-10", montant_a_payer: 315 }],
};

/** What the bank tells, and what it was for: a piece, or categories with their part. */
const bank: readonly (readonly [string, string, number, string | Record<string, number>])[] = [
  ["01-09", "CB CLOUDY", -184, "US-9"],
  ["01-20", "VIR MENUISIER", -1200, "ME-1"],
  ["01-22", "VIR ACOMPTE MAIRIE", 360, "AC-1"],
  ["01-31", "VIR SALAIRE", -1500, "pay"],
  ["02-01", "REMISE CARTES", 1290.5, "Z-1"],
  ["02-05", "PRET ECHEANCE 3", -512.34, { emprunt_versement: 480, interets: 32.34 }],
  ["02-10", "URSSAF", -1240, { urssaf: 1240 }],
  ["02-12", "DGFIP PRELEVEMENT SOURCE", -60, { prelevement_obligatoire: 60 }],
  ["02-15", "DGFIP ACOMPTE IS", -800, { impot_benefice: 800 }],
  ["02-22", "CB COURSES PRIVEES", -80, { remboursement_cca: 80 }],
  ["02-25", "DGFIP CFE", -315, "cfe"],
  ["02-26", "VIR SOLDE MAIRIE", 840, "FA-1"],
  ["02-27", "VIR SOLDE MAIRIE ENCORE", 840, "FA-1"],
];

/** Debits count up, credits down. */
const journal = `
01-06 AC Cloudy US-9: 651 180, 44566 36, 44571 -36, 401 -180
01-09 BQ CB CLOUDY: 512 -184, 401 180, 656 4
01-10 AC Shenzhen Lamps SZ-1: 607 1000, 44566 200, 44571 -200, 401 -1000
01-12 VE Mairie de Sète AC-1: 4191 -300, 4458 -60, 411 360
01-18 AC Menuisier ME-1: 238 1000, 4458 200, 404 -1200
01-20 AC Hôtel du Lac: 6256 110, 401 -110
01-20 BQ VIR MENUISIER: 512 -1200, 404 1200, 44562 200, 4458 -200
01-20 OD Règlement Hôtel du Lac: 455 -110, 401 110
01-22 AC Tabac: 626 12.5, 401 -12.5
01-22 BQ VIR ACOMPTE MAIRIE: 512 360, 411 -360, 44571 -60, 4458 60
01-22 CA Règlement Tabac: 530 -12.5, 401 12.5
01-31 BQ VIR SALAIRE: 512 -1500, 421 1500
01-31 PA Léo Roux: 641 2000, 645 800, 431 -1240, 4421 -60, 421 -1500
01-31 VE Comptoir Z-1: 707 -1100, 44571 -200, 44571 -5.5, 411 1305.5
02-01 BQ REMISE CARTES: 512 1290.5, 411 -1305.5, 627 15
02-05 BQ PRET ECHEANCE 3: 512 -512.34, 164 480, 661 32.34
02-10 BQ URSSAF: 512 -1240, 431 1240
02-10 OD CFE: 63511 315, 447 -315
02-12 BQ DGFIP PRELEVEMENT SOURCE: 512 -60, 4421 60
02-15 AC Menuisier ME-2: 2181 3000, 238 -1000, 4458 400, 404 -2400
02-15 BQ DGFIP ACOMPTE IS: 512 -800, 444 800
02-20 VE Mairie de Sète FA-1: 706 -1000, 4191 300, 4458 -140, 411 840
02-22 BQ CB COURSES PRIVEES: 512 -80, 455 80
02-25 BQ DGFIP CFE: 512 -315, 447 315
02-26 BQ VIR SOLDE MAIRIE: 512 840, 411 -840, 44571 -140, 4458 140
02-27 BQ VIR SOLDE MAIRIE ENCORE: 512 840, 411 -840`;

/**
 * Reads desk, so it can be called only once beforeAll has opened the books; the tables above
 * therefore keep bare days.
 */
const inYear = (day: string) => `${desk.year}-${day}`;

/**
 * Returns the document ids by invoice number, which is how the bank table and the later steps find
 * them.
 */
async function bringInvoices(): Promise<Map<string, string>> {
  const us = { nom: "Atelier Lumen" };
  const ids = new Map<string, string>();
  for (const [side, invoices] of Object.entries({ CLIENT: sales, FOURNISSEUR: purchases })) {
    for (const [number, [day, nom, accounting_category, montants, more]] of Object.entries(
      invoices,
    )) {
      // The two down payments are told by their number; together with the side this gives
      // ACOMPTE_CLIENT for AC-1 and ACOMPTE_FOURNISSEUR for ME-1.
      const kind = number === "AC-1" || number === "ME-1" ? "ACOMPTE" : "FACTURE";
      // The country belongs to the other party, so it is taken out here; what remains is laid over
      // the document itself. Invoices without extras count as French.
      const { country_code = "FR", ...details } = { ...more } as { country_code?: string };
      const party = { nom, country_code };
      const id = await desk.bring(`${kind}_${side}`, {
        numero_facture: number,
        date_facture: inYear(day),
        accounting_category,
        montants,
        ...(side === "CLIENT" ? { sender: us, receiver: party } : { sender: party, receiver: us }),
        ...details,
      });
      ids.set(number, id);
    }
  }
  return ids;
}

async function bringOthers(ids: Map<string, string>): Promise<void> {
  for (const [name, [nature, data]] of Object.entries(others)) {
    // Only keys that start with date or periode get the year, such as date_frais and periode;
    // amounts and names pass unchanged.
    const dated = Object.entries(data).map(([key, value]) => [
      key,
      /^(date|periode)/.test(key) ? inYear(value) : value,
    ]);
    ids.set(name, await desk.bring(nature, Object.fromEntries(dated)));
  }
}

/**
 * Tells for each movement what it was for. The statement must have been brought in first, since
 * the movements are read back from the database, and ids must already hold every piece that the
 * bank table names.
 */
async function explainMovements(ids: ReadonlyMap<string, string>): Promise<void> {
  const found = await desk.books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_transaction",
  );
  for (const [, label, amount, reason] of bank) {
    // Movements are matched by their exact label alone, so no two rows of the bank table may share
    // one. That is why the second payment of FA-1 has a label of its own.
    const txn_id = found.find((movement) => movement.label === label)?.id;
    const document_id = typeof reason === "string" ? ids.get(reason) : undefined;
    // US-9 is reconciled from the document's side: 184 left the bank for a debt of 180, and the
    // journal expects the other 4 on account 656. The movement is negative, hence -amount.
    const params =
      reason === "US-9"
        ? { doc_id: document_id, lignes: [{ type: "TXN", txn_id, amount: -amount }] }
        : { txn_id, justification: "Relevé", items: itemsOf(amount, reason, document_id) };
    const action = reason === "US-9" ? "RECONCILE_DOC" : "CREATE_GROUP";
    await desk.done("reconciliation_action", action, params);
  }
}

/**
 * Categories become one DIRECT item each, and their parts add up to the movement: 480 and 32.34
 * for the loan payment of 512.34. A piece becomes one PAYMENT of the movement's size, except for
 * Z-1, where 1305.50 less a fee of 15 gives the 1290.50 received.
 */
function itemsOf(amount: number, reason: string | Record<string, number>, document_id?: string) {
  if (typeof reason !== "string") {
    return Object.entries(reason).map(([direct_category, amount_eur]) => ({
      role: "DIRECT",
      amount_eur,
      metadata: { direct_category },
    }));
  }
  const paid = { role: "PAYMENT", document_id, amount_eur: Math.abs(amount) };
  // The bank keeps its commission on card payments.
  return reason === "Z-1"
    ? [
        { ...paid, amount_eur: 1305.5 },
        { role: "FEE", amount_eur: -15 },
      ]
    : [paid];
}

test("two months of a small company are booked as its accountant would", async () => {
  const ids = await bringInvoices();
  await bringOthers(ids);
  // The 3000 are the whole works before tax, down payment included, as in the first line of ME-2.
  // Its id is needed as the source, so the invoices come first.
  const counter = {
    label: "Comptoir en chêne",
    acquisition_date: inYear("02-15"),
    acquisition_amount: 3000,
    account_code: "2181",
    useful_life_months: 120,
    source_doc_id: ids.get("ME-2"),
  };
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: counter,
  });
  // A statement gives amounts without sign, so the sign of each row moves into sens.
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: bank.map(([day, libelle, amount]) => ({
      type: "MOUVEMENT",
      date_operation: inYear(day),
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  await explainMovements(ids);
  // No movement in the bank table pays these two.
  for (const unpaid of ["SZ-1", "ME-2"]) await desk.skipPayment(ids.get(unpaid) ?? "");
  await desk.approveAll();

  // Each entry becomes one line of text in the form of the journal above. Debit less credit gives
  // the sign, trim_scale drops trailing zeros so that 110.00 reads 110, and the "C" collation
  // keeps the order of labels independent of the database's language.
  const entries = await desk.books.rows<{ text: string }>(
    `SELECT to_char(entry_date, 'MM-DD ') || journal_code || ' ' || header.label || ': ' ||
       string_agg(account_code || ' ' || trim_scale(debit - credit), ', ' ORDER BY line_no) AS text
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE decision = 'APPROVED' GROUP BY header.id
     ORDER BY entry_date, journal_code, header.label COLLATE "C"`,
  );
  // The expected text starts with a line break, hence the one put in front here.
  expect(`\n${entries.map(({ text }) => text).join("\n")}`).toBe(journal);
});

// January owes 296 at 20 %, 6 at 5.5 % and 200 on the import, 502 in all. Deducting 436, which is
// 200 for the joiner, 200 for the import and 36 for the software, leaves 66. The hotel's VAT is
// not deducted, as its 110 are booked whole. In February the 400 on ME-2 stay out because it is
// unpaid.
test.each([
  [
    "01",
    {
      A1_BASE_HT: 1400, // down payment 300, counter 1 100
      A3_BASE_HT: 180, // software from America
      A4_BASE_HT: 1000, // lamps from China
      "08_BASE_HT": 1480,
      "08_TAXE": 296,
      "09_BASE_HT": 100,
      "09_TAXE": 6,
      I1_BASE_HT: 1000,
      I1_TAXE: 200,
      importations: 200,
      "16_TAXE": 502,
      "19_TAXE": 200, // paid ahead to the joiner
      "20_TAXE": 236,
      "23_TAXE": 436,
      "24_TAXE": 200,
      TD_TAXE: 66,
      "28_TAXE": 66,
      "32_TAXE": 66,
    },
  ],
  [
    "02",
    {
      A1_BASE_HT: 700, // once, though it was paid twice
      "08_BASE_HT": 700,
      "08_TAXE": 140,
      "16_TAXE": 140,
      TD_TAXE: 140, // works are deducted once they are paid
      "28_TAXE": 140,
      "32_TAXE": 140,
    },
  ],
])("the VAT return of month %s", async (month, expected) => {
  // Cells at zero are left out, so an amount in a cell that is not expected fails the test as
  // well.
  const cells = await desk.books.rows<{ cell_ref: string; amount: number }>(
    `SELECT cell_ref, amount FROM period, form_cell_values(period.id, 'CA3')
     WHERE type = 'TVA' AND start_date = $1 AND amount <> 0`,
    [inYear(`${month}-01`)],
  );
  expect(Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]))).toEqual(
    expected,
  );
});
