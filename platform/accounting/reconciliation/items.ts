/*
 * Turns the counterparties given for a bank movement into items, checks them and stores them in a
 * reconciliation group. checkedItems looks at their form and at whether pieces and categories
 * exist, and may drop a deposit that was paid earlier; refuseMisfits then weighs the amounts
 * against the movement and what is left of each piece. writeItems checks nothing itself, so it
 * relies on items that have passed the others. Whatever doesn't fit is thrown as an error with a
 * message for the user.
 */
import { z } from "zod";
import { accounts, unbilledAccounts } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import { amount, choice, optional, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import { abs, formatAmount, toCents, toEuros } from "../records/money";
import { effectOf, feeOn, isTakenOff, sumOfParts } from "../records/settling";
import { isInTakings, payPapers } from "./on-account";

/**
 * These roles need a document_id; all the others refuse one.
 */
const pieceRoles = ["PAYMENT", "ADVANCE", "CREDIT_NOTE", "MAIN", "REFUND"] as const;
/**
 * The only roles whose amount may be given below zero, since they can correct in both directions.
 */
const adjustmentRoles = ["FEE", "ROUNDING", "FX_DIFF"] as const;

type Role =
  (typeof pieceRoles)[number] | (typeof adjustmentRoles)[number] | "DIRECT" | "TXN_TO_TXN";

/**
 * Only the outer shape is checked here. Which fields a role needs or forbids is decided in
 * checkedItems, because that also depends on the terms of the group.
 */
export const itemParams = z.object({
  role: choice([...pieceRoles, ...adjustmentRoles, "DIRECT", "TXN_TO_TXN"]),
  amount_eur: amount,
  document_id: optional(text),
  metadata: optional(
    z.object({
      direct_category: optional(text),
      paired_txn_id: optional(text),
      third_party_id: optional(text).describe(
        "Whose debt, where document_id is the piece of the opening balances",
      ),
      account: optional(text).describe("On which he had it, where he had several"),
      counts_apart: optional(z.boolean()).describe(
        "The till was said to count this invoice, and doesn't: its sale counts by itself",
      ),
    }),
  ),
});

/** A part of a movement with what it was for. */
export interface Item {
  /**
   * The field names are column names: writeItems spreads an item into its reconciliation_item row
   * as it stands.
   */
  readonly role: Role;
  /**
   * In euros; refuseMisfits converts to cents before it compares.
   */
  readonly amount: number;
  readonly doc_id?: string | undefined;
  readonly original_amount?: number | undefined;
  readonly original_currency?: string | undefined;
  readonly exchange_rate?: number | undefined;
  readonly metadata?: {
    readonly direct_category?: string | undefined;
    readonly paired_txn_id?: string | undefined;
    readonly third_party_id?: string | undefined;
    readonly account?: string | undefined;
    /** A till was said to count this invoice, and doesn't. */
    readonly counts_apart?: boolean | undefined;
    /** Kept from the movement, until the piece came that bills it. */
    readonly is_fee?: boolean | undefined;
  };
}

/** What a group says of all its items. */
interface GroupTerms {
  readonly mode?: string | null;
  /**
   * Stands in for the category of each DIRECT item that names none.
   */
  readonly direct_category?: string | null;
  /**
   * The movement being reconciled. Without it no deposit is found to be paid before, and the items
   * stay as given.
   */
  readonly txn_id?: string | null;
}

/**
 * Callers must go on with the returned items, not with the given ones: there may be fewer, and an
 * amount may be lower. The first fault found ends the check.
 */
export async function checkedItems(
  tx: Reader,
  given: readonly z.output<typeof itemParams>[],
  { mode, direct_category, txn_id }: GroupTerms = {},
): Promise<readonly Item[]> {
  if (given.length === 0) {
    throw new Refusal("Indiquez au moins une contrepartie, ou supprimez le rapprochement.");
  }
  if (given.length > 1 && given.some(({ role }) => role === "TXN_TO_TXN")) {
    throw new Refusal("Un virement entre comptes est la seule contrepartie de son mouvement.");
  }
  const items = given.map(({ role, amount_eur, document_id, metadata }, index): Item => {
    // The position in the given list goes into loc, so that the faulty field can be pointed out.
    const wrong = (field: string, msg: string) =>
      new Refusal(`Une contrepartie est à corriger\u00a0: ${msg.toLowerCase()}.`, {
        validation_errors: [{ loc: ["items", index, field], msg }],
      });
    const isAdjustment = includes(adjustmentRoles, role);
    // Zero is refused for every role. A ROUNDING of -0.01 passes, a PAYMENT of -5 doesn't.
    if (amount_eur === 0 || (amount_eur < 0 && !isAdjustment)) {
      throw wrong("amount_eur", "Montant supérieur à 0 attendu");
    }
    const item = { role, amount: amount_eur };
    if (includes(pieceRoles, role)) {
      if (!document_id) throw wrong("document_id", "Pièce attendue");
      // Metadata is rebuilt from what a piece can use, so a direct_category sent along is dropped,
      // and an account is kept only beside a third_party_id.
      const { third_party_id, account, counts_apart } = metadata ?? {};
      return {
        ...item,
        doc_id: document_id,
        ...(third_party_id && { metadata: { third_party_id, ...(account && { account }) } }),
        ...(counts_apart && { metadata: { counts_apart } }),
      };
    }
    if (document_id) throw wrong("document_id", "Aucune pièce attendue ici");
    if (role === "TXN_TO_TXN") {
      if (!metadata?.paired_txn_id) throw wrong("metadata", "Mouvement opposé attendu");
      return { ...item, metadata: { paired_txn_id: metadata.paired_txn_id } };
    }
    if (role !== "DIRECT") return item;
    // The item's own category wins over the group's. With neither, only the modes WAITING_471 and
    // LOST_DOC let it pass.
    const category = metadata?.direct_category ?? direct_category;
    if (category) return { ...item, metadata: { direct_category: category } };
    if (mode === "WAITING_471" || mode === "LOST_DOC") return item;
    throw wrong("metadata", "Catégorie attendue");
  });
  // The pieces are checked before paid advances are dropped, so even an advance that won't be kept
  // must exist and be payable.
  await refuseUnknownPieces(
    tx,
    items.flatMap(({ doc_id }) => doc_id ?? []),
  );
  await refuseUnknownCategories(tx, items);
  return withoutPaidAdvances(tx, txn_id, items);
}

/**
 * Whoever pays a final invoice often names the deposit too. One that was paid before is no part of this
 * money: the invoice takes it off.
 */
async function withoutPaidAdvances(
  tx: Reader,
  txnId: string | null | undefined,
  items: readonly Item[],
): Promise<readonly Item[]> {
  // Advances are dropped only where another piece is paid beside them. An advance that stands
  // alone is what the money was for, and stays.
  const named = items.flatMap(({ role, doc_id }) => (role === "ADVANCE" && doc_id) || []);
  const pays = items.some(({ role, doc_id }) => role !== "ADVANCE" && doc_id);
  if (named.length === 0 || !pays) return items;
  // Finds the named advances that other groups have paid in full. Payments by this movement itself
  // are left out, or reconciling it a second time would drop the advance that it pays. The
  // movement is joined for its amount too, which comes back as moved.
  const paid = await tx.all<{ id: string; moved: number }>(
    `SELECT doc_id AS id, abs(txn.amount) AS moved
     FROM v_doc_payment payment JOIN document ON document.id = doc_id
     JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = $2 AND recon.txn_id IS DISTINCT FROM txn.id
     WHERE doc_id = ANY ($1)
     GROUP BY doc_id, document.amount, txn.amount HAVING sum(payment.amount) >= document.amount`,
    [named, txnId],
  );
  const left = items.filter(
    ({ role, doc_id }) => role !== "ADVANCE" || !paid.some(({ id }) => id === doc_id),
  );
  // Say an invoice of 1000 and its deposit of 300 are named for a movement of 700, and the deposit
  // was paid before. Only the invoice is left, and it gets min(1000, 700) = 700. Where further
  // items remain, their amounts stay as given.
  const [only, ...others] = left;
  // The invoice alone is left: it gets what was really paid.
  return paid[0] && only?.role === "PAYMENT" && others.length === 0
    ? [{ ...only, amount: Math.min(only.amount, paid[0].moved) }]
    : left;
}

/** Kept with the sign by which all parts add up to the movement. */
export const withSignedFees = (items: readonly Item[], moved: number): readonly Item[] =>
  items.map((item) =>
    item.role === "FEE" ? { ...item, amount: toEuros(feeOn(moved, toCents(item.amount))) } : item,
  );

/** A movement pays no more than it brought, and gives back only what others paid. */
export async function refuseMisfits(
  tx: Reader,
  movement: { readonly amount: number; readonly label: string; readonly group_id: string | null },
  items: readonly Item[],
): Promise<void> {
  // What is left of a piece ignores the payments of this very group, so that a group can be
  // checked again without standing in its own way. It is null for a piece in another currency,
  // which has no limit in euros here. What was paid is the whole amount once nothing is left to
  // pay, else the sum of the other payments, else what a counted invoice has had.
  const pieces = await tx.all<{ id: string; sign: number; paid: number; left: number | null }>(
    `SELECT id, payment_sign(document) AS sign,
       CASE WHEN original_currency IS NULL THEN document.amount - coalesce((
         SELECT sum(amount) FROM v_doc_payment
         WHERE doc_id = document.id AND group_id IS DISTINCT FROM $2), 0) END AS left,
       CASE WHEN left_to_pay = 0 THEN abs(amount) ELSE coalesce((
         SELECT sum(amount) FROM v_doc_payment
         WHERE doc_id = document.id AND group_id IS DISTINCT FROM $2), (
         SELECT abs(counted.amount - unpaid) FROM v_counted_invoice counted WHERE counted.id = document.id), 0) END AS paid
     FROM document LEFT JOIN v_open_doc_balance USING (id) WHERE id = ANY ($1)`,
    [items.flatMap(({ doc_id }) => doc_id ?? []), movement.group_id],
  );
  // The product of the two signs tells the direction. With a sign of -1, a movement of +20 gives
  // -20 and runs against the piece: a REFUND fits there, and any other role counts as against. A
  // movement of -20 gives +20 and pays the piece, so REFUND is refused below.
  const parts = items.map(({ role, amount, doc_id }) => {
    const piece = pieces.find(({ id }) => id === doc_id);
    const runsAgainst = piece !== undefined && piece.sign * movement.amount < 0;
    return {
      piece,
      amount: toCents(amount),
      isAgainst: runsAgainst && role !== "REFUND",
      isPaidAsRefund: piece !== undefined && role === "REFUND" && piece.sign * movement.amount > 0,
      isPurpose: role === "DIRECT" || (piece !== undefined && !runsAgainst),
    };
  });
  // The 20 that come back for a credit note pay it: as a refund they would raise what is left of it.
  if (parts.some((part) => part.isPaidAsRefund)) {
    throw new Refusal(
      "Ce mouvement règle cette pièce\u00a0: ce n’est pas le remboursement d’un paiement.",
      {
        suggested_alternative:
          "Rapprochez-le comme un règlement (PAYMENT, ou CREDIT_NOTE pour un avoir).",
      },
    );
  }
  for (const part of parts) {
    const left = part.piece?.left;
    // Loose equality covers both an item without piece (undefined) and a piece in another currency
    // (null). With 50 left, a deduction of 60 is refused as 6000 > 5000 cents.
    if (left == null || !isTakenOff(part, parts) || part.amount <= toCents(left)) continue;
    throw new Refusal(
      `De cette pièce il ne reste que ${formatAmount(toCents(Math.max(left, 0)))} à déduire.`,
      { validation_errors: [{ loc: ["items"], msg: "Montant trop élevé" }] },
    );
  }
  // Money that runs against a piece can only give back an earlier payment. Parts that are taken
  // off are exempt, as they reduce what another part pays.
  const isUnpaid = parts.some(
    (part) => part.piece && !isTakenOff(part, parts) && !effectOf(part.piece, movement.amount),
  );
  if (isUnpaid) {
    const kind = movement.amount > 0 ? "encaissement" : "décaissement";
    throw new Refusal(
      `Rien n’a encore été payé sur cette pièce\u00a0: un ${kind} ne peut pas la régler. Si c’est un remboursement, rapprochez d’abord le paiement.`,
    );
  }
  // Only the upper limit is checked, whatever the direction of the movement: parts that come to 80
  // of 100 pass, 120 don't.
  const moved = abs(toCents(movement.amount));
  if (sumOfParts(parts) <= moved) return;
  throw new Refusal(
    `Le mouvement «\u00a0${movement.label}\u00a0» n’est que de ${formatAmount(moved)}.`,
    { validation_errors: [{ loc: ["items"], msg: "Montant trop élevé" }] },
  );
}

/**
 * The list is widened to strings because its own includes accepts only its members; the type guard
 * then narrows the role for the caller.
 */
function includes<Value extends string>(values: readonly Value[], value: string): value is Value {
  return (values as readonly string[]).includes(value);
}

export async function refuseUnknownPieces(tx: Reader, wanted: readonly string[]): Promise<void> {
  // A piece may be named by several items but comes back as one row, so the count below must be of
  // distinct ids. Bank statements are filtered out by the query and therefore count as missing. An
  // empty list passes.
  const ids = new Set(wanted);
  const known = await tx.all<{ payable: boolean; dropped: boolean }>(
    // Of the entries written by hand only those are paid that leave a debt with someone, who has billed it (408, 418).
    `SELECT nature <> 'OD' OR coalesce(extract_json
         @? '$.lignes[*].compte ? (@ starts with "4" && !(@ like_regex "${unbilledAccounts}|^${accounts.vatWaiting}"))', false)
       AS payable, stage IN ('rejected', 'cancelled') AND NOT (${isInTakings}) AS dropped
     FROM document LEFT JOIN source_file file ON file.id = source_file_id
     WHERE document.id = ANY ($1) AND nature <> 'RELEVE_BANCAIRE'`,
    [[...ids]],
  );
  if (known.length < ids.size) throw notFound("Une des pièces à rapprocher n’existe pas.");
  if (known.some(({ dropped }) => dropped)) {
    throw new Refusal("Cette pièce a été écartée\u00a0: choisissez-en une autre.");
  }
  if (known.some(({ payable }) => !payable)) {
    throw new Refusal("Cette écriture ne laisse rien à payer\u00a0: choisissez une autre pièce.");
  }
}

async function refuseUnknownCategories(tx: Reader, items: readonly Item[]): Promise<void> {
  // Compares the number of rows with that of distinct codes, which relies on each direct category
  // standing once in the table.
  const codes = new Set(items.flatMap(({ metadata }) => metadata?.direct_category ?? []));
  const known = await tx.all(
    `SELECT 1 FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND is_direct AND code = ANY ($1)`,
    [[...codes]],
  );
  if (known.length < codes.size) {
    throw notFound("Cette catégorie ne peut pas être choisie pour un mouvement sans pièce.");
  }
}

export async function writeItems(
  tx: Transaction,
  groupId: string,
  items: readonly Item[],
): Promise<void> {
  // Rows are added and none removed; item_no starts at 1 and keeps the order of the list.
  for (const [index, item] of items.entries()) {
    await tx.insert("reconciliation_item", { group_id: groupId, item_no: index + 1, ...item });
  }
  const apart = toldApart(items);
  if (apart.length > 0) {
    // Puts the invoices back to work with the answer that they count apart. The condition limits
    // this to those held as part of the takings, and it runs before payPapers so that their new
    // stage is in place by then.
    await tx.run(
      `UPDATE document SET stage = 'extracted',
         metadata = jsonb_set(metadata - 'rejection_reason', '{answers,invoices_counted}', '{"answer": "apart"}')
       WHERE id = ANY ($1) AND ${isInTakings}`,
      [apart],
    );
  }
  // A group of items without any piece has no papers to pay.
  if (items.some(({ doc_id }) => doc_id)) await payPapers(tx, [groupId], { isTold: true });
}

/** Invoices that count by themselves, whatever was said of the till. */
export const toldApart = (items: readonly Pick<Item, "doc_id" | "metadata">[]) =>
  items.flatMap(({ doc_id, metadata }) => (metadata?.counts_apart && doc_id) || []);
