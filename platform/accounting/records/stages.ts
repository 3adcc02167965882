/** How far the work on a piece has come; the last three are ends of another kind. */
export const stages = [
  "draft",
  "pending",
  "extracted",
  "validated",
  "qualified",
  "reconciled",
  "posted",
  "done",
  "rejected",
  "reversed",
  "cancelled",
] as const;

const ended = ["rejected", "reversed", "cancelled"];

/** Whether the way of a piece ends without being booked for good. In SQL `counts(document)` tells, also of drafts. */
export const isEnded = (stage: unknown): boolean => ended.some((one) => one === stage);

/** In SQL, for the history, which holds single values of a piece: stages in which it doesn't count. */
export const uncountedStages = `('${["draft", ...ended].join("', '")}')`;

/** In SQL: stages of a piece of which it isn't known yet what it is. `is_ready(document)` tells the next ones. */
export const unreadyStages = `('${stages.slice(0, stages.indexOf("qualified")).join("', '")}')`;
