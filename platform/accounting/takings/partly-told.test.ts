/*
 * Runs both rules on amounts in euros, turned into cents: debits lowered to what was collected,
 * and invoices that a statement may count already.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { lessSentBack, paidByCard } from "./partly-told";
import type { CountingPiece } from "./sale-part";

const part = (euros: number, says = "") => {
  const piece = { id: `${euros}`, is_of_month: true, says } as CountingPiece;
  return { piece, amount: toCents(euros) };
};

// In the second row 1365 € were debited, so 195 € were sent back, less than a fifth (273 €). All
// of it comes off the largest part, 507 €, which also moves to the front as 312 €. With nothing
// sent back, as for 5850 €, the result is undefined.
test.each<[collected: number, debited: readonly number[], counted: readonly number[] | undefined]>([
  [5655, [5850], [5655]],
  // One closing is corrected, and not each day's.
  [1170, [390, 507, 468], [312, 468, 390]],
  [5850, [5850], undefined],
  [4800, [5850], undefined],
  [6000, [5850], undefined],
])("of %d € that were collected, closings count %j", (collected, debited, counted) => {
  const found = lessSentBack(
    toCents(collected),
    debited.map((euros) => part(euros)),
  );
  expect(found?.map(({ amount }) => amount)).toEqual(counted?.map(toCents));
});

test.each<[says: string, invoice: string, isAsked: boolean]>([
  ["relevé du lecteur de cartes", "Abonnement, payé par carte", true],
  ["ventes en ligne, encaisseo", "Abonnement, réglée par CB (Encaisseo)", true],
  ["relevé miamgo", "Repas, payé par carte", false],
  ["relevé du lecteur de cartes", "Formation, paiement par carte ou virement", false],
  ["relevé du lecteur de cartes", "Formation", false],
])("%s may count an invoice that says %s: %s", (says, invoice, isAsked) => {
  expect(paidByCard(says, toCents(500), [part(49, invoice)]) !== undefined).toBe(isAsked);
});
