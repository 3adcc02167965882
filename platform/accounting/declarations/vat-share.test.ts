/*
 * Runs monthly VAT returns on one set of books to see when the seller is asked for the share of
 * VAT he deducts, and what his answer changes in the return and in the entry that settles it.
 * Sales and purchases are brought in as invoices, then `prepare` approves them and draws up the
 * return of that month. The books are opened once, so what one step writes stays for the next. The
 * second test moves the first day with VAT to June, which would leave January to March before it:
 * it has to come last.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { AmountToTell } from "../records/declarations";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * `more` is spread last, so it can replace the number and the receiver: two sales of one category
 * in a month would otherwise bear the same number.
 */
const sale = (month: string, accounting_category: string, montants: object, more: object = {}) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: `${month} ${accounting_category}`,
    date_facture: `${desk.year}-${month}-05`,
    accounting_category,
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: accounting_category },
    montants,
    ...more,
  });

/**
 * 1000 at 20 % bears 200 of VAT: the 200 that the deductions below start from.
 */
const taxed = { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] };

async function prepare(month: string) {
  // The question about the share looks at approved entries only, so pending ones must be approved
  // before the return is prepared.
  await desk.approveAll();
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-${month}-01`],
  );
  const period_id = period?.id ?? "";
  const answer = await desk.done("fiscal_action", "PREPARE", { period_id, form_code: "CA3" });
  // Sorted by cell, so `deducted` holds 19_TAXE first and 20_TAXE second.
  const cells = await desk.books.rows<{ amount: number | null }>(
    `SELECT amount FROM form_cell_values($1, 'CA3') WHERE cell_ref IN ('19_TAXE', '20_TAXE')
     ORDER BY cell_ref`,
    [period_id],
  );
  return {
    period_id,
    declaration_id: String(answer.declaration_id),
    remarks: String(answer.to_check),
    asked: (answer.to_tell ?? []) as AmountToTell[],
    deducted: cells.map(({ amount }) => amount),
  };
}

test("who lets flats without VAT and sells with it is asked once a year how much VAT he deducts", async () => {
  const buy = (month: string) =>
    desk.invoice({
      date_facture: `${desk.year}-${month}-12`,
      accounting_category: "petit_materiel",
      numero_facture: month,
      montants: taxed,
    });
  // Without a sale that bears VAT nobody would be asked anyway, and the empty answer for January
  // would prove nothing.
  await sale("01", "vente_marchandises", taxed);
  // Its buyer owes the VAT: that leaves the right to deduct.
  const owed = { reverse_charge: true };
  await sale("01", "prestation_services", { ttc: 900, has_taxes: false }, owed);
  for (const numero_facture of ["B-1", "B-2"]) {
    const untold = { numero_facture, receiver: { nom: "Bâti Sud" } };
    const document_id = await sale(
      "01",
      "etudes_prestations",
      { ttc: 700, has_taxes: false },
      untold,
    );
    // Told once, it holds for the next one too.
    if (numero_facture === "B-2") continue;
    const resolution = { action: "owed_by_customer" };
    const answer = { document_id, code: "untaxed_sale", resolution };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  }
  await buy("01");
  expect((await prepare("01")).asked).toEqual([]);

  // The rent comes on a paper of 4200: 1200 with its VAT and 3000 without. Rent on 752 counts even
  // where its entry bears VAT, so this month raises the question.
  await sale("02", "vente_marchandises", taxed);
  // On one paper of their manager, with a shop's.
  await sale("02", "revenus_immeubles", { ...taxed, ttc: 4200, montant_non_taxable: 3000 });
  await buy("02");
  const before = await prepare("02");
  expect(before.remarks).toMatch(/dépenses communes.*déduite en entier/);
  expect(before).toMatchObject({ asked: [{ cell_ref: "22A" }], deducted: [0, 200] });

  const { period_id } = before;
  const tell = (amount: number) => ({
    period_id,
    form_code: "CA3",
    inputs: [{ cell_ref: "22A", amount }],
  });
  expect(await desk.call("fiscal_action", "UPSERT_INPUTS", tell(250))).toMatchObject({
    error: "Un pourcentage va de 0 à 100.",
  });
  // 24.2 counts as 25 %: 200 × 25 % gives the 50 expected below, where 24.2 % as it stands would
  // give 48.40.
  await desk.done("fiscal_action", "UPSERT_INPUTS", tell(24.2));
  const told = await prepare("02");
  expect(told).toMatchObject({ asked: [], deducted: [0, 50] });
  expect(told.remarks).not.toMatch(/dépenses communes|diffèrent/);

  // What isn't deducted becomes a charge with the entry that settles the return.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id: told.declaration_id });
  await desk.approveAll();
  const settled = await desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || trim_scale(debit - credit) AS line
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     JOIN document ON document.id = source_doc_id WHERE metadata->>'settles' = $1 ORDER BY 1`,
    [period_id],
  );
  // Of the 200 that waited on 44566 only 50 are deducted: 200 collected less 50 leaves 150 to pay,
  // and the other 150 go to 6352.
  expect(settled.map(({ line }) => line)).toEqual([
    "44551 -150",
    "44566 -200",
    "44571 200",
    "6352 150",
  ]);

  // February's rent still counts in March, as the look goes back to January, but so does the
  // answer given in February: 25 % of 200 again.
  await buy("03");
  expect(await prepare("03")).toMatchObject({ asked: [], deducted: [0, 50] });
});

test("rents that were told before VAT was are named by the return, and those of the franchise aren't", async () => {
  const { books, year } = desk;
  const exempt = { assujetti_tva: false, regime_tva: "FRANCHISE" };
  await books.done("init_fiscal_config", { ...monthlyRegime, ...exempt });
  for (const [day, rent] of [
    ["10", 800],
    ["20", 1200],
  ] as const) {
    const { txn_id } = await desk.movement("06", rent, undefined, `${year}-06-${day}`);
    const told = { txn_id, category: "revenus_immeubles", justification: "Loyer" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", told);
  }
  await desk.approveAll();
  // This day falls between the two rents: the 800 of the 10th stay in the franchise, and only the
  // 1200 of the 20th are named.
  await books.done("init_fiscal_config", { ...monthlyRegime, tva_depuis: `${year}-06-15` });
  expect((await prepare("06")).remarks).toMatch(/Loyers comptabilisés sans facture.*1\s200\s€/);
});
