/*
 * Reads database tables over HTTP and keeps, for each table name, the page that is shown. A load
 * first stores the page it wants with the old rows, then fetches, and stores the outcome unless a
 * newer load has taken its place. The two read functions keep no state and throw on failure;
 * `loadTableData` turns that into an error on the page, so its promise does not reject for a
 * failed read.
 */
import { ReactiveMap } from "@solid-primitives/map";
import { untrack } from "solid-js";
import { errorText, listOf, numberOf, recordOf } from "../../foundation/values";
import { newestFirst } from "../answers-in-order";
import type { Books } from "../books";
import { type BooksRoad, folderHeader } from "../calls/tool-calls";

const PAGE_SIZE = 50;

export interface TablePage {
  readonly columns: readonly string[];
  /** Values in the order of the columns. */
  readonly rows: readonly (readonly unknown[])[];
  /** Rows of the whole table. */
  readonly total: number;
  readonly loading: boolean;
  readonly error?: string;
  /**
   * Counted from zero: page 2 with a limit of 50 starts at offset 100.
   */
  readonly page: number;
  readonly limit: number;
  readonly sort?: string;
  readonly order: "asc" | "desc";
}

export interface TableRows {
  readonly columns: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
  readonly total: number;
}

export async function readTables(road: BooksRoad, path = ""): Promise<unknown> {
  const headers = folderHeader(road);
  const response = await road.fetch(`${road.sdk.url}/database/tables${path}`, { headers });
  // `fetch` resolves for refusals such as 404 or 500 too, so the status has to be checked by hand.
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.json();
}

export async function readTableRows(
  road: BooksRoad,
  table: string,
  query: Readonly<Record<string, string | undefined>>,
): Promise<TableRows> {
  // Leaves out what is undefined or empty, such as a sort not chosen. The text "0" is kept, so the
  // first page still sends its offset.
  const given = Object.entries(query).filter((entry): entry is [string, string] => !!entry[1]);
  const path = `/${encodeURIComponent(table)}/rows?${new URLSearchParams(given)}`;
  const answer = await readTables(road, path);
  const { columns, rows, total } = recordOf(answer);
  return {
    columns: listOf(columns),
    rows: listOf(rows),
    total: numberOf(total),
  };
}

/** The tables of the database, page by page. */
export function createTables({ road, company }: Books) {
  const pages = new ReactiveMap<string, TablePage>();
  const request = newestFirst(company);

  return {
    tableData: (name: string) => pages.get(name),
    async loadTableData(
      name: string,
      options: {
        readonly page?: number;
        readonly sort?: string;
        readonly order?: "asc" | "desc";
      } = {},
    ): Promise<void> {
      // Taken before anything is awaited, so that the order of the calls decides, not the order of
      // the answers.
      const isWanted = request(name);
      // Untracked, because this same entry is written below: an effect that calls this would
      // otherwise set itself off again.
      const known = untrack(() => pages.get(name));
      // What the caller leaves out stays as it was last asked for. The previous error is not
      // carried over, so it vanishes when a new load begins.
      const page: TablePage = {
        columns: known?.columns ?? [],
        rows: known?.rows ?? [],
        total: known?.total ?? 0,
        loading: true,
        page: options.page ?? known?.page ?? 0,
        limit: known?.limit ?? PAGE_SIZE,
        sort: options.sort ?? known?.sort,
        order: options.order ?? known?.order ?? "asc",
      };
      pages.set(name, page);
      try {
        const read = await readTableRows(road, name, {
          offset: String(page.page * page.limit),
          limit: String(page.limit),
          sort: page.sort,
          order: page.order,
        });
        if (isWanted()) pages.set(name, { ...page, ...read, loading: false });
      } catch (error) {
        // The rows shown before stay beside the error, though `page` and `sort` are already those
        // of the failed request.
        if (isWanted()) pages.set(name, { ...page, loading: false, error: errorText(error) });
      }
    },
  };
}
