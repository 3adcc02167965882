/*
 * Picks the one notice that a period shows about its returns, from its rows, its status and the
 * issue counts of the plan. `attentionFor` goes through the cases in a fixed order and the first
 * that fits wins, so moving one changes what others get to see. The functions above it only word
 * the notice and choose singular or plural. Undefined means that there is nothing to show.
 */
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

/**
 * Both words take the plural: 2 with "bloquant" gives "2 points bloquants". Without a kind, the
 * trim removes the space left at the end.
 */
const points = (count: number, kind = "") => counted(count, `point ${kind}`.trim());

const these = (count: number, one: string, several: string) =>
  count === 1 ? `Ce point ${one}` : `Ces points ${several}`;
const canChange = (count: number) =>
  `${these(count, "peut", "peuvent")} modifier le dépôt ou la qualité du dossier.`;

const ofWhich = (total: number, blocking: number, otherwise: string) =>
  total > blocking
    ? `${points(total)} à traiter, dont ${points(blocking, "bloquant")}`
    : `${points(blocking, "bloquant")} ${otherwise}`;

/** What a period that has ended lacks before anything can be declared for it. */
function beforeReturns(open: number, blocking: number, message: string | null): Attention {
  return blocking > 0
    ? {
        tone: "critical",
        title: ofWhich(open, blocking, "à lever avant déclaration"),
        text:
          message ??
          "La période n'est pas déclarable tant que les points bloquants restent ouverts.",
        leadsToPlan: true,
      }
    : {
        tone: "warning",
        title: "Déclaration non disponible",
        text: message ?? "La période n'est pas encore déclarable.",
        leadsToPlan: true,
      };
}

const unfinished = (pending: number, closable: boolean): Attention => ({
  tone: "warning",
  title: `${points(pending, "déclaratif")} à finaliser`,
  text: closable
    ? canChange(pending)
    : `${these(pending, "reste", "restent")} à finaliser pour terminer le cycle déclaratif de la période.`,
  leadsToPlan: false,
});

const beforeClosing = (open: number, blocking: number): Attention =>
  blocking > 0
    ? {
        tone: "critical",
        title: ofWhich(open, blocking, "à traiter avant clôture"),
        text: `${these(open, "peut", "peuvent")} bloquer la clôture ou modifier la qualité du dossier.`,
        leadsToPlan: true,
      }
    : {
        tone: "warning",
        title: `${points(open)} à traiter avant clôture`,
        text: canChange(open),
        leadsToPlan: true,
      };

const toWatch = (count: number): Attention => ({
  tone: "neutral",
  title: `${points(count)} à surveiller`,
  text: `${count === 1 ? "Il ne bloque pas la déclaration, mais peut" : "Ils ne bloquent pas la déclaration, mais peuvent"} modifier le dépôt ou la qualité du dossier.`,
  leadsToPlan: true,
});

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
  // A closed period isn't barred, though it can't be declared either. That way a late return of a
  // closed year still reaches `unfinished`.
  const isBarred = !declarable && !isClosed;
  // Without a plan both counts are 0, and a barred period falls back on its closure codes below.
  const { hard = 0, total_issues = 0 } = plan?.diagnostics_summary ?? {};
  // Hard issues come first. Only a barred period takes all its issues as blocking, or else its
  // closure codes: 0 hard out of 3 gives 3 when barred and 0 when not.
  const blocking = hard || (isBarred ? total_issues || status.closureBlockingCodes.length : 0);
  // Closure codes may outnumber the issues: no issues and 2 codes make 2 open points.
  const open = Math.max(total_issues, blocking);

  if (phase === "managed_externally") return undefined;
  if (isBarred && !isPartial) {
    // An empty list has nothing pending either, so one filed row is asked for as well.
    const isFiled = pending === 0 && rows.some(({ standing }) => standing === "filed");
    // Pending returns raise the total if they are more: 1 issue, a hard one, and 3 returns give "3
    // points à traiter, dont 1 point bloquant".
    return isFiled ? undefined : beforeReturns(Math.max(open, pending), blocking, message);
  }
  // Stands before the notice of a running period, so that an instalment already due is told first.
  if (pending > 0) return unfinished(pending, closable);
  if (isBarred) {
    return {
      tone: "neutral",
      title: "Période encore en cours",
      text: message ?? "La déclaration sera disponible une fois la période terminée.",
      leadsToPlan: true,
    };
  }
  if (isClosed) return undefined;
  // From here the period is declarable, not closed, and has no return pending; `blocking` is then
  // just the hard issues.
  if (open > 0) return beforeClosing(open, blocking);
  const watched = plan?.watch.length ?? 0;
  return watched > 0 ? toWatch(watched) : undefined;
}
