import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { CompanyFacts } from "../pieces/company-facts";
import { type Day, startOfMonth } from "../records/days";
import { toCents } from "../records/money";
import { type Employer, paymentKey } from "./rules/employer";

export async function loadEmployer(
  tx: Reader,
  company: CompanyFacts | undefined,
): Promise<Employer> {
  const found = await tx.first<{ payslip: Day | null; self_employed: boolean }>(
    `SELECT (SELECT min(doc_date) FROM document
             WHERE nature = 'BULLETIN_PAIE' AND stage NOT IN ('draft', 'rejected', 'cancelled'))
         AS payslip,
       EXISTS (SELECT 1 FROM fiscal_settings WHERE caisse_retraite IS NOT NULL) AS self_employed`,
  );
  const since = found?.payslip ? startOfMonth(found.payslip) : undefined;
  const selfEmployed = company?.soleTrader || found?.self_employed || false;
  // Only where both pay is there anything to tell apart.
  const own =
    since && selfEmployed
      ? await tx.all<{ label: string; amount: number }>(
          `SELECT DISTINCT txn.label, txn.amount FROM journal_entry_line
           JOIN journal_entry_header header ON header.id = header_id
           JOIN bank_transaction txn ON txn.id = source_txn_id
           WHERE account_code = $1 AND decision = 'APPROVED'`,
          [accounts.managerContributions],
        )
      : [];
  const ownPayments = own.map(({ label, amount }) => paymentKey(label, toCents(amount)));
  return { since, selfEmployed, ownPayments: new Set(ownPayments) };
}

const isPayslip = (nature: unknown) => nature === "BULLETIN_PAIE";

export const employerTies: TiesOf = (changed) => [
  // Payslips owe contributions and tax.
  [
    changed.in("document").values("nature").filter(isPayslip),
    `SELECT document_id FROM journal_entry_header header
     JOIN bank_transaction txn ON txn.id = source_txn_id
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id
     WHERE cardinality($::text[]) > 0 AND header.decision = 'PENDING'
       AND item.metadata->>'direct_category' IN ('urssaf', 'prelevement_obligatoire')
     UNION SELECT id FROM document WHERE nature = 'AVIS_FISCAL' AND ${inWork}`,
  ],
  // Of two payments to the funds (URSSAF) the same sum is the manager's own, once one was approved as such.
  [
    changed.values("source_txn_id"),
    `SELECT txn.document_id FROM bank_transaction told JOIN bank_transaction txn USING (amount)
     JOIN journal_entry_header header ON source_txn_id = txn.id AND header.decision = 'PENDING'
     JOIN reconciliation_group recon ON recon.txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id
     WHERE told.id = ANY ($) AND item.metadata->>'direct_category' = 'urssaf'`,
  ],
];
