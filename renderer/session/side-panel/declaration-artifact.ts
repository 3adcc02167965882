import type { Step } from "../../declarations/steps";
import type { Fields } from "../../foundation/values";
import type { Tone } from "../../kit/tone";

const states: Readonly<Record<string, readonly [label: string, tone: Tone]>> = {
  PREPARED: ["Générée", "warning"],
  READY: ["À déposer", "warning"],
  SUBMITTED: ["Déposée", "success"],
  NEEDS_REVISION: ["À réviser", "critical"],
  RECTIFIED: ["Rectifiée", "success"],
  ARCHIVED: ["Archivée", "success"],
};

/** The printed return of a declaration. */
export function readArtifact(row: Fields) {
  const text = (name: string) => (row[name] ? String(row[name]) : undefined);
  return {
    declarationId: String(row.declaration_id),
    periodId: text("period_id") ?? null,
    formCode: text("form_code") ?? "",
    formLabel: text("form_label") ?? text("form_code") ?? "Déclaration",
    filename: text("filename") ?? "PDF déclaration",
    state: text("state")?.toUpperCase(),
    isSubmitted: text("submitted_at") !== undefined,
    path: text("storage_url"),
  };
}
export type Artifact = ReturnType<typeof readArtifact>;
export type ArtifactStep = Extract<Step, "submit" | "submit_as_sent" | "correct" | "prepare_again">;

export const stateBadge = (state: string | undefined): readonly [label: string, tone: Tone] =>
  state === undefined ? ["Inconnue", "neutral"] : (states[state] ?? [state, "neutral"]);

/** The steps that the declaration's state allows. */
export function nextSteps({ state, isSubmitted }: Artifact): readonly ArtifactStep[] {
  if (state === "PREPARED" || state === "READY") return ["submit"];
  if (state !== "NEEDS_REVISION") return [];
  return isSubmitted ? ["correct"] : ["prepare_again", "submit_as_sent"];
}
