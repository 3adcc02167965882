/*
 * Turns the flat cells of the books into the rows of a printed form: headings, column rows and
 * lines. groupFormRows runs a chain of passes that hand their rows on. Cells are first gathered
 * into lines; then parts, footnotes and answers are sorted out and amounts without a column find
 * their place; last, idle headings are dropped, columns named and headings folded. The order
 * matters, since later passes rely on what earlier ones have moved or left. Running counts live
 * inside single passes, so calls don't affect each other.
 */
import { inPrintedOrder } from "../../../platform/accounting/records/form-columns";
import { footnoteMark, labelWords, ownFootnote, sameLabel } from "./labels";
import { readCells, type SourceCell } from "./read-cells";
import { repeatLines } from "./repeated-lines";
import {
  type ByColumn,
  columnsOf,
  emptyCell,
  type FormCell,
  type FormColumns,
  type FormHeading,
  type FormLine,
  type FormPart,
  type FormRow,
} from "./rows";

export interface FormRows {
  readonly rows: readonly FormRow[];
  readonly columns: readonly string[];
  /** Without amounts a form shows where they would stand. */
  readonly hasAmounts: boolean;
}

/** The rows of a printed form from its cells as the books give them. */
export function groupFormRows(
  columns: readonly string[],
  source: readonly (readonly unknown[])[],
): FormRows {
  const hasAmounts = columns.includes("amount");
  // Parts go first: one that has moved below its whole takes no footnote number, and a whole can
  // still be found by the ref of a checkbox or text cell, which withAnswers takes out.
  const lines = withAnswers(withFootnotes(withParts(toLines(readCells(columns, source)))));
  const rows = withSingleAmounts(repeatLines(lines, hasAmounts));
  // Idle headings must go before columns are named, since a column row between a heading and its
  // line would make the heading look idle. Folding reads the parents from the column row, so it
  // comes last.
  return {
    rows: foldHeadings(withColumnRows(withoutIdleHeadings(rows))),
    columns: inPrintedOrder(columnsIn(rows)),
    hasAmounts,
  };
}

const mapLines = (rows: readonly FormRow[], change: (line: FormLine) => FormRow): FormRow[] =>
  rows.map((row) => (row.kind === "line" ? change(row) : row));

const isLine = (row: FormRow | undefined): row is FormLine => row?.kind === "line";

const columnsIn = (rows: readonly FormRow[]) => [
  ...new Set(rows.filter(isLine).flatMap(columnsOf)),
];

function without(cells: ByColumn<FormCell>, columns: readonly string[]): ByColumn<FormCell> {
  return Object.fromEntries(Object.entries(cells).filter(([column]) => !columns.includes(column)));
}

/** Columns whose amounts of the year before are shown beside them. */
const comparedColumns = new Set(["NET_N", "N", "FIN", "SINGLE", "BENEFICE", "DEFICIT"]);

export const formerYear = (column: string) => `${column}_N1`;

const isFormerYear = (column: string) => column.endsWith("_N1");

/**
 * Adds one source cell to those of its line. With column N, amount 5 and amount before 4, the
 * result has N with 5 and N_N1 with 4.
 */
function cellsOf(
  { column, amountBefore, label, type, order, depth, ...cell }: SourceCell,
  known: ByColumn<FormCell> = {},
): ByColumn<FormCell> {
  if (!column) return known;
  const former = known[column];
  const text = cell.text ?? former?.text ?? null;
  // A second cell without a box of its own only brings the amount.
  const { amount, parent } = cell;
  // Ref, links and flags stay those of the former cell when it has a code and the new one doesn't.
  // Otherwise the new cell replaces it, apart from a text that only the former has.
  const joined =
    former?.code && !cell.code ? { ...former, amount, parent, text } : { ...cell, text };
  // A former amount of 0 still makes a cell, null doesn't. The first N that stands alone in the
  // parent changes, so "Exercice N" becomes "Exercice N-1".
  return {
    ...known,
    [column]: joined,
    ...(amountBefore !== null &&
      comparedColumns.has(column) && {
        [formerYear(column)]: {
          ...emptyCell,
          amount: amountBefore,
          parent: parent?.replace(/\bN\b/, "N-1") ?? null,
        },
      }),
  };
}

