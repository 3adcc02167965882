/*
 * Tells how good a proposal for a bank movement is, against what the movement was made for. First
 * it asks whether the books hold enough to know the answer, then whether the proposed items match
 * the truth, and from both it draws the verdict. A doubt is thus judged more mildly than a firm
 * error, and silence is right where nothing could be known. Papers are compared as the very same
 * objects, so the books' maps must hold those that the movements refer to.
 */
import type { ProposedItem } from "../../platform/accounting/proposals/items";
import { isOfTill } from "../../platform/accounting/records/settling";
import type { Debts } from "./begin-books";
import { cent, partyOf } from "./papers";
import type { Kind, Movement, Paper, Purpose, Told } from "./told";

/** As `LIST_OPEN_MOVEMENTS` gives it. */
export interface Proposed {
  readonly for: string;
  readonly doubtful?: true;
  readonly first_time?: true;
  readonly items?: readonly ProposedItem[];
}

/**
 * A firm proposal is right or wrong by its items alone. A question is asked rightly if its items
 * are true or the books can't tell, and else merely asked. None means that no proposal came though
 * the books could tell.
 */
export type Verdict = "right" | "asked rightly" | "asked" | "wrong" | "none";

export interface Judged {
  /** The number with which it can be kept again. */
  readonly company: number;
  readonly kind: Kind;
  readonly verdict: Verdict;
  readonly movement: Pick<Movement, "day" | "label" | "amount">;
  readonly proposed: string;
  readonly truth: string;
}

/** What the books know by the time a proposal is made. */
export interface Known {
  /** By their ids in the books. */
  readonly papers: ReadonlyMap<string, Paper>;
  /**
   * Keyed by the ids that a proposal gives as its paired movement.
   */
  readonly movements: ReadonlyMap<string, Movement>;
  /**
   * Looked up by the party's name, or by the account where balances came in sums.
   */
  readonly debts: Debts;
}

/** Holds the first proposal against what the movement was truly for. */
export function judge(
  movement: Movement,
  proposed: Proposed | undefined,
  known: Known,
): Omit<Judged, "company"> {
  const { purpose, day, label, amount } = movement;
  const isThere = isTold(movement, known);
  // Where nothing in the books tells it, the right proposal is none, or a question.
  const isUntold = !isThere || ("is" in purpose && purpose.isSecret === true);
  // A proposal without items counts as a question, one with an empty list doesn't.
  const isAsked = proposed?.doubtful || proposed?.first_time || proposed?.items === undefined;
  const isTrue = isFor(movement, proposed?.items ?? [], isThere, known);
  const verdict = (): Verdict => {
    if (!proposed) return isUntold ? "right" : "none";
    if (isAsked) return isTrue || isUntold ? "asked rightly" : "asked";
    return isTrue ? "right" : "wrong";
  };
  // A movement whose piece is lacking is counted under a kind of its own, and its true kind moves
  // into the truth.
  return {
    kind: isThere ? movement.kind : "Its piece isn't there",
    verdict: verdict(),
    movement: { day, label, amount },
    proposed: proposed?.for ?? "",
    truth: isThere ? truthOf(movement) : `${movement.kind}: ${truthOf(movement)}`,
  };
}

/** All papers that it pays are there, or the statement of the other account. */
function isTold(movement: Movement, { papers, movements }: Known): boolean {
  const { purpose } = movement;
  // Half of a transfer tells nothing until the other account's movement is in the books too.
  if ("isTransfer" in purpose) return otherSideOf(movement, movements) !== undefined;
  const there = new Set(papers.values());
  return !("pays" in purpose) || purpose.pays.every(({ paper }) => there.has(paper));
}

/**
 * Asks for a pair that is set, or any two movements without one would match each other.
 */
export const otherSideOf = (movement: Movement, movements: Known["movements"]) =>
  [...movements].find(([, one]) => one !== movement && one.pair && one.pair === movement.pair)?.[0];

