/*
 * Turns the flat rows of a form into blocks: single titles, tables whose lines share columns, and
 * footnotes. A first pass cuts the rows wherever the columns or the kind of line change; later
 * passes work on the list of blocks, joining neighbouring tables and folding titles into totals.
 * Footnotes that may move are lifted out before that and put back at the end, so the tables on
 * either side of them count as neighbours. The passes build new lists and leave the rows they are
 * given unchanged.
 */
import { columnRowOf } from "./form-rows";
import { isTotal, sameLabel } from "./labels";
import {
  type ByColumn,
  columnsOf,
  emptyCell,
  type FormHeading,
  type FormLine,
  type FormRow,
} from "./rows";

interface SectionBlock {
  readonly kind: "section";
  readonly heading: FormHeading;
}

/** Lines that share their columns, with the headings between them. */
export interface TableBlock {
  readonly kind: "table";
  readonly columns: readonly string[];
  /**
   * The group above each column, or null. Tables with equal columns but different groups do not
   * have the same head.
   */
  readonly parents: ByColumn<string | null>;
  readonly rows: readonly (FormLine | FormHeading)[];
}

export interface FootnotesBlock {
  readonly kind: "footnotes";
  readonly lines: readonly FormLine[];
}

export type FormBlock = SectionBlock | TableBlock | FootnotesBlock;

const section = (heading: FormHeading): SectionBlock => ({ kind: "section", heading });

/** The form as it is drawn: titles, tables with columns of their own, footnotes. */
export function toFormBlocks(rows: readonly FormRow[]): FormBlock[] {
  const { blocks, footnotes } = takeFootnotes(cutIntoBlocks(rows));
  const tables = joinTables(blocks);
  // Joining has to come first: it turns titles into headings among the rows, which is where
  // nameTotals looks for them, and a title taken into a table is no longer there for
  // nameLoneTotals to merge.
  return placeFootnotes(nameLoneTotals(tables).map(nameTotals), footnotes);
}

type LineKind = "amounts" | "text" | "label";

function kindOf(line: FormLine): LineKind {
  // A line with both amounts and a text field counts as amounts.
  if (columnsOf(line).length > 0) return "amounts";
  return line.textField ? "text" : "label";
}

function cutIntoBlocks(rows: readonly FormRow[]): FormBlock[] {
  const blocks: FormBlock[] = [];
  // Headings of depth 2 or more wait here for a line and enter the table together with it, even if
  // the previous table closes in between. They become titles only if leaveTable comes first.
  let headings: FormHeading[] = [];
  let open:
    | { columns: readonly string[]; parents: TableBlock["parents"]; kind: LineKind }
    | undefined;
  let inside: (FormLine | FormHeading)[] = [];

  function close() {
    // Columns that no line followed leave no empty table behind.
    if (open && inside.length > 0) {
      blocks.push({ kind: "table", columns: open.columns, parents: open.parents, rows: inside });
    }
    open = undefined;
    inside = [];
  }
  function leaveTable() {
    close();
    blocks.push(...headings.map(section));
    headings = [];
  }

  for (const row of rows) {
    if (row.kind === "heading") {
      if (row.depth >= 2) headings.push(row);
      else {
        leaveTable();
        blocks.push(section(row));
      }
    } else if (row.kind === "columns") {
      // Columns said again in the middle of a table do not part it. While no line is inside yet,
      // the later row replaces the earlier one.
      if (inside.length > 0 && open?.columns.join() === row.columns.join()) continue;
      close();
      // The kind has to come after the spread, since the row brings its own kind, "columns".
      open = { ...row, kind: "amounts" };
    } else if (row.footnote !== undefined) {
      leaveTable();
      const last = blocks.at(-1);
      if (last?.kind === "footnotes") {
        blocks[blocks.length - 1] = { ...last, lines: [...last.lines, row] };
      } else blocks.push({ kind: "footnotes", lines: [row] });
    } else {
      const kind = kindOf(row);
      // A line that needs no column parts no table.
      if (kind !== "label" && open?.kind !== kind) close();
      // Without a columns row before it, a line opens a table with its own columns. A line that is
      // only a label stays in whatever table is open.
      open ??= { ...columnRowOf(row), kind };
      inside.push(...headings, row);
      headings = [];
    }
  }
  leaveTable();
  return blocks;
}

interface Footnotes {
  readonly title: readonly FormBlock[];
  readonly block: FootnotesBlock;
}

const isFramed = (block: FormBlock) =>
  block.kind === "section" && /^cadre\s*\(\d+\)/i.test(block.heading.label);

/** Footnotes that stand between numbered frames, or in several places, are read where they are. */
function takeFootnotes(blocks: readonly FormBlock[]): {
  blocks: readonly FormBlock[];
  footnotes?: Footnotes;
} {
  const index = blocks.findIndex(({ kind }) => kind === "footnotes");
  const block = blocks[index];
  const after = blocks.slice(index + 1);
  // Without footnotes the index is -1, so block is undefined and the list goes back as it came.
  if (block?.kind !== "footnotes") return { blocks };
  if (after.some((one) => one.kind === "footnotes" || isFramed(one))) return { blocks };
  const above = blocks[index - 1];
  // A title with "renvoi" right above the footnotes moves along with them; another title stays
  // where it is.
  const isTitle = above?.kind === "section" && /renvoi/i.test(above.heading.label);
  return {
    blocks: [...blocks.slice(0, isTitle ? index - 1 : index), ...after],
    footnotes: { title: isTitle ? [above] : [], block },
  };
}

