import {
  type CodeViewSearchItem,
  type CodeViewSearchMatch,
  CodeViewSearchScan,
} from "@pierre/diffs";
import { groupBy } from "../../foundation/values";

/** Where a searched text stands: a line, of one side of a diff, and the characters in it. */
export type Match = CodeViewSearchMatch;
export type Searchable = CodeViewSearchItem;

const MOST_MATCHES = 100_000;

/** All places of a text, whatever its case, also in lines that are not drawn. */
export function findMatches(item: Searchable, text: string): readonly Match[] {
  const query = { text, replaceText: "", caseSensitive: false, wholeWord: false, regex: false };
  const scan = new CodeViewSearchScan(query, 1, () => item, MOST_MATCHES);
  scan.advance();
  return scan.getMatches();
}

const lineKey = (line: string | number | null, isDeletion: boolean) =>
  `${isDeletion ? "-" : "+"}${line}`;

type MatchesByLine = ReadonlyMap<string, readonly Match[]>;

/** Lines are drawn anew with each turn of the wheel, and a text can have matches by the thousand. */
export const matchesByLine = (matches: readonly Match[]): MatchesByLine =>
  groupBy(matches, ({ lineNumber, side }) => lineKey(lineNumber, side === "deletions"));

/**
 * The piece of a line between two of its characters, through all its coloured parts. A static one:
 * each live range would make every change of the drawn lines slower.
 */
function rangeWithin(line: Element, start: number, end: number): StaticRange | undefined {
  const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT);
  let passed = 0;
  let first: { startContainer: Node; startOffset: number } | undefined;
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const length = node.textContent?.length ?? 0;
    if (start < passed + length) {
      first ??= { startContainer: node, startOffset: start - passed };
      if (end <= passed + length) {
        return new StaticRange({ ...first, endContainer: node, endOffset: end - passed });
      }
    }
    passed += length;
  }
  return undefined;
}

/** Where the matches are on screen, as far as their lines are drawn. */
export function drawnRanges(root: ShadowRoot, matches: MatchesByLine): Map<Match, StaticRange> {
  const ranges = new Map<Match, StaticRange>();
  for (const line of root.querySelectorAll("[data-content] > [data-line]")) {
    const isDeletion = line.getAttribute("data-line-type") === "change-deletion";
    // Side by side, lines that both have count on the right only.
    if (!isDeletion && line.closest("[data-deletions]")) continue;
    for (const match of matches.get(lineKey(line.getAttribute("data-line"), isDeletion)) ?? []) {
      const range = rangeWithin(line, match.startCharacter, match.endCharacter);
      if (range) ranges.set(match, range);
    }
  }
  return ranges;
}
