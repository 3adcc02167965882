import { z } from "zod";
import type { Blocking, SkippedBlocking } from "../blockings";
import { json, type Transaction } from "../core/database";
import { choice, parse } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import { formalityForm } from "./formalities";
import { planObligations } from "./plan";
import { loadSettings } from "./settings";

interface QuestionedPeriod {
  readonly id: string;
  readonly blocking_reasons: readonly Blocking[] | null;
  readonly skipped: readonly SkippedBlocking[];
}

/** Answers an open question of a period; formalities are answered by having been filed. */
export async function resolveQuestion(
  tx: Transaction,
  periodId: string,
  code: string,
  resolution: unknown,
): Promise<void> {
  const period = await findQuestioned(tx, periodId);
  findBlocking(period, code);
  if (code === "liasse_regime_choice") {
    const { regime_fiscal } = parse(
      z.object({ regime_fiscal: choice(["RN", "RSI"]) }),
      resolution ?? {},
    );
    return chooseAnnualReturn(tx, periodId, regime_fiscal);
  }
  await fileFormality(tx, periodId, code);
}

/** The kind of annual return of one exercise, whatever the settings say for the others. */
export async function chooseAnnualReturn(
  tx: Transaction,
  periodId: string,
  regime: "RN" | "RSI",
): Promise<void> {
  await tx.run(
    `UPDATE period SET metadata = metadata || jsonb_build_object('regime_fiscal', $2::text)
     WHERE id = $1`,
    [periodId, regime],
  );
  const settings = await loadSettings(tx);
  if (settings) await planObligations(tx, settings);
}

/** Puts a soft question aside: the formality is taken as filed outside of the application. */
export async function skipQuestion(
  tx: Transaction,
  periodId: string,
  code: string,
  reason: string,
): Promise<void> {
  const period = await findQuestioned(tx, periodId);
  if (period.skipped.some((skipped) => skipped.code === code)) return;
  const blocking = findBlocking(period, code);
  if (blocking.kind === "hard") {
    throw new Refusal("Ce point ne peut pas être ignoré\u00a0: il faut y répondre.");
  }
  await saveSkipped(tx, periodId, [...period.skipped, { code: blocking.code, reason }]);
  await fileFormality(tx, periodId, code);
}

export async function askAgain(tx: Transaction, periodId: string, code: string): Promise<void> {
  const period = await findQuestioned(tx, periodId);
  const kept = period.skipped.filter((skipped) => skipped.code !== code);
  if (kept.length === period.skipped.length) return;
  await saveSkipped(tx, periodId, kept);
  await tx.run(
    `UPDATE fiscal_obligation
     SET status = CASE WHEN due_date < current_date THEN 'LATE' ELSE 'PENDING' END
     WHERE period_id = $1 AND form_code = $2 AND status = 'FILED'`,
    [periodId, formalityForm(code)],
  );
}

async function findQuestioned(tx: Transaction, periodId: string): Promise<QuestionedPeriod> {
  const period = await tx.first<QuestionedPeriod>(
    `SELECT id, blocking_reasons, coalesce(metadata->'skipped_blockings', '[]') AS skipped
     FROM period WHERE id = $1`,
    [periodId],
  );
  if (!period) throw notFound("Cette période n’existe pas.");
  return period;
}

function findBlocking(period: QuestionedPeriod, code: string): Blocking {
  const blocking = period.blocking_reasons?.find((open) => open.code === code);
  if (!blocking) throw notFound("Ce point n’est pas, ou n’est plus, à traiter sur cette période.");
  return blocking;
}

async function fileFormality(tx: Transaction, periodId: string, code: string): Promise<void> {
  await tx.run(
    "UPDATE fiscal_obligation SET status = 'FILED' WHERE period_id = $1 AND form_code = $2",
    [periodId, formalityForm(code)],
  );
}

async function saveSkipped(
  tx: Transaction,
  periodId: string,
  skipped: readonly SkippedBlocking[],
): Promise<void> {
  await tx.run(
    `UPDATE period SET metadata = metadata || jsonb_build_object('skipped_blockings', $2::jsonb)
     WHERE id = $1`,
    [periodId, json(skipped)],
  );
}
