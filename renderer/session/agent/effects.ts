import type { AgentCall } from "./calls";

/** Whether the agent's work in the session has told what it did to a period, or to any. */
export const tellsWorkflowEffects = (calls: readonly AgentCall[], periodId: string | null) =>
  calls.some(({ presentation }) =>
    presentation?._workflow_effects?.some((effect) => !periodId || effect.period_id === periodId),
  );
