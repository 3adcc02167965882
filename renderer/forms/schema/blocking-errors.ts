import type { Blocking } from "../../../platform/accounting/records/blockings";
import { cleanText } from "./blocking-text";
import type { FieldPath } from "./field-path";
import { fieldTitle } from "./labels";

/** What is wrong with one field of the data read from a piece. */
export interface ParsedBlockingError {
  readonly path?: FieldPath;
  readonly message: string;
}

/** The checker speaks English; what people can meet is told in French. */
const translations: readonly (readonly [RegExp, string])[] = [
  [/\s*For further information visit\s*\S*/gi, ""],
  [/\s*\[type=[\s\S]*$/, ""],
  [/^:\s*/, ""],
  [/^Value error,\s*/i, ""],
  [/^Field required$/i, "Champ obligatoire"],
  [/^Input should be a valid number(,.*)?$/i, "Nombre invalide"],
  [/^Input should be a valid string(,.*)?$/i, "Texte invalide"],
  [
    /^montants(_ht|\.detail_ht)\s+requis si has_taxes=true$/i,
    "Renseigner le détail HT quand le document est soumis à TVA",
  ],
];

const cleanValidationMessage = (text: string) =>
  translations
    .reduce((message, [pattern, french]) => message.replace(pattern, french), text)
    .trim();

/** "montants.detail_ht[0].taux_tva", as a path. */
function parseErrorPath(text: string): FieldPath | undefined {
  const path = text
    .split(".")
    .flatMap((piece) => /^(.+)\[(\d+)\]$/.exec(piece.trim())?.slice(1) ?? [piece.trim()])
    .filter((piece) => piece && piece !== "__root__");
  return path.length > 0 ? path : undefined;
}

/** Some errors name their field only in their sentence. */
function inferPathFromValidationMessage(message: string): FieldPath | undefined {
  const text = message.toLowerCase();
  const has = (...words: string[]) => words.every((word) => text.includes(word));
  if (has("montants_ht") || has("montants.detail_ht") || has("detail_ht", "has_taxes")) {
    return ["montants", "detail_ht"];
  }
  if (has("détail ht", "tva")) return ["montants", "detail_ht"];
  if (has("lignes_economiques")) return ["lignes_economiques"];
  if (has("detail_ht")) return ["montants", "detail_ht"];
  return has("has_taxes") ? ["montants", "has_taxes"] : undefined;
}

function parseBlockingError(error: string): ParsedBlockingError {
  const [, place, rest] = /^([^:]+):\s*(\S[\s\S]*)$/.exec(error.trim()) ?? [];
  const message = cleanValidationMessage(rest ?? error.trim());
  const path = (place && parseErrorPath(place)) || inferPathFromValidationMessage(message);
  return { message, ...(path && { path }) };
}

/** Errors of the data, or what the question's own lines call so. */
export function parsedBlockingErrors({ details }: Blocking): readonly ParsedBlockingError[] {
  const errors = (details?.context?.errors ?? []).map(String).filter(Boolean);
  const shown = (details?.display ?? [])
    .filter(({ label, value }) => label.toLowerCase() === "erreur" && value)
    .map(({ value }) => value);
  return (errors.length > 0 ? errors : shown).map(parseBlockingError);
}

/** "Détail HT · ligne 1 · Taux TVA" */
const pathLabel = (path: FieldPath) =>
  path
    .map((segment) =>
      /^\d+$/.test(segment) ? `ligne ${Number(segment) + 1}` : fieldTitle(segment),
    )
    .join(" · ");

export const formattedError = ({ path, message }: ParsedBlockingError) =>
  path ? `${pathLabel(path)}\u00a0: ${message}` : message;

/** What a question is about, line by line. */
export function blockingDetailLines(blocking: Blocking): readonly string[] {
  const errors = parsedBlockingErrors(blocking).map(formattedError);
  const rows = (blocking.details?.display ?? []).map(({ label, value }) => {
    const text = String(value ?? "").trim();
    return text && label?.trim() ? `${label.trim()}\u00a0: ${text}` : text;
  });
  const lines = (errors.length > 0 ? errors : rows).map((line) => cleanText(line) ?? "");
  return [...new Set(lines.filter(Boolean))];
}

/** What is wrong first. Records to choose from say nothing alone: the first would read as the answer. */
export const blockingPrimaryDetail = (blocking: Blocking) =>
  parsedBlockingErrors(blocking).map(formattedError)[0];
