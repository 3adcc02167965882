import pg from "pg";

const { builtins } = pg.types;

/** Rows carry what the answers carry: numbers, days and moments as texts, JSON values. */
function toNumber(text: string): number | string {
  const value = Number(text);
  // Whole numbers beyond the exact range stay readable as text.
  return Number.isInteger(value) && !Number.isSafeInteger(value) ? text : value;
}

/** ISO text in UTC with milliseconds, from whatever form PostgreSQL writes. */
export function toInstant(text: string): string {
  const date = new Date(`${text.replace(" ", "T").replace(/([+-]\d{2})$/, "$1:00")}`);
  return Number.isNaN(date.getTime()) ? text : date.toISOString();
}

const asText = (text: string) => text;

const readers = new Map<number, (text: string) => unknown>([
  [builtins.NUMERIC, toNumber],
  [builtins.INT8, toNumber],
  [builtins.DATE, asText],
  [builtins.TIMESTAMPTZ, toInstant],
  [builtins.TIMESTAMP, (text) => toInstant(`${text}Z`)],
  [builtins.INTERVAL, asText],
  [builtins.BYTEA, asText],
]);

/** Array types of the readers above, whose elements need the same treatment. */
const arrays = new Map<number, number>([
  [1231, builtins.NUMERIC],
  [1016, builtins.INT8],
  [1182, builtins.DATE],
  [1185, builtins.TIMESTAMPTZ],
  [1115, builtins.TIMESTAMP],
]);

export const readValues: pg.CustomTypesConfig = {
  getTypeParser(oid: number, format?: "text" | "binary") {
    const element = arrays.get(oid);
    const read = readers.get(element ?? oid);
    if (!read || format === "binary") return pg.types.getTypeParser(oid, format);
    if (element === undefined) return read;
    return (text: string) => eachElement(readTexts(text), read);
  },
};

const readTexts = pg.types.getTypeParser(1009 as number, "text");

function eachElement(value: unknown, read: (text: string) => unknown): unknown {
  if (Array.isArray(value)) return value.map((element) => eachElement(element, read));
  return typeof value === "string" ? read(value) : value;
}
