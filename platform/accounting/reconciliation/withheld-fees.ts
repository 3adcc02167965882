import type { Reader, Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import { answerSql } from "../pieces/answers";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { namedBy } from "../records/bank-texts";
import { addDays, type Day, daysBetween, endOfMonth, startOfMonth } from "../records/days";
import { groupBy } from "../records/group";
import {
  add,
  type Cents,
  negate,
  noCents,
  subtract,
  toCents,
  toEuros,
  total,
} from "../records/money";
import { loadSettlementState } from "./settlement";

const bankFees = "services_bancaires";

/** A fee that was kept from money before it came in. */
export interface WithheldFee {
  readonly id: string;
  readonly group_id: string;
  readonly amount: number;
  readonly day: Day;
  /** As the bank words the money that it was kept from. */
  readonly label: string;
  /** Who paid, in these words. */
  readonly payer: string | null;
}

/** What a bill tells once more. */
export interface WithheldFees {
  /** First day of the bill's month. */
  readonly month: Day;
  readonly fees: readonly WithheldFee[];
  /** What of the bill is for them. */
  readonly billed: Cents;
}

/** Payouts may come some days after the takings, and bills before the last of them. */
export const feesAround = (tx: Reader, billed: Day) =>
  tx.all<WithheldFee>(
    `SELECT item.id, group_id, abs(item.amount) AS amount, day, label, payer_words(label) AS payer
     FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id AND role = 'FEE'
     CROSS JOIN LATERAL (SELECT value_date AS day) AS moved
     WHERE txn.amount > 0 AND day BETWEEN $1 AND $2 ORDER BY day, txn.id, item_no`,
    [addDays(startOfMonth(monthOf(billed)), -10), addDays(billed, 40)],
  );

/** Bills come when their month ends, or in the first days of the next one. */
export const monthOf = (billed: Day): Day => startOfMonth(addDays(billed, -10));

/**
 * Which fees a bill tells once more. Weekly payouts of October come on the 12th, 19th and 26th, and on
 * 2 November: those that follow each other and add up to the bill are its own, the nearest to its month first.
 */
export function billedFees(
  fees: readonly WithheldFee[],
  billed: Cents,
  month: Day,
): readonly WithheldFee[] {
  // Who has two card services gets their payouts in turns.
  const series = [...groupBy(fees, ({ payer }) => payer).values(), fees];
  const runs = series.flatMap((one) => one.map((_, start) => runOf(one.slice(start), billed)));
  const away = (run: readonly WithheldFee[]) =>
    Math.abs(daysBetween(month, run[0]?.day ?? "")) +
    Math.abs(daysBetween(endOfMonth(month), run.at(-1)?.day ?? ""));
  const [nearest = []] = runs
    .filter((run) => run.length > 0)
    .toSorted((one, other) => away(one) - away(other));
  return nearest;
}

/** The first ones, as far as they add up to just this amount. */
function runOf(fees: readonly WithheldFee[], billed: Cents): readonly WithheldFee[] {
  let sum = noCents;
  const last = fees.findIndex(({ amount }) => {
    sum = add(sum, toCents(amount));
    return sum >= billed;
  });
  return sum === billed ? fees.slice(0, last + 1) : [];
}

/** Whose fees these are: the bank words a payer in many ways, but names him in all of them. */
type Owned = (
  fees: readonly WithheldFee[],
  biller: string | null | undefined,
) => readonly WithheldFee[];

/**
 * A payer whom no bill names may send his own under another name, as the service of an online shop does. Who pays out
 * under his own kept no others.
 */
async function ownersAround(tx: Reader, billed: Day): Promise<Owned> {
  const payouts = await tx.all<Pick<WithheldFee, "label">>(
    `SELECT DISTINCT label FROM bank_transaction
     WHERE amount > 0 AND value_date BETWEEN $1::date - 100 AND $1::date + 100`,
    [billed],
  );
  const billers = await tx.all<{ name: string }>(
    `SELECT DISTINCT party.name FROM document bill JOIN third_party party ON party.id = third_party_id
     WHERE doc_date BETWEEN $1::date - 100 AND $1::date + 100 AND bills_fees(bill)`,
    [billed],
  );
  return (fees, biller) => {
    const isFrom =
      (thirdParty: string | null | undefined) =>
      ({ label }: Pick<WithheldFee, "label">) =>
        namedBy(label, { thirdParty }) !== undefined;
    if (payouts.some(isFrom(biller))) return fees.filter(isFrom(biller));
    return fees.filter((fee) => !billers.some(({ name }) => isFrom(name)(fee)));
  };
}

/** What bills before this one tell of, though nobody has said so yet: October's last payout comes in November. */
async function feesOfOthers(
  tx: Reader,
  id: string,
  billed: Day,
  ownedBy: Owned,
): Promise<ReadonlySet<string>> {
  const others = await tx.all<{ date: Day; left: number; name: string | null }>(
    `SELECT doc_date AS date, left_to_pay AS left, party.name
     FROM document JOIN v_open_doc_balance balance ON balance.id = document.id
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE nature = 'FACTURE_FOURNISSEUR' AND document.metadata->>'accounting_category' = '${bankFees}'
       AND document.id <> $1 AND doc_date < $2 AND doc_date > $2::date - 62 AND left_to_pay > 0
       AND ${answerSql("document", "fees_withheld")} IS NULL
     ORDER BY doc_date`,
    [id, billed],
  );
  const taken = new Set<string>();
  for (const { date, left, name } of others) {
    const free = (await feesAround(tx, date)).filter((fee) => !taken.has(fee.id));
    const own = ownedBy(free, name);
    for (const fee of billedFees(own, toCents(left), monthOf(date))) taken.add(fee.id);
  }
  return taken;
}

/** Some services bill a subscription or a rounding besides, and a week's payout may be for two months. */
function nearlyBilled(
  fees: readonly WithheldFee[],
  billed: Cents,
  month: Day,
): readonly WithheldFee[] {
  const own = fees.filter(({ day }) => startOfMonth(day) === month);
  const next = fees.find(
    ({ day }) => day > endOfMonth(month) && day <= addDays(endOfMonth(month), 7),
  );
  const runs = next ? [own, [...own, next], [...own.slice(1), next]] : [own];
  const gap = (run: readonly WithheldFee[]) =>
    Math.abs(subtract(total(run.map(({ amount }) => amount)), billed));
  const [nearest = []] = runs.toSorted((one, other) => gap(one) - gap(other));
  return gap(nearest) <= 0.15 * billed ? nearest : [];
}

/**
 * Card services keep their fees from what they pay out, and bill them all once more when the month is over.
 */
export async function findWithheldFees(
  tx: Reader,
  piece: Piece,
): Promise<WithheldFees | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "purchase" || !facts.date) return undefined;
  if (facts.variant === "credit_note") return undefined;
  const all = await feesAround(tx, facts.date);
  if (all.length === 0) return undefined;
  const ownedBy = await ownersAround(tx, facts.date);
  const biller = facts.sender?.name;
  const around = ownedBy(all, biller).filter(
    // A platform bills a commission as what it likes, but under its name.
    ({ label }) => facts.category === bankFees || namedBy(label, { thirdParty: biller }),
  );
  if (around.length === 0) return undefined;
  const taken = await feesOfOthers(tx, piece.id, facts.date, ownedBy);
  const kept = around.filter(({ id }) => !taken.has(id));
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  const left = subtract(due, settled);
  if (left <= 0 || candidates.length > 0) return undefined;
  const month = monthOf(facts.date);
  // The rental of a terminal stands on the same bill, and is debited.
  const parts = settled > 0 ? [left] : [left, ...linesOf(facts)];
  for (const find of settled > 0 ? [billedFees] : [billedFees, nearlyBilled]) {
    for (const billed of parts) {
      const fees = find(kept, billed, month);
      if (fees.length > 0) return { month, fees, billed };
    }
  }
  return undefined;
}

