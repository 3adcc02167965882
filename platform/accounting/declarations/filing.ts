import type { Reader } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import { findPeriod } from "../periods/scope";
import type { Day } from "../records/days";
import type { DeclarationState } from "../records/declarations";

/** A form to file for a period. */
export interface Filing {
  readonly period_id: string;
  readonly period_type: string;
  readonly period_label: string;
  readonly start_date: Day;
  readonly end_date: Day;
  readonly code: string;
  readonly label: string;
  readonly form_type: "TVA" | "IS" | "LIASSE" | "FORMALITE";
  readonly payable_cell: string | null;
  /** From this day on it can be prepared. */
  readonly ready_on: Day;
  readonly is_ready: boolean;
  readonly managed_externally: boolean;
  /** Last day to file it; none for what is nobody's duty. */
  readonly due_date: Day | null;
  /** One of two instalments is filed, and the other waits: it is no correction of the first. */
  readonly is_next: boolean;
  /** The forms of a group, else itself. */
  readonly members: readonly string[];
  /** What they are called, in the same order. */
  readonly titles: readonly string[];
}

/** Also of what is no longer to be filed. */
export function loadFiling(tx: Reader, periodId: string, formCode: string) {
  return tx.first<Filing & { expected: boolean }>(
    `SELECT period.id AS period_id, period.type AS period_type,
       period.metadata->>'label' AS period_label, period.start_date, period.end_date, form.code,
       form.label, form_type, payable_cell,
       ready_on(form.code, period.id),
       ready_on(form.code, period.id) <= current_date AS is_ready,
       period.managed_externally OR coalesce(exercise.managed_externally, false)
         AS managed_externally,
       (SELECT due_date FROM fiscal_obligation
        WHERE period_id = period.id AND form_code = form.code) AS due_date,
       form.code = '3514' AND EXISTS (
         SELECT 1 FROM fiscal_obligation obligation
         WHERE period_id = period.id AND form_code = form.code AND status <> 'FILED')
         AND NOT EXISTS (SELECT 1 FROM fiscal_declaration
           WHERE period_id = period.id AND form_code = form.code
             AND state IN ('PREPARED', 'NEEDS_REVISION')) AS is_next,
       members.codes AS members, members.titles,
       -- The annex of a return may be prepared alone too.
       EXISTS (SELECT 1 FROM fiscal_obligation WHERE period_id = period.id
         AND form_code = CASE form.code WHEN '2065BIS' THEN '2065' ELSE form.code END)
         -- What was filed can be corrected, whatever is due today.
         OR EXISTS (SELECT 1 FROM fiscal_declaration
           WHERE period_id = period.id AND form_code = form.code AND submitted_at IS NOT NULL)
         AS expected
     FROM period CROSS JOIN ref_fiscal_form form
     LEFT JOIN period exercise ON exercise.type = 'EXERCICE'
       AND period.end_date BETWEEN exercise.start_date AND exercise.end_date,
       LATERAL (
         SELECT array_agg(code ORDER BY display_order) AS codes,
           array_agg(label ORDER BY display_order) AS titles
         FROM (
           SELECT code, label, (metadata->>'display_order')::integer AS display_order
           FROM ref_fiscal_form member
           WHERE CASE WHEN form.metadata ? 'members'
             THEN form.metadata->'members' ? member.code AND member.is_active
             ELSE member.code = form.code END) AS member) members
     WHERE period.id = $1 AND form.code = $2`,
    [periodId, formCode.trim().toUpperCase()],
  );
}

export async function findFiling(tx: Reader, periodId: string, formCode: string): Promise<Filing> {
  const filing = await loadFiling(tx, periodId, formCode);
  if (!filing) {
    await findPeriod(tx, periodId);
    const forms = await tx.all<{ code: string }>(
      "SELECT DISTINCT form_code AS code FROM fiscal_obligation ORDER BY form_code",
    );
    const known = forms.map(({ code }) => code).join(", ");
    throw notFound(`Cette déclaration n’existe pas. Cette société dépose\u00a0: ${known}.`);
  }
  if (!filing.expected) {
    throw new Refusal(`«\u00a0${filing.label}\u00a0» n’est pas à déposer pour cette période.`, {
      suggested_alternative: await periodsToFile(tx, filing.code),
    });
  }
  return filing;
}

/** Only an agent mistakes the exercise for the month: pages offer what is to be filed. */
async function periodsToFile(tx: Reader, formCode: string): Promise<string> {
  const periods = await tx.all<{ id: string; label: string }>(
    `SELECT period.id, metadata->>'label' AS label
     FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = $1 AND status <> 'EXEMPT'
     ORDER BY status = 'FILED', CASE WHEN status = 'FILED' THEN due_date END DESC, due_date LIMIT 4`,
    [formCode],
  );
  if (periods.length === 0) return "Cette société ne la dépose pas.";
  const named = periods.map(({ id, label }) => `${label} (period_id ${id})`);
  return `Elle l’est pour\u00a0: ${named.join(", ")}.`;
}

/** Of the same form only the newest version counts. */
export interface StoredDeclaration {
  readonly id: string;
  readonly state: DeclarationState;
  readonly submitted_at: string | null;
  readonly source_file_id: string | null;
  readonly replaces_id: string | null;
}

export function newestDeclaration(
  tx: Reader,
  { period_id, code }: Pick<Filing, "period_id" | "code">,
): Promise<StoredDeclaration | undefined> {
  return tx.first(
    `SELECT id, state, submitted_at, source_file_id, replaces_id FROM fiscal_declaration
     WHERE period_id = $1 AND form_code = $2 AND state <> 'ARCHIVED'
     ORDER BY created_at DESC, id DESC LIMIT 1`,
    [period_id, code],
  );
}

/** Instalments of a year's VAT, on 44551 once paid, or on 44581: debits count up. */
export async function instalmentsPaid(tx: Reader, periodId: string) {
  return tx.all<{ account: string; amount: number }>("SELECT * FROM vat_payments($1)", [periodId]);
}

/** VAT that returns count: without 4458 (not due yet), 44567 (carried over) and 44578 (other countries). */
export const isCountedVat = (account: string) => /^445(?!67|68|78)[267]/.test(account);

/** The VAT accounts as a return of the period counts them: debits count up. */
export async function vatAccounts(tx: Reader, periodId: string) {
  return tx.all<{ account: string; amount: number }>(
    `SELECT account_code AS account, sum(movement) AS amount FROM form_lines($1, false)
     WHERE account_code ~ '^445[267]' AND account_code !~ '^445(67|68|78)'
     GROUP BY account_code HAVING sum(movement) <> 0 ORDER BY account_code`,
    [periodId],
  );
}

/** Not all goes to the company's own space at the tax office. */
const places: Readonly<Record<string, string>> = {
  DEPOT_COMPTES: "le site du greffe ou du guichet des formalités des entreprises",
  REVENU_DIRIGEANT: "votre espace particulier",
};

/** Where the user files a form. */
export const placeToFile = (formCode: string) => places[formCode] ?? "votre espace professionnel";
