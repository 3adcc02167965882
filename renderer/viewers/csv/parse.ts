import { detectCsvDelimiter } from "./delimiter";
import { buildHeaders, countPreamble, shouldUseFirstRowAsHeader } from "./header";
import { parseRecords } from "./records";

/** More stop the page, and nobody reads them side by side. */
const MOST_COLUMNS = 200;

export interface ParsedCsv {
  readonly delimiter: string;
  readonly hasHeader: boolean;
  readonly headers: readonly string[];
  /** Each with a field for every column. */
  readonly rows: readonly (readonly string[])[];
  readonly columnCount: number;
  /** How many the file has. */
  readonly allColumns: number;
  /** Lines of text above the columns. */
  readonly preamble: readonly string[];
}

/** Any text gives a table: the delimiter, the names of columns and where they begin are guessed. */
export function parseCsv(source: string): ParsedCsv {
  const text = source.replace(/^\ufeff/, "");
  const delimiter = detectCsvDelimiter(text);
  const read = parseRecords(text, delimiter);
  const allColumns = read.reduce((most, record) => Math.max(most, record.length), 0);
  const columnCount = Math.min(allColumns, MOST_COLUMNS);
  const all = read.map((record) => record.slice(0, columnCount));
  const above = countPreamble(all, columnCount);
  const records = all.slice(above);
  const hasHeader = shouldUseFirstRowAsHeader(records);
  const filler = Array<string>(columnCount).fill("");
  return {
    delimiter,
    hasHeader,
    headers: buildHeaders(records, hasHeader, columnCount),
    rows: records
      .slice(hasHeader ? 1 : 0)
      .map((record) => record.concat(filler.slice(record.length))),
    columnCount,
    allColumns,
    preamble: all.slice(0, above).map((record) => record.filter((field) => field.trim()).join(" ")),
  };
}
