/*
 * Narrows the blocks of a form to what a search finds, and collects footnotes and counts lines.
 * The search becomes one predicate that filters the rows of tables and the lines of other blocks.
 * Section titles pass that step whatever they say, because only a second pass over the result can
 * tell which of them still have something below.
 */
import { findsWords, wordsText } from "../../kit/plain-text";
import type { FormBlock, TableBlock } from "./blocks";
import type { FormHeading, FormLine } from "./rows";

type IsFound = (text: string) => boolean;

function matches(line: FormLine, isFound: IsFound): boolean {
  const cells = [...Object.values(line.cells), line.checkbox, line.textField, ...line.parts];
  // Missing boxes, codes and refs become empty text, so a line without a checkbox can still be
  // matched by its label.
  const codes = cells.flatMap((cell) => [cell?.code ?? "", cell?.ref ?? ""]);
  const texts = [line.label, ...line.parts.map(({ label }) => label), codes.join(" ")];
  return isFound(wordsText(texts.join(" ")));
}

/** The lines that were found, each below its headings, and headings that were found themselves. */
function findRows({ rows }: TableBlock, isFound: IsFound): (FormLine | FormHeading)[] {
  const kept = new Set<FormLine | FormHeading>();
  let above: FormHeading[] = [];
  for (const row of rows) {
    if (row.kind === "heading") {
      // Keeps the path of headings down to the current row: one of depth 1 drops those of depth 1
      // and deeper, and leaves one of depth 0.
      above = [...above.filter(({ depth }) => depth < row.depth), row];
      if (isFound(wordsText(row.label))) kept.add(row);
    } else if (matches(row, isFound)) {
      for (const one of [...above, row]) kept.add(one);
    }
  }
  // Filtering the rows again keeps their order, and the set keeps a heading shared by several
  // found lines from appearing twice.
  return rows.filter((row) => kept.has(row));
}

function findInBlock(block: FormBlock, isFound: IsFound): FormBlock[] {
  if (block.kind === "section") return [block];
  if (block.kind === "table") {
    const rows = findRows(block, isFound);
    return rows.length > 0 ? [{ ...block, rows }] : [];
  }
  const lines = block.lines.filter((line) => matches(line, isFound));
  return lines.length > 0 ? [{ ...block, lines }] : [];
}

/** A title stays while something follows within its level. */
function hasContent(blocks: readonly FormBlock[], index: number): boolean {
  const title = blocks[index];
  if (title?.kind !== "section") return true;
  const { label, depth } = title.heading;
  // Deeper titles are passed over, so a table below a subtitle keeps the parent title too.
  // Footnotes count only under a title that contains "renvoi".
  const next = blocks
    .slice(index + 1)
    .find(
      (block) =>
        block.kind === "table" ||
        (block.kind === "footnotes" && /renvoi/i.test(label)) ||
        (block.kind === "section" && block.heading.depth <= depth),
    );
  return next !== undefined && next.kind !== "section";
}

export function findBlocks(blocks: readonly FormBlock[], search: string): FormBlock[] {
  const isFound = findsWords(search);
  const found = search.trim() ? blocks.flatMap((block) => findInBlock(block, isFound)) : blocks;
  // Looks into what was found, not into all blocks, so a title goes when its table did.
  return found.filter((_, index) => hasContent(found, index));
}

export const footnotesIn = (blocks: readonly FormBlock[]): ReadonlySet<string> =>
  new Set(
    blocks.flatMap((block) =>
      block.kind === "footnotes" ? block.lines.flatMap(({ footnote }) => footnote ?? []) : [],
    ),
  );

export const countLines = (blocks: readonly FormBlock[]) =>
  blocks
    .flatMap((block) => (block.kind === "table" ? block.rows : "lines" in block ? block.lines : []))
    .filter(({ kind }) => kind === "line").length;