function placeFootnotes(blocks: readonly FormBlock[], footnotes?: Footnotes): FormBlock[] {
  if (!footnotes) return [...blocks];
  const clause = blocks.findIndex(
    (block) =>
      block.kind === "section" && /clause de réserve de propriété/i.test(block.heading.label),
  );
  // Footnotes go before the title of that clause, or to the end where there is none.
  return blocks.toSpliced(
    clause < 0 ? blocks.length : clause,
    0,
    ...footnotes.title,
    footnotes.block,
  );
}

const parentOf = ({ parents }: TableBlock, column: string) => parents[column] ?? null;

/**
 * The order of the columns counts too, since the names are compared as one joined text.
 */
const hasSameHead = (one: TableBlock, other: TableBlock) =>
  one.columns.join() === other.columns.join() &&
  one.columns.every((column) => parentOf(one, column) === parentOf(other, column));

/** Whether a table has room for the columns of another one. */
const holdsColumns = (host: TableBlock, guest: TableBlock) =>
  guest.columns.length < host.columns.length &&
  guest.columns.every(
    (column) =>
      host.columns.includes(column) &&
      [null, parentOf(host, column)].includes(parentOf(guest, column)),
  );

const isRepeated = ({ rows }: TableBlock) =>
  rows.some((row) => row.kind === "line" && row.isRepeated);

/** What a line has no box for is crossed out. */
function widen(row: FormLine | FormHeading, columns: readonly string[]) {
  // Headings and lines without columns take no crosses. In a table of BASE_HT and TAXE, a line
  // that has TAXE alone gets a crossed BASE_HT.
  if (row.kind === "heading" || columnsOf(row).length === 0) return row;
  const crossed = { ...emptyCell, isNotApplicable: true };
  const missing = columns.filter((column) => !row.cells[column]);
  const added = Object.fromEntries(missing.map((column) => [column, crossed]));
  return { ...row, cells: { ...row.cells, ...added } };
}

/** Neighbouring tables with the same columns are one, the titles between them lines of it. */
function joinTables(blocks: readonly FormBlock[]): FormBlock[] {
  const joined: FormBlock[] = [];
  for (const block of blocks) {
    // Whatever follows the last block that is not a title can only be titles, so these are what
    // stands between the two tables.
    const place = joined.findLastIndex(({ kind }) => kind !== "section");
    const host = joined[place];
    // A table without columns is never joined, and it also keeps the tables before and after it
    // apart, because it becomes the last block that is not a title.
    if (block.kind !== "table" || host?.kind !== "table" || block.columns.length === 0) {
      joined.push(block);
      continue;
    }
    const between = joined
      .slice(place + 1)
      .flatMap((one) => (one.kind === "section" ? one.heading : []));
    // Tables with the same head join across titles of any depth. One with fewer columns joins only
    // if no title of a depth below 1 stands between, or below 2 once either table has a repeated
    // line.
    const isPartedBelow = (depth: number) => between.some((heading) => heading.depth < depth);
    const isSame = hasSameHead(host, block);
    const isGuest =
      holdsColumns(host, block) && !isPartedBelow(isRepeated(host) || isRepeated(block) ? 2 : 1);
    if (!isSame && !isGuest) {
      joined.push(block);
      continue;
    }
    const rows = isSame ? block.rows : block.rows.map((row) => widen(row, host.columns));
    // Replaces the host and the titles after it with one table, in which those titles are rows.
    joined.splice(place, joined.length, { ...host, rows: [...host.rows, ...between, ...rows] });
  }
  return joined;
}

/** The total of a title with nothing else below it. */
function loneTotal(title: FormBlock | undefined, table: FormBlock | undefined) {
  if (title?.kind !== "section" || table?.kind !== "table") return undefined;
  const [line, next] = table.rows;
  const { label } = title.heading;
  // A second line right after the first means the title covers more than its total; a heading or
  // the end of the table does not.
  const isLone = line?.kind === "line" && next?.kind !== "line" && label !== line.label;
  return isLone && /\btotal\b/i.test(line.label)
    ? { ...line, label: `${label} — ${line.label}` }
    : undefined;
}

const nameLoneTotals = (blocks: readonly FormBlock[]) =>
  blocks.flatMap((block, index): FormBlock | FormBlock[] => {
    // Title and table both ask loneTotal about the same pair, so the title goes exactly when the
    // line takes its name: Quotes-parts above Total à reporter becomes "Quotes-parts — Total à
    // reporter".
    if (loneTotal(block, blocks[index + 1])) return [];
    const named = loneTotal(blocks[index - 1], block);
    return block.kind === "table" && named
      ? { ...block, rows: [named, ...block.rows.slice(1)] }
      : block;
  });

/** "Total général" over "TOTAL GENERAL" is said once. */
function nameTotals(block: FormBlock): FormBlock {
  if (block.kind !== "table") return block;
  const rows: (FormLine | FormHeading)[] = [];
  for (const row of block.rows) {
    const above = rows.at(-1);
    if (
      row.kind === "line" &&
      above?.kind === "heading" &&
      isTotal(above.label) &&
      isTotal(row.label)
    ) {
      const label = sameLabel(above.label, row.label)
        ? above.label
        : `${above.label} — ${row.label}`;
      // The line takes the place of the heading above it and keeps its own cells.
      rows[rows.length - 1] = { ...row, label };
    } else rows.push(row);
  }
  return { ...block, rows };
}
