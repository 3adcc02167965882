/*
 * Turns closed periods that are kept here into decision drafts, at most one for a period. Two
 * findings call for one: unsettled returns whose newest declaration needs revision, and matters
 * that name the period as their lock. Both feed the same draft, but only matters make it blocking
 * and bring issues along.
 */
import type { PeriodRecord } from "../periods/load";
import { isSettled } from "../periods/status";
import { isFormality } from "../records/declarations";
import { formTarget } from "../records/fiscal-forms";
import { groupBy } from "../records/group";
import { abs, formatAmount, total } from "../records/money";
import type { Draft } from "./draft";
import type { WorkFacts } from "./facts";
import { newestDeclaration } from "./filings";
import { issuesOf } from "./issues";

/**
 * Closed periods that have to be open again: for a return that says something else than the books, or
 * for payments whose VAT came to light since.
 */
export function reopenings(periods: readonly PeriodRecord[], facts: WorkFacts): Draft[] {
  const locked = groupBy(facts.matters, ({ locked_by }) => locked_by);
  return periods.flatMap((period): Draft[] => {
    if (period.stage !== "closed" || period.managed_externally) return [];
    // Formalities stay out, since correcting them needs no open books. A return without any
    // declaration isn't outdated either, as its state is then undefined.
    const outdated = period.obligations.filter(
      (one) =>
        !isSettled(one) &&
        !isFormality(one.form_code) &&
        newestDeclaration(facts.declarations, period.id, one.form_code)?.state === "NEEDS_REVISION",
    );
    const matters = locked.get(period.id) ?? [];
    if (outdated.length + matters.length === 0) return [];
    // A matter without VAT counts as 0, and the sign picks the verb: 120 is to declare, -120 to
    // deduct. A sum of 0, also from amounts that cancel out, gives the title without an amount.
    const vat = total(matters.map((one) => one.vat ?? 0));
    const forms = outdated.map(({ form_code }) => formTarget(form_code));
    return [
      {
        family: "period.reopen_decision",
        stage: "closing",
        subject: `period.reopen_decision:${period.id}`,
        period,
        title:
          vat === 0
            ? `Rouvrir «\u00a0${period.label}\u00a0»\u00a0?`
            : `Rouvrir ${period.label}\u00a0: ${formatAmount(abs(vat))} de TVA sont à ${vat > 0 ? "déclarer" : "déduire"}`,
        summary: [
          matters.length > 0 &&
            `${matters.length > 1 ? `${matters.length} paiements attendent` : "1 paiement attend"} d’être comptabilisé${matters.length > 1 ? "s" : ""} dans cette période, qui est clôturée.`,
          forms.length > 0 && `À corriger\u00a0: ${forms.join(", ")}.`,
        ]
          .filter(Boolean)
          .join(" "),
        impact: "La déclaration rectificative se prépare dans une période ouverte.",
        dueDate: (outdated[0] ?? period.obligations[0])?.due_date,
        blocking: matters.length > 0,
        ...(matters.length > 0 && { matters, issues: () => issuesOf(matters) }),
      },
    ];
  });
}
