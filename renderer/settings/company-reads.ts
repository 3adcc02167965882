/*
 * Loads what the company's tabs show, from SQL rows and tool answers. Each loader stands in one
 * table under its name, and both `warmCompany` and `createCompanyRead` take it from there. As they
 * use the same name, a tab that opens later shares the read that was started ahead.
 */
import { answerOrThrow } from "../data/calls/answers";
import { readOnce } from "../data/known";
import type { OpenBooks } from "../data/open-books";
import { createReading, type Reading } from "../data/reading";
import type { CompanyBooks } from "./company-books";
import {
  ASSETS_SQL,
  BANKS_SQL,
  COMPANY_SQL,
  EXERCISES_SQL,
  FISCAL_SQL,
  PERIODS_SETTINGS_SQL,
  SALES_SOURCES_SQL,
} from "./company-sql";

/**
 * Joins the rows of the periods with their work contexts. Both are asked for at once, and a
 * refusal by either fails the whole instead of giving periods without their state.
 */
async function loadSettingsPeriodsRows({ query, mcpCall }: OpenBooks) {
  const [periods, answer] = await Promise.all([
    query(PERIODS_SETTINGS_SQL),
    mcpCall("work_contexts", { read_only: true, include_closed: true }),
  ]);
  // By period id, so that each row finds its state without a search through all.
  const states = new Map(answerOrThrow(answer).contexts.map((state) => [state.period_id, state]));
  return periods.map((period) => {
    // A period without context gets `closable: false` and no phase.
    const { closable = false, phase } = states.get(period.id) ?? {};
    return { ...period, closable, phase };
  });
}

/** What the company's tabs show, by the tab or part of it. */
const loads = {
  // Two queries under one name: the tab gets both or a failure.
  async company({ query }: OpenBooks) {
    const [companyRows, fiscalRows] = await Promise.all([query(COMPANY_SQL), query(FISCAL_SQL)]);
    return { companyRows, fiscalRows };
  },
  "sales-sources": ({ query }: OpenBooks) => query(SALES_SOURCES_SQL),
  "qualification/field-schema": async ({ mcpCall }: OpenBooks) =>
    answerOrThrow(await mcpCall("qualification_action", { action: "FIELD_SCHEMA" })).fields,
  "qualification/rules": async ({ mcpCall }: OpenBooks) =>
    answerOrThrow(await mcpCall("qualification_action", { action: "LIST_RULES" })).rules,
  "fixed-assets": ({ query }: OpenBooks) => query(ASSETS_SQL),
  // `answerOrThrow` turns a refusal into an error, so that it isn't taken for an empty list.
  vehicles: async ({ mcpCall }: OpenBooks) =>
    answerOrThrow(await mcpCall("ik_action", { action: "LIST_VEHICLES" })).vehicles,
  banks: ({ query }: OpenBooks) => query(BANKS_SQL),
  periods: loadSettingsPeriodsRows,
  exercises: ({ query }: OpenBooks) => query(EXERCISES_SQL),
};

type Loads = typeof loads;
type CompanyRead = keyof Loads;

export type CompanyReading<Value = unknown> = Reading<Value, OpenBooks>;

/**
 * The cast ties the result to the loader of this one name; for a generic name the compiler sees
 * only the union of all loaders.
 */
export const createCompanyRead = <Name extends CompanyRead>(books: CompanyBooks, name: Name) =>
  createReading(
    books,
    () => name,
    loads[name] as (books: OpenBooks) => Promise<Awaited<ReturnType<Loads[Name]>>>,
  );

/** Reads what the company's tabs show, so that each has its content at once. */
export function warmCompany(books: OpenBooks): void {
  // Nobody waits for these reads, so a failure is swallowed here to keep it from becoming an
  // unhandled rejection.
  for (const [name, load] of Object.entries(loads)) {
    readOnce<unknown>(books.directory, name, () => load(books)).catch(() => {});
  }
}
