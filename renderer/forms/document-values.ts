import type { DocumentStage, SourceFileRecord } from "../../platform/accounting/records/pieces";
import { shortDay } from "../../platform/accounting/records/texts";
import type { Tone } from "../kit/tone";

/** How far a piece is, as its own screens say it. */
const stages: Readonly<Record<DocumentStage, { readonly label: string; readonly tone: Tone }>> = {
  draft: { label: "Brouillon", tone: "warning" },
  pending: { label: "En attente", tone: "warning" },
  extracted: { label: "Extrait", tone: "warning" },
  validated: { label: "Validé", tone: "warning" },
  qualified: { label: "Qualifié", tone: "info" },
  reconciled: { label: "Rapproché", tone: "info" },
  posted: { label: "Comptabilisé", tone: "info" },
  done: { label: "Terminé", tone: "success" },
  rejected: { label: "Rejeté", tone: "critical" },
  reversed: { label: "Contrepassé", tone: "critical" },
  cancelled: { label: "Annulé", tone: "critical" },
};

export const documentStageLabel = (stage: DocumentStage) => stages[stage].label;
export const documentStageVariant = (stage: DocumentStage) => stages[stage].tone;

/** A number, or a text that is one with a decimal point. */
export function numberOrNull(value: unknown): number | null {
  const text = String(value ?? "").trim();
  return text && Number.isFinite(Number(text)) ? Number(text) : null;
}

/** Pages of the file from which a piece was taken. */
export const resolveDocumentTotalPages = (file: SourceFileRecord | null) =>
  file?.metadata.segmentation_plan?.total_pages || file?.page_count || 1;

/** "5 janv. 2025"; a day alone is that day in any time zone. */
export function formatDate(value: string | null | undefined): string {
  if (!value) return "—";
  const day = new Date(/^\d{4}-\d{2}-\d{2}$/.test(value) ? `${value}T00:00` : value);
  return Number.isNaN(day.getTime()) ? value : shortDay(day);
}
