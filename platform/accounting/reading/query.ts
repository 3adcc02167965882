/*
 * Runs a caller's SQL through the company's reading queries and shapes the answer by who asks.
 * Pages get all rows, or packed columns if they want them; the agent gets a part of limited size,
 * with the total. When the agent's statement names a column or relation that doesn't exist, the
 * refusal is replaced by one that carries the names that do.
 */
import { z } from "zod";
import type { Company } from "../core/company";
import { boolean, forPages, optional, verbatim, whole } from "../core/fields";
import { Refusal } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";

/** Rows that the agent gets when it names no limit. */
export const agentLimit = 200;
/** Megabytes; what a model reads of them is far less. */
const agentSize = 16;

export const query = {
  name: "query",
  description:
    "Runs one reading PostgreSQL statement (SELECT, VALUES or WITH) on the company's books.",
  domain: "workflow",
  operation: plain({
    label: "Lecture des comptes",
    params: z.object({
      sql: verbatim,
      limit: optional(whole),
      packed: forPages(optional(boolean)),
    }),
    run: async ({ sql, limit, packed }, { caller, company }) => {
      if (!sql.trim()) throw new Refusal("La requête est vide.");
      const byAgent = caller.actor === "LLM";
      if (packed && !byAgent) return { ...(await company.queries.selectPacked(sql)) };
      // A named limit is cut at a million. Zero or less counts as none: pages then get everything,
      // the agent 200 rows.
      const most = limit && limit > 0 ? Math.min(limit, 1e6) : byAgent ? agentLimit : undefined;
      const selecting = company.queries.select(sql, {
        limit: most,
        countAll: byAgent,
        ...(byAgent && { size: agentSize }),
      });
      const selection = await (byAgent
        ? selecting.catch((error) => tellNames(error, sql, company))
        : selecting);
      // With a total of 1000 and 200 rows, has_more is true. Where nothing was counted the key is
      // left out, as the rest is unknown.
      const { total } = selection;
      return total === undefined
        ? { ...selection }
        : { ...selection, has_more: total > selection.rows.length };
    },
  }),
} as const satisfies SimpleTool;

/** A model that guesses a name gets those that there are, instead of looking them up in between. */
async function tellNames(error: unknown, sql: string, { database }: Company): Promise<never> {
  // Only the first word matters: 'column "supplier" does not exist' gives column. Other errors,
  // and those that aren't refusals, are thrown on unchanged.
  const [, guessed] =
    error instanceof Refusal
      ? (/^(column|relation) .* does not exist$/.exec(error.message) ?? [])
      : [];
  if (!guessed) throw error;
  // For a column, every word of the statement is tried as a table name, which spares parsing it:
  // "SELECT supplier FROM document" looks for select, supplier, from and document, and finds the
  // last. For a relation, null lifts the condition and all tables are listed.
  const found = await database.read((tx) =>
    tx.all<{ name: string; columns: string }>(
      `SELECT table_name AS name, string_agg(column_name, ' ' ORDER BY ordinal_position) AS columns
       FROM information_schema.columns
       WHERE table_schema = 'public' AND ($1::text[] IS NULL OR table_name = ANY ($1))
       GROUP BY table_name ORDER BY table_name`,
      [guessed === "column" ? sql.toLowerCase().match(/\w+/g) : null],
    ),
  );
  const tables = found.map(({ name, columns }) =>
    guessed === "column" ? `${name}: ${columns}` : name,
  );
  throw new Refusal((error as Refusal).message, { tables });
}
