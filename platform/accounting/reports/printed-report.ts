/*
 * Converts checked payload sections into the sections that the printer lays out. Plain tables get
 * their columns classified first, since cells arrive as raw strings; that kind then decides the
 * format, the side and the total. Form tables are split wherever their columns change, which is
 * why one payload section may become several printed ones.
 */
import type { Section, Table, TableRow } from "../printing/document";
import { formatDay, isDay } from "../records/days";
import { columnLabel, writtenAmount } from "../records/form-columns";
import { add, noCents, toCents, toEuros } from "../records/money";
import type { FormRow, PayloadSection } from "./pdf-payload";

export function printedSection(section: PayloadSection): Section[] {
  switch (section.type) {
    case "heading":
      return [{ kind: "heading", level: section.level === 2 ? 2 : 3, text: section.text }];
    case "paragraph":
      return [{ kind: "paragraph", text: section.text }];
    case "metrics":
      return [{ kind: "figures", items: section.items }];
    case "table":
      return [printedTable(section)];
    case "form_table":
      return formTables(section.rows, section.show_codes);
  }
}

/**
 * With one argument the number of decimals is fixed: 12 gives "12,00". With 0 and 2 they appear
 * only when needed: 12 stays "12" and 1.5 gives "1,5".
 */
const decimals = (count: number, most = count) =>
  new Intl.NumberFormat("fr-FR", { minimumFractionDigits: count, maximumFractionDigits: most });
const formats = { amount: decimals(2), number: decimals(0, 2) } as const;

/**
 * At most twelve digits before the point, so longer identifiers are left as text. Signs other than
 * a minus, spaces and commas are not accepted either.
 */
const isNumber = (text: string) => /^-?\d{1,12}(\.\d+)?$/.test(text.trim());
/**
 * Tested against a column's key, not its label.
 */
const moneyNames = /debit|credit|solde|montant|amount|balance|total/i;

type TableSection = Extract<PayloadSection, { type: "table" }>;

/**
 * Cells come as they are stored, and amounts often in columns that say nothing of numbers. Whole
 * numbers there are codes of accounts or years, which nobody groups by thousands.
 */
function kindOf(
  { key, align, kind }: TableSection["columns"][number],
  cells: readonly string[],
  isSummed: boolean,
): keyof typeof formats | "text" {
  // What the page says wins over any guess from the cells.
  if (kind) return kind;
  const filled = cells.filter((text) => text.trim() !== "");
  // One cell that is no number makes the column text. A summed column stays an amount even then,
  // or when it is empty, so that its total is formatted as one.
  if (filled.length === 0 || !filled.every(isNumber)) return isSummed ? "amount" : "text";
  // One point among the cells is enough: "0.5" and "12" become "0,50" and "12,00".
  if (moneyNames.test(key) || filled.some((text) => text.includes("."))) return "amount";
  return align === "R" || isSummed ? "number" : "text";
}

/**
 * Cells are judged one by one within the column's kind, so a word in a column of amounts is kept.
 * A date may be followed by nothing or by a time: "2025-03-09T10:00" gives 09/03/2025, while
 * "2025-03-09 bis" stays as it is.
 */
function written(text: string, kind: ReturnType<typeof kindOf>): string {
  if (kind !== "text" && isNumber(text)) return formats[kind].format(Number(text));
  const day = text.slice(0, 10);
  return isDay(day) && /^(T|$)/.test(text.slice(10)) ? formatDay(day) : text;
}

