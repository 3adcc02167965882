import { type Fields, isRecord, joined, textOf, textOrNull } from "../../foundation/values";

/** A point that was settled, by the user or by the agent. */
export interface ResolvedBlocking {
  readonly periodId: string | null;
  readonly entityType: string;
  readonly entityId: string;
  readonly code: string;
  readonly label: string;
  /** Nature and amount of the piece, such as "facture fournisseur · 120€". */
  readonly entityLabel: string | null;
  readonly kind: "hard" | "soft";
  readonly phaseId: string;
  /** Milliseconds; not a number when the time can't be read. */
  readonly resolvedAt: number;
  readonly source: "user" | "agent";
  readonly storageUrl: string | null;
  readonly correlationId: string | null;
  readonly businessAction: string | null;
}

export interface ResolvedPage {
  readonly entries: readonly ResolvedBlocking[];
  readonly hasMore: boolean;
}

/** Stages of a piece as older records name them. */
const PHASE_ALIASES: Readonly<Record<string, string>> = {
  ingestion: "validation",
  extraction: "validation",
  rapprochement: "reconciliation",
  comptabilisation: "accounting",
};

const phasesOfCodes: Readonly<Record<string, string>> = {
  qualification_pending: "qualification",
  immobilisation_pending: "qualification",
  no_match: "reconciliation",
  ambiguous_match: "reconciliation",
  bank_statement_duplicate: "reconciliation",
  partial_payment: "reconciliation",
  posting_error: "accounting",
  accounting_validation_pending: "accounting",
  accounting_validation_rejected: "accounting",
  accounting_blocked: "accounting",
};

/** The phase under which a settled point is filed; its code counts only when it names none. */
export function normalizeResolvedPhaseId(phaseId: unknown, code?: string): string {
  const name = textOf(phaseId).trim().toLowerCase();
  return name ? (PHASE_ALIASES[name] ?? name) : (phasesOfCodes[code ?? ""] ?? "validation");
}

function entityLabel({ entity_nature, entity_amount }: Fields): string | null {
  const nature = textOrNull(entity_nature)?.replaceAll("_", " ").toLowerCase();
  const amount = Number(entity_amount);
  const told = entity_amount !== undefined && entity_amount !== null && entity_amount !== "";
  const rounded = Math.sign(amount) * Math.round(Math.abs(amount));
  return joined(nature, told && `${rounded}€`) || null;
}

function toResolvedBlocking(row: Fields, periodId: string | undefined): ResolvedBlocking {
  const code = textOf(row.code);
  return {
    periodId: textOrNull(row.period_id) ?? periodId ?? null,
    entityType: textOf(row.entity_type, "document"),
    entityId: textOf(row.entity_id),
    code,
    label: textOf(row.label, code),
    entityLabel: entityLabel(row),
    kind: row.kind === "soft" ? "soft" : "hard",
    phaseId: normalizeResolvedPhaseId(row.stage, code),
    resolvedAt: Date.parse(String(row.resolved_at)),
    source: row.actor === "USER" ? "user" : "agent",
    storageUrl: textOrNull(row.storage_url),
    correlationId: textOrNull(row.correlation_id),
    businessAction: textOrNull(row.business_action),
  };
}

/** The rows as settled points; those of other periods than the one asked for are left out. */
export const toResolvedBlockings = (
  rows: readonly unknown[],
  periodId?: string,
): ResolvedBlocking[] =>
  rows
    .filter(isRecord)
    .filter((row) => periodId === undefined || String(row.period_id) === periodId)
    .map((row) => toResolvedBlocking(row, periodId));
