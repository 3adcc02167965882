import type { Reader } from "../core/database";
import { addDays, type Day } from "../records/days";

interface Dated {
  readonly day: Day;
  readonly amount: number;
}

/** By sea goods take five to eight weeks, and customs some days. */
const longestWay = 92;

/** Invoices whose goods no return has told as arrived. Customs add transport and duties: they never tell less. */
export function notArrived(
  invoices: readonly Dated[],
  arrivals: readonly Dated[],
): readonly Dated[] {
  return arrivals.reduce((waiting, { day, amount }) => {
    let left = amount;
    return waiting.filter((invoice) => {
      const isThere = invoice.day <= day && invoice.amount <= left;
      if (isThere) left -= invoice.amount;
      return !isThere;
    });
  }, invoices);
}

/** Imports that were invoiced before a period, and whose goods may arrive in it. */
export async function hasImportsUnderWay(tx: Reader, periodId: string): Promise<boolean> {
  const [found] = await tx.all<{ start: Day; invoices: Dated[]; arrivals: Dated[] }>(
    `SELECT start_date AS start, ARRAY(
       SELECT jsonb_build_object('day', entry_date, 'amount', (fiscal_metadata->>'base_ht')::numeric)
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE decision = 'APPROVED' AND entry_date BETWEEN start_date - 2 * $2::int AND start_date - 1
         AND account_code LIKE '4457%' AND credit > 0 AND fiscal_metadata->>'type_operation_tva' = 'importation'
       ORDER BY entry_date) AS invoices, ARRAY(
       SELECT jsonb_build_object('day', told.end_date, 'amount', sum(amount))
       FROM fiscal_input JOIN period told ON told.id = period_id
       WHERE form_code = 'CA3' AND cell_ref LIKE 'I_\\_BASE_HT'
         AND told.end_date BETWEEN period.start_date - 2 * $2::int AND period.start_date - 1
       GROUP BY told.end_date ORDER BY told.end_date) AS arrivals
     FROM period WHERE id = $1`,
    [periodId, longestWay],
  );
  if (!found) return false;
  const { start, invoices, arrivals } = found;
  return notArrived(invoices, arrivals).some(({ day }) => day >= addDays(start, -longestWay));
}
