/*
 * Checks when a bill of card fees raises the question fees_withheld and that rejecting the bill
 * leaves the fees booked once. A card sale of 200 reaches the bank as 195.90, so a reconciliation
 * group with a PAYMENT and a FEE of 4.10 has to exist before the question can arise. The early
 * bill is therefore asked about twice, before and after that group.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";

test("a bill of fees that were kept from card takings is asked about, and counts once", async () => {
  const desk = await openBookkeeping();
  const bill = (numero_facture: string, date_facture: string, ttc: number) =>
    desk.invoice({
      ...{ numero_facture, date_facture, accounting_category: "services_bancaires" },
      ...{ sender: { nom: "Carte Plus" }, montants: { ttc, has_taxes: false } },
    });
  const codes = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);
  const early = await bill("C-11", `${desk.year}-12-02`, 4);
  expect(await codes(early)).not.toContain("fees_withheld");
  const sale = await desk.bring("FACTURE_CLIENT", {
    ...{ numero_facture: "Z-1", date_facture: `${desk.year}-11-19` },
    ...{ accounting_category: "prestation_services", montants: { ttc: 200, has_taxes: false } },
    ...{ sender: { nom: "Atelier Lumen" }, receiver: { nom: "Clients de passage" } },
  });
  const { txn_id } = await desk.movement("11", 195.9);
  const items = [
    { role: "PAYMENT", document_id: sale, amount_eur: 200 },
    { role: "FEE", amount_eur: -4.1 },
  ];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  // Ten days before 12-02 falls in November, and 4 is within 15 % of the 4.10 withheld then.
  expect(await codes(early)).toEqual(["fees_withheld"]);
  // Ten days before 12-31 is still December, a month without withheld fees.
  expect(await codes(await bill("C-12", `${desk.year}-12-31`, 4))).not.toContain("fees_withheld");
  // November again, but 30 is too far from 4.10.
  expect(await codes(await bill("B-11", `${desk.year}-11-30`, 30))).not.toContain("fees_withheld");
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    ...{ document_id: early, code: "fees_withheld", resolution: { action: "reject" } },
  });
  await desk.approveAll();
  const [fees] = await desk.books.rows(
    `SELECT sum(debit - credit) AS amount FROM journal_entry_line JOIN journal_entry_header header
       ON header.id = header_id WHERE account_code = '627' AND entry_date <= $1`,
    [`${desk.year}-12-02`],
  );
  // 4.10 withheld plus the 30 of B-11; the rejected 4 is left out, and C-12 is dated later.
  expect(fees).toEqual({ amount: 34.1 });
  await desk.books.close();
});
