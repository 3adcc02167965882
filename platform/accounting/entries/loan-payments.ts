import type { Reader } from "../core/database";
import type { Changed, TiesOf } from "../core/ties";
import type { LoanInstalment } from "../pieces/facts";
import { movementsTold } from "../pieces/movements";
import { readFacts } from "../pieces/read-facts";
import { toCents } from "../records/money";
import { type LoanPayment, splitLoanPayments } from "./rules/loan";
import type { PaymentItem } from "./rules/payment";

/** By the movement: of payments of loans, what they hold beside capital. */
export type LoanSplit = ReadonlyMap<string, readonly PaymentItem[]>;

/** Money that went to a loan or came back from it, and nowhere else. */
const loanPayments = `
  SELECT txn.id, txn.amount, txn.document_id, value_date AS day, extract_index
  FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
  JOIN document statement ON statement.id = txn.document_id AND counts(statement)
  JOIN reconciliation_item item ON group_id = recon.id
  WHERE coalesce(item.metadata->>'direct_category', recon.metadata->>'direct_category') = 'emprunt_versement'
    AND value_date IS NOT NULL
    AND NOT EXISTS (SELECT 1 FROM reconciliation_item other
      WHERE other.group_id = recon.id AND other.id <> item.id)`;

export async function loadLoanSplit(tx: Reader): Promise<LoanSplit> {
  const instalments = await loadInstalments(tx);
  if (instalments.length === 0) return new Map();
  const payments = await tx.all<Omit<LoanPayment, "moved"> & { amount: number }>(
    `${loanPayments} ORDER BY day, document_id, extract_index, txn.id`,
  );
  return splitLoanPayments(
    payments.map(({ id, day, amount }) => ({ id, day, moved: toCents(amount) })),
    instalments,
  );
}

async function loadInstalments(tx: Reader): Promise<LoanInstalment[]> {
  const contracts = await tx.all<{ data: Readonly<Record<string, unknown>> }>(
    `SELECT extract_json AS data FROM document JOIN source_file file ON file.id = source_file_id
     WHERE nature = 'ENGAGEMENT' AND extract_json->>'type_engagement' = 'emprunt'
       AND counts(document) ORDER BY document.created_at, document.id`,
  );
  return contracts.flatMap(({ data }) => {
    const facts = readFacts("ENGAGEMENT", data);
    return facts.kind === "commitment" ? facts.instalments : [];
  });
}

/** Movements of a statement that pay back a loan, while no contract tells how much of them is interest. */
export async function unsplitLoanPayments(tx: Reader, statementId: string): Promise<string[]> {
  const paid = await tx.all<{ id: string }>(
    `${loanPayments} AND txn.document_id = $1 AND txn.amount < 0 ORDER BY extract_index`,
    [statementId],
  );
  if (paid.length === 0) return [];
  const split = await loadLoanSplit(tx);
  return paid.flatMap(({ id }) => (split.has(id) ? [] : id));
}

const isContract = (kind: unknown) => kind === "ENGAGEMENT" || kind === "emprunt";

/** Reconciliations of loans that came, went or were changed, with their movements. */
function changedPayments(changed: Changed): unknown[] {
  const groups = changed
    .in("reconciliation_item")
    .rows.flatMap(({ group_id, metadata }) =>
      Object(metadata).direct_category === "emprunt_versement" ? group_id : [],
    );
  const known = changed.in("reconciliation_group").where(({ id }) => groups.includes(id));
  return [...groups, ...known.values("txn_id")];
}

/** Which instalment a payment is depends on its contract, and on the payments around it. */
export const loanTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("document").values("nature"),
      ...changed
        .in("source_file")
        .rows.map(({ extract_json }) => Object(extract_json).type_engagement),
    ].filter(isContract),
    `SELECT document_id FROM (${loanPayments}) AS payment WHERE cardinality($::text[]) > 0`,
  ],
  [
    changedPayments(changed),
    `SELECT payment.document_id FROM (${loanPayments}) AS payment JOIN bank_transaction changed
       ON abs(value_date - day) <= 60
     WHERE changed.id IN ${movementsTold}`,
  ],
];
