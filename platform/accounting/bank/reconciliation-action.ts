/*
 * Ties bank movements to pieces, to direct categories or to each other, and edits or removes those
 * ties. An action pairs a zod schema with a run function, which leaves the bookkeeping to the
 * reconciliation modules and hands them the call or its transaction. Whoever sends known_items
 * goes through refuseOutdated first, so that a refusal there comes before any other step. Actions
 * that build a group from items then check them against the movement, let replaceInsurer act, and
 * store the result last.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import { amount, amountAboveZero, choice, day, optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { type ActionTool, type ChangeCall, changes, reads } from "../core/tool";
import { listDirectCategories } from "../reconciliation/direct-categories";
import {
  cancelGroup,
  directTerms,
  explainMovement,
  findGroup,
  findMovement,
  type Group,
  type GroupMetadata,
  refuseBooked,
  replaceItems,
} from "../reconciliation/groups";
import {
  checkedItems,
  type Item,
  itemParams,
  refuseMisfits,
  withSignedFees,
} from "../reconciliation/items";
import { knownItems, refuseOutdated } from "../reconciliation/known-items";
import { proposePayments } from "../reconciliation/proposed-payments";
import {
  replacePayment,
  settleOutside,
  settlePiece,
  suggestMovements,
  withRates,
} from "../reconciliation/settle-piece";
import { matchTransfer } from "../reconciliation/transfers";
import { replaceInsurer } from "./replaced-insurer";
import { tellWhatTillLacks } from "./told-apart";

/** Movements are told with their sign, and whoever settles a piece may give it back. */
const amountOfMovement = amount
  .transform(Math.abs)
  .pipe(z.number().positive("Montant différent de 0 attendu"));

/**
 * Shared by the payment lines and the payments outside the bank. A TXN line has no such field,
 * since it points to a movement instead.
 */
const dayOfPayment = optional(day).describe("When the money changed hands");

/**
 * The type decides which fields a line needs. A TXN line may carry the sign of its movement: -250
 * becomes 250, and 0 is refused after the sign is dropped. The other types have no movement to
 * copy a sign from, so they take amountAboveZero directly.
 */
const payment = z.discriminatedUnion(
  "type",
  [
    z.object({ type: z.literal("TXN"), txn_id: text, amount: amountOfMovement }),
    z.object({
      type: z
        .enum(["CASH", "PERSO", "INSURER"])
        .describe("INSURER: an insurer paid this part of a repair to the garage himself."),
      amount: amountAboveZero,
      date: dayOfPayment,
    }),
  ],
  { error: "TXN, CASH, PERSO ou INSURER attendu" },
);
/**
 * Both actions for payments outside the bank take these fields. The means of payment isn't among
 * them: the action chosen decides it, in payOutside.
 */
const outsideBank = z.object({
  doc_id: text,
  amount_settled: amountAboveZero,
  date: dayOfPayment,
  known_items: knownItems,
  justification: optional(text),
});
const done = "Rapprochement effectué";

