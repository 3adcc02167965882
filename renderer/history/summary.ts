import type { WorkflowHistoryEntry } from "../data/queries/histories";
import { onOneLine } from "../foundation/values";

const REASON = " · Motif : ";
const SETTLED = "Blocage résolu:";

/** What the tools say of a settled point, as people would. */
const wordings: readonly (readonly [RegExp, string])[] = [
  [/extraction failed/gi, "extraction à compléter"],
  [/payment method undetermined/gi, "moyen de paiement à déterminer"],
  [/^Blocage résolu:\s*Brouillon à confirmer$/i, "Brouillon confirmé"],
  [/^Blocage résolu:\s*Validation comptable à confirmer$/i, "Validation comptable confirmée"],
  [/^Blocage résolu:\s*Aucune correspondance$/i, "Correspondance trouvée"],
  [/^Blocage:\s*/i, ""],
];

const reword = (detail: string) =>
  wordings.reduce((text, [pattern, words]) => text.replace(pattern, words), detail);

/** The parts of "titre · détail · Motif : raison". */
export function readSummary({ summary, businessAction }: WorkflowHistoryEntry) {
  const [told = "", ...reason] = summary.split(REASON);
  const [title = businessAction, ...details] = told.split(" · ").map(onOneLine).filter(Boolean);
  return { title, details, reason: reason.join(REASON) };
}

/** What the title of a card says already. */
const repeated: Readonly<Record<string, RegExp>> = {
  reconciliation_action: /^\d+\s+rapprochements?$/i,
  accounting_action: /^TVA déductible\s/i,
};

/** The three details that tell most of an action. */
export function detailsOf(entry: WorkflowHistoryEntry): string[] {
  const known = repeated[entry.businessAction];
  const details = readSummary(entry).details.filter((detail) => !known?.test(detail));
  const isSettled = (detail: string) => Number(detail.startsWith(SETTLED));
  return [...new Set(details.map(reword))]
    .sort((one, other) => isSettled(one) - isSettled(other))
    .slice(0, 3);
}
