import type { ActionPlan } from "../../platform/accounting/records/workflow-actions";
import type { PeriodStatus } from "../data/workflow/snapshot";
import { counted } from "../foundation/plural";
import type { Tone } from "../kit/tone";
import { type DeclarationRow, isDone } from "./rows";

/** What stands between a period and its returns. */
export interface Attention {
  readonly tone: Extract<Tone, "critical" | "warning" | "neutral">;
  readonly title: string;
  readonly text: string;
  /** Whether the plan says what to do about it. */
  readonly leadsToPlan: boolean;
}

const points = (count: number, kind = "") => counted(count, `point ${kind}`.trim());

const these = (count: number, one: string, several: string) =>
  count === 1 ? `Ce point ${one}` : `Ces points ${several}`;
const canChange = (count: number) =>
  `${these(count, "peut", "peuvent")} modifier le dépôt ou la qualité du dossier.`;

const ofWhich = (total: number, blocking: number, otherwise: string) =>
  total > blocking
    ? `${points(total)} à traiter, dont ${points(blocking, "bloquant")}`
    : `${points(blocking, "bloquant")} ${otherwise}`;

export function attentionFor(
  rows: readonly DeclarationRow[],
  status: PeriodStatus,
  plan: ActionPlan | null,
): Attention | undefined {
  const { isPartial, declarable, closable, message, phase, periodState } = status;
  // Of a running period only what is due already, such as an instalment.
  const pending = rows.filter(
    ({ standing }) => !isDone(standing) && !(isPartial && standing === "later"),
  ).length;
  const isClosed = periodState === "closed";
  const isBarred = !declarable && !isClosed;
  const { hard = 0, total_issues = 0 } = plan?.diagnostics_summary ?? {};
  const blocking = hard || (isBarred ? total_issues || status.closureBlockingCodes.length : 0);
  const total = Math.max(total_issues, blocking);

  if (phase === "managed_externally") return undefined;
  if (isBarred && isPartial && pending === 0) {
    return {
      tone: "neutral",
      title: "Période encore en cours",
      text: message ?? "La déclaration sera disponible une fois la période terminée.",
      leadsToPlan: true,
    };
  }
  if (isBarred && !isPartial) {
    if (pending === 0 && rows.some(({ standing }) => standing === "filed")) return undefined;
    if (blocking > 0) {
      return {
        tone: "critical",
        title: ofWhich(Math.max(total, pending), blocking, "à lever avant déclaration"),
        text:
          message ??
          "La période n'est pas déclarable tant que les points bloquants restent ouverts.",
        leadsToPlan: true,
      };
    }
    return {
      tone: "warning",
      title: "Déclaration non disponible",
      text: message ?? "La période n'est pas encore déclarable.",
      leadsToPlan: true,
    };
  }
  if (pending > 0) {
    return {
      tone: "warning",
      title: `${points(pending, "déclaratif")} à finaliser`,
      text: closable
        ? canChange(pending)
        : `${these(pending, "reste", "restent")} à finaliser pour terminer le cycle déclaratif de la période.`,
      leadsToPlan: false,
    };
  }
  if (isClosed) return undefined;
  if (total > 0) {
    return blocking > 0
      ? {
          tone: "critical",
          title: ofWhich(total, blocking, "à traiter avant clôture"),
          text: `${these(total, "peut", "peuvent")} bloquer la clôture ou modifier la qualité du dossier.`,
          leadsToPlan: true,
        }
      : {
          tone: "warning",
          title: `${points(total)} à traiter avant clôture`,
          text: canChange(total),
          leadsToPlan: true,
        };
  }
  const watched = plan?.watch.length ?? 0;
  if (watched === 0) return undefined;
  return {
    tone: "neutral",
    title: `${points(watched)} à surveiller`,
    text: `${watched === 1 ? "Il ne bloque pas la déclaration, mais peut" : "Ils ne bloquent pas la déclaration, mais peuvent"} modifier le dépôt ou la qualité du dossier.`,
    leadsToPlan: true,
  };
}
