import type { Reader } from "../core/database";
import { answerSql } from "../pieces/answers";
import type { Day } from "../records/days";
import type { Named } from "../records/declarations";

/** Approved as in a franchise, though VAT was due on its day already; nobody has told yet what it is. */
export interface BookedInFranchise extends Named {
  readonly amount: number;
  /** Owed above 0, to deduct below. */
  readonly vat: number;
}

/** Those of former returns too: their VAT falls due with a later payment. */
export function bookedInFranchise(tx: Reader, until: Day): Promise<BookedInFranchise[]> {
  return tx.all(
    `SELECT coalesce(party.name, document.label, 'Sans nom') AS name, document.id AS doc_id, amount,
       (question #>> '{details,context,vat}')::numeric AS vat
     FROM document CROSS JOIN jsonb_array_elements(blocking_reasons) AS question
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE blocking_reasons @> '[{"code": "booked_in_franchise"}]'
       AND question->>'code' = 'booked_in_franchise' AND doc_date <= $1
     ORDER BY doc_date, document.id`,
    [until],
  );
}

/** Money of sales that were to be billed anew with VAT: it still stands on the invoices that were taken back. */
export function receivedOfReplaced(
  tx: Reader,
  until: Day,
): Promise<Omit<BookedInFranchise, "vat">[]> {
  return tx.all(
    `SELECT coalesce(party.name, document.label, 'Sans nom') AS name, document.id AS doc_id, sum(payment.amount) AS amount
     FROM document JOIN v_doc_payment payment ON doc_id = document.id
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE stage = 'reversed' AND doc_date <= $1
       AND ${answerSql("document", "booked_in_franchise")} = 'replaced'
     GROUP BY document.id, party.name HAVING sum(payment.amount) > 0 ORDER BY doc_date, document.id`,
    [until],
  );
}

/**
 * Who enters the franchise after this period gives back a part of what he deducted on equipment: a fifth for each
 * year that is left of five, of twenty for buildings. Null where he stays as he is.
 */
export async function vatToGiveBack(tx: Reader, periodId: string): Promise<number | null> {
  const owed = await tx.first<{ amount: number }>(
    `SELECT coalesce((
       SELECT round(sum(deducted * greatest(years - 1 - extract(year FROM last_day) + extract(year FROM entry_date), 0)
         / years), 2)
       FROM standing_entries() header CROSS JOIN LATERAL (
         SELECT sum(debit - credit) FILTER (WHERE account_code LIKE '44562%') AS deducted,
           CASE WHEN bool_or(account_code LIKE '213%') THEN 20 ELSE 5 END AS years
         FROM journal_entry_line WHERE header_id = header.id) AS bought
       WHERE deducted > 0 AND decision = 'APPROVED' AND entry_date <= last_day
         AND NOT EXISTS (SELECT FROM fixed_asset
           WHERE fixed_asset.source_doc_id = header.source_doc_id AND disposal_date <= last_day)), 0) AS amount
     FROM period CROSS JOIN LATERAL (
       SELECT least(end_date, (SELECT tva_depuis - 1 FROM fiscal_settings)) AS last_day) AS taxed
     WHERE period.id = $1 AND charges_vat(start_date) AND NOT charges_vat(end_date + 1)`,
    [periodId],
  );
  return owed?.amount ?? null;
}

/** Lines for what is given back. */
export const givenBackOn = { CA3: "15", CA12: "18" } as const;

/** How the remark on it begins. */
export const entersFranchise = "Vous entrez en franchise après cette période";

export interface UntoldVat {
  /** First day of the franchise. */
  readonly since: Day;
  readonly amount: number;
  /** The last return with VAT. */
  readonly label: string;
  readonly form_code: keyof typeof givenBackOn;
}

/** What he gives back, where the last return couldn't tell it: the franchise was chosen after that was filed. */
export async function untoldVatToGiveBack(tx: Reader): Promise<UntoldVat | undefined> {
  const last = await tx.first<Omit<UntoldVat, "amount"> & { id: string; is_told: boolean }>(
    `SELECT period.id, period.metadata->>'label' AS label, form_code, tva_depuis AS since,
       submitted_at IS NULL OR to_check::text LIKE '%' || $1 || '%' AS is_told
     FROM fiscal_settings JOIN period ON tva_depuis - 1 BETWEEN start_date AND end_date
     JOIN fiscal_declaration declaration ON period_id = period.id
     WHERE NOT assujetti_tva AND form_code IN ('CA3', 'CA12') AND state <> 'ARCHIVED'
     ORDER BY declaration.created_at DESC LIMIT 1`,
    [entersFranchise],
  );
  if (!last || last.is_told) return undefined;
  const { id, is_told: _, ...told } = last;
  const amount = await vatToGiveBack(tx, id);
  return amount === null ? undefined : { ...told, amount };
}
