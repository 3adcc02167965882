import { natureLabels } from "../../../platform/accounting/records/labels";
import { plainText } from "../../kit/plain-text";

export type Text = string | undefined;

/** Parts of one line; empty ones are left out. */
export const joinParts = (parts: readonly (string | false | null | undefined)[]): Text =>
  parts.filter(Boolean).join(" · ") || undefined;

export const compact = (text: string) => text.replace(/\s+/g, " ").trim();

/** For comparisons. */
export const plain = (text: string) => compact(plainText(text));

const natures: ReadonlySet<string> = new Set([...Object.values(natureLabels), "Pièce"]);

/** Whether the name of a piece says no more than its kind. */
export const isNatureOnly = (name: string) => natures.has(name);

const recordId = /\b[a-z]{2,5}_[\da-f]{32}\b/i;
const columnName = /\b[a-z]+(?:_[a-z]+)+\b/;

/** What agents write about the books' inside: ids of records, names of tables and columns. */
export const isTechnical = (text: string) => recordId.test(text) || columnName.test(text);
