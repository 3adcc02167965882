/** What came from outside, such as a file, an answer or another process, before anybody looked at it. */

export type Fields = Readonly<Record<string, unknown>>;

/** Whether there are fields to look at; a list has none. */
export const isRecord = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Its fields, if it has any. */
export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});

/** What a text says as JSON; undefined where it is none. */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
