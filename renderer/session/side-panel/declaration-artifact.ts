/*
 * Turns a raw declaration row into the artifact that the tab shows, and picks the badge for its
 * state. `stepsWith` gets the same upper-cased state as the badge, so the two rest on one value.
 */
import { stepsWith } from "../../declarations/steps";
import type { Fields } from "../../foundation/values";
import type { Tone } from "../../kit/tone";

const states: Readonly<Record<string, readonly [label: string, tone: Tone]>> = {
  PREPARED: ["Générée", "warning"],
  SUBMITTED: ["Déposée", "success"],
  NEEDS_REVISION: ["À réviser", "critical"],
  RECTIFIED: ["Rectifiée", "success"],
  ARCHIVED: ["Archivée", "success"],
};

/** The printed return of a declaration. */
export function readArtifact(row: Fields) {
  // Null and empty text count as absent, and so do 0 and false; the fallbacks below then apply.
  const text = (name: string) => (row[name] ? String(row[name]) : undefined);
  const state = text("state")?.toUpperCase();
  const form_code = text("form_code") ?? "";
  const submitted_at = text("submitted_at") ?? null;
  // Only a real number is kept: a text such as "120" becomes null and is not converted.
  const payable = typeof row.payable === "number" ? row.payable : null;
  return {
    declarationId: String(row.declaration_id),
    periodId: text("period_id") ?? null,
    formCode: form_code,
    formLabel: text("form_label") ?? (form_code || "Déclaration"),
    filename: text("filename") ?? "PDF déclaration",
    state,
    steps: stepsWith({ form_code, state, submitted_at, payable }),
    path: text("storage_url"),
  };
}
export type Artifact = ReturnType<typeof readArtifact>;

/**
 * A state outside the table shows its own name: "DRAFT" gives ["DRAFT", "neutral"].
 */
export const stateBadge = (state: string | undefined): readonly [label: string, tone: Tone] =>
  state === undefined ? ["Inconnue", "neutral"] : (states[state] ?? [state, "neutral"]);
