/*
 * Answers with the company's accounting periods as a read-only tool: it loads them all, drops
 * those that aren't open unless asked otherwise, and copies a fixed set of fields into the answer.
 */
import { z } from "zod";
import { boolean, optional } from "../core/fields";
import { reads, type SimpleTool } from "../core/tool";
import { loadPeriods } from "./load";

export const workContexts = {
  name: "work_contexts",
  description:
    "Lists the company's accounting periods (exercises, months of VAT, instalments) with their period_id and state.",
  domain: "workflow",
  operation: reads({
    label: "Périodes comptables",
    params: z.object({ include_closed: optional(boolean) }),
    run: async ({ include_closed = false }, { tx }) => {
      const periods = await loadPeriods(tx);
      // Any stage other than "open" counts as closed here, and leaving out `include_closed` hides
      // those. Fields are named one by one, so a new field of a period reaches the answer only
      // when it is added below.
      return {
        contexts: periods
          .filter((period) => include_closed || period.stage === "open")
          .map((period) => ({
            period_id: period.id,
            label: period.label,
            period_type: period.type,
            exercise_id: period.exercise_id,
            exercise_label: period.exercise_label,
            start_date: period.start_date,
            end_date: period.end_date,
            due_date: period.due_date,
            stage: period.stage,
            closed_at: period.closed_at,
            declarable: period.declarable,
            closable: period.closable,
            phase: period.phase,
          })),
      };
    },
  }),
} as const satisfies SimpleTool;
