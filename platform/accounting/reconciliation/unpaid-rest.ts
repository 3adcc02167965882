import { choices, type Raised, raise } from "../pieces/blocking";
import type { Facts } from "../pieces/facts";
import { mayBeDiscount } from "../records/given-up";
import { add, type Cents, formatAmount, share, subtract } from "../records/money";
import { isOfTill } from "../records/settling";

/** A garage's bill, whose damage an insurer may have paid to the garage himself. */
export const isRepair = (facts: Facts) =>
  facts.kind === "invoice" &&
  facts.variant === "invoice" &&
  facts.side === "purchase" &&
  facts.category === "entretien_reparation";

const claims = (damage: string, day: string) => `
  FROM reconciliation_item claimed
  JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction received ON received.id = txn_id
  WHERE claimed.metadata->>'direct_category' = 'indemnite_assurance' AND claimed.amount = ${damage}
    AND abs(value_date - ${day}) < 200`;

/** How many repairs at that price, with its VAT or without, the company has paid itself: as many claims are for these. */
const paidItself = (damage: string, day: string) => `(
  SELECT count(*) FROM document own JOIN source_file file ON file.id = own.source_file_id
    AND extract_json->>'accounting_category' = 'entretien_reparation'
  WHERE ${damage} IN (own.amount, round(own.amount / 1.2, 2)) AND abs(own.doc_date - ${day}) < 200
    AND own.amount <= (
      SELECT sum(part.amount) FROM reconciliation_item part JOIN reconciliation_group paid ON paid.id = part.group_id
      WHERE part.doc_id = own.id AND paid.source_kind = 'BANK'))`;

/** In SQL: the day on which an insurer paid just that sum to the company, which owes it to the garage then. */
export const ownClaim = (damage: string, day: string) =>
  `SELECT value_date AS day ${claims(damage, day)} ORDER BY value_date OFFSET ${paidItself(damage, day)} LIMIT 1`;

/** In SQL: the next claim of that sum is for a repair that the company paid itself. */
export const isForOwnRepair = (damage: string, day: string) =>
  `${paidItself(damage, day)} > (SELECT count(*) ${claims(damage, day)})`;

/** In percent of a repair: more than that is a part payment. */
export const MOST_EXCESS = 25;

/** In percent: what craftsmen are mostly paid first, to the euro. With its VAT alone it has nothing to do. */
export const FIRST_PART = 30;

/**
 * Who deducts the VAT of a repair gets the damage without it from his insurer, and pays it himself, mostly with an excess.
 * Gives what was paid beyond the VAT.
 */
export function besideInsurer(facts: Facts, paid: Cents): Cents | undefined {
  if (facts.kind !== "invoice" || !isRepair(facts)) return undefined;
  const vat = add(...facts.lines.map((line) => line.vat));
  const net = add(...facts.lines.map((line) => line.net));
  const excess = subtract(paid, vat);
  if (Math.abs(subtract(paid, share(add(net, vat), FIRST_PART))) < 100) return undefined;
  return vat > 0 && excess >= -1 && excess <= share(net, MOST_EXCESS) ? excess : undefined;
}

/** What its party took off for being paid early. Of a till's closing a service keeps its fee. */
const mayBeDiscounted = (facts: Facts, paid: Cents, left: Cents) =>
  facts.kind === "invoice" &&
  facts.variant === "invoice" &&
  !facts.foreign &&
  !isOfTill(facts.receiver?.name) &&
  mayBeDiscount(left, add(paid, left));

/** Whether the rest of a piece is still owed. What is likelier is answered first. */
export function restQuestion(facts: Facts, paid: Cents, left: Cents, isClaimed = false): Raised {
  const owed = { value: "keep", label: "Le reste est encore dû" };
  const insured = { value: "insurer", label: "L’assurance a payé le reste" };
  const discount = { value: "discount", label: "C’est un escompte" };
  const excess = isClaimed ? undefined : besideInsurer(facts, paid);
  const told =
    excess && excess > 1
      ? `La TVA de cette réparation et ${formatAmount(excess)} de plus sont réglés`
      : "Seule la TVA de cette réparation est réglée";
  return excess !== undefined
    ? raise(
        "partial_payment",
        `${told}\u00a0: il reste ${formatAmount(left)}. L’assurance a-t-elle payé cette somme au réparateur\u00a0?`,
        choices(insured, owed),
      )
    : raise(
        "partial_payment",
        `Cette pièce est réglée en partie\u00a0: il reste ${formatAmount(left)}.`,
        choices(
          owed,
          ...(isRepair(facts) && !isClaimed ? [insured] : []),
          ...(mayBeDiscounted(facts, paid, left) ? [discount] : []),
        ),
      );
}
