/*
 * Checks that a payment without a piece and the same sum coming back are proposed for each other.
 * A table tries pairs of labels in both directions through suggestionsFor. The last test then
 * takes one pair through the bookkeeping, from the waiting deposit to the match, and expects that
 * no balance and no open movement is left.
 */
import { expect, onTestFinished, test } from "vitest";
import { counterpartKinds } from "../../../renderer/ledger/reconciliation/counterparts";
import { openBookkeeping } from "../testing/bookkeeper";
import { OPEN_MOVEMENTS_SQL } from "./facts-sql";
import type { OpenMovement } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, other } from "./testing/rent";

// Rows with false each break the pairing: another name, a payment that itself bounced or was a
// refund, a different sum, or a payment dated after its return. Words such as ACOMPTE or REMB are
// ignored when names are compared.
test.each<[paid: string, came: string, isProposed: boolean, more?: Partial<OpenMovement>]>([
  ["VIR MENUISERIE HEBERT ACOMPTE 30%", "VIR MENUISERIE HEBERT", true],
  [
    "VIREMENT SEPA EMIS /MOTIF ACOMPTE DEVIS 214 /BEN MENUISERIE HEBERT /REFDO 41",
    "VIR SEPA RECU /DE MENUISERIE HEBERT /MOTIF REMB ACOMPTE CUISINE /REF 8812",
    true,
  ],
  ["VIR MENUISERIE HEBERT ACOMPTE", "VIR MENUISERIE DUVAL REMB ACOMPTE", false],
  ["VIR HUGO MARTIN ACOMPTE", "VIR LEA MARTIN", false],
  ["CHEQUE 0000123", "REMISE CHEQUE 12", false],
  ["REJET PRLV CRECHE LES LUTINS", "VIR INST CRECHE LES LUTINS", false],
  ["VIR CRECHE LES LUTINS REMB", "VIR INST CRECHE LES LUTINS", false],
  ["VIR MENUISERIE HEBERT", "VIR MENUISERIE HEBERT", false, { amount: -1200 }],
  ["VIR MENUISERIE HEBERT", "VIR MENUISERIE HEBERT", false, { date: "2026-05-20" }],
])("of %s, %s gives back the same sum: %s", (paid, came, isProposed, more) => {
  const back = { ...other, id: "back", date: "2026-04-20", label: came, amount: 1000 };
  // The overrides apply to the payment alone, so 1200 no longer equals the 1000 that came back,
  // and 20 May lies after 20 April.
  const left = { ...other, id: "left", date: "2026-02-20", label: paid, amount: -1000, ...more };
  const choices = [back, left].map((one) => {
    // Both movements stay in the list, as returnedPayments first looks up the explained one there
    // by its id and finds nothing without it.
    const found = suggestionsFor(
      { movements: [back, left] },
      { ...movement, ...one, operation_date: one.date },
    );
    return found.map(({ lines }) => lines[0]?.choice);
  });
  expect(choices).toEqual(isProposed ? [["left"], ["back"]] : [[], []]);
});

test("a deposit that waited for its bill, and came back, leaves nothing to explain", async () => {
  const desk = await openBookkeeping();
  // Registered before anything can fail, so the books are closed after a failed expectation too.
  onTestFinished(() => desk.books.close());
  const label = "VIR MENUISERIE HEBERT";
  const paid = await desk.movement("02", -1000, undefined, undefined, `${label} ACOMPTE`);
  const wait = { txn_id: paid.txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", wait);
  await desk.approveAll();
  const { txn_id } = await desk.movement("06", 1000, undefined, undefined, label);
  // The deposit must still be among these rows although it was already posted to wait, or nothing
  // could be proposed for its return.
  const movements = await desk.books.rows<OpenMovement>(OPEN_MOVEMENTS_SQL);
  const back = { ...movement, id: txn_id, label, amount: 1000 };
  const [line] = suggestionsFor({ movements }, back)[0]?.lines ?? [];
  // The form has it to choose from.
  const transfer = counterpartKinds({ movements }, back).find(({ value }) => value === line?.kind);
  // If no line was proposed, no kind matches and this fails, before an undefined id gets into the
  // match below.
  expect(transfer?.choices?.map(({ value }) => value)).toEqual([paid.txn_id]);
  const pair = { txn_id_1: txn_id, txn_id_2: line?.choice, justification: "Rendu" };
  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  await desk.approveAll();
  // Matching must also clear the account on which the deposit waited, not just link the two
  // movements.
  expect(await desk.balances()).toEqual({});
  expect(await desk.books.rows(OPEN_MOVEMENTS_SQL)).toEqual([]);
});
