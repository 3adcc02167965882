import { detectCsvDelimiter } from "./delimiter";
import { buildHeaders, countPreamble, shouldUseFirstRowAsHeader } from "./header";

export interface ParsedCsv {
  readonly delimiter: string;
  readonly hasHeader: boolean;
  readonly headers: readonly string[];
  /** Each with a field for every column. */
  readonly rows: readonly (readonly string[])[];
  readonly columnCount: number;
  /** Lines of text above the columns. */
  readonly preamble: readonly string[];
}

/** Jumps from one character that means something to the next: most are only text. */
export function parseRecords(text: string, delimiter: string): string[][] {
  const special = new RegExp(`["\\r\\n${delimiter === "|" ? "\\|" : delimiter}]`, "g");
  const records: string[][] = [];
  let record: string[] = [];
  let field = "";
  let isQuoted = false;
  let start = 0;
  const endRecord = () => {
    record.push(field);
    field = "";
    if (record.some((part) => part.trim())) records.push(record);
    record = [];
  };
  for (let match = special.exec(text); match; match = special.exec(text)) {
    const { index } = match;
    const character = match[0];
    if (isQuoted && character !== '"') continue;
    field += text.slice(start, index);
    start = index + 1;
    if (character === '"') {
      // The second of two quotes in a quoted text stays: it belongs to it.
      if (isQuoted && text[index + 1] === '"') special.lastIndex = index + 2;
      else isQuoted = !isQuoted;
    } else if (character === delimiter) {
      record.push(field);
      field = "";
    } else endRecord();
  }
  field += text.slice(start);
  endRecord();
  return records;
}

/** Any text gives a table: the delimiter, the names of columns and where they begin are guessed. */
export function parseCsv(source: string): ParsedCsv {
  const text = source.replace(/^\ufeff/, "");
  const delimiter = detectCsvDelimiter(text);
  const all = parseRecords(text, delimiter);
  const columnCount = all.reduce((most, record) => Math.max(most, record.length), 0);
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
    preamble: all.slice(0, above).map((record) => record.filter((field) => field.trim()).join(" ")),
  };
}
