/** Where the way of a piece ends without being booked for good. */
const ended: readonly unknown[] = ["rejected", "reversed", "cancelled"];

export const isEnded = (stage: unknown): boolean => ended.includes(stage);

/** The same in SQL. */
export const endedStages = `(${ended.map((stage) => `'${stage}'`).join(", ")})`;

/** In SQL: pieces that don't count, no longer or not yet. */
export const uncountedStages = "('draft', 'rejected', 'reversed', 'cancelled')";
