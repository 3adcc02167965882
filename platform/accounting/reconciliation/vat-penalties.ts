import { z } from "zod";
import type { Reader } from "../core/database";
import { parse, positiveAmount } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { TiesOf } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import { type Raised, raise } from "../pieces/blocking";
import { type Day, formatDay } from "../records/days";
import { formatAmount, subtract, toCents, toEuros } from "../records/money";
import { replaceItems } from "./groups";

/** A payment of VAT that may hold a penalty, which no return takes off. */
export interface LateVat {
  readonly group_id: string;
  readonly label: string;
  readonly day: Day;
  readonly paid: number;
  /** The VAT in it, where the returns tell what was due. */
  readonly due: number | null;
}

const isVat = "recon.metadata->>'direct_category' = 'tva_paiement'";

/**
 * In a year with one return VAT is paid in few known sums. The tax office adds 5 or 10 % for being late, and
 * interest by the month. Where no sum is known, the month tells: instalments are due in July and December.
 */
export function findLateVat(
  tx: Reader,
  of: "txn.document_id" | "period.id",
  id: string,
): Promise<LateVat[]> {
  return tx.all(
    `SELECT recon.id AS group_id, txn.label, day, paid, due
     FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     CROSS JOIN LATERAL (
       SELECT -txn.amount AS paid, coalesce(operation_date, value_date) AS day) AS payment
     JOIN period ON period.type = 'TVA' AND stage = 'open' AND day BETWEEN start_date AND end_date
     JOIN fiscal_obligation ON period_id = period.id AND form_code = '3514'
     CROSS JOIN LATERAL (
       SELECT max(sum) FILTER (WHERE paid > sum AND paid <= sum * 1.2) AS due,
         coalesce(bool_or(abs(paid - sum) < 1), false) AS is_exact
       FROM vat_due_within(period.id) AS sum) AS known
     WHERE ${of} = $1 AND ${isVat} AND NOT recon.metadata ? 'without_penalty' AND txn.amount < 0
       AND NOT is_exact AND (due IS NOT NULL OR extract(month FROM day)
         NOT IN (7, 12, extract(month FROM compute_due_date('CA12', period.id))))
     ORDER BY day, extract_index`,
    [id],
  );
}

export function penaltyQuestion(payments: readonly LateVat[]): Raised[] {
  if (payments.length === 0) return [];
  const field = ({ day }: LateVat) => ({
    type: "number",
    label: `Pénalité du ${formatDay(day)}`,
    required: true,
  });
  const shown = ({ label, paid, due }: LateVat) => {
    const expected = due === null ? "" : `, pour ${formatAmount(toCents(due))} de TVA due`;
    return { label, value: `${formatAmount(toCents(paid))}${expected}` };
  };
  return [
    raise(
      "vat_penalty",
      payments.length > 1
        ? "Ces paiements de TVA comprennent-ils une pénalité de retard\u00a0? Sinon, indiquez 0."
        : "Ce paiement de TVA comprend-il une pénalité de retard\u00a0? Sinon, indiquez 0.",
      {
        details: { display: payments.map(shown) },
        resolution_schema: {
          layout: "fields",
          fields: Object.fromEntries(payments.map((one) => [one.group_id, field(one)])),
          prefill: Object.fromEntries(
            payments.flatMap(({ group_id, paid, due }) =>
              due === null ? [] : [[group_id, toEuros(subtract(toCents(paid), toCents(due)))]],
            ),
          ),
        },
      },
    ),
  ];
}

/** Parts each payment as told. What was approved of it gets a correction. */
export async function tellPenalties(
  call: ChangeCall,
  statement: string,
  resolution: unknown,
): Promise<void> {
  const payments = await findLateVat(call.tx, "txn.document_id", statement);
  const fields = Object.fromEntries(payments.map(({ group_id }) => [group_id, positiveAmount]));
  const penalties = parse(z.object(fields), resolution);
  for (const { group_id, label, paid } of payments) {
    const penalty = penalties[group_id] ?? 0;
    if (penalty >= paid) {
      throw new Refusal(
        `Le mouvement «\u00a0${label}\u00a0» n’est que de ${formatAmount(toCents(paid))}.`,
      );
    }
    if (penalty === 0) {
      await call.tx.run(
        `UPDATE reconciliation_group SET metadata = metadata || '{"without_penalty": true}' WHERE id = $1`,
        [group_id],
      );
      continue;
    }
    const vat = toEuros(subtract(toCents(paid), toCents(penalty)));
    const parts = [
      { role: "DIRECT", amount: vat, metadata: { direct_category: "tva_paiement" } },
      { role: "DIRECT", amount: penalty, metadata: { direct_category: "amende" } },
    ] as const;
    await replaceItems(call, group_id, parts, { justification: "Pénalité de retard" });
  }
}

/** What was due is told by returns, and by what the user knows of them. What was closed is asked no more. */
export const penaltyTies: TiesOf = (changed) => [
  [
    [
      ...changed
        .where(({ table }) => table === "fiscal_declaration" || table === "fiscal_input")
        .values("form_code")
        .filter((form) => form === "3514" || form === "CA12"),
      ...changed.telling("period", "stage").ids,
    ],
    `SELECT document_id FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     WHERE cardinality($::text[]) > 0 AND ${isVat}`,
  ],
];
