/*
 * Checks that the legal form, the tax and the annual regime of a company decide which returns it
 * files, what they ask about and how entries are made. One set of books serves the whole run:
 * become turns the company into another kind, while the entries of earlier tests stay. Tests
 * therefore look at their own months, accounts or remarks, and set the kind they need before
 * anything else. Entries are approved before a return is prepared from them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { FISCAL_YEAR_SQL } from "../../../renderer/session/start/deadlines/fiscal-year-sql";
import { Database } from "../core/database";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { findFiling } from "./filing";
import { formalitySections } from "./formalities";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const { siren } = monthlyRegime;
/**
 * The legal form is set before the tax and the regime.
 */
const become = async (form: string, regime_imposition: string, regime_fiscal: string) => {
  await desk.books.done("init_company", { siren, forme_juridique: form });
  await desk.books.done("init_fiscal_config", { siren, regime_imposition, regime_fiscal });
};

/**
 * Gives an empty id when no exercise ends on 31 December, which the following call would then not
 * find.
 */
const exercise = async () =>
  (
    await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
      [`${desk.year}-12-31`],
    )
  )[0]?.id ?? "";

/**
 * Approves what waits first, so that entries just written count in the return. The remarks are
 * joined into one text for the patterns to search.
 */
const prepare = async (form_code: string, period_id: string) => {
  await desk.approveAll();
  const { to_check } = await desk.done("fiscal_action", "PREPARE", { period_id, form_code });
  return (to_check as string[]).join("\n");
};

/**
 * A positive amount is a debit and a negative one a credit, so the amounts of one call add up to
 * zero: 600 and 1000 against -600 and -1000.
 */
