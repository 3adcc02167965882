/*
 * Gathers what an owner may do into one table for a given trade, from a name to a weight and a
 * step. Most entries come from the neighbouring modules; those defined here draw a row and pass
 * its id to a single action. Trade matters only where papers are made directly in the table, since
 * other steps read it from the owner when they run.
 */
import * as money from "./money";
import { anyOf, clients, inOrder, type Step, suppliers } from "./owner";
import { correct, creditInvoice, paper } from "./papers";
import { answerAll, answerOne } from "./questions";
import { addUp, billAtDesk, changeHabit, payOut } from "./tills";
import { bill, expect, list, repeat, retell } from "./told-twice";
import type { Trade } from "./trades";
import * as years from "./years";

/**
 * Makes a step that calls the given action on any piece, whatever its nature or state, so the tool
 * also meets pieces that the action may not suit. Keys in more are added to the document_id and
 * would override it.
 */
const onPiece = (tool: string, action: string, more: object = {}): Step =>
  async function act(owner) {
    const piece = await anyOf<{ id: string }>(owner, `SELECT id FROM document ${inOrder}`);
    return piece && owner.desk.call(tool, action, { document_id: piece.id, ...more });
  };

/**
 * Not built with onPiece, because deletion goes through the general entity_action, which takes the
 * id inside params and not as document_id.
 */
const remove: Step = async (owner) => {
  const piece = await anyOf<{ id: string }>(owner, `SELECT id FROM document ${inOrder}`);
  const params = { id: piece?.id };
  const args = { entity: "document", action: "DELETE", params };
  // With no document yet, piece is undefined and the call is never made, so the params with an
  // undefined id go nowhere.
  return piece && owner.desk.books.call("entity_action", args);
};

/** "Annuler", of one of the last things that were done. */
const undo: Step = async (owner) => {
  // Newest first and cut to three rows, so the draw may undo an action while later ones still
  // stand.
  const done = await anyOf<{ correlation_id: string }>(
    owner,
    "SELECT correlation_id FROM audit_action ORDER BY action_at DESC LIMIT 3",
  );
  // The row goes in as the arguments unchanged, which works because its single column bears the
  // name of the parameter. Renaming the column in the query would break the call.
  return done && owner.desk.call("undo_action", "UNDO", done);
};

/** Approves one of those that wait, statements before their invoices too. */
const approveOne: Step = async (owner) => {
  // The containment test finds the code anywhere in the list of reasons, so a piece that has other
  // open questions beside the pending validation can be drawn as well.
  const piece = await anyOf<{ id: string }>(
    owner,
    `SELECT id FROM document
     WHERE blocking_reasons @> '[{"code": "accounting_validation_pending"}]' ${inOrder}`,
  );
  return piece && owner.desk.approve(piece.id);
};

/** By how often an owner does it. */
export const stepsOf = ({
  sales,
  purchases,
}: Trade): Readonly<Record<string, readonly [number, Step]>> => ({
  sell: [5, paper("FACTURE_CLIENT", sales, clients)],
  buy: [4, paper("FACTURE_FOURNISSEUR", purchases, suppliers)],
  creditClient: [2, paper("AVOIR_CLIENT", sales, clients)],
  creditSupplier: [2, paper("AVOIR_FOURNISSEUR", purchases, suppliers)],
  depositClient: [1, paper("ACOMPTE_CLIENT", sales, clients)],
  depositSupplier: [1, paper("ACOMPTE_FOURNISSEUR", purchases, suppliers)],
  buyEquipment: [2, paper("FACTURE_FOURNISSEUR", ["immo_materiel_informatique"], suppliers)],
  creditEquipment: [1, paper("AVOIR_FOURNISSEUR", ["immo_materiel_informatique"], suppliers)],
  sellEquipment: [1, paper("FACTURE_CLIENT", ["vente_immobilisation"], clients)],
  creditInvoice: [3, creditInvoice],
  pay: [7, money.pay],
  payParts: [3, money.payParts],
  payOutside: [2, money.payOutside],
  giveBack: [3, money.giveBack],
  receive: [3, money.receive],
  takeProposal: [4, money.takeProposal],
  explain: [2, money.explain],
  transfer: [2, money.transfer],
  tellAnew: [2, money.tellAnew],
  cancelPayment: [1, money.cancelPayment],
  answerAll: [4, answerAll],
  answerOne: [6, answerOne],
  correct: [3, correct],
  approveOne: [6, approveOne],
  approveAll: [2, ({ desk }) => desk.approveAll()],
  reverse: [2, onPiece("accounting_action", "REVERSE_DOCUMENT_ENTRIES")],
  remove: [2, remove],
  undo: [3, undo],
  begin: [1, years.begin],
  declare: [2, years.declare],
  correctReturn: [1, years.correctReturn],
  payReturn: [1, years.payReturn],
  writeOff: [1, years.writeOff],
  closeYear: [1, years.closeYear],
  reopenYear: [1, years.reopenYear],
  settle: [1, years.settle],
  expect: [1, expect],
  list: [1, list],
  addUp: [3, addUp],
  billAtDesk: [3, billAtDesk],
  changeHabit: [2, changeHabit],
  payOut: [2, payOut],
  bill: [2, bill],
  repeat: [1, repeat],
  retell: [2, retell],
});
