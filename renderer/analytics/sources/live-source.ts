/*
 * Turns a source's description into a reactive table of rows, along with its loading state,
 * failure and scope. The work context, periods and filters feed a request; its text form is the
 * key of a reading, and the reading's answer becomes the table that the data accessors read. A new
 * filter value thus travels the whole chain by itself. It reads contexts and creates memos, so it
 * has to be called while a component is being set up. Records opened in a form are read again
 * apart from that chain.
 */
import { createMemo, createSignal, untrack, useContext } from "solid-js";
import {
  readsExercise,
  type SourceAttributes,
  type SourceRequest,
  scopingOf,
  sourceRequest,
} from "../../../platform/accounting/records/source-request";
import { filtersIn } from "../../../platform/accounting/records/source-sql";
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { Database } from "../../data/database";
import { readOnce } from "../../data/known";
import { createReading } from "../../data/reading";
import { usePlatform } from "../../foundation/platform/context";
import { type Fields, textOf } from "../../foundation/values";
import { type MdxSourceData, SourceWorkCtx } from "./contexts";
import { PERIODS_SQL } from "./periods-sql";
import { noTable, rowsOf, type SourceTable, tableOf } from "./source-table";

interface LiveSource extends SourceAttributes {
  /**
   * Dotted path into a tool's answer; queries and views ignore it.
   */
  readonly resultPath?: string;
  readonly initialFilters?: Fields;
}

/**
 * The two excluded kinds carry nothing that could be sent: one still waits, the other holds a
 * reason to show.
 */
type Asked = Exclude<SourceRequest, { kind: "waiting" | "refused" }>;

/** Configurations name tools and parameters that only the tools themselves can check. */
type Any = never;

async function ask({ mcpCall, callAction }: Database, request: Asked): Promise<object> {
  switch (request.kind) {
    case "query":
      return answerOrThrow(await mcpCall("query", { sql: request.sql, packed: true }));
    case "view":
      return answerOrThrow(
        await mcpCall("view", { name: request.name, params: request.params, packed: true }),
      );
    case "tool": {
      const { tool, action, params } = request;
      const answer = action
        ? callAction(tool as Any, action as Any, params as Any)
        : mcpCall(tool as Any, params as Any);
      return answerOrThrow(await answer);
    }
  }
}

/** Asks the books what a source is written for, and again when they or its filters change. */
export function createLiveSource(source: LiveSource) {
  const database = useDatabase();
  const { isFurnished } = usePlatform();
  const ownWork = useContext(SourceWorkCtx);
  // A work context provided around the source goes before the database's own, which serves when
  // there is none or it gives nothing.
  const context = () => ownWork?.() ?? database.currentWorkContext();
  // Periods are queried only for a source that reads the exercise; the others give no SQL here.
  const periods = database.rows(() => (readsExercise(source) ? PERIODS_SQL : undefined));
  const scoping = createMemo(() => scopingOf(source, context(), periods.value() ?? []));

  const names = filtersIn(source.sql ?? "").map((name) => [name, ""]);
  const given = Object.entries(source.initialFilters ?? {});
  // Each filter named in the SQL starts as an empty text, so its key exists from the start.
  // Initial values come later in the list and win: a name found in both keeps its initial value.
  const [filters, setFilters] = createSignal<Readonly<Record<string, string>>>(
    Object.fromEntries([...names, ...given.map(([name, value]) => [name, textOf(value)])]),
  );
  // Holds back until the periods are in; otherwise a request would first be built from an empty
  // list of them.
  const request = createMemo((): SourceRequest => {
    if (periods.isWaiting()) return { kind: "waiting" };
    return sourceRequest(source, {
      context: context(),
      periods: periods.value() ?? [],
      filters: filters(),
    });
  });
  const asked = () => {
    const wanted = request();
    return wanted.kind === "waiting" || wanted.kind === "refused" ? undefined : wanted;
  };
  const { resultPath } = source;
  // Equal requests give equal text, so a recomputed but unchanged request does not count as a new
  // one. It is undefined while there is nothing to ask.
  const name = createMemo(() => asked() && JSON.stringify([asked(), resultPath]));
  const reading = createReading(
    () => database,
    name,
    async (books) => {
      // The name already follows the request, so it is not tracked again here. The cast relies on
      // the name being undefined whenever there is no request.
      const wanted = untrack(asked) as Asked;
      const answer = () => ask(books, wanted);
      // Views show one answer of a tool part by part.
      const isShared = wanted.kind === "tool";
      // The key is the request without resultPath, so two sources showing different parts of the
      // same tool answer use the same key.
      const told = isShared ? readOnce(books.directory, JSON.stringify(wanted), answer) : answer();
      // The other answers are rows and nothing else, whatever part of them is named.
      return tableOf(await told, isShared ? resultPath : "");
    },
  );
  // Former rows stay on show while others are read.
  const table = createMemo<SourceTable>(
    (before) => (asked() ? (reading.value() ?? before) : noTable),
    noTable,
  );
  /** After an update the view may still be the former one, whose columns are gone: the next one is on its way. */
  const isFormer = () => reading.failure() !== undefined && !isFurnished();
  const data: MdxSourceData = {
    columns: () => table().columns,
    kinds: () => table().kinds,
    cells: () => table().cells,
    rows: () => rowsOf(table().cells),
    // A failure on a former view counts as loading, and error() keeps quiet about it, so the two
    // must use the same test.
    loading: () => periods.isWaiting() || reading.isWaiting() || isFormer(),
    error() {
      const wanted = request();
      if (wanted.kind === "refused") return wanted.reason;
      return isFormer() ? undefined : reading.failure();
    },
    // The scope told by the tool wins over the one worked out here. Only the fallback label is
    // carried over, and the tool's own label replaces it if there is one.
    scopeInfo() {
      const { scope, isShown } = scoping();
      const told = table().scope;
      const { fallbackFromLabel } = scope;
      if (told) return { ...(fallbackFromLabel && { fallbackFromLabel }), ...told };
      return isShown ? scope : undefined;
    },
    filters,
    setFilter: (key, value) => void setFilters((now) => ({ ...now, [key]: value })),
    refresh: reading.retry,
    arrived: reading.arrived,
    initialFilters: Object.fromEntries(given.map(([key, value]) => [key, textOf(value)])),
  };
  /** Reads one row of what is on show, as the books have it by then. */
  function recordReader(id: string) {
    // The request is fixed when the reader is made, so a filter changed while a form is open does
    // not alter where its record is looked for.
    const wanted = untrack(asked);
    return async (): Promise<Fields | undefined> => {
      if (!wanted) return undefined;
      const part = wanted.kind === "tool" ? resultPath : "";
      // Asks directly instead of through readOnce, because the caller wants the record as it
      // stands now. The result is undefined when no row bears the id any more.
      const { columns, cells } = tableOf(await ask(database, wanted), part);
      const place = columns.indexOf("id");
      const row = rowsOf(cells).find((one) => textOf(one[place]) === id);
      return row && Object.fromEntries(columns.map((column, index) => [column, row[index]]));
    };
  }
  return {
    data,
    recordReader,
    // Waiting for periods still counts as ready; it is false only when the periods are settled and
    // the request itself goes on waiting.
    isReady: () => request().kind !== "waiting" || periods.isWaiting(),
    canShowAll: () => scoping().canShowAll,
  };
}
