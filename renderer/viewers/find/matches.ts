import {
  type CodeViewSearchItem,
  type CodeViewSearchMatch,
  CodeViewSearchScan,
} from "@pierre/diffs";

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

/** Lines of the old text count below zero: both sides of a diff begin with line 1. */
const numberOf = (line: number, isOld: boolean) => (isOld ? -line : line);
const lineOf = ({ lineNumber, side }: Match) => numberOf(lineNumber, side === "deletions");

/** Where the matches of each line begin among all; those of one line follow each other. */
export function lineStarts(matches: readonly Match[]): ReadonlyMap<number, number> {
  const starts = new Map<number, number>();
  for (const [index, match] of matches.entries()) {
    const line = lineOf(match);
    if (!starts.has(line)) starts.set(line, index);
  }
  return starts;
}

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

/**
 * Where the matches are on screen, as far as their lines are drawn. Others are drawn with each turn of
 * the wheel, and a text can have a hundred thousand matches.
 */
export function drawnRanges(
  root: ShadowRoot,
  matches: readonly Match[],
  starts: ReadonlyMap<number, number>,
): Map<Match, StaticRange> {
  const ranges = new Map<Match, StaticRange>();
  for (const element of root.querySelectorAll("[data-content] > [data-line]")) {
    const isOld =
      element.getAttribute("data-line-type") === "change-deletion" ||
      element.closest("[data-deletions]") !== null;
    const line = numberOf(Number(element.getAttribute("data-line")), isOld);
    for (let index = starts.get(line) ?? matches.length; index < matches.length; index++) {
      const match = matches[index];
      if (!match || lineOf(match) !== line) break;
      const range = rangeWithin(element, match.startCharacter, match.endCharacter);
      if (range) ranges.set(match, range);
    }
  }
  return ranges;
}
