/*
 * Lays out the cells of one form as a heading followed by tables. `printForm` drops the empty
 * cells, joins the others into lines, and holds section titles back until a filled line follows
 * them. A table stays open while its columns can take the next line; otherwise it is closed and
 * another begun. `columnsFrom` and `placeOf` must agree on which columns get no place of their
 * own, or a cell would find no column.
 */
import type { Section, Table, TableRow } from "../printing/document";
import { columnLabel, inPrintedOrder, writtenAmount } from "../records/form-columns";
import { type FormCell, isFilled } from "./cells";

/**
 * A text wins over an amount. An unticked box prints as nothing, not as "Non".
 */
function written({ amount, text_value, column, is_rate }: FormCell): string {
  if (text_value) return text_value;
  if (column === "CHECKBOX") return amount ? "Oui" : "";
  return writtenAmount(amount, is_rate);
}

interface Line {
  readonly label: string;
  readonly depth: number;
  readonly cells: FormCell[];
}

/** The cells of one printed line share its label and stand in the same ten. */
function linesOf(cells: readonly FormCell[]): Line[] {
  const lines: Line[] = [];
  for (const cell of cells) {
    // Cells are compared with the line before them alone, so they must come in display order.
    // Orders 41 and 47 can share a line, since both give 4 when divided by ten and rounded down;
    // 49 and 50 can't.
    const last = lines.at(-1);
    const neighbour = last?.cells[0];
    const joins =
      neighbour &&
      last.label === cell.label &&
      neighbour.row_type !== "SECTION" &&
      Math.floor(neighbour.display_order / 10) === Math.floor(cell.display_order / 10);
    if (joins) last.cells.push(cell);
    else lines.push({ label: cell.label, depth: cell.depth, cells: [cell] });
  }
  return lines;
}

/** A form as tables of its filled lines, each amount beside the code of its box. */
export function printForm(title: string, cells: readonly FormCell[]): Section[] {
  const shown = cells.filter((cell) => cell.row_type === "SECTION" || isFilled(cell));
  const lines = linesOf(shown);
  const sections: Section[] = [{ kind: "heading", level: 1, text: title }];
  // Titles waiting for a filled line. Those still waiting at the end are dropped, so an empty
  // section leaves no trace.
  let headings: TableRow[] = [];
  let open: { columns: string[]; rows: TableRow[] } | undefined;

  const close = () => {
    if (open) sections.push(tableOf(open.columns, open.rows));
    open = undefined;
  };
  for (const [index, line] of lines.entries()) {
    const [first] = line.cells;
    if (!first) continue;
    if (first.row_type === "SECTION") {
      // A new title replaces waiting ones of its depth or deeper. With A at depth 0, then B and C
      // at depth 1, A and C are left.
      headings = [
        ...headings.filter(({ depth = 0 }) => depth < line.depth),
        { cells: [line.label], style: "heading", depth: line.depth },
      ];
      continue;
    }
    const columns = columnsFrom(lines.slice(index));
    // Each cell must find its place in the open table. If one doesn't, the table is closed and the
    // line starts another, with columns chosen from here on.
    if (!open || !line.cells.every((cell) => open?.columns.includes(placeOf(cell, open.columns)))) {
      close();
      open = { columns, rows: [] };
    }
    open.rows.push(...headings, rowOf(line, open.columns));
    headings = [];
  }
  close();
  // The form's title alone means that no line was filled.
  if (sections.length === 1) {
    sections.push({ kind: "paragraph", text: "Aucune ligne à remplir\u00a0: déclaration néant." });
  }
  return sections;
}

/** Columns that lines share until the next part of the form. */
function columnsFrom(lines: readonly Line[]): string[] {
  // The search starts at a filled line and stops at the next title of depth 0; deeper titles don't
  // end the shared columns.
  const end = lines.findIndex(
    ({ cells }) => cells[0]?.row_type === "SECTION" && cells[0].depth === 0,
  );
  const part = end < 0 ? lines : lines.slice(0, end);
  const found = new Set(
    part.flatMap(({ cells }) =>
      cells.flatMap(({ row_type, column }) => (row_type === "SECTION" ? [] : (column ?? ""))),
    ),
  );
  // Columns N, TOTAL and TEXT come down to TOTAL. Where nothing is left, as with CHECKBOX alone,
  // the first one found is used, so that a table has at least one column.
  const alone = [...found].filter((column) => !guests.has(column));
  const named = found.has("TOTAL") ? alone.filter((column) => column !== "N") : alone;
  return inPrintedOrder(named.length > 0 ? named : [...found].slice(0, 1));
}

/** Answers in words need no column of their own among amounts. */
const guests: ReadonlySet<string> = new Set(["CHECKBOX", "TEXT"]);

/**
 * Cells without a column of their own go into the last one, and so does N beside TOTAL.
 */
function placeOf({ column }: FormCell, columns: readonly string[]): string {
  const own = column ?? "";
  const isGuest = guests.has(own) || (own === "N" && columns.includes("TOTAL"));
  return isGuest ? (columns.at(-1) ?? own) : own;
}

function rowOf({ label, depth, cells }: Line, columns: readonly string[]): TableRow {
  // Totals that the user gives are lines like others.
  const isTotal =
    /^(total|\d – |solde|montant total)/i.test(label) && cells[0]?.row_type === "CALCULATION";
  return {
    cells: [
      label,
      ...columns.flatMap((column) => {
        const cell = cells.find((one) => placeOf(one, columns) === column);
        return cell ? [cell.box ?? "", written(cell)] : ["", ""];
      }),
    ],
    depth,
    ...(isTotal && { style: "total" as const }),
  };
}

function tableOf(columns: readonly string[], rows: readonly TableRow[]): Table {
  // Heading rows have one cell, and two are added for each column to match the other rows: with
  // two columns, 1 + 4 = 5.
  const empty = columns.flatMap(() => ["", ""]);
  return {
    kind: "table",
    columns: [
      { label: "", align: "left" },
      ...columns.flatMap(
        (column) =>
          [
            { label: "", align: "right", quiet: true },
            { label: guests.has(column) ? "" : columnLabel(column), align: "right" },
          ] as const,
      ),
    ],
    rows: rows.map((row) =>
      row.style === "heading" ? { ...row, cells: [...row.cells, ...empty] } : row,
    ),
  };
}
