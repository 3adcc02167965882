import type { Blocking } from "../../../platform/accounting/records/blockings";
import { onOneLine } from "../../foundation/values";

const NO_BANK_TRANSACTION_TITLE = "Aucune transaction bancaire ne correspond à ce document.";

/** The same said with an amount or a piece's name behind it. */
const noBankTransaction = /^Aucune transaction bancaire ne correspond à (ce document|cette pièce)/;

/** Names of tools and their actions: written for the agent, never shown. */
const internalWords =
  /\b(document_action|period_action|accounting_action|reconciliation_action|workflow_status|(UN)?SKIP_BLOCKING|RESOLVE_BLOCKING|UPDATE_ITEMS|args_hint|params|tool|(SET|MATCH)_[A-Z0-9_]+)\b/;

/** In one line, amounts unbroken; nothing for what says nothing. */
export function cleanText(value: unknown): string | undefined {
  const text = typeof value === "string" ? onOneLine(value) : "";
  return text || undefined;
}

const isInternalBlockingText = (value: unknown) => internalWords.test(cleanText(value) ?? "");

function displayBlockingDescription(blocking: Blocking): string | undefined {
  const description = cleanText(blocking.description);
  return description && noBankTransaction.test(description)
    ? NO_BANK_TRANSACTION_TITLE
    : description;
}

export const blockingDisplayTitle = (blocking: Blocking) =>
  displayBlockingDescription(blocking) ?? "Action requise";

/** Shown only where nothing describes the question, and when it is meant for people. */
export function blockingDisplayMessage(blocking: Blocking): string | undefined {
  const message = cleanText(blocking.message);
  return cleanText(blocking.description) || isInternalBlockingText(message) ? undefined : message;
}
