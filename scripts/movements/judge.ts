import type { ProposedItem } from "../../platform/accounting/proposals/items";
import type { Debts } from "./begin-books";
import { partyOf } from "./papers";
import type { Kind, Movement, Paper, Purpose } from "./told";

/** As `LIST_OPEN_MOVEMENTS` gives it. */
export interface Proposed {
  readonly for: string;
  readonly doubtful?: true;
  readonly first_time?: true;
  readonly items?: readonly ProposedItem[];
}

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
  readonly debts: Debts;
}

/** Holds the first proposal against what the movement was truly for. */
export function judge(
  movement: Movement,
  proposed: Proposed | undefined,
  known: Known,
): Omit<Judged, "company"> {
  const { purpose, day, label, amount } = movement;
  const there = new Set(known.papers.values());
  const isThere = !("pays" in purpose) || purpose.pays.every(({ paper }) => there.has(paper));
  // Where nothing in the books tells it, the right proposal is none, or a question.
  const isUntold = !isThere || ("is" in purpose && purpose.isSecret === true);
  const isAsked = proposed?.doubtful || proposed?.first_time || proposed?.items === undefined;
  const isTrue = isFor(purpose, proposed?.items ?? [], isThere, known);
  const verdict = (): Verdict => {
    if (!proposed) return isUntold ? "right" : "none";
    if (isAsked) return isTrue || isUntold ? "asked rightly" : "asked";
    return isTrue ? "right" : "wrong";
  };
  return {
    kind: isThere ? movement.kind : "Its piece isn't there",
    verdict: verdict(),
    movement: { day, label, amount },
    proposed: proposed?.for ?? "",
    truth: isThere ? truthOf(movement) : `${movement.kind}: ${truthOf(movement)}`,
  };
}

function isFor(
  purpose: Purpose,
  items: readonly ProposedItem[],
  isThere: boolean,
  { papers, debts }: Known,
): boolean {
  const chosen = items.filter(({ role }) => role !== "FEE" && role !== "ROUNDING");
  const only = chosen.length === 1 ? chosen[0]?.metadata : undefined;
  if ("is" in purpose) return only?.direct_category === purpose.is;
  if ("settles" in purpose) {
    const debt = debts.get(purpose.settles.party)?.metadata;
    return debt !== undefined && only?.third_party_id === debt.third_party_id;
  }
  if (!isThere) return purpose.or !== undefined && only?.direct_category === purpose.or;
  const paid = new Set(purpose.pays.map(({ paper }) => paper));
  const found = new Set(chosen.map(({ document_id = "" }) => papers.get(document_id)));
  return found.size === paid.size && [...found].every((paper) => paper && paid.has(paper));
}

function truthOf({ purpose }: Movement): string {
  if ("is" in purpose) return purpose.is;
  if ("settles" in purpose) return `${purpose.settles.party}, among the balances`;
  return purpose.pays.map(({ paper }) => nameOf(paper)).join(" + ");
}

function nameOf(paper: Paper): string {
  const { ttc } = (paper.data.montants ?? {}) as { readonly ttc?: number };
  return [partyOf(paper), paper.data.numero_facture, paper.day, ttc].filter(Boolean).join(" ");
}
