/*
 * Finds the readable words in an error that may be JSON, JSON in a string or JSON after other
 * words, and gives back the message untouched where it finds none.
 */
import { isRecord, readJson } from "../../foundation/values";

const textOf = (value: unknown) => (typeof value === "string" && value ? value : undefined);

/** JSON, or JSON within JSON. */
function readNested(text: string): unknown {
  const value = readJson(text);
  return typeof value === "string" ? readJson(value) : value;
}

/** Providers send their errors as JSON, often with other words before it. */
export function unwrapErrorMessage(message: string): string {
  const text = message.replace(/^Error:\s*/, "").trim();
  // Without braces this is `slice(-1, 0)`, an empty string.
  const inBraces = text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1);
  const record = readNested(text) ?? readNested(inBraces);
  if (!isRecord(record)) return message;
  const { error } = record;
  if (isRecord(error)) {
    const words = [textOf(error.type), textOf(error.message)].filter(Boolean).join(": ");
    const inside = textOf(words) ?? textOf(error.code);
    if (inside) return inside;
  }
  return textOf(record.message) ?? textOf(error) ?? message;
}
