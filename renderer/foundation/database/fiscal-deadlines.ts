import type { FiscalDeadline } from "../fiscal-deadline";
import { callLocalServer } from "../platform/local-server";
import { type Fields, isRecord } from "../values";
import { announce } from "../window-events";
import { FISCAL_DEADLINES_SQL } from "./fiscal-deadlines-sql";

const toText = (value: unknown, fallback = "") => String(value ?? fallback);

export function toDateString(value: unknown): string {
  const text = value instanceof Date ? value.toISOString() : toText(value);
  return text.slice(0, 10);
}

export function toFiscalDeadlineRows(rows: readonly unknown[]): FiscalDeadline[] {
  return rows.map((value) => {
    const row: Fields = isRecord(value) ? value : {};
    return {
      id: toText(row.id),
      form_code: toText(row.form_code),
      label: toText(row.label ?? row.form_code),
      due_date: toDateString(row.due_date),
      prep_date: toDateString(row.prep_date),
      prep_offset_days: Number(row.prep_offset_days) || 0,
      period_id: toText(row.period_id),
      period_start: toDateString(row.period_start),
      period_end: toDateString(row.period_end),
      status: toText(row.status, "PENDING"),
    };
  });
}

/** Reads the deadlines of the company in `directory` and tells every screen that shows them. */
export async function syncFiscalDeadlines(directory?: string): Promise<FiscalDeadline[]> {
  const response = await callLocalServer("/database/mcp-call", {
    method: "POST",
    directory,
    body: { tool: "query", args: { sql: FISCAL_DEADLINES_SQL, limit: 0 } },
  });
  const answer: unknown = await response.json().catch(() => undefined);
  const body: Fields = isRecord(answer) ? answer : {};
  if (!response.ok || body.status === "ERROR") {
    throw new Error(toText(body.error, `HTTP ${response.status}`));
  }
  const deadlines = toFiscalDeadlineRows(Array.isArray(body.rows) ? body.rows : []);
  announce("tolvo-fiscal-deadlines", deadlines);
  return deadlines;
}