/** Cells of one printed line share its label and stand in the same ten. */
function toLines(cells: readonly SourceCell[]): FormRow[] {
  const rows: FormRow[] = [];
  let sectionDepth = -1;
  let ten = 0;
  for (const cell of cells) {
    const { label, type, depth } = cell;
    // The last row is the one compared, so cells of one line must follow each other: another label
    // or a section between them splits it.
    const last = rows.at(-1);
    // Skipped without a row, so it doesn't split the line around it.
    if (type === "EDI_ONLY") continue;
    if (type === "SECTION") {
      sectionDepth = depth;
      rows.push({ kind: "heading", label, depth });
    } else if (
      last?.kind === "line" &&
      last.label === label &&
      ten === Math.floor(cell.order / 10)
    ) {
      rows[rows.length - 1] = { ...last, cells: cellsOf(cell, last.cells) };
    } else {
      ten = Math.floor(cell.order / 10);
      rows.push({ kind: "line", label, depth, sectionDepth, cells: cellsOf(cell), parts: [] });
    }
  }
  return rows;
}

/** Cells that are part of another line stand below it, one level deep. */
function withParts(rows: readonly FormRow[]): FormRow[] {
  const lines = rows.filter(isLine);
  const lineOf = new Map(
    lines.flatMap((line) => Object.values(line.cells).map(({ ref }) => [ref, line] as const)),
  );
  // A link into the same line counts as none, or the line would become a part of itself.
  const wholeOf = (line: FormLine, { links }: FormCell) => {
    const whole = links?.contained_in ? lineOf.get(links.contained_in) : undefined;
    return whole === line ? undefined : whole;
  };
  // One cell for this year without a whole elsewhere is enough to make the line no part. Two lines
  // that contain each other are both parts, so neither moves.
  const isPart = (line: FormLine) =>
    columnsOf(line).length > 0 &&
    Object.entries(line.cells).every(
      ([column, cell]) => isFormerYear(column) || wholeOf(line, cell),
    );
  const partsOf = new Map<FormLine, FormPart[]>();
  const movedFrom = new Map<FormLine, string[]>();
  for (const line of lines) {
    for (const [column, cell] of Object.entries(line.cells)) {
      const whole = wholeOf(line, cell);
      // A whole that is itself a part takes no parts, which keeps the nesting at one level; the
      // cell stays in its own line.
      if (!whole || isPart(whole)) continue;
      partsOf.set(whole, [...(partsOf.get(whole) ?? []), { ...cell, label: line.label, column }]);
      // The former-year cell leaves too, or it would keep an otherwise empty line in the form.
      movedFrom.set(line, [...(movedFrom.get(line) ?? []), column, formerYear(column)]);
    }
  }
  return rows.flatMap((row) => {
    if (row.kind !== "line") return row;
    const cells = without(row.cells, movedFrom.get(row) ?? []);
    // A line that had no cells from the start stays.
    const isGone = movedFrom.has(row) && Object.keys(cells).length === 0;
    return isGone ? [] : { ...row, cells, parts: partsOf.get(row) ?? [] };
  });
}

/** Footnotes follow a heading that announces them; those without a number take the next one. */
function withFootnotes(rows: readonly FormRow[]): FormRow[] {
  let area: FormHeading | undefined;
  let counted = 0;
  return rows.map((row) => {
    if (row.kind === "heading") {
      if (/renvoi/i.test(row.label)) {
        area = row;
        counted = 0;
      } else if (area && row.depth <= area.depth) area = undefined;
    }
    // A number of its own doesn't advance the count: after "(1) Dont un" the next line without a
    // number takes 1.
    return row.kind === "line" && area
      ? { ...row, footnote: ownFootnote(row.label) ?? `${++counted}` }
      : row;
  });
}

const withAnswers = (rows: readonly FormRow[]) =>
  mapLines(rows, (line) => ({
    ...line,
    checkbox: line.cells.CHECKBOX,
    textField: line.cells.TEXT,
    cells: without(line.cells, ["CHECKBOX", "TEXT"]),
  }));

