/*
 * Turns statuses into tones, and items that only report a recheck into one line of text. Callers
 * pick those items with isCheck before they hand them to checkText. An unknown or missing status
 * is neutral.
 */
import type { ActivityTone } from "../records";
import type { ReadItem } from "./read-call";
import { joinParts, plain, readableParts, type Text } from "./text";

const tonesByStatus: Readonly<Record<string, ActivityTone>> = {
  blocked: "critical",
  error: "critical",
  balance_error: "critical",
  warning: "warning",
  pending: "warning",
  needs_input: "warning",
  active: "warning",
  running: "warning",
  ok: "success",
  success: "success",
  done: "success",
  completed: "success",
  resolved: "success",
};

export const toneOfStatus = (status: Text): ActivityTone =>
  tonesByStatus[status ?? ""] ?? "neutral";

/** Whether an item only tells that the books were checked after a change. */
export const isCheck = ({ domain, label }: ReadItem) =>
  plain(domain) === "verification" || /^(?:recalcul automatique$|periode per_)/.test(plain(label));

export function checkText({ label, detail }: ReadItem): string {
  const told = plain(label);
  const name = told === "recalcul automatique" ? "Vérification relancée" : label;
  // "targeted · 2 Itérations · per_2024" keeps only "2 itérations": the scope of the check and the
  // id of the period are dropped.
  const parts = readableParts(detail)
    .filter((part) => !/^(?:targeted|full)$/i.test(part))
    .map((part) => part.replace("Itération", "itération"));
  return `Effet\u00a0: ${joinParts([told.startsWith("periode per_") ? "Période" : name, ...parts])}`;
}
