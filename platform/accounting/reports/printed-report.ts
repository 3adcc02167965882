import { add, type Cents, noCents, toCents, toEuros } from "../money";
import type { Section, Table, TableRow } from "../printing/document";
import { columnLabel, writtenAmount } from "../printing/form-columns";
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

const figures = new Intl.NumberFormat("fr-FR", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});

const isNumber = (text: string) => /^-?\d{1,12}(\.\d+)?$/.test(text.trim());

function printedTable({
  columns,
  rows,
  footer,
}: Extract<PayloadSection, { type: "table" }>): Table {
  const summed = new Set(footer?.columns);
  // Cells come as they are stored: amounts get the form that French readers know.
  const written = (text: string, index: number) =>
    columns[index]?.align === "R" && isNumber(text) ? figures.format(Number(text)) : text;
  const sums = columns.map(({ key }, index): Cents | undefined =>
    summed.has(key)
      ? add(...rows.map((row) => (isNumber(row[index] ?? "") ? toCents(row[index] ?? 0) : noCents)))
      : undefined,
  );
  const total: TableRow[] =
    summed.size > 0
      ? [
          {
            style: "total",
            cells: sums.map((sum, index) => {
              if (sum !== undefined) return figures.format(toEuros(sum));
              return index === 0 ? "Total" : "";
            }),
          },
        ]
      : [];
  return {
    kind: "table",
    columns: columns.map(({ label, align }) => ({
      label,
      align: align === "R" ? "right" : "left",
    })),
    rows: [
      ...rows.map((row) => ({
        cells: columns.map((_, index) => written(row[index] ?? "", index)),
      })),
      ...total,
    ],
  };
}

/** A new table begins wherever the form's columns change. */
function formTables(rows: readonly FormRow[], showCodes: boolean): Table[] {
  const tables: { columns: readonly string[]; rows: TableRow[] }[] = [];
  let headings: TableRow[] = [];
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
    const columns = group_columns.length > 0 ? group_columns : (tables.at(-1)?.columns ?? ["N"]);
    const table = current(columns);
    table.rows.push(...headings, ...formLines(row, columns, showCodes));
    headings = [];
  }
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
    const alone =
      index === columns.length - 1 ? (text_field?.value ?? (checkbox?.checked ? "Oui" : "")) : "";
    const value = text_values[column] || writtenAmount(amounts[column]) || alone;
    return showCodes ? [pdf_codes[column] ?? "", value] : [value];
  });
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
