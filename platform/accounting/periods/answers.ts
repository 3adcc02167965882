import { z } from "zod";
import type { Transaction } from "../core/database";
import { choice, parse } from "../core/fields";
import { askAgain, findQuestion, skipQuestion } from "../open-questions";
import { formalityForm } from "../records/declarations";
import { planObligations } from "./plan";
import { loadSettings } from "./settings";

/** Answers an open question of a period; formalities are answered by having been filed. */
export async function resolveQuestion(
  tx: Transaction,
  periodId: string,
  code: string,
  resolution: unknown,
): Promise<void> {
  await findQuestion(tx, "period", periodId, code);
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

/** A formality that is put aside was filed outside of the application. */
export async function skipPeriodQuestion(
  tx: Transaction,
  periodId: string,
  code: string,
  reason: string,
): Promise<void> {
  if (await skipQuestion(tx, "period", periodId, code, reason)) {
    await fileFormality(tx, periodId, code);
  }
}

export async function askPeriodAgain(
  tx: Transaction,
  periodId: string,
  code: string,
): Promise<void> {
  if (!(await askAgain(tx, "period", periodId, code))) return;
  await tx.run(
    `UPDATE fiscal_declaration SET state = 'PREPARED', submitted_at = NULL
     WHERE period_id = $1 AND form_code = $2 AND state = 'SUBMITTED'`,
    [periodId, formalityForm(code)],
  );
  await tx.run(
    `UPDATE fiscal_obligation
     SET status = CASE WHEN due_date < current_date THEN 'LATE' ELSE 'PENDING' END
     WHERE period_id = $1 AND form_code = $2 AND status = 'FILED'`,
    [periodId, formalityForm(code)],
  );
}

async function fileFormality(tx: Transaction, periodId: string, code: string): Promise<void> {
  // What was prepared for it here went along, or the plan would go on asking for it.
  await tx.run(
    `UPDATE fiscal_declaration SET state = 'SUBMITTED', submitted_at = now()
     WHERE period_id = $1 AND form_code = $2 AND state = 'PREPARED'`,
    [periodId, formalityForm(code)],
  );
  await tx.run(
    "UPDATE fiscal_obligation SET status = 'FILED' WHERE period_id = $1 AND form_code = $2",
    [periodId, formalityForm(code)],
  );
}
