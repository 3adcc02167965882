/*
 * Runs a saved view by its name and answers with its rows. The view first takes the caller's
 * params, then gets the scope it is to be read in, and its statement is built from both. A page
 * may take the rows packed all at once; otherwise one page of them is read. An agent also gets
 * remarks to check, the params that were ignored and, where the view has a file, what opens its
 * table on the same rows.
 */
import { z } from "zod";
import { boolean, forPages, optional, record, text } from "../core/fields";
import { notFound } from "../core/refusal";
import { type Answer, type ReadCall, reads, type SimpleTool } from "../core/tool";
import {
  remarksOnScope,
  resolveScope,
  type Scope,
  scopeParams,
  scopePresentation,
  wholeCompany,
} from "../periods/scope";
import { countRows } from "../records/packed-table";
import type { TablePage } from "../records/table-page";
import { savedViews } from "../views/index";
import { inOrder, type SavedView } from "../views/saved-view";
import { remarksOnWaiting } from "../views/waiting-entries";
import { agentLimit } from "./query";
import { pageParams, readPage } from "./table-page";

/**
 * Takes the scope fields out of a view's own params. Zod drops the keys that it doesn't know, so
 * the view's other params do no harm here.
 */
const scopeOf = z.object(scopeParams);

export const view = {
  name: "view",
  description: `Reads a saved view, by its name with its params: ${savedViews.map(({ name, asks }) => (asks.length > 0 ? `${name} {${asks.join(", ")}}` : name)).join("; ")}. Columns are searched by \`filters\`.`,
  domain: "workflow",
  operation: reads({
    label: "Vue consultée",
    params: z.object({
      name: text,
      params: optional(record),
      /** All rows, for pages that sort and search them on their own. */
      packed: forPages(optional(boolean)),
      ...pageParams,
      ...scopeParams,
    }),
    run: async ({ name, params = {}, packed, limit, offset = 0, ...given }, call) => {
      const saved = savedViews.find((one) => one.name === name);
      if (!saved)
        throw notFound(
          `Cette vue n’existe pas. Il y a\u00a0: ${savedViews.map((one) => one.name).join(", ")}.`,
        );
      const prepare = saved.prepare(params);
      // A scope field inside `params` wins over the same one given beside it, since it is spread
      // last.
      const asked = saved.scoped
        ? await resolveScope(call.tx, { ...given, ...scopeOf.parse(params) }, call)
        : wholeCompany;
      const scope = await saved.place(call.tx, asked, params);
      const statement = prepare(scope);
      const presentation = present(saved, scope, { ...params, ...wishesOf(given.filters) }, call);
      const byAgent = call.caller.actor === "LLM";
      // An agent that asks for `packed` falls through to a page, so it doesn't get the whole
      // table.
      if (packed && !byAgent) {
        const all = await call.tx.selectPacked(inOrder(statement), statement.values);
        return { ...all, total: countRows(all.cells), presentation };
      }
      // For an agent, a limit that is missing, zero or negative becomes `agentLimit`. A page's own
      // limit goes on as it was given.
      const most = byAgent && !(limit && limit > 0) ? agentLimit : limit;
      const page = await readPage(call.tx, statement, { ...given, limit: most, offset });
      const known = [...saved.asks, ...Object.keys(scopeParams)];
      const ignored = byAgent ? Object.keys(params).filter((key) => !known.includes(key)) : [];
      // The scope is remarked on just when `place` gave back the very object that was asked for:
      // the test is one of identity, so an equal copy would silence these remarks.
      const to_check = byAgent
        ? [
            ...(scope === asked ? await remarksOnScope(call.tx, scope) : []),
            ...(await remarksOnWaiting(call.tx, statement)),
            ...((await saved.remarks?.(call.tx)) ?? []),
          ]
        : [];
      // With 45 rows in all, offset 20 and 20 rows read, 45 > 40 tells of more; at offset 40 the
      // last 5 rows make 45 > 45, which is false.
      return {
        ...page,
        ...(byAgent && saved.brief && { rows: page.rows.map(saved.brief) }),
        has_more: page.total > offset + page.rows.length,
        ...(to_check.length > 0 && { to_check }),
        ...(ignored.length > 0 && { ignored_params: ignored }),
        presentation,
      };
    },
  }),
} as const satisfies SimpleTool;

/** By what the agent chose its rows, in the words of view files: their tables open on the same ones. */
function wishesOf(filters: TablePage["filters"] = {}): Answer {
  // A number filter on `amount` with `min` 10 and no `max` gives `amount_from` 10 and an undefined
  // `amount_to`.
  const wishes = Object.entries(filters).flatMap(([name, filter]): [string, unknown][] => {
    switch (filter.type) {
      case "text":
        return [[`${name}_like`, filter.value]];
      case "select":
        return [[name, filter.selected.join(",")]];
      case "number":
        return Object.entries({ [`${name}_from`]: filter.min, [`${name}_to`]: filter.max });
      default:
        return Object.entries({ [`${name}_from`]: filter.from, [`${name}_to`]: filter.to });
    }
  });
  // Drops bounds that weren't set, but keeps 0 and empty text.
  return Object.fromEntries(wishes.filter(([, value]) => value !== undefined));
}

function present(saved: SavedView, scope: Scope, params: Answer, { caller }: ReadCall): Answer {
  const { label, name, file, scoped } = saved;
  const seen = {
    label,
    ...(scoped && scopePresentation(scope)),
  };
  if (caller.actor !== "LLM" || !file) return seen;
  // Pages read the view again, when the session may have gone on to another period.
  const period = scope.periodId ? { period_id: scope.periodId } : { period_mode: "all" };
  // The period is spread last, so it replaces a param of the same name.
  return {
    ...seen,
    component: "mdx",
    name,
    path: file,
    params: { ...params, ...(scoped && period) },
    filters: params,
    show: true,
  };
}
