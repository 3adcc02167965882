/*
 * Deals in bank money at random. A step usually draws a row in a fixed order with anyOf, works out
 * an amount from the owner's chance, has the desk record a movement, and explains that movement by
 * its txn_id. The movement therefore has to exist before the items that refer to it. Direction
 * lives in the sign of the movement, while the items that pay a piece carry positive amounts.
 * Where a step needs a row and finds none, it returns undefined and calls no action.
 */
import type { Answer } from "../../platform/accounting/core/tool";
import type { ProposedItem } from "../../platform/accounting/proposals/items";
import { anyOf, day, inOrder, type Owner, reason, type Step } from "./owner";

// What the bank moves, and what is said of it.

interface Unpaid {
  readonly id: string;
  /**
   * Still to pay, in euros; the query below lets through nothing at or below zero.
   */
  readonly left: number;
  /**
   * Multiplies an amount into a signed movement: above zero the money comes in, below zero it goes
   * out.
   */
  readonly sign: number;
}

/**
 * Pieces with a sign of zero are left out, since their movement would come to zero whatever was
 * paid. The fixed order matters because rows are picked by position: another order would lead the
 * same draws to other pieces.
 */
const unpaid = `
  SELECT document.id, left_to_pay AS left, payment_sign(document) AS sign
  FROM document JOIN v_open_doc_balance USING (id)
  WHERE left_to_pay > 0 AND payment_sign(document) <> 0 ${inOrder}`;

/**
 * Rounds to the cent, because factors and sums leave stray fractions: 33.33 * 1.3 gives 43.329 and
 * is booked as 43.33. The day is drawn here, so each call also uses up draws of chance.
 */
const move = (owner: Owner, amount: number, label?: string) =>
  owner.desk.movement("01", Math.round(amount * 100) / 100, undefined, day(owner), label);

/**
 * Ties the items to a movement that exists already, whether just made by move or listed as open.
 * Nothing here checks that the items add up to the movement, and some callers leave a difference
 * on purpose.
 */
