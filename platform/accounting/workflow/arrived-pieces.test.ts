/*
 * Checks when a bank payment parked without its document counts as answered by a supplier bill
 * that arrives afterwards. Each row books a payment of 1200, brings a bill, may pay part of it or
 * put its payment off, and compares the whole returned set, so a match left over from another row
 * would fail too.
 */
import { expect, test } from "vitest";
import type { Reader } from "../core/database";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { paidWithoutPiece } from "./arrived-pieces";

const desk = await openFreshBookkeeping();

// An equal amount is not enough: a label with another name or number, such as F-2041 against
// F-2042, rules the bill out, while a cheque names nobody and fits.
test.each<[string, biller: string, hasCome: boolean, paid?: number | "later"]>([
  ["VIR MANOIR DE KERVEL ACOMPTE", "Manoir de Kervel", true],
  ["VIR MANOIR DE KERVEL ACOMPTE", "Frigoriste Bihan", false],
  ["VIR LEA FOURNEL", "Hugo Fournel", false],
  ["CB 12/03 ADOBE", "Adobe Systems Software", true],
  ["VIR BIHAN FACT F-2041", "Frigoriste Bihan", false],
  ["CHEQUE 7781299", "Frigoriste Bihan", true],
  ["CHEQUE 7781299", "Frigoriste Bihan", false, 400],
  ["CHEQUE 7781299", "Frigoriste Bihan", false, "later"],
  ["VIR ACOMPTE", "Frigoriste Bihan", false],
])("of %s the bill by %s has come: %s", async (label, nom, hasCome, paid) => {
  const { txn_id } = await desk.movement("09", -1200, undefined, undefined, label);
  const aside = { txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", aside);
  const bill = await desk.bring("FACTURE_FOURNISSEUR", {
    numero_facture: "F-2042",
    date_facture: `${desk.year}-09-12`,
    montants: taxed(1000),
    accounting_category: "sous_traitance",
    sender: { nom },
    receiver: { nom: "Atelier Lumen" },
  });
  if (paid === "later") await desk.skipPayment(bill);
  else if (paid) {
    // 400 of 1200 leaves 800, less than the full amount, so the bill no longer counts as unpaid.
    const lignes = [{ type: "CASH", amount: paid, date: `${desk.year}-09-14` }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: bill, lignes });
  }
  const read = { all: desk.books.rows } as unknown as Reader;
  expect([...(await paidWithoutPiece(read))]).toEqual(hasCome ? [txn_id] : []);
});
