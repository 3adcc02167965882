/*
 * Defines the bank tool as a table of actions, each with a label, a form for its parameters and a
 * function that runs it. Outflows and inflows take different ways: an outflow is explained by a
 * group booked on 471, while an inflow only gets a mark in its metadata. The single and the batch
 * actions share the two helpers at the end, which hold the checks on the sign. A batch passes over
 * movements that already have a group, so it can be sent again.
 */
import { z } from "zod";
import { choice, clearable, optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { type ActionTool, type ChangeCall, changes } from "../core/tool";
import { bankAccount, iban } from "../entities/bank-account";
import {
  explainMovement,
  findMovement,
  type Movement,
  reopenMovement,
} from "../reconciliation/groups";

/**
 * The tuple type asks for at least one action, and `const` keeps the names as literals, so that
 * `run` can compare against them with type checks.
 */
const single = <const Action extends string>(...actions: [Action, ...Action[]]) =>
  z.object({ txn_id: text, resolution_action: choice(actions) });

const several = <const Action extends string>(action: Action) =>
  z.object({ items: z.array(single(action).extend({ reason: optional(text) })) });

export const bankAction = {
  name: "bank_action",
  description:
    "Puts bank movements without piece aside, outflows on account 471 and inflows for review, and sets the identity of a bank account.",
  domain: "banque",
  actions: {
    RESOLVE_SUPPORTING_DOCUMENT: changes({
      label: "Mouvement mis en attente",
      params: single("POST_TO_471"),
      run: async ({ txn_id }, call) =>
        waitForPiece(call, await findMovement(call.tx, txn_id), undefined),
    }),
    RESOLVE_SUPPORTING_DOCUMENTS: changes({
      label: "Mouvements mis en attente",
      params: several("POST_TO_471"),
      run: async ({ items }, call) => {
        for (const { txn_id, reason } of items) {
          const movement = await findMovement(call.tx, txn_id);
          // A movement with a group is skipped without a word, whereas the single action hands it
          // on to `waitForPiece`. One settled movement thus does not stop the rest.
          if (!movement.group_id) await waitForPiece(call, movement, reason);
        }
      },
    }),
    RESOLVE_UNRECONCILED_INFLOW: changes({
      label: "Encaissement à revoir",
      params: single("MARK_PENDING", "REOPEN"),
      run: async ({ txn_id, resolution_action }, call) => {
        const movement = await findMovement(call.tx, txn_id);
        // MARK_PENDING ends here; what follows is for REOPEN alone.
        if (resolution_action === "MARK_PENDING") return leaveForReview(call, movement);
        call.detail("remis à rapprocher");
        await reopenMovement(call.tx, txn_id);
      },
    }),
    RESOLVE_UNRECONCILED_INFLOWS: changes({
      label: "Encaissements à revoir",
      params: several("MARK_PENDING"),
      run: async ({ items }, call) => {
        for (const { txn_id } of items) {
          const movement = await findMovement(call.tx, txn_id);
          if (!movement.group_id) await leaveForReview(call, movement);
        }
      },
    }),
    SET_BANK_ACCOUNT_IDENTITY: changes({
      label: "Compte bancaire modifié",
      params: z.object({
        bank_account_id: text,
        iban: clearable(iban),
        bank_name: clearable(text),
        bic: clearable(text),
      }),
      // The id is split off so that only the fields of the identity reach the patch.
      run: async ({ bank_account_id, ...identity }, call) => {
        await bankAccount.patch(bank_account_id, identity, call);
        return { data: { bank_account_id } };
      },
    }),
  },
} as const satisfies ActionTool;

/** An outflow without piece waits on 471, the suspense account. */
async function waitForPiece(call: ChangeCall, movement: Movement, reason: string | undefined) {
  // A movement that waits already is left alone, so asking twice does no harm and a new reason is
  // not stored.
  if (movement.waits) return;
  if (movement.amount > 0) {
    throw new Refusal("Seul un décaissement peut attendre son justificatif sur le compte 471.");
  }
  // The part carries the opposite sign of the movement: an outflow of -30 becomes a part of 30.
  await explainMovement(call, movement, [{ role: "DIRECT", amount: -movement.amount }], {
    mode: "WAITING_471",
    justification: reason,
    supporting_document_resolution: { action: "POST_TO_471", reason: reason ?? null },
  });
}

async function leaveForReview({ tx }: ChangeCall, movement: Movement): Promise<void> {
  if (movement.amount < 0) {
    throw new Refusal("Seul un encaissement peut être laissé à revoir.");
  }
  if (movement.group_id) {
    throw new Refusal(`Le mouvement «\u00a0${movement.label}\u00a0» est déjà rapproché.`);
  }
  // `||` replaces this one key and keeps the other metadata. No group is made, so the movement
  // still counts as not reconciled.
  await tx.run(
    `UPDATE bank_transaction
     SET metadata = metadata || '{"unreconciled_inflow": {"status": "pending_review"}}' WHERE id = $1`,
    [movement.id],
  );
}
