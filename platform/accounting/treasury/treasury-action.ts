import { z } from "zod";
import type { Reader } from "../core/database";
import { choice, optional, whole } from "../core/fields";
import { type ActionTool, reads } from "../core/tool";
import type { Day } from "../records/days";
import { type Expected, type Instalment, type Prospects, projectTreasury } from "./projection";

export const treasuryAction = {
  name: "treasury_action",
  description:
    "Projects the bank balance month by month from open invoices, instalments and taxes to pay.",
  domain: "banque",
  actions: {
    PROJECT: reads({
      label: "Prévision de trésorerie",
      params: z.object({
        horizon_months: optional(whole.pipe(z.number().min(1).max(60))),
        overdue_commitment_strategy: optional(choice(["separate", "first_month"])),
      }),
      run: async ({ horizon_months, overdue_commitment_strategy }, { tx }) => ({
        ...projectTreasury(await loadProspects(tx), {
          months: horizon_months ?? 12,
          arrears: overdue_commitment_strategy ?? "separate",
        }),
        not_included: {
          owed: await tx.all(owedWithoutDate),
          also: "Loyers, salaires et impôts à venir qu’aucune pièce, échéance ou déclaration n’annonce encore",
        },
      }),
    }),
  },
} as const satisfies ActionTool;

async function loadProspects(tx: Reader): Promise<Prospects> {
  const now = await tx.first<{ today: Day; balance: number }>(
    "SELECT current_date AS today, coalesce(bank_balance(current_date), 0) AS balance",
  );
  return {
    today: now?.today ?? "",
    balance: now?.balance ?? 0,
    expected: [
      ...(await tx.all<Expected>(expected)),
      ...(await tx.all<Expected>(declaredTaxes)),
      ...(await tx.all<Expected>(undeclaredVat)),
    ],
    instalments: await tx.all<Instalment>(instalments),
  };
}

/**
 * A year's opening entry repeats what the years before it left. Payments count before they are
 * approved, for what they settle is no longer expected.
 */
const counts = `(decision = 'APPROVED' OR (decision = 'PENDING' AND journal_code <> 'AN'))
  AND entry_date >= coalesce((
    SELECT max(entry_date) FROM journal_entry_header
    WHERE journal_code = 'AN' AND decision = 'APPROVED'), '-infinity')`;

/**
 * What was declared is owed until the bank has paid it. Of corporate tax the entry may come before
 * its return, whose amount counts then; instalments paid on the next one take nothing off it.
 */
const declaredTaxes = `
  SELECT current_date AS due_date, 'out' AS direction, owed AS amount
  FROM (
    SELECT sum(credit - debit) + CASE left(account_code, 3) WHEN '444' THEN coalesce((
        SELECT sum(paid) FROM v_tax_instalments), 0) - coalesce((
        SELECT sum(payable) FROM v_declaration_dashboard
        WHERE form_code = '2572' AND obligation_status IN ('PENDING', 'LATE') AND payable > 0), 0)
      ELSE 0 END AS owed
    FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    WHERE (account_code LIKE '44551%' OR account_code LIKE '444%') AND ${counts}
    GROUP BY left(account_code, 3)) AS tax
  WHERE owed > 0`;

/**
 * VAT of returns that nobody has prepared yet, the running one too, as far as the books know it. What one
 * return leaves as a credit comes off the next.
 */
const undeclaredVat = `
  WITH due AS (
    SELECT due_date, end_date, payable, dashboard.start_date
    FROM v_declaration_dashboard dashboard JOIN period ON period.id = period_id
    WHERE form_code LIKE 'CA%' AND obligation_status IN ('PENDING', 'LATE')
  ), until AS (
    SELECT due_date, end_date, max(greatest(held - prepared, 0)) OVER (ORDER BY end_date) AS owed
    FROM due
    CROSS JOIN LATERAL (
      SELECT coalesce(sum(credit - debit), 0) AS held
      FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
      WHERE account_code ~ '^445(2|6|7|81)' AND entry_date <= due.end_date AND ${counts}) AS vat
    CROSS JOIN LATERAL (
      SELECT coalesce(sum(payable), 0) AS prepared
      FROM due before WHERE payable > 0 AND before.end_date <= due.end_date) AS told
    WHERE payable IS NULL AND start_date <= current_date
  )
  SELECT due_date, 'out' AS direction, owed - lag(owed, 1, 0.0) OVER (ORDER BY end_date) AS amount
  FROM until`;

/** What the books owe already, without a day on which it goes out. */
const owedWithoutDate = `
  SELECT CASE WHEN account_code LIKE '42%' THEN 'Salaires dus' ELSE 'Cotisations sociales dues' END
    AS label, sum(credit - debit) AS amount
  FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
  WHERE account_code ~ '^4[23]' AND ${counts}
  GROUP BY 1 HAVING sum(credit - debit) > 0 ORDER BY 1`;

/**
 * The rent of a month whose invoice came is among the open invoices. Only the few that fit are looked
 * up there: what all of them leave open takes long to add up.
 */
const instalments = `
  SELECT part.due_date, commitment_label AS label, commitment_type AS type, third_party_name,
    part.amount
  FROM v_pending_schedules part JOIN commitment ON commitment.id = commitment_id
  WHERE NOT EXISTS (
    SELECT 1 FROM document invoice
    WHERE invoice.third_party_id = commitment.third_party_id AND id IS DISTINCT FROM source_doc_id
      AND fits_instalment(invoice.amount, part.amount)
      AND part.due_date BETWEEN doc_date - 7 AND doc_date + 20
      AND (SELECT bool_or(payment_status <> 'paid') FROM v_open_invoices open
           WHERE open.id = invoice.id))
  ORDER BY part.due_date, label`;

/** An invoice that is paid by instalments is among these already. */
const expected = `
  SELECT coalesce(due_date, doc_date) AS due_date,
    CASE direction WHEN 'CLIENT' THEN 'in' ELSE 'out' END AS direction, open_balance AS amount
  FROM v_open_invoices invoice
  WHERE payment_status <> 'paid' AND open_balance > 0 AND doc_date IS NOT NULL
    AND NOT EXISTS (
      SELECT 1 FROM commitment JOIN commitment_schedule ON commitment_id = commitment.id
      WHERE source_doc_id = invoice.id AND status = 'ACTIVE' AND paid_at IS NULL)
  UNION ALL
  -- A credit note comes off what its client still pays, or is paid back.
  SELECT coalesce(due_date, doc_date), CASE nature WHEN 'AVOIR_CLIENT' THEN 'out' ELSE 'in' END,
    -open_balance_eur
  FROM v_open_doc_balance JOIN document USING (id)
  WHERE nature LIKE 'AVOIR_%' AND open_balance_eur < 0 AND doc_date IS NOT NULL
  UNION ALL
  -- Booked, they have left the accounts that taxes and contributions are told from.
  SELECT coalesce(due_date, doc_date), CASE WHEN open_balance_eur > 0 THEN 'out' ELSE 'in' END,
    abs(open_balance_eur)
  FROM v_open_doc_balance JOIN document USING (id)
  WHERE nature = 'AVIS_FISCAL' AND open_balance_eur <> 0 AND doc_date IS NOT NULL
  UNION ALL
  SELECT due_date, 'out', payable FROM v_declaration_dashboard
  WHERE obligation_status IN ('PENDING', 'LATE') AND payable > 0 AND form_code <> '2571'
  UNION ALL
  -- Whoever notes one as filed hasn't paid it yet.
  SELECT due_date, 'out', payable - paid FROM v_tax_instalments WHERE payable - paid >= 1`;
