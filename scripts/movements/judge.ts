import type { ProposedItem } from "../../platform/accounting/proposals/items";
import type { Kind, Movement, Paper } from "./told";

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

/** Holds the first proposal against what the movement was truly for. */
export function judge(
  movement: Movement,
  proposed: Proposed | undefined,
  papers: ReadonlyMap<string, Paper>,
  /** Whom a debt among the balances names. */
  parties: ReadonlyMap<string, string>,
): Omit<Judged, "company"> {
  const { purpose, day, label, amount } = movement;
  const known = new Set(papers.values());
  const isThere = !("pays" in purpose) || purpose.pays.every(({ paper }) => known.has(paper));
  const isAsked = proposed?.doubtful || proposed?.first_time || proposed?.items === undefined;
  const isTrue = isThere && proposed !== undefined && isFor(movement, proposed, papers, parties);
  return {
    kind: isThere ? movement.kind : "Its piece isn't there",
    verdict: verdictOn({ isThere, isAsked: isAsked ?? false, isTrue, isNone: !proposed }),
    movement: { day, label, amount },
    proposed: proposed?.for ?? "",
    truth: isThere ? truthOf(movement) : `${movement.kind}: ${truthOf(movement)}`,
  };
}

function verdictOn(found: {
  readonly isThere: boolean;
  readonly isNone: boolean;
  readonly isAsked: boolean;
  readonly isTrue: boolean;
}): Verdict {
  if (found.isNone) return found.isThere ? "none" : "right";
  if (found.isAsked) return found.isTrue || !found.isThere ? "asked rightly" : "asked";
  return found.isTrue ? "right" : "wrong";
}

function isFor(
  { purpose }: Movement,
  { items = [] }: Proposed,
  papers: ReadonlyMap<string, Paper>,
  parties: ReadonlyMap<string, string>,
): boolean {
  const chosen = items.filter(({ role }) => role !== "FEE" && role !== "ROUNDING");
  if ("is" in purpose) {
    return chosen.length === 1 && chosen[0]?.metadata?.direct_category === purpose.is;
  }
  if ("settles" in purpose) {
    const party = parties.get(chosen[0]?.metadata?.third_party_id ?? "");
    return chosen.length === 1 && party === purpose.settles.party;
  }
  const paid = new Set(purpose.pays.map(({ paper }) => paper));
  const found = new Set(chosen.map(({ document_id = "" }) => papers.get(document_id)));
  return found.size === paid.size && [...found].every((paper) => paper && paid.has(paper));
}

function truthOf({ purpose }: Movement): string {
  if ("is" in purpose) return purpose.is;
  if ("settles" in purpose) return `${purpose.settles.party}, among the balances`;
  return purpose.pays.map(({ paper }) => nameOf(paper)).join(" + ");
}

function nameOf({ nature, day, data }: Paper): string {
  const { sender, receiver, emetteur, employe, organisme_emetteur } = data as {
    readonly [key: string]: { readonly nom: string } | string | undefined;
  };
  const other = nature.endsWith("CLIENT") ? receiver : (sender ?? emetteur ?? employe);
  const name = typeof other === "object" ? other.nom : (other ?? organisme_emetteur);
  const sum = (data.montants as { ttc?: number } | undefined)?.ttc ?? "";
  return [nature, name, day, sum].filter(Boolean).join(" ");
}
