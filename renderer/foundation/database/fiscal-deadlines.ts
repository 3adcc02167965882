/*
 * Sends the deadlines query to the local server as a call of its query tool, for one company
 * directory, and turns the untyped rows of the answer into records. A failed call ends in an
 * exception with the server's own words or the HTTP status, so a caller never takes it for an
 * empty list.
 */
import type { FiscalDeadline } from "../fiscal-deadline";
import { callLocalServer } from "../platform/local-server";
import { listOf, recordOf, textOf } from "../values";
import { FISCAL_DEADLINES_SQL } from "./fiscal-deadlines-sql";

/**
 * A Date is written in UTC first; then ten characters stay, so "2026-03-31T00:00:00.000Z" becomes
 * "2026-03-31".
 */
function toDateString(value: unknown): string {
  const text = value instanceof Date ? value.toISOString() : textOf(value);
  return text.slice(0, 10);
}

function toFiscalDeadlineRows(rows: readonly unknown[]): FiscalDeadline[] {
  return rows.map((value) => {
    const row = recordOf(value);
    return {
      id: textOf(row.id),
      form_code: textOf(row.form_code),
      label: textOf(row.label ?? row.form_code),
      due_date: toDateString(row.due_date),
      prep_date: toDateString(row.prep_date),
      prep_offset_days: Number(row.prep_offset_days) || 0,
      period_id: textOf(row.period_id),
      period_label: textOf(row.period_label),
      period_start: toDateString(row.period_start),
      period_end: toDateString(row.period_end),
      status: textOf(row.status, "PENDING"),
    };
  });
}

/** Reads the deadlines of the company in `directory`. */
export async function readFiscalDeadlines(directory?: string): Promise<FiscalDeadline[]> {
  const response = await callLocalServer("/database/mcp-call", {
    method: "POST",
    directory,
    body: { tool: "query", args: { sql: FISCAL_DEADLINES_SQL, limit: 0 } },
  });
  // A body that isn't JSON must not throw here, or the HTTP status below would go unreported.
  const answer: unknown = await response.json().catch(() => undefined);
  const body = recordOf(answer);
  // The tool can fail inside a response that is itself OK, so the body's status counts too.
  if (!response.ok || body.status === "ERROR") {
    throw new Error(textOf(body.error, `HTTP ${response.status}`));
  }
  return toFiscalDeadlineRows(listOf(body.rows));
}
