import { Refusal } from "../core/refusal";

const marker = /\{\/\*\s*placeholder:(\S+)[\s\S]*?\*\/\}/g;

/** Puts the agent's texts where a template waits for them. */
export function fillMarkers(text: string, texts: Readonly<Record<string, string>>): string {
  const missing = [...text.matchAll(marker)]
    .map(([, name = ""]) => name)
    .filter((name) => !texts[name]?.trim());
  if (missing.length > 0) {
    throw new Refusal(
      `Il manque des textes pour ce rapport\u00a0: ${[...new Set(missing)].join(", ")}.`,
    );
  }
  return text.replace(marker, (_, name: string) => asText(texts[name] ?? ""));
}

/** Braces and angle brackets would be read as code, and the report could not be shown. */
function asText(text: string): string {
  return text.trim().replace(/(?<!\\)[{}<]/g, "\\$&");
}
