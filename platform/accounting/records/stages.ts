/** In SQL: where the way of a piece ends without being booked for good. */
export const endedStages = "('rejected', 'reversed', 'cancelled')";

/** In SQL: pieces that don't count, no longer or not yet. */
export const uncountedStages = "('draft', 'rejected', 'reversed', 'cancelled')";