export const reconciliationAction = {
  name: "reconciliation_action",
  description:
    "Ties bank movements to the pieces that they pay. Movements without piece get a direct category; transfers between own accounts are matched with each other. LIST_OPEN_MOVEMENTS tells what each open movement was likely for, with the items that CREATE_GROUP takes; `unfinished` is a piece that it likely paid, and that has to be completed first, in another currency with this booking_rate.",
  domain: "rapprochement",
  actions: {
    FIND_TRANSACTIONS_FOR_DOC: reads({
      label: "Recherche des mouvements d’une pièce",
      params: z.object({ doc_id: text }),
      run: async ({ doc_id }, { tx }) => ({ candidates: await suggestMovements(tx, doc_id) }),
    }),
    LIST_OPEN_MOVEMENTS: reads({
      label: "Mouvements à expliquer",
      params: z.object({
        document_id: optional(text).describe("Only those of this statement"),
      }),
      run: ({ document_id }, { tx }) => proposePayments(tx, document_id),
    }),
    RECONCILE_DOC: changes({
      label: done,
      params: z.object({
        doc_id: text,
        lignes: z.array(payment).min(1, "Valeur obligatoire"),
        replaced_group_id: optional(text),
        known_items: knownItems,
        justification: optional(text),
      }),
      run: async ({ doc_id, lignes, replaced_group_id, known_items, justification }, call) => {
        // Only TXN lines name a movement. The empty array returned for the others makes flatMap
        // drop them, so a cash line and a line for movement m1 give just [m1].
        await refuseOutdated(call.tx, known_items, {
          pieces: [doc_id],
          group: replaced_group_id,
          movements: lignes.flatMap((line) => (line.type === "TXN" ? line.txn_id : [])),
        });
        // With a group to replace, replacePayment returns the lines that still have to be settled,
        // which may be none. Without one, all lines go on, and the schema guarantees at least one.
        const left = replaced_group_id
          ? await replacePayment(call, doc_id, replaced_group_id, lignes, justification)
          : lignes;
        // Runs before settlePiece, one movement after the other, so that replaceInsurer has dealt
        // with each bank payment by the time the piece is settled. Cash, private and insurer lines
        // have no movement to look up and are skipped.
        for (const line of left) {
          if (line.type !== "TXN") continue;
          const movement = await findMovement(call.tx, line.txn_id);
          await replaceInsurer(call, movement, [{ doc_id, amount: line.amount }]);
        }
        // When replacePayment has left nothing to settle, the answer still names a group: the one
        // the caller asked to replace.
        return left.length > 0
          ? settlePiece(call, doc_id, left, justification)
          : { group_id: replaced_group_id };
      },
    }),
    MATCH_530_CASH_PAYMENT: changes({
      label: done,
      params: outsideBank,
      run: (payment, call) => payOutside(call, "CASH", payment),
    }),
    MATCH_455_DOC_PAYMENT: changes({
      label: done,
      params: outsideBank,
      run: (payment, call) => payOutside(call, "PERSO", payment),
    }),
    CREATE_GROUP: changes({
      label: done,
      params: z.object({
        txn_id: text,
        items: z.array(itemParams),
        known_items: knownItems,
        justification: text,
        source_kind: optional(choice(["BANK"])),
      }),
      run: async ({ txn_id, items, known_items, justification }, call) => {
        await refuseOutdated(call.tx, known_items, {
          pieces: piecesOf(items),
          movements: [txn_id],
        });
        // The movement is needed for its amount and sign: the fees are signed by it, and the items
        // are measured against it before anything is stored.
        const movement = await findMovement(call.tx, txn_id);
        const told = await checkedItems(call.tx, items, { txn_id });
        // The other account has the same transfer: told on one side alone, it would count twice.
        const pair = told[0]?.metadata?.paired_txn_id;
        // The first item alone decides whether this is a transfer. In that case matchTransfer
        // takes over with both movement ids, and none of the steps below run.
        if (pair) return matchTransfer(call, txn_id, pair, justification);
        const checked = withSignedFees(told, movement.amount);
        // Stands ahead of replaceInsurer, so items that are refused here have not yet touched what
        // was said about an insurer.
        await refuseMisfits(call.tx, movement, checked);
        await replaceInsurer(call, movement, checked);
        await tellWhatTillLacks(call, checked);
        // The justification is spread last, so the caller's text wins over any that directTerms
        // might return.
        const metadata = { ...directTerms(checked), justification };
        const parts = await withRates(call.tx, movement, checked);
        return { group_id: await explainMovement(call, movement, parts, metadata) };
      },
    }),
    UPDATE_ITEMS: changes({
      label: "Rapprochement modifié",
      params: z.object({
        group_id: text,
        items: z.array(itemParams),
        known_items: knownItems,
        justification: text,
      }),
      run: async ({ group_id, items, known_items, justification }, call) => {
        await refuseOutdated(call.tx, known_items, { pieces: piecesOf(items), group: group_id });
        const group = await findGroup(call.tx, group_id);
        const told = await checkedItems(call.tx, items, group);
        // An item without a pair gives undefined while the group holds null, hence the `?? null`:
        // two plain sides compare equal and pass. The test works both ways: items can neither drop
        // the pair of a transfer, nor add one to an ordinary group, nor swap it for another
        // movement.
        if ((told[0]?.metadata?.paired_txn_id ?? null) !== group.paired_txn_id) throw hasTwoSides();
        // A group may have no bank movement. There is then no sign for the fees, no amount to fit,
        // no insurer to replace and no rate to apply, so the checked items are stored as they are.
        const movement = group.txn_id ? await findMovement(call.tx, group.txn_id) : undefined;
        const checked = movement ? withSignedFees(told, movement.amount) : told;
        if (movement) await refuseMisfits(call.tx, movement, checked);
        // Has to come before replaceInsurer and replaceItems, so that a refusal stops the edit
        // before either of them runs.
        await refuseBooked(call.tx, group);
        if (movement) await replaceInsurer(call, movement, checked);
        await tellWhatTillLacks(call, checked);
        const parts = movement ? await withRates(call.tx, movement, checked) : checked;
        // Later spreads win: what directTerms reads from the new items overrides the terms kept
        // from the old group, and the new justification overrides both.
        await replaceItems(call, group_id, parts, {
          ...keptTerms(group, checked),
          ...directTerms(checked),
          justification,
        });
        return { group_id };
      },
    }),
    CANCEL_GROUP: changes({
      label: "Rapprochement supprimé",
      params: z.object({ group_id: text, known_items: knownItems, reason: text }),
      run: async ({ group_id, known_items }, call) => {
        await refuseOutdated(call.tx, known_items, { group: group_id });
        await cancelGroup(call, await findGroup(call.tx, group_id));
        return { group_id };
      },
    }),
    LIST_DIRECT_CATEGORIES: reads({
      label: "Catégories sans pièce",
      params: z.object({}),
      run: async (_, { tx }) => ({ categories: await listDirectCategories(tx) }),
    }),
    MARK_TXN_LOST: changes({
      label: "Pièce déclarée perdue",
      params: z.object({
        txn_id: text,
        reason: text,
        replaced_group_id: optional(text),
        known_items: knownItems,
      }),
      run: async ({ txn_id, reason, replaced_group_id, known_items }, call) => {
        await refuseOutdated(call.tx, known_items, { movements: [txn_id] });
        // The old group is cancelled before the movement is read, so findMovement sees it as that
        // cancellation leaves it.
        if (replaced_group_id) await cancelGroup(call, await findGroup(call.tx, replaced_group_id));
        const movement = await findMovement(call.tx, txn_id);
        if (movement.amount > 0) {
          throw new Refusal("Seule la pièce d’un décaissement peut être déclarée perdue.");
        }
        // The amount isn't positive at this point, so the minus turns a payment of -120 into an
        // item of 120. The item carries no metadata, which is how keptTerms later recognises that
        // the loss still stands.
        const items: Item[] = [{ role: "DIRECT", amount: -movement.amount }];
        const metadata = { mode: "LOST_DOC", lost_document: true, justification: reason };
        return { group_id: await explainMovement(call, movement, items, metadata) };
      },
    }),
    MATCH_TXN_TO_TXN: changes({
      label: done,
      params: z.object({ txn_id_1: text, txn_id_2: text, justification: text }),
      run: ({ txn_id_1, txn_id_2, justification }, call) =>
        matchTransfer(call, txn_id_1, txn_id_2, justification),
    }),
    MATCH_DIRECT: changes({
      label: done,
      params: z.object({
        txn_id: text,
        category: text.describe("A code of LIST_DIRECT_CATEGORIES"),
        justification: text,
      }),
      run: async ({ txn_id, category, justification }, call) => {
        const movement = await findMovement(call.tx, txn_id);
        // The item takes the amount without its sign, so one category call serves money in and
        // money out: -80 and 80 both give 80.
        const amount_eur = Math.abs(movement.amount);
        const items = await checkedItems(call.tx, [
          { role: "DIRECT", amount_eur, metadata: { direct_category: category } },
        ]);
        await replaceInsurer(call, movement, items);
        const metadata = { ...directTerms(items), justification };
        // Who has agreed to it already isn't asked again about its entry.
        if (call.caller.actor === "LLM") call.tellAtEnd(() => waitingEntriesOf(call.tx, txn_id));
        return { group_id: await explainMovement(call, movement, items, metadata) };
      },
    }),
  },
} as const satisfies ActionTool;

