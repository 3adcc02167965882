import type { WorkflowHistoryEntry, WorkflowHistorySubject } from "../data/queries/histories";
import { counted, pluralOf } from "../foundation/plural";
import { joined, onOneLine } from "../foundation/values";
import { getFiscalFormShortLabel } from "../state/suggestions/fiscal-forms";
import { formatAmount } from "../tables/amount";
import type { HistoryCard, HistoryRow } from "./history-cards";
import { detailsOf, readSummary } from "./summary";

type Entries = readonly [WorkflowHistoryEntry, ...WorkflowHistoryEntry[]];

const TOGETHER_MS = 30_000;

/** Tools whose actions come in numbers: alike are those that did the same, whatever it was done to. */
const series: readonly string[] = ["bank_action", "reconciliation_action", "accounting_action"];

/** What was done to many pieces or returns in one go: each has a name of its own in the details. */
const isOfMany = (title: string) => /^(Déclaration|Pièce (importée|annotée)$)/.test(title);

function kindOf(entry: WorkflowHistoryEntry): string {
  const { businessAction, actor, undone } = entry;
  const { title, details, reason } = readSummary(entry);
  const isSeries = series.includes(businessAction) || isOfMany(title);
  const what = isSeries ? [pluralOf(title)] : [title, ...details];
  return JSON.stringify([businessAction, actor, undone, reason, what]);
}

/** Neighbours of one kind that were done in one go. */
function groupEntries(entries: readonly WorkflowHistoryEntry[]): Entries[] {
  const groups: [WorkflowHistoryEntry, ...WorkflowHistoryEntry[]][] = [];
  for (const entry of entries) {
    const group = groups.at(-1);
    const last = group?.at(-1);
    const isNext =
      last &&
      Math.abs(last.actionAt - entry.actionAt) <= TOGETHER_MS &&
      kindOf(last) === kindOf(entry);
    if (group && isNext) group.push(entry);
    else groups.push([entry]);
  }
  return groups;
}

function uniqueSubjects(entries: Entries, type: string): WorkflowHistorySubject[] {
  const subjects = entries.flatMap(({ subjects }) => subjects);
  const own = subjects.filter(({ entityType }) => entityType === type);
  return [...new Map(own.map((subject) => [subject.entityId, subject])).values()];
}

const euros = (amount: number) => `${formatAmount(Math.abs(amount))}\u00a0€`;

/** Without its sign: the words beside it say which way the money went. */
function amountOf({ amount }: WorkflowHistorySubject): string | undefined {
  return amount?.trim() && Number.isFinite(Number(amount)) ? euros(Number(amount)) : undefined;
}

function totalOf(subjects: readonly WorkflowHistorySubject[]): string | undefined {
  const amounts = subjects.map(({ amount }) => Math.abs(Number(amount))).filter(Number.isFinite);
  const total = amounts.reduce((sum, amount) => sum + amount, 0);
  return total > 0 ? euros(total) : undefined;
}

function movementsText(count: number, reason: string): string {
  const [verb, end] = /\b471\b/.test(reason)
    ? ["passé", " en 471"]
    : /sans\s+tva|no[_\s-]?vat/i.test(reason)
      ? ["marqué", " sans TVA"]
      : ["traité", ""];
  return counted(count, `mouvement ${verb}`) + end;
}

function reconciliationsIn({ summary, subjects }: WorkflowHistoryEntry): number {
  const [, told] = /(\d+)\s+rapprochement/i.exec(summary) ?? [];
  const groups = subjects.filter(({ entityType }) => entityType === "reconciliation_group");
  return told ? Number(told) : Math.max(groups.length, 1);
}

function documentsTitle(details: string): string {
  if (details.includes("Brouillon → Extrait")) return "Pièces confirmées";
  if (details.includes("Brouillon → Rejeté")) return "Pièces rejetées";
  return /non[-\s]?comptable/i.test(details) ? "Pièces écartées" : "Pièces modifiées";
}

/** A name for several actions; that of a single one is what its tool told. */
function titleOf(entries: Entries): string {
  const [first] = entries;
  const { title, details, reason } = readSummary(first);
  if (entries.length === 1) return title;
  if (isOfMany(title)) return pluralOf(title);
  switch (first.businessAction) {
    case "bank_action": {
      const movements = uniqueSubjects(entries, "bank_transaction");
      if (movements.length === 0) return pluralOf(title);
      const text = movementsText(movements.length, reason);
      return joined("Décisions bancaires", text, totalOf(movements));
    }
    case "reconciliation_action": {
      const count = entries.reduce((sum, entry) => sum + reconciliationsIn(entry), 0);
      const total = totalOf(uniqueSubjects(entries, "reconciliation_group"));
      return joined(pluralOf(title), counted(count, "rapprochement"), total);
    }
    case "document_action":
      return documentsTitle(details.join(" · "));
    case "qualification_action":
      // Rules of the settings are changed by the same tool.
      return title === "Qualification validée" ? "Qualifications validées" : title;
    case "period_action":
      return "Périodes modifiées";
    case "accounting_action":
    case "entity_action":
    case "undo_action":
      return pluralOf(title);
    default:
      return title;
  }
}

/** What all actions of a card have in common; reconciliations are told by a few of their details. */
function noteOf(entries: Entries): string | undefined {
  const lines = new Set(entries.map((entry) => detailsOf(entry).join(" · ")).filter(Boolean));
  if (lines.size === 1) return [...lines][0];
  if (entries[0].businessAction !== "reconciliation_action") return undefined;
  return [...new Set(entries.flatMap(detailsOf))].slice(0, 3).join(" · ") || undefined;
}

const rowsOf = (entry: WorkflowHistoryEntry): HistoryRow[] =>
  entry.subjects.map((subject) => ({
    id: `${entry.correlationId}:${subject.entityType}:${subject.entityId}`,
    label:
      subject.entityType === "fiscal_declaration"
        ? getFiscalFormShortLabel(subject.label)
        : onOneLine(subject.label),
    detail: subject.detail && onOneLine(subject.detail),
    amount: amountOf(subject),
    at: entry.actionAt,
    undone: entry.undone,
    target:
      subject.target?.trim() ||
      (subject.entityType === "document" ? `document://${subject.entityId}` : undefined),
  }));

const icons: Readonly<Record<string, HistoryCard["icon"]>> = {
  bank_action: "landmark",
  reconciliation_action: "arrow-left-right",
};

/** What was done to the books, newest first; a series of like actions is one card. */
export const workflowCards = (entries: readonly WorkflowHistoryEntry[]): HistoryCard[] =>
  groupEntries(entries).map((group) => ({
    // The oldest stays while newer ones join it.
    id: group.at(-1)?.correlationId ?? "",
    title: titleOf(group),
    count: group.length,
    icon: icons[group[0].businessAction],
    actor: group[0].actor,
    at: group[0].actionAt,
    undone: group[0].undone,
    note: noteOf(group),
    reason: readSummary(group[0]).reason,
    rows: group.flatMap(rowsOf),
  }));
