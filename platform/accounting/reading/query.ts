import { z } from "zod";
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
      const most = limit && limit > 0 ? Math.min(limit, 1e6) : byAgent ? agentLimit : undefined;
      const selection = await company.queries.select(sql, {
        limit: most,
        countAll: byAgent,
        ...(byAgent && { size: agentSize }),
      });
      const { total } = selection;
      return total === undefined
        ? { ...selection }
        : { ...selection, has_more: total > selection.rows.length };
    },
  }),
} as const satisfies SimpleTool;