function printedTable({ columns, rows, footer }: TableSection): Table {
  const summed = new Set(footer?.columns);
  const cellsAt = (index: number) => rows.map((row) => row[index] ?? "");
  const kinds = columns.map((column, index) =>
    kindOf(column, cellsAt(index), summed.has(column.key)),
  );
  // A sum told by the page takes precedence. Otherwise the cells are added in cents, which avoids
  // the drift of decimal fractions, and those that are no numbers count as nothing.
  const totalAt = (index: number, told: number | undefined): string => {
    const sum = add(...cellsAt(index).map((text) => (isNumber(text) ? toCents(text) : noCents)));
    return written(`${told ?? toEuros(sum)}`, kinds[index] ?? "text");
  };
  // The word "Total" stands in the first column, unless that column is itself summed.
  const total: TableRow = {
    style: "total",
    cells: columns.map(({ key }, index) =>
      summed.has(key) ? totalAt(index, footer?.sums?.[key]) : index === 0 ? "Total" : "",
    ),
  };
  // Columns of numbers go to the right even where the page asked for the left. Without a footer no
  // total row is added.
  return {
    kind: "table",
    columns: columns.map(({ label, align }, index) => ({
      label,
      align: align === "R" || kinds[index] !== "text" ? "right" : "left",
    })),
    rows: [
      ...rows.map((row) => ({
        cells: kinds.map((kind, index) => written(row[index] ?? "", kind)),
      })),
      ...(summed.size > 0 ? [total] : []),
    ],
  };
}

/** A new table begins wherever the form's columns change. */
function formTables(rows: readonly FormRow[], showCodes: boolean): Table[] {
  const tables: { columns: readonly string[]; rows: TableRow[] }[] = [];
  // Headings wait for the next row with values, because only that row tells which table they
  // belong to. Headings with no such row after them are not printed.
  let headings: TableRow[] = [];
  // Only the last table is compared: columns N, then N and N-1, then N again make three tables, so
  // the order of the rows is kept.
  const current = (columns: readonly string[]) => {
    const last = tables.at(-1);
    if (last && last.columns.join() === columns.join()) return last;
    const next = { columns, rows: [] };
    tables.push(next);
    return next;
  };
  for (const row of rows) {
    const { row_type, cell_label, depth, group_columns = [] } = row;
    if (row_type === "GROUP_HEADER") continue;
    if (row_type === "SECTION" || row_type === "SUBHEADING") {
      headings.push({ cells: [cell_label], style: "heading", depth });
      continue;
    }
    // A row without columns of its own continues the table before it; at the very start it gets
    // the single column N.
    const columns = group_columns.length > 0 ? group_columns : (tables.at(-1)?.columns ?? ["N"]);
    const table = current(columns);
    table.rows.push(...headings, ...formLines(row, columns, showCodes));
    headings = [];
  }
  // Rows are filled up to the full width, as headings have one cell only: two columns with codes
  // make 2 × 2 + 1 = 5 cells, so four empty ones are added.
  return tables.map(({ columns, rows }) => ({
    kind: "table",
    columns: [
      { label: "", align: "left" },
      ...columns.flatMap((column) => [
        ...(showCodes ? [{ label: "", align: "right", quiet: true } as const] : []),
        { label: columnLabel(column), align: "right" } as const,
      ]),
    ],
    rows: rows.map((row) => ({
      ...row,
      cells: [
        ...row.cells,
        ...Array<string>(columns.length * (showCodes ? 2 : 1) + 1 - row.cells.length).fill(""),
      ],
    })),
  }));
}

function formLines(row: FormRow, columns: readonly string[], showCodes: boolean): TableRow[] {
  const { cell_label, depth, pdf_codes, amounts, text_values, checkbox, text_field } = row;
  const cells = columns.flatMap((column, index) => {
    // A text field or a ticked box belongs to no column, so it is shown in the last one, and only
    // if that has neither a text nor an amount.
    const alone =
      index === columns.length - 1 ? (text_field?.value ?? (checkbox?.checked ? "Oui" : "")) : "";
    const value = text_values[column] || writtenAmount(amounts[column], column === "TAUX") || alone;
    return showCodes ? [pdf_codes[column] ?? "", value] : [value];
  });
  // Details follow their row, one level deeper, each with its value in its own column and blanks
  // in the others.
  const parts = (row.sub_rows ?? []).map(({ label, pdf_code, amount, text_value, column }) => ({
    cells: [
      label,
      ...columns.flatMap((one) => {
        const value = one === column ? text_value || writtenAmount(amount) : "";
        return showCodes ? [one === column ? (pdf_code ?? "") : "", value] : [value];
      }),
    ],
    depth: depth + 1,
  }));
  return [{ cells: [cell_label, ...cells], depth }, ...parts];
}
