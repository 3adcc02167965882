import { z } from "zod";
import type { Reader } from "../core/database";
import { parse, positiveAmount } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { TiesOf } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import { type Raised, raise } from "../pieces/blocking";
import { type Day, formatDay } from "../records/days";
import { formatAmount, subtract, toCents, toEuros } from "../records/money";
import { directTerms, replaceItems } from "./groups";

/** A payment of VAT that may hold a penalty, which no return takes off. */
export interface LateVat {
  readonly group_id: string;
  /** The statement that asks about it. */
  readonly doc_id: string;
  readonly label: string;
  readonly day: Day;
  readonly paid: number;
  /** The VAT in it, where the returns tell what was due. */
  readonly due: number | null;
}

const isVat = "recon.metadata->>'direct_category' = 'tva_paiement'";

/**
 * Of a company with one VAT return a year: what was paid in another month than VAT is due in, and isn't a sum
 * that was. The tax office asks for a penalty (5 or 10 %, and interest by the month) weeks after the due day
 * at the earliest, so that whoever pays in time is asked nothing, whatever sum they choose.
 */
export function findLateVat(
  tx: Reader,
  of: "txn.document_id" | "period.id",
  id: string,
): Promise<LateVat[]> {
  return tx.all(
    `SELECT recon.id AS group_id, txn.document_id AS doc_id, txn.label, day, paid, due
     FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     CROSS JOIN LATERAL (
       SELECT -txn.amount AS paid, value_date AS day) AS payment
     JOIN period ON period.type = 'TVA' AND stage = 'open' AND day BETWEEN start_date AND end_date
     JOIN fiscal_obligation instalment ON period_id = period.id AND form_code = '3514'
     CROSS JOIN LATERAL (
       SELECT max(sum) FILTER (WHERE paid > sum AND paid <= sum * 1.2) AS due,
         coalesce(bool_or(abs(paid - sum) < 1), false) AS is_exact
       FROM vat_due_within(period.id) AS sum) AS known
     CROSS JOIN LATERAL (
       SELECT coalesce(
         (SELECT last.due_date FROM fiscal_obligation last JOIN period former ON former.id = last.period_id
          WHERE last.form_code IN ('CA3', 'CA12') AND former.end_date < period.start_date
          ORDER BY former.end_date DESC LIMIT 1),
         compute_due_date('CA12', period.id) - interval '1 year') AS due_date) AS last_return
     WHERE ${of} = $1 AND ${isVat} AND NOT recon.metadata ? 'without_penalty' AND txn.amount < 0
       AND NOT is_exact AND NOT EXISTS (
         -- The bank may take it some days later.
         SELECT FROM unnest(ARRAY[day, day - 7]) AS paid_in
         WHERE extract(month FROM paid_in) IN (7, 12)
           OR date_trunc('month', paid_in) = date_trunc('month', last_return.due_date))
     ORDER BY day, extract_index`,
    [id],
  );
}

/**
 * Of a company with a return each month or quarter: what isn't the sum of one that was due. Returns that were
 * prepared elsewhere may explain it, so that the last three have to be here.
 */
function findBesideReturns(tx: Reader, statement: string): Promise<LateVat[]> {
  return tx.all(
    `SELECT recon.id AS group_id, txn.document_id AS doc_id, txn.label, day, paid,
       CASE WHEN is_all_paid THEN 0 ELSE due END AS due
     FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     CROSS JOIN LATERAL (
       SELECT -txn.amount AS paid, value_date AS day) AS payment
     JOIN period ON period.type = 'EXERCICE' AND stage = 'open' AND day BETWEEN start_date AND end_date
     CROSS JOIN LATERAL (
       SELECT bool_and(sum IS NOT NULL) FILTER (WHERE place <= 3) AS is_known,
         bool_and(sum IS NOT NULL AND (sum = 0 OR is_paid)) AS is_all_paid,
         coalesce(bool_or(is_asked)
           OR abs(paid - sum(sum) FILTER (WHERE NOT is_paid)) < 1, false) AS is_exact,
         max(sum) FILTER (WHERE NOT is_paid AND paid > sum AND paid <= sum * 1.2) AS due
       FROM (
         SELECT sum, row_number() OVER (ORDER BY vat.end_date DESC) AS place, EXISTS (
           SELECT FROM reconciliation_group recon JOIN bank_transaction other ON other.id = txn_id
           WHERE ${isVat} AND other.id <> txn.id AND abs(other.amount + sum) < 1) AS is_paid, EXISTS (
           -- A correction asks for the difference alone, once what the return before it asked for is paid.
           SELECT FROM (
             SELECT payable, payable - lag(payable, 1, 0) OVER (ORDER BY created_at) AS difference
             FROM fiscal_declaration WHERE period_id = vat.id AND form_code = 'CA3'
               AND (state <> 'ARCHIVED' OR submitted_at IS NOT NULL)) AS told
           WHERE abs(paid - payable) < 1 OR abs(paid - difference) < 1) AS is_asked
         FROM period vat LEFT JOIN LATERAL (
           SELECT payable AS sum FROM fiscal_declaration
           WHERE period_id = vat.id AND form_code = 'CA3' AND state <> 'ARCHIVED'
           ORDER BY created_at DESC LIMIT 1) AS told ON true
         WHERE vat.type = 'TVA' AND vat.end_date < day) AS asked_for
     ) AS known
     WHERE txn.document_id = $1 AND ${isVat} AND NOT recon.metadata ? 'without_penalty'
       AND txn.amount < 0 AND is_known AND NOT is_exact
     ORDER BY day, extract_index`,
    [statement],
  );
}