const linesOf = ({ lines }: InvoiceFacts) =>
  lines.length > 1 ? lines.map(({ net, vat }) => add(net, vat)).filter((sum) => sum > 0) : [];

/** They pay the bill, and what it costs, and the VAT that its buyer owes, follow from it alone. */
export async function payByFees(tx: Transaction, bill: string): Promise<void> {
  const [piece] = await loadPieces(tx, [bill]);
  const found = piece && (await findWithheldFees(tx, piece));
  if (!found) return;
  await spendFees(tx, bill, found.fees, found.billed);
}

/** They pay as much of a bill as is left of it. */
export async function spendFees(
  tx: Transaction,
  bill: string,
  fees: readonly Pick<WithheldFee, "id" | "group_id" | "amount">[],
  open: Cents,
): Promise<void> {
  let left = open;
  for (const { id, group_id, amount } of fees) {
    const part = Math.min(left, toCents(amount)) as Cents;
    if (part === 0) return;
    left = subtract(left, part);
    await tx.update("reconciliation_item", id, {
      role: "PAYMENT",
      doc_id: bill,
      amount: toEuros(part),
      metadata: { is_fee: true },
    });
    const rest = subtract(toCents(amount), part);
    if (rest === 0) continue;
    await tx.run(
      `INSERT INTO reconciliation_item (group_id, item_no, role, amount)
       SELECT group_id, max(item_no) + 1, 'FEE', $2 FROM reconciliation_item WHERE group_id = $1
       GROUP BY group_id`,
      [group_id, toEuros(negate(rest))],
    );
  }
}

/** Also of bills that were approved: the last payout of a month often comes later. */
export const feeTies: TiesOf = (changed) => {
  const fees = changed.in("reconciliation_item").rows.filter(({ role }) => role === "FEE");
  return [
    [
      fees.length > 0
        ? [
            ...fees.map(({ group_id }) => group_id),
            ...changed.in("reconciliation_group").values("txn_id"),
          ]
        : [],
      `SELECT document.id FROM bank_transaction txn
       JOIN document ON doc_date BETWEEN value_date - 40 AND value_date + 62 AND bills_fees(document)
       WHERE txn.amount > 0 AND txn.id IN (
         SELECT unnest($::text[]) UNION SELECT txn_id FROM reconciliation_group WHERE id = ANY ($))`,
    ],
  ];
};
