import { isNamedBy } from "../records/bank-texts";
import { groupBy } from "../records/group";
import { add, type Cents, subtract, toCents } from "../records/money";
import { lessSentBack } from "./partly-told";
import type { CountingPiece, SalePart } from "./sale-part";

export interface Statement {
  readonly sold: Cents;
  readonly says: string;
  /** As shops have a reader for them. */
  readonly is_of_reader: boolean;
  /** Of what members' banks were asked for. */
  readonly is_of_debits: boolean;
  /** What other platforms told of these days. */
  readonly beside?: readonly OtherStatement[];
  /** What somebody answered the last time, of this statement or of the one before. */
  readonly answer: "same" | "keep" | undefined;
}

export interface OtherStatement {
  readonly name: string;
  readonly sold: Cents;
}

export interface ToldSales {
  readonly parts: readonly SalePart[];
  /** Only their sum says so, and they were picked out for it. */
  readonly isOnlySum: boolean;
  /** They are what a till leaves untold, as a platform's orders are: with those of these other ones. */
  readonly orderedBeside?: readonly string[];
  /** They aren't all that one of them tells: of debits some were sent back, or nobody can tell from the till's paper. */
  readonly besides?: "sent back" | "untold";
}

type Parts = readonly SalePart[];

/** Few enough to try all of their sums. */
const mostParts = 12;

/** The pieces that likely count what a statement tells once more. */
export function toldSales(
  { sold, says, is_of_reader, is_of_debits, beside = [], answer }: Statement,
  around: readonly CountingPiece[],
): ToldSales | undefined {
  const closings = around.filter((one) => one.is_of_month).map(byCard);
  const papers = [...groupBy(closings, ({ piece }) => piece.tells_cards).values()];
  const likely: readonly Parts[] = [
    // One that tells this very sum is likelier than several that come to it.
    ...closings.filter(({ piece }) => piece.may_be_one).map((part) => [part]),
    closings.filter(({ piece }) => isNamedBy(says, piece.says)),
    ...papers.filter(([one]) => is_of_reader || one?.piece.tells_cards),
  ];
  const found = likely.find((parts) => sumOf(parts) === sold) ?? paidOutIn(sold, says, closings);
  if (found) return { parts: found, isOnlySum: false };

  const orders = around.filter(({ by_others }) => by_others > 0).map(byOthers);
  // A till that is tied to several platforms adds up the orders of them all.
  for (const others of answer === "keep" ? [] : [[], ...beside.map((one) => [one]), beside]) {
    const ordered = inRow(add(sold, ...others.map((one) => one.sold)), orders, 7);
    const orderedBeside = others.map(({ name }) => name);
    if (ordered) return { parts: ordered, isOnlySum: answer !== "same", orderedBeside };
  }
  const debited = orders.filter(({ piece }) => piece.is_of_month);
  const collected = is_of_debits && answer !== "keep" ? lessSentBack(sold, debited) : undefined;
  if (collected) {
    const isOnlySum = answer !== "same" && collected.length > 1;
    return { parts: collected, isOnlySum, besides: "sent back" };
  }

  const ofTill = closings.length > mostParts / 2 ? papers : closings.map((part) => [part]);
  const picked =
    answer === "keep"
      ? undefined
      : partsOf(sold, ofTill.slice(0, fewFor(sold, ofTill.flat())))?.flat();
  if (picked) return { parts: picked, isOnlySum: answer !== "same" };

  // Who has a till types into it what he takes with his reader.
  const typed = closings
    .filter(({ piece }) => piece.is_till)
    .map(({ piece }) => ({ piece, amount: toCents(piece.amount) }));
  if (is_of_reader && sumOf(typed) >= sold) return { parts: typed, isOnlySum: false };
  // A till that doesn't print how its customers paid may hold them, and no sum would tell.
  const held =
    answer === "same" ? typed : closings.filter(({ piece }) => piece.is_till && !piece.tells_cards);
  return answer !== "keep" && sumOf(held) >= sold
    ? { parts: held, isOnlySum: answer !== "same", besides: "untold" }
    : undefined;
}

const byCard = (piece: CountingPiece) => ({ piece, amount: toCents(piece.by_card) });
const byOthers = (piece: CountingPiece) => ({ piece, amount: toCents(piece.by_others) });

const sumOf = (parts: readonly Pick<SalePart, "amount">[]) =>
  add(...parts.map(({ amount }) => amount));

/** "Rapport du mois", "relevé d'octobre 2026", but not "relevé du 11 octobre" */
const saysMonth = (says: string) =>
  /\b(mois|mensuel(le)?s?)\b|(?<!\d )\b(janvier|f[eé]vrier|mars|avril|mai|juin|juillet|ao[uû]t|septembre|octobre|novembre|d[eé]cembre)\b/.test(
    says,
  );

/**
 * What a platform told with its payouts of the month that it reports now. Their days seldom end with the month, so that
 * their sums differ by up to one of them.
 */
function paidOutIn(sold: Cents, says: string, closings: Parts): Parts | undefined {
  if (!saysMonth(says)) return undefined;
  // A part of one that two months share names its month too, and has no later ones in it.
  const own = closings.filter(({ piece }) => piece.days >= 0 && isNamedBy(says, piece.says));
  const most = Math.max(...own.map(({ amount }) => amount));
  const isCovered = Math.abs(sumOf(own) - sold) <= most;
  return own.length > 0 && isCovered && !own.some(({ piece }) => saysMonth(piece.says))
    ? own
    : undefined;
}

/** All of some days in a row, up to that of the statement, which may be written some days after its last sale. */
function inRow<One extends { readonly piece: { readonly days: number }; readonly amount: Cents }>(
  sold: Cents,
  parts: readonly One[],
  late = 0,
): readonly One[] | undefined {
  const before = parts
    .filter(({ piece }) => piece.days >= 0)
    .toSorted((one, other) => one.piece.days - other.piece.days);
  return before
    .filter(({ piece }, place) => place === 0 || piece.days <= late)
    .flatMap((_, from) => before.map((_, to) => before.slice(from, to + 1)))
    .find((run) => sumOf(run) === sold);
}

/** The first ones that add up to this. */
function partsOf(sum: Cents, [first, ...others]: readonly Parts[]): readonly Parts[] | undefined {
  if (sum === 0) return [];
  if (!first || sum < 0) return undefined;
  const amount = sumOf(first);
  const rest = amount > 0 ? partsOf(subtract(sum, amount), others) : undefined;
  return rest ? [first, ...rest] : partsOf(sum, others);
}

/** Of how many pieces hardly any sum is this one by chance: prices in whole euros soon come to all. */
function fewFor(sold: Cents, parts: Parts): number {
  const step = [sold, ...parts.map(({ amount }) => amount)].reduce<number>(commonStep, 100);
  return Math.min(mostParts, Math.max(1, Math.floor(Math.log2(sold / step / 20))));
}

const commonStep = (one: number, other: number): number =>
  other === 0 ? one : commonStep(other, one % other);
