export type Fields = Readonly<Record<string, unknown>>;

/** Whether a value from outside has fields to look at; a list has none. */
export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);