const tell = ({ desk }: Owner, txn_id: string, items: readonly ProposedItem[]) =>
  desk.call("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification: reason });

/** What a manager gives or takes, which has no piece. */
const withoutPiece = (sign: number, amount_eur: number): ProposedItem => ({
  role: "DIRECT",
  amount_eur,
  metadata: { direct_category: sign > 0 ? "apport_associe" : "depense_personnelle_associe" },
});

/** Money that pays a piece: all that is left of it, a part, or too much; a card service may keep a fee. */
export const pay: Step = async (owner) => {
  const { chance } = owner;
  const piece = await anyOf<Unpaid>(owner, unpaid);
  if (!piece) return;
  // The full amount stands twice in the list to give it more weight. With 101 left, the choices
  // are 101, 51 and 161.
  const paid = chance.oneOf([piece.left, piece.left, Math.ceil(piece.left / 2), piece.left + 60]);
  // A fee is kept only from money that comes in, and only above 10, so that paid - fee stays
  // positive.
  const fee = piece.sign > 0 && paid > 10 && chance.happens(20) ? 2 : 0;
  // The bank shows the amount after the fee: 120 paid with a fee of 2 moves 118, and the items of
  // 120 and -2 add up to the same 118.
  const { txn_id } = await move(owner, piece.sign * (paid - fee));
  // The payment is capped at what is left, so with 100 left and 160 paid, 60 of the movement has
  // no item. The cap also matters for tiny remainders, where half rounded up exceeds the whole:
  // 0.50 becomes 1.
  return tell(owner, txn_id, [
    { role: "PAYMENT", amount_eur: Math.min(paid, piece.left), document_id: piece.id },
    ...(fee > 0 ? [{ role: "FEE", amount_eur: -fee } as const] : []),
  ]);
};

/** One movement for several pieces, for something without a piece, or for both. Beside a piece some may stay untold. */
export const payParts: Step = async (owner) => {
  const { desk, chance } = owner;
  // One movement has one direction, so the sign is drawn first and only pieces of that sign may
  // join.
  const sign = chance.oneOf([1, -1]);
  const open = await desk.books.rows<Unpaid>(unpaid);
  // Takes at most two pieces, each for all that is left of it. It may well come out empty, which
  // the push below makes up for.
  const items = open
    .filter((piece) => piece.sign === sign && chance.happens(40))
    .slice(0, 2)
    .map(({ id, left }): ProposedItem => ({ role: "PAYMENT", amount_eur: left, document_id: id }));
  // Left unexplained only beside a piece; otherwise the movement matches its items exactly.
  const untold = items.length > 0 && chance.happens(30) ? 6 : 0;
  // With no piece chosen this item is added in any case, so the group never goes out empty.
  if (items.length === 0 || chance.happens(60)) items.push(withoutPiece(sign, 20));
  // All amounts are positive here and the sign is applied once, to the sum. Pieces of 100 and 50
  // with the extra 20 give 170, or 176 with the untold 6.
  const told = items.reduce((sum, { amount_eur }) => sum + amount_eur, 0);
  const { txn_id } = await move(owner, sign * (told + untold));
  return tell(owner, txn_id, items);
};

/** Money that goes back for a piece, all that was paid or half of it. */
export const giveBack: Step = async (owner) => {
  const { desk, chance } = owner;
  // The inner join keeps only pieces that have at least one reconciliation item, and the sum
  // covers all items of a piece, whichever groups they belong to.
  const piece = await anyOf<{ id: string; paid: number; sign: number }>(
    owner,
    `SELECT document.id, payment_sign(document) AS sign, sum(item.amount) AS paid
     FROM document JOIN reconciliation_item item ON doc_id = document.id
     WHERE payment_sign(document) <> 0 GROUP BY document.id ${inOrder}`,
  );
  if (!piece) return;
  const amount_eur = chance.oneOf([piece.paid, piece.paid, Math.ceil(piece.paid / 2)]);
  // The minus turns the direction round: a piece whose payment came in gets a movement going out.
  const { txn_id } = await move(owner, -piece.sign * amount_eur);
  // The role varies while the movement runs backwards either way, so a refund is also told as a
  // plain payment.
  const items = [{ role: chance.oneOf(["REFUND", "PAYMENT"]), amount_eur, document_id: piece.id }];
  const told = { txn_id, items, justification: reason };
  return desk.call("reconciliation_action", "CREATE_GROUP", told);
};

/** Money of a party that the bank names, for what is open or about as much. Nobody says yet what it was for. */
export const receive: Step = async (owner) => {
  const owed = await anyOf<{ name: string; amount: number }>(
    owner,
    `SELECT third_party_name AS name, open_balance * CASE direction WHEN 'CLIENT' THEN 1 ELSE -1 END AS amount
     FROM v_open_invoices WHERE open_balance <> 0 AND third_party_name IS NOT NULL
     ORDER BY third_party_name, doc_date, open_balance`,
  );
  if (!owed) return;
  // Exact in three cases of five. For a balance of 200 the others give 260 and 100.
  const more = owner.chance.oneOf([1, 1, 1, 1.3, 0.5]);
  // The party appears only in the label, and no group is created, so the movement stays open for a
  // later step to explain.
  return move(owner, owed.amount * more, `VIR SEPA ${owed.name.toUpperCase()}`);
};

interface Open {
  readonly txn_id: string;
  /**
   * Proposals for the movement, of which takeProposal reads the first alone; one may come without
   * items.
   */
  readonly likely: readonly { readonly items?: readonly ProposedItem[] }[];
}

/** Enter, on a movement for which something is proposed. */
export const takeProposal: Step = async (owner) => {
  const { desk, chance } = owner;
  const listed: Answer = await desk.call("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  // Movements without a proposal, or whose first proposal has no items, drop out by way of the
  // empty array. The cast is unchecked, so Open has to keep step with what the tool answers.
  const proposed = (listed.movements as readonly Open[]).flatMap(({ txn_id, likely }) => {
    const items = likely[0]?.items;
    return items ? { txn_id, items } : [];
  });
  const [first, ...others] = proposed;
  if (!first) return;
  const { txn_id, items } = chance.oneOf([first, ...others]);
  return tell(owner, txn_id, items);
};

/**
 * Settles all that is left of a piece without any bank movement, by one of two actions. Unlike the
 * other payments it takes pieces whatever their payment sign.
 */
export const payOutside: Step = async (owner) => {
  const piece = await anyOf<{ id: string; left: number }>(
    owner,
    `SELECT document.id, left_to_pay AS left FROM document JOIN v_open_doc_balance USING (id)
     WHERE left_to_pay > 0 ${inOrder}`,
  );
  // Drawn before it is known whether there is a piece, so the draw is spent even when nothing
  // follows.
  const action = owner.chance.oneOf(["MATCH_530_CASH_PAYMENT", "MATCH_455_DOC_PAYMENT"]);
  const params = { doc_id: piece?.id, amount_settled: piece?.left };
  return piece && owner.desk.call("reconciliation_action", action, params);
};

/**
 * Makes a movement that belongs to no piece, then either posts it to 471 or gives it a direct
 * category. The movement is made first and remains whichever way is taken.
 */
export const explain: Step = async (owner) => {
  const { desk, chance } = owner;
  const amount = chance.oneOf([-1, 1]) * 10 * chance.between(1, 50);
  const { txn_id } = await move(owner, amount);
  const category = await anyOf<{ code: string }>(
    owner,
    "SELECT code FROM ref_fiscal_category WHERE is_direct ORDER BY code",
  );
  // Without any direct category in the table, posting to 471 is the one way left.
  if (!category || chance.happens(30)) {
    const params = { txn_id, resolution_action: "POST_TO_471" };
    return desk.call("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", params);
  }
  const params = { txn_id, category: category.code, justification: reason };
  return desk.call("reconciliation_action", "MATCH_DIRECT", params);
};

/** Moves money from one account of the company to the other. */
export const transfer: Step = async (owner) => {
  const { desk, chance } = owner;
  // The day is drawn once and shared by both halves. Calling move twice would draw two days, which
  // is why the desk is used directly.
  const [amount, on] = [100 * chance.between(1, 9), day(owner)];
  const savings = "FR7630006000011234567890286";
  const one = await desk.movement("01", -amount, undefined, on);
  const other = await desk.movement("01", amount, savings, on);
  // Both halves must be recorded before they can be matched, as the call names the two ids.
  const params = { txn_id_1: one.txn_id, txn_id_2: other.txn_id, justification: reason };
  return desk.call("reconciliation_action", "MATCH_TXN_TO_TXN", params);
};

/** Says that a movement was for something else, which may be one half of a transfer. */
export const tellAnew: Step = async (owner) => {
  const { desk, chance } = owner;
  const told = await anyOf<{ group_id: string; amount: number }>(
    owner,
    `SELECT recon.id AS group_id, txn.amount
     FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     ORDER BY recon.created_at, txn.amount`,
  );
  if (!told) return;
  const [sign, moved] = [Math.sign(told.amount), Math.abs(told.amount)];
  // A piece fits only if its money runs in the same direction as the movement already told.
  const open = (await desk.books.rows<Unpaid>(unpaid)).filter((piece) => piece.sign === sign);
  const [first, ...others] = open;
  const piece = first && chance.happens(60) ? chance.oneOf([first, ...others]) : undefined;
  // For a movement of 300 and a piece with 250 left, the item says 250 and the other 50 stays
  // untold. Without a piece the item covers the whole movement.
  const item: ProposedItem = piece
    ? { role: "PAYMENT", amount_eur: Math.min(piece.left, moved), document_id: piece.id }
    : withoutPiece(sign, moved);
  const { group_id } = told;
  const params = { group_id, items: [item], justification: reason };
  return desk.call("reconciliation_action", "UPDATE_ITEMS", params);
};

/**
 * Cancels one group out of all that exist, those of transfers or refunds included. The params are
 * built before the check, hence the optional id; with no group the last line makes no call.
 */
export const cancelPayment: Step = async (owner) => {
  const group = await anyOf<{ id: string }>(
    owner,
    "SELECT id FROM reconciliation_group ORDER BY created_at",
  );
  const params = { group_id: group?.id, reason };
  return group && owner.desk.call("reconciliation_action", "CANCEL_GROUP", params);
};
