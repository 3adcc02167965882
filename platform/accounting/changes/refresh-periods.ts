import { z } from "zod";
import { readRequest } from "../core/arguments";
import type { Company } from "../core/company";
import type { Transaction } from "../core/database";
import { inWork } from "../core/ties";
import { type ChangeOperation, changes, type SimpleTool } from "../core/tool";
import { noteRecounted, reviseOpenVat } from "../declarations/revise";
import { evaluatePieces } from "../evaluation/evaluate-pieces";
import { followSettings } from "../made-records/follow-settings";
import { evaluatePeriods } from "../periods/evaluate";
import { isFiled } from "../periods/locks";
import { endSimplifiedVat, planNextExercises } from "../periods/plan";
import { maybeOfFormerRegime } from "../qualification/former-regime";
import { todayIso } from "../records/days";
import { nameFormerSources } from "../takings/former-answers";
import { nameFormerPayments } from "../takings/former-payments";
import { addsUp, tellsOfMonth } from "../takings/sources-around";
import { runChange } from "./change";

const openExercises = changes({
  label: "Nouvel exercice ouvert",
  params: z.object({}),
  run: (_, { tx }) => planNextExercises(tx),
});

/** Pieces that were dated in the future, and whose day has come. */
const arrived = `
  SELECT id FROM document
  WHERE blocking_reasons @> '[{"code": "date_future"}]' AND doc_date <= CASE nature
    WHEN 'BULLETIN_PAIE' THEN date_trunc('month', current_date) + interval '1 month - 1 day'
    ELSE current_date END`;

const takeArrivedPieces = changes({
  label: "Pièces arrivées à leur date",
  params: z.object({}),
  run: async (_, { tx }) =>
    evaluatePieces(
      tx,
      (await tx.all<{ id: string }>(arrived)).map(({ id }) => id),
    ),
});

/** Books of before nobody asked about pieces of another VAT regime. */
const askOfFormerRegime = changes({
  label: "Pièces d’un autre régime de TVA revues",
  params: z.object({}),
  run: async (_, { tx }) => {
    await tx.run("UPDATE fiscal_settings SET metadata = metadata - 'franchise_left'");
    await evaluatePieces(
      tx,
      (await tx.all<{ id: string }>(maybeOfFormerRegime)).map(({ id }) => id),
    );
  },
});

/** What adds up sales asks whether it counts invoices too: in former versions one of these did, maybe of a month that was filed. */
const addingUp = `
  SELECT document.id FROM document JOIN period ON type = 'TVA' AND doc_date BETWEEN start_date AND end_date
  WHERE ${addsUp("document")} AND (NOT ${isFiled("period.id")} OR EXISTS (
    SELECT FROM document invoice WHERE ${tellsOfMonth("document", "invoice")} AND invoice.blocking_reasons IS NOT NULL
      AND invoice.sales_source_id IS NULL AND invoice.blocking_reasons @? '$[*].code ? (@ == "invoices_counted" || @ == "deposits_counted")'))`;

/**
 * Approved pieces keep their answers, but a question on them may have none any more. Statements once asked which fees
 * pay an approved bill, and named it: now the bill asks.
 */
const openPieces = `
  SELECT id FROM document WHERE ${inWork} OR blocking_reasons IS NOT NULL
  UNION SELECT bill.id FROM document statement
  CROSS JOIN jsonb_array_elements(statement.blocking_reasons) AS question
  JOIN document bill ON bill.doc_date BETWEEN statement.doc_date - 100 AND statement.doc_date + 100
    AND strpos(question->>'description', bill.metadata->>'invoice_number') > 0 AND bills_fees(bill)
  WHERE question->>'code' = 'charge_counted_twice'
  UNION ${addingUp}`;

/** What waits for its approval, an answer or its filing since an update is asked what this one would ask. */
const examineOpenWork = changes({
  label: "Pièces et déclarations en attente revues",
  params: z.object({}),
  run: async (_, { tx }) => {
    await noteRecounted(tx);
    await evaluatePieces(
      tx,
      (await tx.all<{ id: string }>(openPieces)).map(({ id }) => id),
    );
    await reviseOpenVat(tx);
  },
});

/** In SQL: of the schema, which changes with nearly every update. */
const version = "to_jsonb(obj_description('schema_migrations'::regclass))";

/** Years that were filed or closed got the settings of then: what is due for them follows. */
const planSettledYears = changes({
  label: "Échéances des exercices déposés revues",
  params: z.object({}),
  run: async (_, { tx }) => {
    await tx.run("UPDATE fiscal_settings SET metadata = metadata - 'years_settled'");
    await followSettings(tx);
  },
});

/** Late obligations, questions of exercises that have ended, exercises that have begun. */
export async function refreshPeriods(company: Company): Promise<void> {
  // Nobody's action, so it stays out of the history.
  const last = await company.database.write(async (tx) => {
    await endSimplifiedVat(tx);
    await evaluatePeriods(tx);
    return tx.first<{
      is_over: boolean;
      has_arrived: boolean;
      is_updated: boolean;
      found: readonly string[];
    }>(
      `SELECT max(end_date) FILTER (WHERE start_date <= current_date) < current_date AS is_over, EXISTS (${arrived}) AS has_arrived,
         EXISTS (SELECT FROM fiscal_settings WHERE metadata->'examined_by' IS DISTINCT FROM ${version}) AS is_updated,
         ARRAY(SELECT jsonb_object_keys(metadata) FROM fiscal_settings) AS found
       FROM period WHERE type = 'EXERCICE'`,
    );
  });
  // A company that opens waits for this.
  if (last?.is_over) await runByItself(company, openExercises);
  if (last?.has_arrived) await runByItself(company, takeArrivedPieces);
  if (last?.found.includes("years_settled")) await runByItself(company, planSettledYears);
  if (last?.found.includes("franchise_left")) await runByItself(company, askOfFormerRegime);
  if (last?.found.includes("payments_unnamed")) {
    await writeAlone(company, async (tx) => {
      await nameFormerPayments(tx);
      await tx.run("UPDATE fiscal_settings SET metadata = metadata - 'payments_unnamed'");
    });
  }
  if (last?.is_updated) {
    await writeAlone(company, nameFormerSources);
    await runByItself(company, examineOpenWork);
    await company.database.write((tx) =>
      tx.run(
        `UPDATE fiscal_settings SET metadata = metadata || jsonb_build_object('examined_by', ${version})`,
      ),
    );
  }
}

/** Several windows may open updated books at once: the second one finds done what the first one does. */
const writeAlone = ({ database }: Company, work: (tx: Transaction) => Promise<void>) =>
  database.alone(() => database.write(work));

/** A change that nobody asked for stands in the history all the same. */
export async function runByItself(
  company: Company,
  operation: ChangeOperation,
  tool: Pick<SimpleTool, "name" | "domain"> = { name: "period_action", domain: "workflow" },
): Promise<void> {
  const own: SimpleTool = { ...tool, description: "What the books do by themselves.", operation };
  const caller = { actor: "SYSTEM", session: undefined } as const;
  const call = { caller, company, entity: undefined };
  await runChange(own, readRequest(own, {}, caller), operation, call);
}

/**
 * Repeats the refresh when a new day begins, while a database is open. A timer until midnight would
 * stand still while the computer sleeps.
 */
export function refreshDaily(company: Company): void {
  let day = todayIso();
  setInterval(() => {
    const today = todayIso();
    if (today === day) return;
    day = today;
    if (company.connected) void refreshPeriods(company).catch(console.error);
  }, 60_000).unref();
}
