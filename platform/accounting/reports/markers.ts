import { Refusal } from "../core/refusal";
import { markerPattern, markersIn } from "../records/view-file";

/** Puts the agent's texts where a template waits for them. */
export function fillMarkers(text: string, texts: Readonly<Record<string, string>>): string {
  const missing = markersIn(text).filter((name) => !texts[name]?.trim());
  if (missing.length > 0) {
    throw new Refusal(
      `Il manque des textes pour ce rapport\u00a0: ${[...new Set(missing)].join(", ")}.`,
    );
  }
  return text.replace(markerPattern, (_, name: string) => asText(texts[name] ?? ""));
}

/**
 * Braces and angle brackets would be read as code, and the report could not be shown. Models break lines in
 * the cells of tables as web pages do.
 */
function asText(text: string): string {
  return text
    .trim()
    .replace(/<br *\/?>/gi, " ")
    .replace(/(?<!\\)[{}<]/g, "\\$&");
}
