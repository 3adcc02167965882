import { z } from "zod";
import { choice, optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { reads, type SimpleTool } from "../core/tool";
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
        return chosen(caller.actor, { kind: "global", period_id: null, label: "Global" });
      }
      if (!period_id) throw new Refusal("Indiquez la période sur laquelle travailler.");
      const { id, label } = await findPeriod(tx, period_id);
      company.setWorkContext(caller.session, { kind: "period", periodId: id });
      return chosen(caller.actor, { kind: "period", period_id: id, label });
    },
  }),
} as const satisfies SimpleTool;

function chosen(actor: string, context: { kind: string; period_id: string | null; label: string }) {
  if (actor !== "LLM") return context;
  return { ...context, presentation: { action: "set_work_context", ...context } };
}
