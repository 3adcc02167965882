import { z } from "zod";
import { readRequest } from "../core/arguments";
import type { Company } from "../core/company";
import { changes, type SimpleTool } from "../core/tool";
import { evaluatePeriods } from "../periods/evaluate";
import { planNextExercises } from "../periods/plan";
import { localDay } from "../records/days";
import { runChange } from "./change";

const openExercises = changes({
  label: "Nouvel exercice ouvert",
  params: z.object({}),
  run: (_, { tx }) => planNextExercises(tx),
});

const calendar: SimpleTool = {
  name: "period_action",
  description: "What the calendar does by itself.",
  domain: "workflow",
  operation: openExercises,
};

/** Late obligations, questions of exercises that have ended, exercises that have begun. */
export async function refreshPeriods(company: Company): Promise<void> {
  // Nobody's action, so it stays out of the history.
  const last = await company.database.write(async (tx) => {
    await tx.run(
      `UPDATE fiscal_obligation SET status = 'LATE'
       WHERE status = 'PENDING' AND due_date < current_date`,
    );
    await evaluatePeriods(tx);
    return tx.first<{ is_over: boolean }>(
      "SELECT max(end_date) < current_date AS is_over FROM period WHERE type = 'EXERCICE'",
    );
  });
  // A company that opens waits for this.
  if (!last?.is_over) return;
  const caller = { actor: "SYSTEM", session: undefined } as const;
  const call = { caller, company, entity: undefined };
  await runChange(calendar, readRequest(calendar, {}, caller), openExercises, call);
}

/**
 * Repeats the refresh when a new day begins, while a database is open. A timer until midnight would
 * stand still while the computer sleeps.
 */
export function refreshDaily(company: Company): void {
  let day = localDay(new Date());
  setInterval(() => {
    const today = localDay(new Date());
    if (today === day) return;
    day = today;
    if (company.connected) void refreshPeriods(company).catch(console.error);
  }, 60_000).unref();
}
