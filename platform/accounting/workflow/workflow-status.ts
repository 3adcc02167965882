/*
 * Answers a read-only question about outstanding work, for one period or the whole company. Facts
 * are loaded, completed with missing statements, and turned into a snapshot, which a person's
 * client gets as it is and an LLM gets reshaped.
 */
import { z } from "zod";
import { choice, optional, text } from "../core/fields";
import { notFound } from "../core/refusal";
import { reads, type SimpleTool } from "../core/tool";
import { forAgent } from "./for-agent";
import { loadFacts } from "./load-facts";
import { snapshotOf } from "./snapshot";
import { missingStatements } from "./statements";

export const workflowStatus = {
  name: "workflow_status",
  description:
    "Tells what is left to do in one period or in the whole company: actions in their order with what they wait for, declarations with their dates, and whether the period can be declared and closed.",
  domain: "workflow",
  operation: reads({
    label: "Plan d’action",
    params: z.object({ period_id: optional(text), scope: optional(choice(["global"])) }),
    run: async ({ period_id, scope }, { tx, caller, company }) => {
      const read = await loadFacts(tx.kept);
      const facts = { ...read, matters: [...read.matters, ...missingStatements(read)] };
      const context = company.workContext(caller.session);
      // An explicit period_id wins over scope, and scope over the session's own period; undefined
      // stands for the whole company.
      const wanted =
        period_id ?? (scope || context.kind === "global" ? undefined : context.periodId);
      const period = facts.periods.find(({ id }) => id === wanted);
      if (period_id && !period) throw notFound("Cette période n’existe pas.");
      const snapshot = snapshotOf(facts, period);
      if (caller.actor !== "LLM") return { presentation: snapshot };
      // The agent's answer also draws on the company-wide plan, computed a second time only when
      // the snapshot covers one period.
      const whole = period ? snapshotOf(facts, undefined) : snapshot;
      return { presentation: forAgent(snapshot, whole.action_plan) };
    },
  }),
} as const satisfies SimpleTool;
