/*
 * Records for a session whether it works on one period or on the whole company, and answers with
 * that choice. The period is looked up before anything is stored, so a lookup that throws leaves
 * the former choice in place.
 */
import { z } from "zod";
import { choice, optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { type Caller, reads, type SimpleTool } from "../core/tool";
import { findPeriod } from "./scope";

export const setWorkContext = {
  name: "set_work_context",
  description: "Chooses what this session works on: one period or the whole company.",
  domain: "workflow",
  operation: reads({
    label: "Contexte de travail choisi",
    params: z.object({ mode: choice(["period", "global"]), period_id: optional(text) }),
    run: async ({ mode, period_id }, { tx, caller, company }) => {
      if (mode === "global") {
        company.setWorkContext(caller.session, { kind: "global" });
        return chosen(caller, { kind: "global", period_id: null, label: "Global" });
      }
      // The schema leaves `period_id` optional because the global mode needs none, so its presence
      // is checked here; an empty string is refused too.
      if (!period_id) throw new Refusal("Indiquez la période sur laquelle travailler.");
      const { id, label, type, start_date, end_date } = await findPeriod(tx, period_id);
      // The year is found by the last day of the period. A period of type EXERCICE finds itself,
      // and without a match the answer says null.
      const exercise = await tx.first<{ id: string }>(
        "SELECT id FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date",
        [end_date],
      );
      company.setWorkContext(caller.session, { kind: "period", periodId: id });
      return {
        ...chosen(caller, { kind: "period", period_id: id, label }),
        // Whoever keeps the choice shows it without asking again.
        start_date,
        end_date,
        exercise_id: exercise?.id ?? null,
        period_type: type,
      };
    },
  }),
} as const satisfies SimpleTool;

function chosen(
  { actor }: Caller,
  context: { kind: string; period_id: string | null; label: string },
) {
  // `presentation` copies the context as passed in, so it lacks the dates that `run` adds
  // afterwards.
  if (actor !== "LLM") return context;
  return { ...context, presentation: { action: "set_work_context", ...context } };
}