/** Payments of VAT in a statement that may hold a penalty. */
export const findPenalties = async (tx: Reader, statement: string): Promise<readonly LateVat[]> => [
  ...(await findLateVat(tx, "txn.document_id", statement)),
  ...(await findBesideReturns(tx, statement)),
];

/** The database keeps the fields of a question in the order of their keys. */
const keyOf = ({ day, group_id }: LateVat) => `${day}_${group_id}`;

export function penaltyQuestion(payments: readonly LateVat[]): Raised[] {
  if (payments.length === 0) return [];
  const field = ({ day }: LateVat) => ({
    type: "number",
    label: `Pénalité du ${formatDay(day)}`,
    required: true,
  });
  const shown = ({ label, day, paid, due }: LateVat) => {
    const expected = due === null ? "" : `, pour ${formatAmount(toCents(due))} de TVA due`;
    return { label: formatDay(day), value: `${label} (${formatAmount(toCents(paid))}${expected})` };
  };
  return [
    raise(
      "vat_penalty",
      payments.length > 1
        ? "Ces paiements de TVA comprennent-ils une pénalité de retard\u00a0? Sinon, indiquez 0."
        : "Ce paiement de TVA comprend-il une pénalité de retard\u00a0? Sinon, indiquez 0.",
      {
        about: payments.map(({ group_id }) => group_id),
        details: { display: payments.map(shown) },
        resolution_schema: {
          layout: "fields",
          fields: Object.fromEntries(payments.map((one) => [keyOf(one), field(one)])),
          prefill: Object.fromEntries(
            payments.flatMap((one) =>
              one.due === null
                ? []
                : [[keyOf(one), toEuros(subtract(toCents(one.paid), toCents(one.due)))]],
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
  const payments = await findPenalties(call.tx, statement);
  const fields = Object.fromEntries(payments.map((one) => [keyOf(one), positiveAmount]));
  const penalties = parse(z.object(fields), resolution);
  for (const payment of payments) {
    const { group_id, label, paid } = payment;
    const penalty = penalties[keyOf(payment)] ?? 0;
    if (penalty > paid) {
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
    const part = (direct_category: string, amount: number) =>
      ({ role: "DIRECT", amount, metadata: { direct_category } }) as const;
    // What is asked for apart from the VAT is a penalty alone.
    const parts = [...(vat > 0 ? [part("tva_paiement", vat)] : []), part("amende", penalty)];
    await replaceItems(call, group_id, parts, {
      ...directTerms(parts),
      justification: "Pénalité de retard",
    });
  }
}

/** What was due, and when, is told by returns and by what the user knows of them. What was closed is asked no more. */
export const penaltyTies: TiesOf = (changed) => [
  [
    [
      ...[
        ...changed.telling("fiscal_declaration", "payable", "submitted_at").values("form_code"),
        ...changed.in("fiscal_input").values("form_code"),
      ].filter((form) => form === "3514" || form === "CA12" || form === "CA3"),
      ...changed.telling("fiscal_obligation", "period_id").ids,
      ...changed.telling("period", "stage", "start_date", "end_date").ids,
    ],
    // Of years that are closed already nothing is asked: their statements would only take time.
    `SELECT document_id FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     JOIN period ON period.type = 'EXERCICE' AND value_date BETWEEN start_date AND end_date
       AND (period.stage = 'open' OR period.id = ANY ($))
     WHERE cardinality($::text[]) > 0 AND ${isVat}`,
  ],
  // Another payment may be the one that a return asked for.
  [
    changed.telling("reconciliation_group", "metadata").ids,
    `SELECT document.id FROM reconciliation_group recon JOIN document
       ON blocking_reasons @> '[{"code": "vat_penalty"}]' WHERE recon.id = ANY ($) AND ${isVat}`,
  ],
];
