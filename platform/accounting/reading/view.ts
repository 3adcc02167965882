import { z } from "zod";
import { optional, record, text, whole } from "../core/fields";
import { notFound } from "../core/refusal";
import { type Answer, type ReadCall, reads, type SimpleTool } from "../core/tool";
import {
  resolveScope,
  type Scope,
  scopeParams,
  scopePresentation,
  wholeCompany,
} from "../periods/scope";
import { savedViews } from "../views/index";
import type { SavedView } from "../views/saved-view";
import { agentLimit } from "./query";

const scopeOf = z.object(scopeParams);

export const view: SimpleTool = {
  name: "view",
  description: `Reads a saved view: ${savedViews.map(({ name }) => name).join(", ")}.`,
  domain: "workflow",
  operation: reads({
    label: "Vue consultée",
    params: z.object({
      name: text,
      params: optional(record),
      limit: optional(whole),
      ...scopeParams,
    }),
    run: async ({ name, params = {}, limit, ...given }, call) => {
      const saved = savedViews.find((one) => one.name === name);
      if (!saved) throw notFound("Cette vue n’existe pas.");
      const statement = saved.prepare(params);
      const scope = saved.scoped
        ? await resolveScope(call.tx, { ...given, ...scopeOf.parse(params) }, call)
        : wholeCompany;
      const { sql, values } = statement(scope);
      const { columns, rows } = await call.tx.select(sql, values);
      const byAgent = call.caller.actor === "LLM";
      const most = limit && limit > 0 ? limit : byAgent ? agentLimit : rows.length;
      return {
        columns,
        rows: rows.slice(0, most),
        total: rows.length,
        has_more: rows.length > most,
        presentation: present(saved, scope, params, call),
      };
    },
  }),
};

function present(saved: SavedView, scope: Scope, params: Answer, { caller }: ReadCall): Answer {
  const { label, name, file } = saved;
  return {
    label,
    ...(saved.scoped && scopePresentation(scope)),
    ...(caller.actor === "LLM" &&
      file && { component: "mdx", name, path: file, params, filters: params, show: true }),
  };
}
