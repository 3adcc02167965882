import type { Protocol } from "devtools-protocol";

/** What a page's script wrote to its console, as a line for the log. */
export function consoleLine({ type, args }: Protocol.Runtime.ConsoleAPICalledEvent) {
  return [consoleLevel(type), args.map(describe).join(" ")] as const;
}

function consoleLevel(type: string): "info" | "warn" | "error" {
  if (type === "error" || type === "assert") return "error";
  return type === "warning" ? "warn" : "info";
}

function describe(value: Protocol.Runtime.RemoteObject): string {
  const { type, subtype, preview, description, unserializableValue } = value;
  if (typeof value.value === "string") return value.value;
  // What others say of themselves is enough; an object only says that it is one.
  if (preview && (subtype === undefined || subtype === "array")) return outline(preview);
  return description ?? unserializableValue ?? JSON.stringify(value.value) ?? type;
}

/** An object with its first fields, as far as the browser shows them. */
function outline({ subtype, properties, overflow, description }: Protocol.Runtime.ObjectPreview) {
  if (properties.length === 0) return description ?? "";
  const isList = subtype === "array";
  const fields = properties.map(({ name, type, value = "" }) => {
    const shown = type === "string" ? JSON.stringify(value) : value;
    return isList ? shown : `${name}: ${shown}`;
  });
  const text = [...fields, ...(overflow ? ["…"] : [])].join(", ");
  return isList ? `[${text}]` : `{ ${text} }`;
}
