/** Where the way of a piece ends without being booked for good. */
const ended = ["rejected", "reversed", "cancelled"];

export const isEnded = (stage: unknown): boolean => ended.some((one) => one === stage);

const inSql = (stages: readonly string[]) => `(${stages.map((stage) => `'${stage}'`).join(", ")})`;

/** In SQL: stages that are ended. */
export const endedStages = inSql(ended);

/** In SQL: pieces that don't count, no longer or not yet. */
export const uncountedStages = inSql(["draft", ...ended]);
