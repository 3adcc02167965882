import { type FormRows, formerYear } from "./form-rows";
import { isTotal } from "./labels";
import {
  columnsOf,
  type FormCell,
  type FormColumns,
  type FormHeading,
  type FormLine,
  type FormRow,
  isRate,
} from "./rows";

/** As they are written on an element: texts, also for yes and no. */
export interface FormAttributes {
  readonly intent?: string | undefined;
  readonly showCases?: string | boolean | undefined;
  readonly hideEmpty?: string | boolean | undefined;
  readonly includeComparison?: string | boolean | undefined;
}

interface FormOptions {
  /** Box codes, crosses and what is to be reported. */
  readonly showsBoxes: boolean;
  readonly hidesEmpty: boolean;
  readonly comparesYears: boolean;
}

const refusals = new Set(["false", "0", "no", "non", "off"]);

/** An attribute without a value means yes. */
function isOn(value: string | boolean | undefined, fallback: boolean): boolean {
  if (typeof value !== "string") return value ?? fallback;
  return !refusals.has(value.trim().toLowerCase());
}

/** A form is read to be filed, or else to compare its years. */
export function formOptions(given: FormAttributes): FormOptions {
  const isAnalysis = given.intent === "analysis";
  return {
    showsBoxes: isOn(given.showCases, !isAnalysis),
    hidesEmpty: isOn(given.hideEmpty, false),
    comparesYears: isOn(given.includeComparison, isAnalysis),
  };
}

export function applyFormOptions(form: FormRows, options: FormOptions): FormRows {
  const shown = options.comparesYears ? form : withoutFormerYear(form);
  return options.hidesEmpty ? withoutEmptyLines(shown) : shown;
}

interface Sieve {
  readonly columns?: (row: FormColumns) => FormColumns;
  readonly line: (line: FormLine) => FormLine | undefined;
}

/**
 * The lines that stay, each below its headings; what has no line left below it goes. A total alone
 * sums what stands further up.
 */
function sift(rows: readonly FormRow[], sieve: Sieve): FormRow[] {
  const kept: FormRow[] = [];
  let headings: FormHeading[] = [];
  let columns: FormColumns[] = [];
  let isEmptied = false;
  for (const row of rows) {
    if (row.kind === "heading") {
      headings = [...headings.filter(({ depth }) => depth < row.depth), row];
      columns = [];
      isEmptied = false;
    } else if (row.kind === "columns") {
      columns = [sieve.columns?.(row) ?? row].filter((one) => one.columns.length > 0);
    } else {
      const line = sieve.line(row);
      if (!line) {
        isEmptied = true;
        continue;
      }
      const isBare = isEmptied && kept.length > 0 && isTotal(line.label);
      kept.push(...(isBare ? [] : headings), ...columns, line);
      headings = [];
      columns = [];
    }
  }
  return kept;
}

function withoutFormerYear(form: FormRows): FormRows {
  const isNow = (column: string) => !column.endsWith(formerYear(""));
  const rows = sift(form.rows, {
    columns: (row) => ({ ...row, columns: row.columns.filter(isNow) }),
    line: (line) => {
      const cells = Object.fromEntries(
        Object.entries(line.cells).filter(([column]) => isNow(column)),
      );
      const parts = line.parts.filter(({ column }) => isNow(column));
      const saysSomething =
        Object.keys(cells).length + parts.length > 0 || line.checkbox || line.textField;
      return saysSomething ? { ...line, cells, parts } : undefined;
    },
  });
  return { ...form, rows, columns: form.columns.filter(isNow) };
}

function withoutEmptyLines(form: FormRows): FormRows {
  const rows = sift(form.rows, { line: filledPart });
  const used = new Set(rows.flatMap((row) => (row.kind === "line" ? columnsOf(row) : [])));
  const columns = form.columns.filter((column) => used.has(column));
  return { ...form, rows, columns: columns.length > 0 ? columns : form.columns };
}

/** The line without its empty parts, or nothing. A rate beside amounts is printed in any case. */
function filledPart(line: FormLine): FormLine | undefined {
  const isPrinted = (column: string) =>
    isRate(column, line.cells[column]) && columnsOf(line).length > 1;
  const holdsValue = (column: string, cell: FormCell) =>
    Boolean(cell.text?.trim()) ||
    (cell.amount !== 0 && !cell.isNotApplicable && !isPrinted(column));
  const parts = line.parts.filter((part) => holdsValue(part.column, part));
  const isFilled =
    parts.length > 0 ||
    Boolean(line.checkbox?.amount || line.textField?.text?.trim()) ||
    Object.entries(line.cells).some(([column, cell]) => holdsValue(column, cell));
  return isFilled ? { ...line, parts } : undefined;
}