const write = (...lignes: readonly (readonly [account: string, amount: number])[]) =>
  desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${desk.year}-12-10`,
    libelle: "Essai",
    justification: "Essai",
    lignes: lignes.map(([compte, amount]) => ({
      compte,
      ...(amount > 0 ? { debit: amount } : { credit: -amount }),
    })),
  });

// The last column lists the annual forms in alphabetical order, as the query sorts them. The row
// under the micro regime expects none of them.
test.each([
  ["SARL", "IS", "RSI", "2065 DEPOT_COMPTES LIASSE_RSI"],
  ["SASU", "IS", "RN", "2065 DEPOT_COMPTES LIASSE_RN"],
  ["EURL", "IR", "RSI", "DEPOT_COMPTES LIASSE_RSI"],
  ["SNC", "IR", "RSI", "LIASSE_RSI"],
  ["SCI", "IS", "RSI", "2065 LIASSE_RSI"],
  ["Association", "IS", "RSI", "2065 LIASSE_RSI"],
  ["Entrepreneur individuel", "IR", "RN", "LIASSE_RN"],
  ["Entrepreneur individuel", "IR", "MICRO", ""],
])("a %s under %s, %s, files %s", async (form, tax, annual, expected) => {
  await become(form, tax, annual);
  const due = await desk.books.rows<{ code: string }>(
    `SELECT form_code AS code FROM fiscal_obligation
     WHERE period_id = $1 AND form_code ~ '^(2065|DEPOT|LIASSE)' ORDER BY form_code`,
    [await exercise()],
  );
  expect(due.map(({ code }) => code).join(" ")).toBe(expected);
  // What the start plans for years without periods yet.
  const [planned] = await desk.books.rows<{ forms: string[] }>(FISCAL_YEAR_SQL);
  // The plan is made by a query of its own and may list forms in another order, hence the sort
  // before comparing. Both sources have to agree, or a coming year would announce other returns
  // than it then has.
  const forms = planned?.forms.filter((code) => /^(2065|DEPOT|LIASSE)/.test(code)).sort();
  expect(forms?.join(" ")).toBe(expected);
  const annex = { period_id: await exercise(), form_code: "2065BIS" };
  // The annex belongs to the return for corporate tax, so a company under income tax gets an
  // ERROR. That answer is expected here, which is why call is used and not done.
  const { status } = await desk.call("fiscal_action", "PREPARE", annex);
  expect(status).toBe(tax === "IS" ? "OK" : "ERROR");
});

test("under the micro regime equipment that was sold is no turnover", async () => {
  await become("Entrepreneur individuel", "IR", "MICRO");
  // Brings an invoice and a bank movement of the same amount, then matches them, so that the sale
  // is also paid: 1000 net is 1200 with VAT.
  const sell = async (month: string, accounting_category: string, net: number) => {
    const ttc = net * 1.2;
    const detail_ht = [{ montant_ht: net, taux_tva: "20.00" }];
    const doc_id = await desk.bring("FACTURE_CLIENT", {
      numero_facture: month,
      date_facture: `${desk.year}-${month}-02`,
      accounting_category,
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: `Client ${month}` },
      montants: { ttc, has_taxes: true, detail_ht },
    });
    const { txn_id } = await desk.movement(month, ttc);
    const lignes = [{ type: "TXN", txn_id, amount: ttc }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  };
  await sell("04", "prestation_services", 1000);
  await sell("05", "immo_corporelle_materiel", 700);
  await desk.approveAll();
  // The sections are read straight from the function, over a connection that the test opens and
  // closes itself.
  const database = new Database(desk.books.address);
  const period = await exercise();
  const sections = await database.read(async (tx) =>
    formalitySections(tx, await findFiling(tx, period, "REVENU_DIRIGEANT")),
  );
  await database.close();
  const rows = sections.flat().flatMap((one) => (one.kind === "table" ? one.rows : []));
  // Only the service of 1000 is left, without its VAT; the 700 for equipment has no row. Special
  // spaces in the amount are made plain so that the text can be compared.
  expect(rows.map(({ cells }) => cells.at(-1)?.replace(/\s/g, " "))).toEqual(["1 000,00 €"]);
});

test.each([
  ["SCI", "SCI", /revenus fonciers \(2044\)/],
  ["SNC", "BIC", /2042 C PRO/],
])("partners of a %s learn where their part is declared", async (form, kind, told) => {
  await become(form, "IR", "RSI");
  // The kind of activity is set apart from the legal form, and it decides which form the partners
  // are sent to.
  await desk.books.done("init_fiscal_config", { siren, categorie_activite: kind });
  const database = new Database(desk.books.address);
  const period = await exercise();
  const sections = await database.read(async (tx) =>
    formalitySections(tx, await findFiling(tx, period, "REVENU_DIRIGEANT")),
  );
  await database.close();
  expect(JSON.stringify(sections)).toMatch(told);
});

test("gifts, provisions, interest and a loss are asked about where the books show them", async () => {
  await become("SARL", "IS", "RSI");
  await write(["512", 40_000], ["706", -40_000]);
  // A gift of 600 that was paid and a provision of 1000 that wasn't, in one entry.
  await write(["6238", 600], ["6815", 1000], ["512", -600], ["1514", -1000]);
  await write(["661", 1200], ["455", -1200]);
  await write(["641", 5000], ["691", 500], ["421", -5500]);
  await write(["120", 3000], ["457", -3000]);
  const year = await exercise();
  // Form 2572 hangs on the period of the tax balance and the annual forms on the exercise, though
  // both end on the same day.
  const [balance] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'IS_SOLDE' AND end_date = $1",
    [`${desk.year}-12-31`],
  );
  const tax = balance?.id ?? "";
  const tell = (period_id: string, form_code: string, cell_ref: string, amount: number) =>
    desk.done("fiscal_action", "UPSERT_INPUTS", {
      period_id,
      form_code,
      inputs: [{ cell_ref, amount }],
    });

  // The reduction is 60 percent of the gift: 600 gives 360, the amount told for case 35 next.
  expect(await prepare("2572", tax)).toMatch(/don à une association.*600.€.*60.%.*360.€.*case 35/);
  await tell(tax, "2572", "35", 360);
  await tell(year, "2033B", "dons", 600);
  // The remark goes away once both the reduction and the gift were told, each on its own form.
  expect(await prepare("2572", tax)).not.toMatch(/association/);
  await desk.approveAll();
  // Booked after the reduction was told, so that the entry already has the 360 taken off. The
  // annual return below compares itself with this entry.
  await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", { period_id: year });

  const annual = await prepare("LIASSE_RSI", year);
  expect(annual).toMatch(/1.000.€ de provisions.*780/);
  expect(annual).toMatch(/1.200.€ d’intérêts.*247/);
  // What staff get of the profit is no tax, and the reduction is taken off what was booked.
  expect(annual).not.toMatch(/corrigez l’écriture|bénéfice de l’année précédente/);

  expect(await prepare("2065", year)).toMatch(/intérêts.*1.200.€[\s\S]*rémunérations nettes/);
  // The return keeps the cells of its annex under the annex's code; the 3000 are the dividends
  // moved from 120 to 457 above.
  const [annex] = await desk.books.rows<{ paid: number }>(
    `SELECT (payload_json #>> '{2065BIS,dividendes,amount}')::int AS paid
     FROM fiscal_declaration WHERE form_code = '2065'`,
  );
  expect(annex).toEqual({ paid: 3000 });

  // The same books under income tax: nobody carries losses, and this cell is not theirs.
  await become("EURL", "IR", "RSI");
  expect(await prepare("LIASSE_RSI", year)).not.toMatch(/pertes des années/);
  // Under income tax this cell has no rule that applies, so 5 is refused; a zero would have
  // passed.
  const loss = { period_id: year, form_code: "2033B", inputs: [{ cell_ref: "360", amount: 5 }] };
  const refused = await desk.call("fiscal_action", "UPSERT_INPUTS", loss);
  expect(refused.message).toContain("ne concerne pas votre société");

  // What the partner owes for himself is deducted but for a part, on either return.
  await write(["646", 3000], ["2183", 900], ["512", -3900]);
  expect(await prepare("LIASSE_RSI", year)).toMatch(/CSG/);
  await become("EURL", "IR", "RN");
  const normal = await prepare("LIASSE_RN", year);
  expect(normal).toMatch(/CSG/);
  // A computer is no car.
  expect(normal).not.toMatch(/Voitures/);
  // Only the account changes from 2183 to 2182, and that is what brings up the question about
  // cars.
  await write(["2182", 9000], ["512", -9000]);
  expect(await prepare("LIASSE_RN", year)).toMatch(/Voitures/);
});

test("an author's rights and what a company makes for itself bear the VAT that it owes", async () => {
  await become("SARL", "IS", "RSI");
  // The kind of operation also serves as the invoice's number and sender, which keeps the two
  // purchases apart. Neither has VAT on it, so what the boxes show is what the company owes
  // itself.
  const buy = (month: string, value: string) =>
    desk.invoice({
      numero_facture: value,
      date_facture: `${desk.year}-${month}-03`,
      accounting_category: "redevances",
      sender: { nom: value },
      montants: { ttc: 1000, has_taxes: false },
      fiscal_categories: [{ category_type: "type_operation_tva", value }],
    });
  await buy("09", "retenue_auteur");
  await buy("10", "lasm_services");
  await desk.approveAll();
  // Lists the boxes of one month that aren't zero, as "box amount", limited to those that such
  // purchases can touch.
  const boxes = async (month: string) => {
    const cells = await desk.books.rows<{ box: string }>(
      `SELECT cell_ref || ' ' || amount AS box FROM period, form_cell_values(period.id, 'CA3')
       WHERE type = 'TVA' AND to_char(end_date, 'YYYY-MM') = $1 AND amount <> 0
         AND cell_ref ~ '^(A2|08|9B|T7|20)_' ORDER BY cell_ref`,
      [`${desk.year}-${month}`],
    );
    return cells.map(({ box }) => box);
  };
  // The author's rights bear 10 percent, 100 on 1000, in the T7 boxes; the purchase in October
  // bears 20 percent, 200, in the 08 boxes. In both months box 20 has the same tax.
  expect(await boxes("09")).toEqual([
    ...["20_TAXE 100", "A2_BASE_HT 1000", "T7_BASE_HT 1000", "T7_TAXE 100"],
  ]);
  expect(await boxes("10")).toEqual([
    ...["08_BASE_HT 1000", "08_TAXE 200", "20_TAXE 200", "A2_BASE_HT 1000"],
  ]);
});

test("a tax that the company pays for its partner is his debt, and no claim on the State", async () => {
  await become("EURL", "IR", "RSI");
  const { statement, txn_id } = await desk.movement("02", -300);
  const params = { txn_id, category: "impot_benefice", justification: "Relevé" };
  await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  // The 300 that left the bank are a debit on the partner's account 455, as under income tax the
  // tax is his and not the company's.
  expect(await desk.entriesOf(statement)).toMatchObject([{ lines: ["512 -300", "455 300"] }]);
});