/** Where a form has a column for this year, amounts without a column stand there. */
function withSingleAmounts(rows: readonly FormRow[]): FormRow[] {
  const columns = columnsIn(rows);
  const target = ["NET_N", "N"].find((column) => columns.includes(column));
  if (!target) return [...rows];
  return mapLines(rows, (line) => {
    const { SINGLE: single, SINGLE_N1: before, ...others } = line.cells;
    // A cell already under the target stays. Otherwise, with NET_N as target, SINGLE 2 and
    // SINGLE_N1 1 become NET_N 2 and NET_N_N1 1.
    const moved = single &&
      !others[target] && {
        [target]: single,
        ...(before && { [formerYear(target)]: before }),
      };
    return {
      ...line,
      cells: { ...others, ...moved },
      parts: line.parts.map((part) =>
        part.column === "SINGLE" ? { ...part, column: target } : part,
      ),
    };
  });
}

/** Headings stay when a line follows within their level and the one above doesn't say the same. */
function withoutIdleHeadings(rows: readonly FormRow[]): FormRow[] {
  const kept: FormRow[] = [];
  for (const [index, row] of rows.entries()) {
    if (row.kind === "heading") {
      // Looks past deeper headings. Ending at a heading of this level or above, or at nothing,
      // means that no line belongs here.
      const next = rows
        .slice(index + 1)
        .find((one) => one.kind !== "heading" || one.depth <= row.depth);
      // The last row kept counts, not the last one read, so an echo is found even after a dropped
      // heading.
      const last = kept.at(-1);
      const isEcho =
        last?.kind === "heading" && last.depth < row.depth && sameLabel(last.label, row.label);
      if (!isLine(next) || isEcho) continue;
    }
    kept.push(row);
  }
  return kept;
}

/** Names the columns of a line. */
export function columnRowOf(line: FormLine): FormColumns {
  const columns = inPrintedOrder(columnsOf(line));
  const parents = columns.map((column) => [column, line.cells[column]?.parent ?? null]);
  return { kind: "columns", columns, parents: Object.fromEntries(parents) };
}

/** Above each run of lines that share their columns stands a row that names these. */
function withColumnRows(rows: readonly FormRow[]): FormRow[] {
  let known = "";
  return rows.flatMap((row): FormRow | FormRow[] => {
    if (row.kind !== "line") {
      // A heading breaks the run, so the same columns are named again below it.
      known = "";
      return row;
    }
    const head = columnRowOf(row);
    if (head.columns.length === 0 || head.columns.join() === known) return row;
    known = head.columns.join();
    return [head, row];
  });
}

/** A heading that only says what its first line says becomes the label of that line. */
function foldHeadings(rows: readonly FormRow[]): FormRow[] {
  const folded: FormRow[] = [];
  for (const row of rows) {
    // For the first line below a heading these are that heading and the column row. A second line
    // finds a line here instead and isn't folded.
    const [heading, columns] = folded.slice(-2);
    const folds =
      row.kind === "line" &&
      columns?.kind === "columns" &&
      hasParents(columns) &&
      heading?.kind === "heading" &&
      heading.depth > 0 &&
      saysTheSame(heading.label, row.label);
    if (!folds) {
      folded.push(row);
      continue;
    }
    // The heading's wording wins, but marks that only the line has are carried over, or their
    // footnotes would lose the reference.
    const marks = (row.label.match(new RegExp(footnoteMark, "g")) ?? []).filter(
      (mark) => !heading.label.includes(mark),
    );
    const label = [heading.label, ...marks].join(" ");
    folded.splice(-2, 2, columns, { ...row, label });
  }
  return folded;
}

const hasParents = ({ parents }: Pick<FormColumns, "parents">) =>
  Object.values(parents).some(Boolean);

function saysTheSame(heading: string, line: string): boolean {
  // "Plus-values ou moins-values" holds two kinds of lines.
  if (/\bou\b/i.test(heading)) return false;
  // "Total des créances" gives total and creance; "Total créances (5)" gives these and 5.
  const [above, below] = [labelWords(heading), labelWords(line)];
  if (above.length === 0 || below.length === 0) return false;
  if (above.join(" ") === below.join(" ")) return true;
  const shared = below.filter((word) => above.includes(word));
  // Unequal labels need two words in common, and one must hold all the words of the other. In the
  // example both words above recur below, so the 5 doesn't matter.
  return (
    shared.length >= 2 &&
    (shared.length === below.length || above.every((word) => below.includes(word)))
  );
}
