import type { Nature } from "../../../platform/accounting/records/labels";

/** A part of a PDF that becomes a piece of its own, with its pages as typed. */
export interface PieceSegment {
  readonly first: string;
  readonly last: string;
  readonly type: Nature;
  /** Keeps what was read from the piece. */
  readonly keep: boolean;
  /** Where it stands on a page that it shares. */
  readonly summary: string;
}

const pageOf = (text: string) => (/^\s*\d+\s*$/.test(text) ? Number(text) : 0);

/** What is wrong with the segments, said before anything is cut. */
export function pagesProblem(
  segments: readonly PieceSegment[],
  totalPages: number,
  sharesPages: boolean,
): string | undefined {
  if (segments.filter(({ keep }) => keep).length > 1) {
    return "Un seul segment peut conserver l'annotation existante.";
  }
  const ranges = segments.map(({ first, last }) => [pageOf(first), pageOf(last)] as const);
  const wrong = ranges.findIndex(([first, last]) => first < 1 || last < first || last > totalPages);
  if (wrong >= 0) return `Segment ${wrong + 1} : pages à vérifier`;
  const sorted = ranges.toSorted(([a], [b]) => a - b);
  const overlap = sorted.some(([first], index) => first <= (sorted[index - 1]?.[1] ?? 0));
  if (overlap && !sharesPages) return "Les segments ne peuvent pas se chevaucher.";
  // A page that belongs to none would leave the books without a word.
  const pages = Array.from({ length: totalPages }, (_, index) => index + 1);
  const isTaken = (page: number) => ranges.some(([first, last]) => first <= page && page <= last);
  return pages.every(isTaken)
    ? undefined
    : "Toutes les pages du PDF doivent être affectées à un segment.";
}

/** One more segment: on the last page, which the one before gives up if it had more. */
export function nextSegment(
  segments: readonly PieceSegment[],
  totalPages: number,
  type: Nature,
  sharesPages: boolean,
): readonly PieceSegment[] {
  const last = segments.at(-1);
  const page = String(totalPages);
  const added = { first: page, last: page, type, keep: false, summary: "" };
  if (!last || sharesPages || pageOf(last.last) < totalPages || pageOf(last.first) >= totalPages) {
    return [...segments, added];
  }
  return [...segments.slice(0, -1), { ...last, last: String(totalPages - 1) }, added];
}

export function segmentRequests(segments: readonly PieceSegment[], sharesPages: boolean) {
  const [only] = segments;
  if (only && segments.length === 1) return [{ type: only.type }];
  return segments.map(({ first, last, type, keep, summary }) => ({
    type,
    pages:
      pageOf(first) === pageOf(last) ? String(pageOf(first)) : `${pageOf(first)}-${pageOf(last)}`,
    reannotate: !keep,
    ...(summary.trim() && { summary: summary.trim() }),
    ...(sharesPages && { allow_page_reuse: true }),
  }));
}
