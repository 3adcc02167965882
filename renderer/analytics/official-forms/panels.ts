import type { FootnotesBlock, FormBlock, TableBlock } from "./blocks";
import type { FormHeading } from "./rows";

/** Neighbouring columns below one heading. */
interface ColumnSpan {
  readonly label: string | null;
  readonly span: number;
}

/** A table as it is drawn, with the titles above it. */
export interface FormPanel {
  readonly block: TableBlock | FootnotesBlock;
  /** Titles and column heads from top to bottom. */
  readonly heads: readonly PanelHead[];
}

export interface PanelHead {
  readonly title?: FormHeading | undefined;
  /** Beside the title; none where it has the whole width. */
  readonly spans?: readonly ColumnSpan[] | undefined;
  readonly columns?: readonly string[] | undefined;
}

const levelsOf = (label: string | null | undefined) =>
  (label ?? "")
    .split(">")
    .map((level) => level.trim())
    .filter(Boolean);

/** The headings over several columns, from the widest down. */
function parentSpans({
  columns,
  parents,
}: Pick<TableBlock, "columns" | "parents">): ColumnSpan[][] {
  const paths = columns.map((column) => levelsOf(parents[column]));
  const depth = Math.max(0, ...paths.map(({ length }) => length));
  return Array.from({ length: depth }, (_, level) => {
    const spans: ColumnSpan[] = [];
    for (const path of paths) {
      const label = path[level] ?? null;
      const last = spans.at(-1);
      if (last?.label === label) spans[spans.length - 1] = { label, span: last.span + 1 };
      else spans.push({ label, span: 1 });
    }
    return spans;
  });
}

/** Columns are named beside the titles of their table, or below these where there is no room. */
function headsOf(titles: readonly FormHeading[], block: FormPanel["block"]): PanelHead[] {
  const heads: PanelHead[] = titles.map((title) => ({ title }));
  if (block.kind !== "table" || block.columns.length === 0) return heads;
  const { columns } = block;
  const names: PanelHead[] = [...parentSpans(block).map((spans) => ({ spans })), { columns }];
  const isBeside = names.length <= 2 && titles.length > 0;
  const places = isBeside ? Math.max(0, titles.length - names.length) : titles.length;
  for (const [index, name] of names.entries()) {
    heads[places + index] = { ...heads[places + index], ...name };
  }
  return heads;
}

export function toPanels(blocks: readonly FormBlock[]): FormPanel[] {
  const panels: FormPanel[] = [];
  let titles: FormHeading[] = [];
  for (const block of blocks) {
    if (block.kind === "section") {
      titles.push(block.heading);
      continue;
    }
    panels.push({ block, heads: headsOf(titles, block) });
    titles = [];
  }
  return panels;
}
