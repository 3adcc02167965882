import type { WorkflowPresentation } from "../records/workflow";
import type { Bookkeeping } from "./bookkeeper";
import { monthlyRegime } from "./books";

export const iban = "FR7630006000011234567890189";
export const lastYear = new Date().getFullYear() - 1;

/** Tells of a company that came here in July of last year. */
export async function comeInJuly(
  { books, year }: Bookkeeping,
  created: string,
  regime: object = {},
) {
  await books.done("init_company", { siren: monthlyRegime.siren, date_creation: created });
  await books.done("init_fiscal_config", { ...monthlyRegime, ...regime });
  await books.prepare("UPDATE company SET created_at = $1", [`${year}-07-06`]);
}

/** VAT periods that ended by then, as one marks them in the settings. */
export async function declaredElsewhere({ books, done, year }: Bookkeeping, first = "07-01") {
  const periods = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date >= $1 AND end_date < $2",
    [`${year}-01-01`, `${year}-${first}`],
  );
  for (const { id } of periods) {
    await done("period_action", "SET_MANAGED_EXTERNALLY", { period_id: id, value: true });
  }
}

/** Brings balances along: debits count up. */
export async function bringBalances(
  desk: Bookkeeping,
  day: string,
  balances: Readonly<Record<string, number>>,
) {
  const lignes = Object.entries(balances).map(([compte, amount]) => ({
    compte,
    debit: Math.max(amount, 0),
    credit: Math.max(-amount, 0),
  }));
  const date_piece = `${desk.year}-${day}`;
  await desk.approve(await desk.bring("OPENING_BALANCES", { date_piece, lignes }));
}

/** The balances that the plan asks for, and what waits for something else. */
export async function planOf({ books }: Bookkeeping) {
  const answer = await books.done("workflow_status", { read_only: true, scope: "global" });
  const { action_plan: plan } = answer.presentation as WorkflowPresentation;
  const actions = [...plan.quick_actions, ...plan.soon, ...plan.later, ...plan.blocked];
  const manual = actions.find(({ family }) => family === "opening_balances.manual");
  return {
    start: manual?.entry,
    summary: manual?.summary,
    waiting: plan.blocked.map(({ subject_key }) => subject_key),
  };
}

/** Why the annual return can't be prepared; nothing once it can. */
export async function prepare({ books, call, year }: Bookkeeping, form_code: string) {
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${year}-12-31`],
  );
  const answer = await call("fiscal_action", "PREPARE", { period_id: exercise?.id, form_code });
  return answer.status === "OK" ? undefined : String(answer.message);
}
