import { frenchDays } from "../../platform/accounting/records/texts";
import type { IssueSubject } from "../../platform/accounting/records/workflow-actions";
import type { WorkflowIssueExample } from "../data/workflow/issue-examples";
import { joined } from "../foundation/values";

const days = frenchDays({
  day: "numeric",
  month: "long",
  year: "numeric",
  timeZone: "UTC",
});

/** On one line, and not longer than that. */
function cut(text: string | undefined, limit: number): string | undefined {
  const line = text?.replace(/\s+/g, " ").trim();
  if (!line) return undefined;
  return line.length > limit ? `${line.slice(0, limit).trimEnd()}...` : line;
}

function dateOf({ date_label, date }: IssueSubject): string | undefined {
  if (date_label) return date_label;
  const [day] = /^\d{4}-\d{2}-\d{2}/.exec(date ?? "") ?? [];
  const time = Date.parse(day ?? "");
  return Number.isNaN(time) ? undefined : days(time);
}

const signs: Readonly<Record<string, string>> = { outflow: "\u2212", inflow: "+" };

const isMovement = ({ kind, nature }: IssueSubject) =>
  kind === "bank_transaction" ||
  ["TRANSACTION BANCAIRE", "BANK_TRANSACTION"].includes(nature?.toUpperCase() ?? "");

/** What a piece is about, which depends on its nature. */
function pieceLabel(subject: IssueSubject): string | undefined {
  const { third_party, description, label, nature_label } = subject;
  const nature = subject.nature?.toUpperCase() ?? "";
  if (/^(FACTURE|AVOIR|ACOMPTE)_/.test(nature)) {
    const detail = cut(description, 46) ?? cut(label, 46) ?? nature_label;
    return joined(cut(third_party, 38), detail);
  }
  if (nature === "FRAIS") return description || label || third_party || nature_label;
  if (nature === "RELEVE_BANCAIRE") return nature_label || description || label;
  return third_party || description || label || nature_label;
}

/** What is said of one thing, in the order of its columns. */
export interface IssueLine {
  readonly day?: string | undefined;
  readonly amount?: string | undefined;
  readonly words?: string | undefined;
}

function subjectLine(subject: IssueSubject): IssueLine {
  const amount = subject.amount_label?.replace(/^[-\u2212]/, "");
  const day = dateOf(subject);
  if (!isMovement(subject)) return { day, amount, words: pieceLabel(subject) };
  const { label, description, third_party, nature_label } = subject;
  return {
    day,
    amount: amount && `${signs[subject.direction?.toLowerCase() ?? ""] ?? ""}${amount}`,
    words: cut(label || description || third_party || nature_label, 54),
  };
}

const amountAtEnd = String.raw`(\d+(?: \d{3})*,\d{2} €)$`;
const movement = new RegExp(`^décaissement bancaire du (.+?) : (.+?) ${amountAtEnd}`);
const piece = new RegExp(String.raw`^(.+?) du (\d{1,2}(?:er)? \S+ \d{4}) ${amountAtEnd}`);

/** A sentence of the tools about something dated, with its day and amount in front. */
function sentenceLine(sentence: string): IssueLine {
  const line = sentence.replace(/\s+/g, " ").trim();
  const [, paidOn, label, paid] = movement.exec(line) ?? [];
  if (paid) return { day: paidOn, amount: `\u2212${paid}`, words: cut(label, 34) };
  const [, about, day, amount] = piece.exec(line) ?? [];
  return amount ? { day, amount, words: cut(about, 38) } : { words: line };
}

/** What comes after "… sur " or "… : " in a sentence about a piece. */
function pieceIn(sentence: string): string {
  for (const separator of [" sur ", " : "]) {
    const place = sentence.lastIndexOf(separator);
    if (place > 0) return sentence.slice(place + separator.length);
  }
  return sentence;
}

/**
 * One thing that an action is about, in a line. The heading above it may say what is wrong with it: then
 * its sentence is cut down to the piece.
 */
export function issueLine(
  { text, subject, entityType }: WorkflowIssueExample,
  isHeaded = false,
): IssueLine {
  const told = subject && subjectLine(subject);
  if (told && issueText(told)) return told;
  return sentenceLine(entityType === "document" && !isHeaded ? pieceIn(text) : text);
}

export const issueText = ({ day, amount, words }: IssueLine) => joined(day, amount, words);