function isFor(
  movement: Movement,
  items: readonly ProposedItem[],
  isThere: boolean,
  { papers, movements, debts }: Known,
): boolean {
  const { purpose } = movement;
  // Fees and roundings neither help nor harm a proposal.
  const chosen = items.filter(({ role }) => role !== "FEE" && role !== "ROUNDING");
  const only = chosen.length === 1 ? chosen[0]?.metadata : undefined;
  // Pairing is settled before the purpose is looked at, since a bounced cheque has a pair and also
  // pays a paper. If no other side is in the books, a proposed pairing is false.
  if (only?.paired_txn_id) return only.paired_txn_id === otherSideOf(movement, movements);
  if ("isTransfer" in purpose) return false;
  if ("is" in purpose) {
    // Every category needs its exact amount, and there may be no further item. Of 1000 with 100
    // for a second category, 900 and 100 must be proposed.
    return partsOf(movement.amount, purpose).every(
      ({ is, amount }, _, { length }) =>
        chosen.length === length &&
        chosen.some((one) => one.metadata?.direct_category === is && one.amount_eur === amount),
    );
  }
  // Only the debtor is compared, not the amount. An unknown debt must fail here, or two missing
  // ids would pass as equal.
  if ("settles" in purpose) {
    const debt = debts.get(purpose.settles.party)?.metadata;
    return debt !== undefined && only?.third_party_id === debt.third_party_id;
  }
  // With a paper lacking, only the category named as a substitute can be true.
  if (!isThere) return purpose.or !== undefined && only?.direct_category === purpose.or;
  const { pays, before, owed } = purpose;
  const debtor = (id = "") =>
    [...debts].find(([, debt]) => debt.metadata.third_party_id === id)?.[0];
  const paid = pays.map(({ paper, amount }): Share => [paper, amount]);
  // What can't be recognised becomes undefined, which stays in the comparison and matches nothing
  // expected.
  const found = chosen.map(
    ({ document_id = "", metadata, amount_eur }): Share => [
      metadata?.direct_category ?? papers.get(document_id) ?? debtor(metadata?.third_party_id),
      amount_eur,
    ],
  );
  const isOfNote = largeIn(Math.abs(movement.amount));
  const former: readonly Share[] = before ? [[before.is, before.amount]] : [];
  const debt: readonly Share[] = owed ? [[owed.party, owed.amount]] : [];
  // From here on amounts only decide what is large enough to count. The two sets must then hold
  // the same papers, categories and debtors, in whatever order.
  const expected = new Set([...paid, ...former, ...debt].flatMap(isOfNote));
  const proposed = new Set(found.flatMap(isOfNote));
  return proposed.size === expected.size && [...proposed].every((one) => expected.has(one));
}

/** What the categories of a movement get of it. */
export const partsOf = (
  moved: number,
  { is, and }: Extract<Purpose, { readonly is: string }>,
): readonly Told[] => [
  { is, amount: cent(Math.abs(moved) - (and?.amount ?? 0)) },
  ...(and ? [and] : []),
];

/** How much of a movement is for a paper or a category. */
type Share = readonly [paid: Paper | string | undefined, amount: number];

/** Of a till's sales those of a day more or less make no other payment. */
const largeIn =
  (moved: number) =>
  ([paid, amount]: Share) => {
    // In a movement of 1000, a till's sale or a category with 80 is dropped and one with 100
    // counts. An ordinary invoice counts however small it is.
    const isOfDays = typeof paid === "string" || (paid && isOfTill(partyOf(paid)));
    return isOfDays && amount < moved / 10 ? [] : [paid];
  };

function truthOf({ purpose }: Movement): string {
  if ("isTransfer" in purpose) return "a transfer between own accounts";
  if ("is" in purpose) return purpose.and ? `${purpose.is} + ${purpose.and.is}` : purpose.is;
  if ("settles" in purpose) return `${purpose.settles.party}, among the balances`;
  const papers = purpose.pays.map(({ paper }) => nameOf(paper));
  const { before, owed } = purpose;
  return [...papers, before && "sales of before", owed && `${owed.party}, among the balances`]
    .filter(Boolean)
    .join(" + ");
}

function nameOf(paper: Paper): string {
  // A paper may lack its amounts. The name then goes without a total, as it does for any other
  // piece that is missing.
  const { ttc } = (paper.data.montants ?? {}) as { readonly ttc?: number };
  return [partyOf(paper), paper.data.numero_facture, paper.day, ttc].filter(Boolean).join(" ");
}
