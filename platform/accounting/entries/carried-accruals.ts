/*
 * Loads, with a single query, the accrual accounts of open exercises that still hold what they
 * began with. Opening lines and the entries that take accruals back are summed by third party,
 * then by account. An account drops out once that sum reaches zero or changes sign, or once
 * another line moved it against its balance. For those that remain, the query looks up the charges
 * and income behind them in the approved entries of the exercise that ended the day before, or
 * else in the opening balances document, and adds the VAT of bills to come.
 */
import { accruedAccounts, unbilledVat } from "../core/accounts";
import type { Reader } from "../core/database";
import type { Day } from "../records/days";

/** Euros: debits less credits. */
interface Balance {
  /**
   * Among the origins this is a charge, income or 4458 account; for the VAT carried along it is
   * the 4458 account that belongs to 408 or 418.
   */
  readonly account: string;
  /**
   * A charge is positive and income negative. Origins are summed by account over the whole former
   * exercise, and an account whose entries cancel out stays listed with zero, whereas VAT that
   * sums to zero gives no balance at all.
   */
  readonly amount: number;
}

/** What an exercise began with on an account of accruals (486, 408), as far as nobody has taken it back. */
export interface CarriedAccrual {
  /**
   * There is one row for each exercise and account. Two exercises may be open at once, and the
   * rows then come in order of their start, each with what its own lines hold.
   */
  readonly exercise_id: string;
  /**
   * With 408 opened at -1,200, taking back 500 leaves -700, and the account is still listed.
   * Taking back 1,200 leaves zero and 1,500 leaves +300: in both cases it is gone. Accounts under
   * 4458 get no row of their own.
   */
  readonly account: string;
  /** As the chart of accounts calls it. */
  readonly name: string | null;
  /**
   * This is the first day of the exercise, since only entries of the opening journal on that date
   * count as opening. An account without such a line is not listed, so the day is never null.
   */
  readonly since: Day;
  /** Debits less credits in euros, by third party. */
  readonly held: readonly { readonly third_party_id: string | null; readonly amount: number }[];
  /** The charges, income and VAT that it was taken from in the year before, where the books tell. */
  readonly from: readonly Balance[] | null;
  /** VAT of bills to come that the exercise began with, all of it (44586, 44587). */
  readonly vat: Balance | null;
}

/** Whoever moved the account by hand since knows what he left on it. */
export const loadCarriedAccruals = (tx: Reader) =>
  tx.all<CarriedAccrual>(`
  WITH entry AS (
    SELECT * FROM standing_entries()
    -- Of an entry that was taken back after its year's closing, that year has the one half and this one the other.
    UNION ALL SELECT back.* FROM journal_entry_header back
    JOIN journal_entry_header former ON former.id = back.reversal_of_header_id
    WHERE back.decision <> 'REJECTED' AND former.exercise_id <> back.exercise_id
  ), line AS (
    SELECT exercise_id, account_code, line.third_party_id, debit - credit AS amount, entry_date,
      -- Balances from amid an exercise hold what this one awaits, and the next takes back.
      journal_code = 'AN' AND entry_date = period.start_date AS opens,
      coalesce(document.metadata ? 'mirrors', false) OR reversal_of_header_id IS NOT NULL AS mirrors
    FROM journal_entry_line line JOIN entry header ON header.id = header_id
    JOIN period ON period.id = exercise_id LEFT JOIN document ON document.id = source_doc_id
    WHERE (${[...accruedAccounts, ...Object.values(unbilledVat)]
      .map((account) => `account_code LIKE '${account}%'`)
      .join(" OR ")})
      AND period.stage = 'open'
  ), held AS (
    SELECT exercise_id, account_code, third_party_id, sum(amount) AS amount,
      min(entry_date) FILTER (WHERE opens) AS since, sum(amount) FILTER (WHERE opens) AS opening
    FROM line WHERE opens OR mirrors GROUP BY exercise_id, account_code, third_party_id
  ), carried AS (
    SELECT exercise_id, account_code, min(since) AS since, sign(sum(amount)) AS side,
      jsonb_agg(jsonb_build_object('third_party_id', third_party_id, 'amount', amount)
        ORDER BY abs(amount) DESC) FILTER (WHERE amount <> 0) AS held
    FROM held WHERE account_code NOT LIKE '4458%' GROUP BY exercise_id, account_code
    HAVING sum(amount) <> 0 AND sign(sum(amount)) = sign(sum(opening)))
  SELECT exercise_id, account_code AS account, label AS name, since, held, coalesce((
    SELECT jsonb_agg(jsonb_build_object('account', account, 'amount', amount) ORDER BY account) FROM (
      SELECT charge.account_code AS account, sum(charge.debit - charge.credit) AS amount
      FROM period former JOIN standing_entries() header ON header.exercise_id = former.id
      JOIN journal_entry_line charge ON charge.header_id = header.id
      LEFT JOIN document ON document.id = source_doc_id
      WHERE former.type = 'EXERCICE' AND former.end_date = exercise.start_date - 1
        -- Another program's entries have no pieces.
        AND (source_doc_id IS NULL AND source_txn_id IS NULL AND journal_code <> 'AN'
          OR document.metadata->>'type_od' IS NOT NULL AND NOT document.metadata ? 'mirrors')
        AND decision = 'APPROVED'
        AND charge.account_code ~ '^([67]|4458)'
        AND EXISTS (SELECT FROM journal_entry_line accrued
          WHERE accrued.header_id = header.id AND accrued.account_code = carried.account_code
            AND sign(accrued.debit - accrued.credit) = side)
        AND NOT EXISTS (SELECT FROM document back
          WHERE back.metadata->>'type_od' = 'extourne' AND back.metadata->>'mirrors' = document.id
            AND counts(back))
      GROUP BY charge.account_code) AS taken), (
    SELECT metadata->'accrued_from'->account_code FROM document
    WHERE nature = 'OPENING_BALANCES' AND doc_date = exercise.start_date AND counts(document)
    LIMIT 1)) AS "from", (
    SELECT jsonb_build_object('account', vat.account_code, 'amount', sum(amount))
    FROM held vat WHERE vat.exercise_id = carried.exercise_id
      AND vat.account_code LIKE CASE left(carried.account_code, 3)
        WHEN '408' THEN '${unbilledVat[408]}%' WHEN '418' THEN '${unbilledVat[418]}%' END
    GROUP BY vat.account_code HAVING sum(amount) <> 0 LIMIT 1) AS vat
  FROM carried JOIN period exercise ON exercise.id = exercise_id
  JOIN ref_account ON code = account_code
  WHERE NOT EXISTS (SELECT FROM line
    WHERE line.exercise_id = carried.exercise_id AND line.account_code = carried.account_code
      AND NOT opens AND NOT mirrors AND sign(amount) = -side)
  ORDER BY exercise.start_date, account_code`);
