import { isRecord } from "../../foundation/values";

const textOf = (value: unknown) => (typeof value === "string" && value ? value : undefined);

/** JSON, or JSON within JSON. */
function readJson(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "string" ? JSON.parse(value) : value;
  } catch {
    return undefined;
  }
}

/** Providers send their errors as JSON, often with other words before it. */
export function unwrapErrorMessage(message: string): string {
  const text = message.replace(/^Error:\s*/, "").trim();
  const inBraces = text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1);
  const record = readJson(text) ?? readJson(inBraces);
  if (!isRecord(record)) return message;
  const { error } = record;
  if (isRecord(error)) {
    const words = [textOf(error.type), textOf(error.message)].filter(Boolean).join(": ");
    const inside = textOf(words) ?? textOf(error.code);
    if (inside) return inside;
  }
  return textOf(record.message) ?? textOf(error) ?? message;
}
