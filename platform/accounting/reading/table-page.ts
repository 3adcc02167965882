/*
 * Lets PostgreSQL sort, search, filter and cut the rows of a statement, so that these reach rows
 * which the page doesn't show. The statement is wrapped in further SELECTs: filters and search
 * become conditions, the sort an ORDER BY, and the total is counted before limit and offset cut.
 * Wanted values travel as parameters numbered behind the statement's own, and a column name enters
 * the SQL only once it is found among the statement's columns.
 */
import { z } from "zod";
import { type Column, quote, type Reader } from "../core/database";
import { choice, day, number, optional, text, verbatim, whole } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { Selection } from "../core/selection";
import type { ColumnFilter, TablePage } from "../records/table-page";
import { inOrder, type Statement } from "../views/saved-view";

const filter = z.discriminatedUnion(
  "type",
  [
    z.object({ type: z.literal("text"), value: verbatim }),
    z.object({
      type: z.literal("number"),
      min: optional(number),
      max: optional(number),
      sign: optional(choice(["positive", "negative"])),
    }),
    z.object({
      type: z.literal("date"),
      months: optional(z.array(text)),
      from: optional(day),
      to: optional(day),
    }),
    z.object({ type: z.literal("select"), selected: z.array(verbatim) }),
  ],
  { error: "Objet avec type text, number, date ou select attendu" },
);

export const pageParams = {
  limit: optional(whole),
  offset: optional(whole),
  sort: optional(verbatim),
  order: optional(choice(["asc", "desc"])),
  search: optional(verbatim),
  filters: optional(z.record(z.string(), filter)),
};

/** The rows of a page, and how many there are on all pages. */
export async function readPage(
  tx: Reader,
  statement: Statement,
  page: TablePage,
): Promise<Selection & { readonly total: number }> {
  const { limit = 0, offset = 0, sort, order = "asc", search = "", filters = {} } = page;
  const { sql, values = [] } = statement;
  // A copy, since the list grows below and the statement's own values must stay as they are.
  const given = [...values];
  // push returns the new length, which is the number of the value just added: behind one value of
  // the statement comes $2. Each placeholder made must end up in the SQL, or there would be more
  // values than places.
  const place = (value: unknown) => `$${given.push(value)}`;
  const sorted = inOrder(statement);
  // The first is counted and needs no order; the second is shown.
  let [all, chosen] = [sql, sorted];
  // The columns are asked for only when something names or searches them, which saves a plain page
  // one round trip.
  if (sort || search.trim() || Object.keys(filters).length > 0) {
    const columns = await tx.describe(sql, values);
    const find = (name: string) => {
      const column = columns.find((column) => column.name === name);
      if (!column) {
        const known = columns.map((one) => one.name).join(", ");
        throw new Refusal(`Cette colonne n’existe pas. Il y a\u00a0: ${known}.`, {
          code: "bad_request",
        });
      }
      return column;
    };
    const names = columns.map(({ name }) => quote(name)).join(", ");
    // A search looks into all cells joined by line breaks, so it doesn't match across the end of
    // one cell and the start of the next. concat_ws skips empty cells, where one of them would
    // otherwise make the whole text null.
    const conditions = [
      ...Object.entries(filters).flatMap(([name, filter]) =>
        conditionsOf(filter, find(name), place),
      ),
      ...(search.trim() ? [contains(`concat_ws(E'\\n', ${names})`, search.trim(), place)] : []),
    ];
    const where = conditions.length > 0 ? `WHERE ${conditions.join(" AND ")}` : "";
    all = `SELECT ${names} FROM (${sql}) AS row ${where}`;
    // "#place" numbers the rows in the statement's own order and settles ties: two amounts of
    // 20.50 stay in the order 1, 4 even when sorted downwards. It isn't among the names selected,
    // so it doesn't show. Missing values come last in both directions.
    chosen = sort
      ? `SELECT ${names} FROM (SELECT *, row_number() OVER () AS "#place" FROM (${sorted}) AS row) AS row
         ${where} ORDER BY ${inFrench(find(sort))} ${order} NULLS LAST, "#place"`
      : `SELECT ${names} FROM (${sorted}) AS row ${where}`;
  }
  // Nothing is cut, so the rows read are also the total, and counting is spared.
  if (limit <= 0 && offset <= 0) {
    const selection = await tx.select(chosen, given);
    return { ...selection, total: selection.rows.length };
  }
  // This must run before limit and offset join the values, as PostgreSQL refuses more values than
  // a statement has places for.
  const counted = await tx.first<{ total: number }>(
    `SELECT count(*) AS total FROM (${all}) AS row`,
    given,
  );
  // LIMIT NULL means no limit, so an offset can be given alone.
  const cut = `SELECT * FROM (${chosen}) AS row
    LIMIT ${place(limit > 0 ? limit : null)} OFFSET ${place(Math.max(offset, 0))}`;
  return { ...(await tx.select(cut, given)), total: counted?.total ?? 0 };
}

type Place = (value: unknown) => string;

function conditionsOf(filter: ColumnFilter, column: Column, place: Place): string[] {
  const cell = quote(column.name);
  switch (filter.type) {
    case "text":
      return [contains(`${cell}::text`, filter.value, place)];
    case "select":
      return [`${cell}::text = ANY (${place(filter.selected)}::text[])`];
    case "number": {
      const { min, max, sign } = filter;
      // Comparing a text column with a numeric would fail inside PostgreSQL; this says so in words
      // for the reader.
      if (column.kind !== "number" && column.kind !== "amount") {
        throw new Refusal("Cette colonne n’est pas faite de nombres.", { code: "bad_request" });
      }
      // Even without bounds or a sign, the filter leaves out empty cells.
      return [
        `${cell} IS NOT NULL`,
        ...(min === undefined ? [] : [`${cell} >= ${place(min)}::numeric`]),
        ...(max === undefined ? [] : [`${cell} <= ${place(max)}::numeric`]),
        ...(sign ? [`${cell} ${sign === "positive" ? ">" : "<"} 0`] : []),
      ];
    }
    case "date": {
      const { months, from, to } = filter;
      // Days are compared as texts written year first, where the order of letters is that of time:
      // the first seven characters of 2026-03-15 are its month. The start needs no cutting, as a
      // moment of that day sorts behind the bare day.
      return [
        `${cell} IS NOT NULL`,
        ...(months?.length ? [`left(${cell}::text, 7) = ANY (${place(months)}::text[])`] : []),
        ...(from ? [`${cell}::text >= ${place(from)}`] : []),
        // A moment of the last day counts too.
        ...(to ? [`left(${cell}::text, 10) <= ${place(to)}`] : []),
      ];
    }
  }
}

/**
 * strpos takes the wanted text literally, where LIKE would read % and _ as wildcards. Both sides
 * are lowered, so AL finds alma.
 */
const contains = (cell: string, wanted: string, place: Place) =>
  `strpos(lower(${cell}), lower(${place(wanted)}::text)) > 0`;

/** Books sort by the numbers of letters, which puts "Élan" behind "Zola". */
function inFrench({ name, kind }: Column): string {
  // Other kinds sort by their value: as text, 100 would come before 20.
  return kind === "text" ? `${quote(name)}::text COLLATE "fr-x-icu"` : quote(name);
}