/**
 * Returns the ids of the movement's entries that are still pending, or an empty list. Passed to
 * tellAtEnd as a function, so the query doesn't run at the moment of that call, when
 * explainMovement has yet to store the group.
 */
async function waitingEntriesOf(tx: Reader, movementId: string) {
  const entries = await tx.all<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE source_txn_id = $1 AND decision = 'PENDING'",
    [movementId],
  );
  return { awaiting_approval: entries.map(({ id }) => id) };
}

/**
 * A function rather than a constant, so each throw gets its own Refusal. The no-break space keeps
 * the colon on the same line as the word before it.
 */
const hasTwoSides = () =>
  new Refusal(
    "Un virement entre comptes a un mouvement de chaque côté\u00a0: supprimez d’abord ce rapprochement.",
    { suggested_alternative: "Supprimez-le (CANCEL_GROUP), puis expliquez chaque mouvement." },
  );

/**
 * Items without a document, such as a direct category, are dropped. A piece named by two items
 * appears twice.
 */
const piecesOf = (items: readonly z.output<typeof itemParams>[]) =>
  items.flatMap(({ document_id }) => document_id ?? []);

/**
 * Common path of the cash and private payments, which differ only in the type handed on. It
 * renames amount_settled to the amount that a payment line expects, and passes no movement.
 */
async function payOutside(
  call: ChangeCall,
  type: "CASH" | "PERSO",
  {
    doc_id,
    amount_settled: amount,
    date,
    known_items,
    justification,
  }: z.output<typeof outsideBank>,
) {
  await refuseOutdated(call.tx, known_items, { pieces: [doc_id] });
  return settleOutside(call, doc_id, { type, amount, date }, justification);
}

/** A mode without piece stays as long as nothing else explains the movement. */
function keptTerms(
  { mode, paid_on }: Pick<Group, "mode" | "paid_on">,
  items: readonly Item[],
): GroupMetadata {
  // True as soon as one DIRECT item has no metadata, meaning that no category explains it.
  const unexplained = items.some(({ role, metadata }) => role === "DIRECT" && !metadata);
  if (mode === "CASH_530" || mode === "PAYMENT_455" || mode === "PAID_BY_INSURER") {
    return { mode, paid_on: paid_on ?? undefined };
  }
  // The pair is read from the new items, not from the old group. UPDATE_ITEMS has already made
  // sure that both agree.
  if (mode === "TXN_TO_TXN") {
    const paired_txn_id = items[0]?.metadata?.paired_txn_id;
    return paired_txn_id ? { mode, paired_txn_id } : {};
  }
  // A lost piece of 120 keeps its mode while its DIRECT item stays bare. Once that item gets a
  // category, or a document item replaces it, the result is empty and the mode goes.
  if (mode === "LOST_DOC" && unexplained) return { mode, lost_document: true };
  return mode && unexplained ? { mode } : {};
}
