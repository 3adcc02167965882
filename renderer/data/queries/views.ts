import { ReactiveMap } from "@solid-primitives/map";
import { replaceEqualDeep } from "@tanstack/solid-query";
import { untrack } from "solid-js";
import type { ToolAnswer } from "../../../platform/accounting/calls";
import type { ColumnKinds } from "../../../platform/accounting/records/table-page";
import { createAudience } from "../../foundation/audience";
import { errorText, type Fields } from "../../foundation/values";
import { newestFirst, sameCompany } from "../answers-in-order";
import type { Books } from "../books";
import { toldOrThrow } from "../calls/answers";
import { stableStringifyTolvoPg } from "./registry";

interface ViewResult {
  readonly columns: readonly string[];
  /** How each column is written. */
  readonly kinds: ColumnKinds;
  /** Values in the order of the columns. */
  readonly rows: readonly (readonly unknown[])[];
  readonly total: number;
  readonly loading: boolean;
  readonly error?: string;
}

const nothing = { columns: [], kinds: {}, rows: [], total: 0 };

export function viewKey(name: string, params?: Fields, stableKey?: string): string {
  if (stableKey !== undefined) return stableKey;
  if (!params || Object.keys(params).length === 0) return name;
  return `${name}::${stableStringifyTolvoPg(params)}`;
}

/** Reads a saved view; fails when it is refused, and when the company was left meanwhile. */
export async function readView(
  { calls, company }: Books,
  name: string,
  params: Fields = {},
): Promise<ToolAnswer<"view">> {
  const isSameCompany = sameCompany(company);
  const answer = await calls.mcpCall("view", { name, params, limit: 0 });
  if (!isSameCompany()) throw new Error("The company was left.");
  return toldOrThrow(answer);
}

/** Saved views with any parameters, each kept under its key. */
export function createViews(books: Books) {
  const { queries, company } = books;
  const views = new ReactiveMap<string, ViewResult>();
  const request = newestFirst(company);
  const audience = createAudience();

  async function loadView(name: string, params?: Fields, stableKey?: string): Promise<void> {
    const key = viewKey(name, params, stableKey);
    const query = ["view", key];
    const isWanted = request(key);
    queries.registerQuery(query, async () => {
      if (!audience.hasLeft(key)) await loadView(name, params, stableKey);
    });
    const known = untrack(() => views.get(key));
    const { columns, kinds, rows, total } = known ?? nothing;
    queries.started(query, known !== undefined);
    views.set(key, { columns, kinds, rows, total, loading: true });
    try {
      const answer = await readView(books, name, params);
      if (!isWanted()) return;
      const read = answer.rows.map((row) => answer.columns.map((column) => row[column]));
      views.set(key, {
        columns: replaceEqualDeep(columns, answer.columns),
        kinds: replaceEqualDeep(kinds, answer.column_kinds),
        rows: replaceEqualDeep(rows, read),
        total: answer.total,
        loading: false,
      });
      queries.succeeded(query);
    } catch (error) {
      if (!isWanted()) return;
      views.set(key, { columns, kinds, rows, total, loading: false, error: errorText(error) });
      queries.failed(query, errorText(error));
    }
  }

  return {
    viewData(key: string) {
      audience.join(key);
      return views.get(key);
    },
    loadView,
    reset: () => views.clear(),
  };
}
