import { formatDay, isDay } from "../../../platform/accounting/records/days";
import { natureLabels } from "../../../platform/accounting/records/labels";
import { joined } from "../../foundation/values";
import { plainText } from "../../kit/plain-text";

export type Text = string | undefined;

/** One line; none without any part. */
export const joinParts = (parts: Readonly<Parameters<typeof joined>>): Text =>
  joined(...parts) || undefined;

/** For comparisons. */
export const plain = (text: string) => plainText(text).replace(/\s+/g, " ").trim();

const natures: ReadonlySet<string> = new Set([...Object.values(natureLabels), "Pièce"]);

/** Whether the name of a piece says no more than its kind. */
export const isNatureOnly = (name: string) => natures.has(name);

const recordId =
  /\b(?:(?:doc|per|rg|ri|sfa|jeh|jel|btx|txn|sf|decl|fdecl|ba|tp|run)_[\w-]+(?![\w.-])|[a-z]{2,5}_[\da-f]{32}\b)/;
const columnName = /\b[a-z]+(?:_[a-z]+)+\b/;

/** What agents write about the books' inside: ids of records, names of tables and columns. */
export const isTechnical = (text: string) => recordId.test(text) || columnName.test(text);

/** "2 créés, 1 modifié" and "débit 800" */
const isFigure = (text: string) =>
  /^(?:(?:, )?\d+ (?:cree|modifie|supprime)s?)+$|^(?:debit|credit) -?\d/.test(plain(text));

/** A text of a tool as people read it, if it is for them. */
function readable(text: string): Text {
  if (recordId.test(text) || isFigure(text)) return undefined;
  const nature = (natureLabels as Readonly<Record<string, string>>)[text];
  return nature ?? (isDay(text) ? formatDay(text) : text);
}

export const readableParts = (detail = "") =>
  detail
    .replace(/^(?:à traiter|déjà traité)\s*:\s*/i, "")
    .split(/\s+·\s+/)
    .flatMap((part) => readable(part.trim()) || []);

const genericNames = /^(?:ligne d'ecritures?|ecriture|od|transaction bancaire|ligne rapprochee)$/;

/** Whether a text names a record; amounts, days and words for any entry don't. */
export const isName = (text = "") =>
  /\p{L}/u.test(text.replace(/\bEUR\b/g, "")) && !genericNames.test(plain(text));
