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

const pageOf = (text: string) => (/^\s*\d+(\.0*)?\s*$/.test(text) ? Number(text) : 0);
const rangeOf = ({ first, last }: PieceSegment) => [pageOf(first), pageOf(last)] as const;

export function segmentDescription(segment: PieceSegment, sharesPages: boolean): string {
  const [first, last] = rangeOf(segment);
  if (first < 1 || last < first) return "Pages à définir";
  const pages = first === last ? `Page ${first}` : `Pages ${first} à ${last}`;
  return sharesPages ? `${pages} · document distinct` : pages;
}

/** What is wrong with the segments, said before anything is cut. */
export function pagesProblem(
  segments: readonly PieceSegment[],
  totalPages: number,
  sharesPages: boolean,
): string | undefined {
  if (segments.filter(({ keep }) => keep).length > 1) {
    return "Un seul segment peut conserver l'annotation existante";
  }
  const taken = new Set<number>();
  for (const [first, last] of segments.map(rangeOf)) {
    if (first < 1 || last < 1) return "Les pages doivent être des nombres entiers.";
    if (first > last) return "La page de début doit précéder la page de fin.";
    if (last > totalPages) return `Les pages doivent être comprises entre 1 et ${totalPages}.`;
    for (let page = first; page <= last; page++) {
      if (taken.has(page) && !sharesPages) return "Les segments ne peuvent pas se chevaucher.";
      taken.add(page);
    }
  }
  // A page that belongs to none would leave the books without a word.
  return taken.size < totalPages
    ? "Toutes les pages du PDF doivent être affectées à un segment."
    : undefined;
}

/** One more segment: on the last page of one that has several, else on a page that belongs to none. */
export function nextSegment(
  segments: readonly PieceSegment[],
  totalPages: number,
  type: Nature,
  sharesPages: boolean,
): readonly PieceSegment[] {
  const added = (first: string, last = first) => ({ first, last, type, keep: false, summary: "" });
  const before = segments.at(-1);
  if (sharesPages && before) return [...segments, added(before.first, before.last)];
  const ranges = segments.map(rangeOf);
  const place = ranges.findLastIndex(([first, last]) => first > 0 && first < last);
  const long = segments[place];
  if (long) {
    const page = pageOf(long.last);
    return segments.toSpliced(place, 1, { ...long, last: String(page - 1) }, added(String(page)));
  }
  const isTaken = (page: number) => ranges.some(([first, last]) => first === page && last === page);
  const free = Array.from({ length: totalPages }, (_, index) => index + 1).find(
    (page) => !isTaken(page),
  );
  return free ? [...segments, added(String(free))] : segments;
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
