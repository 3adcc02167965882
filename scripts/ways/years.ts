import type { Answer } from "../../platform/accounting/core/tool";
import { clients, day, type Owner, reason, type Step, suppliers } from "./owner";

// Returns of VAT, and years that begin and end.

async function file({ desk }: Owner, params: object): Promise<Answer> {
  const prepared: Answer = await desk.call("fiscal_action", "PREPARE", params);
  if (prepared.status !== "OK") return prepared;
  const { declaration_id } = prepared;
  return desk.call("fiscal_action", "SUBMIT", { declaration_id });
}

/** The next VAT return, as the books stand. */
export const declare: Step = async (owner) => {
  const [next] = await owner.desk.books.rows<{ period_id: string; form_code: string }>(
    `SELECT period_id, form_code FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code IN ('CA3', 'CA12') AND status NOT IN ('FILED', 'EXEMPT') AND end_date < current_date
     ORDER BY end_date LIMIT 1`,
  );
  return next && file(owner, next);
};

/** The correction of the first return that is no longer right. */
export const correctReturn: Step = async (owner) => {
  const [wrong] = await owner.desk.books.rows<{ period_id: string; form_code: string }>(
    `SELECT period_id, form_code FROM fiscal_declaration JOIN period ON period.id = period_id
     WHERE state = 'NEEDS_REVISION' ORDER BY end_date, form_code LIMIT 1`,
  );
  return wrong && file(owner, { ...wrong, regenerate: true });
};

/** What the last return asked for, or gives back. */
export const payReturn: Step = async (owner) => {
  const { desk } = owner;
  const [filed] = await desk.books.rows<{ payable: number }>(
    `SELECT payable FROM fiscal_declaration
     WHERE form_code IN ('CA3', 'CA12') AND submitted_at IS NOT NULL AND payable <> 0
     ORDER BY submitted_at DESC LIMIT 1`,
  );
  if (!filed) return;
  const { txn_id } = await desk.movement("01", -filed.payable, undefined, day(owner), "DGFIP TVA");
  const category = filed.payable > 0 ? "tva_paiement" : "remboursement_tva";
  const params = { txn_id, category, justification: reason };
  return desk.call("reconciliation_action", "MATCH_DIRECT", params);
};

/** What was there before the books begin: money, debts of customers and to suppliers, and what a customer had paid too much. */
export const begin: Step = async ({ desk, chance }) => {
  const [first] = await desk.books.rows<{ on: string }>(
    "SELECT min(start_date)::text AS on FROM period WHERE type = 'EXERCICE'",
  );
  const owed = 120 * chance.between(1, 20);
  const owing = 120 * chance.between(1, 20);
  const beyond = 120 * chance.between(1, 5);
  const debtor = chance.oneOf(clients);
  const payer = clients.find((name) => name !== debtor);
  return desk.bring("OPENING_BALANCES", {
    date_piece: first?.on,
    lignes: [
      { compte: "512", debit: 10_000, credit: 0 },
      { compte: "411", debit: owed, credit: 0, tiers_name: debtor },
      { compte: "411", debit: 0, credit: beyond, tiers_name: payer },
      { compte: "401", debit: 0, credit: owing, tiers_name: chance.oneOf(suppliers) },
      { compte: "101", debit: 0, credit: 10_000 + owed - beyond - owing },
    ],
  });
};

/** The oldest year that has ended, and the one after it. */
async function oldestYear({ desk }: Owner, stage: "open" | "closed") {
  const [year] = await desk.books.rows<{ period_id: string; next: string | null }>(
    `SELECT id AS period_id, (SELECT id FROM period next
       WHERE type = 'EXERCICE' AND next.start_date = period.end_date + 1) AS next
     FROM period WHERE type = 'EXERCICE' AND stage = $1 AND end_date < current_date
     ORDER BY end_date LIMIT 1`,
    [stage],
  );
  return year;
}

export const writeOff: Step = async (owner) => {
  const year = await oldestYear(owner, "open");
  const params = { period_id: year?.period_id };
  return year && owner.desk.call("accounting_action", "POST_DEPRECIATION", params);
};

/** Does what a year's end asks for, closes it, and approves what it hands on to the next one. */
export const closeYear: Step = async (owner) => {
  const { desk } = owner;
  const year = await oldestYear(owner, "open");
  if (!year) return;
  const { period_id, next } = year;
  await desk.call("accounting_action", "POST_DEPRECIATION", { period_id });
  await desk.approveAll();
  await desk.call("od_manual_action", "BOOK_CORPORATE_TAX", { period_id });
  await desk.approveAll();
  const closed: Answer = await desk.call("period_action", "CLOSE", { period_id });
  if (closed.status !== "OK" || !next) return closed;
  return desk.call("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id: next });
};

export const reopenYear: Step = async (owner) => {
  const year = await oldestYear(owner, "closed");
  const params = { period_id: year?.period_id, reason };
  return year && owner.desk.call("period_action", "REOPEN", params);
};

/** Another rhythm of VAT. */
export const settle: Step = ({ desk, trade, chance }) =>
  desk.books.call("init_fiscal_config", {
    ...trade.settings,
    regime_tva: chance.oneOf(["MENSUEL", "TRIMESTRIEL"]),
  });
