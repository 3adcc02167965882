/*
 * Serves one page of a table or view, each row as a list of values in the order of the columns.
 * The shape comes first: it refuses a table that isn't there, tells which columns a sort may name,
 * and gives the key that settles the order. Then one query reads the page and a second counts the
 * whole table.
 */
import { z } from "zod";
import { quote } from "../core/database";
import { choice, optional, verbatim, whole } from "../core/fields";
import { Refusal } from "../core/refusal";
import { reads, type SimpleTool } from "../core/tool";
import { tableShape } from "./catalogue";

const mostRows = 1000;

export const databaseTableRows = {
  name: "database_table_rows",
  description: "Reads one page of a table.",
  domain: "workflow",
  operation: reads({
    label: "Lecture d’une table",
    params: z.object({
      table: verbatim,
      offset: optional(whole),
      limit: optional(whole),
      sort: optional(verbatim),
      order: optional(choice(["asc", "desc"])),
    }),
    run: async ({ table, offset = 0, limit = 50, sort, order = "asc" }, { tx }) => {
      const { columns, primaryKey } = await tableShape(tx, table);
      // A column name can't be a parameter and is written into the SQL, so it must be one of the
      // table's own.
      if (sort && !columns.includes(sort)) {
        throw new Refusal("Cette colonne n’existe pas.", { code: "bad_request" });
      }
      // Rows of equal value keep their page by their key; those of a view, which has none, by all
      // that they say.
      const place = sort && primaryKey.length === 0 ? ["page::text"] : primaryKey.map(quote);
      // Sorting a table with the key id by amount gives "amount" asc, "id". Without a sort the key
      // alone orders.
      const sorting = [...(sort ? [`${quote(sort)} ${order}`] : []), ...place];
      // PostgreSQL refuses a negative LIMIT or OFFSET, so both are raised to 0; a limit of 5000 is
      // lowered to 1000.
      const rows = await tx.all<Record<string, unknown>>(
        `SELECT * FROM ${quote(table)} AS page
         ${sorting.length > 0 ? `ORDER BY ${sorting.join(", ")}` : ""} LIMIT $1 OFFSET $2`,
        [Math.min(Math.max(limit, 0), mostRows), Math.max(offset, 0)],
      );
      const counted = await tx.first<{ total: number }>(
        `SELECT count(*) AS total FROM ${quote(table)}`,
      );
      return {
        columns,
        rows: rows.map((row) => columns.map((column) => row[column])),
        total: counted?.total ?? 0,
      };
    },
  }),
} as const satisfies SimpleTool;
