/*
 * Weighs each bank account as the possible owner of one statement by comparing its movements with
 * those that other documents brought to the accounts. The movements and the printed opening
 * balance go as parameters into a single query, and each row that comes back holds the evidence
 * for one account. Nothing is chosen or written here: an account without evidence is returned too,
 * with zeros and false.
 */
import { json, type Reader } from "../core/database";
import type { StatementFacts } from "../pieces/facts";
import { toEuros } from "../records/money";
import { balancesIn } from "../records/statement-balances";
import { daysApart, debitedWithin } from "./doubled-movements";
import type { PossibleAccount } from "./which-account";

/** All accounts, with what their other statements say of this one. */
export function possibleAccounts(
  tx: Reader,
  documentId: string,
  { operations }: StatementFacts,
): Promise<PossibleAccount[]> {
  // A movement without a day can't be placed among those of other statements. Where none is left,
  // `whole` is still one row with a count of 0, so the accounts are returned all the same.
  const movements = operations.filter(
    ({ type, date, amount }) => type === "movement" && date && amount !== 0,
  );
  const balances = balancesIn(operations);
  // Counts only where a closing balance was found too; else null goes to the query and goes_on is
  // false. An opening of 0 ends the same way through nullif, as it would match any empty account.
  const opening = balances.closing && balances.opening?.printed;
  // `told` holds the first and last day of each other document's movements, as far as they lie
  // within 62 days of this statement. A movement is shared where the account has its amount within
  // daysApart days, else added if strictly between those two days: with 1 to 31 March told, one of
  // the 31st is not. `named` drops words met on several accounts. For pays_all, movements of -10,
  // -20 and -30 look for a single -60 from their last day on.
  return tx.all<PossibleAccount>(
    `WITH mine AS MATERIALIZED (
       SELECT day, euros, label FROM jsonb_to_recordset($2) AS movement (day date, euros numeric, label text)
     ), whole AS MATERIALIZED (
       SELECT min(day) AS first, max(day) AS last, sum(euros) AS euros, count(*) AS count FROM mine
     ), told AS MATERIALIZED (
       SELECT bank_account_id, document_id, min(value_date) AS first, max(value_date) AS last
       FROM bank_transaction JOIN document ON document.id = document_id, whole
       WHERE document_id <> $1 AND counts(document) AND bank_account_id IS NOT NULL
         AND value_date BETWEEN whole.first - 62 AND whole.last + 62
       GROUP BY bank_account_id, document_id
     ), named AS MATERIALIZED (
       SELECT payer_words(label) AS words, min(bank_account_id) AS account
       FROM told JOIN bank_transaction USING (bank_account_id, document_id)
       GROUP BY 1 HAVING count(DISTINCT bank_account_id) = 1
     )
     SELECT account.id, account_name(account) AS name, bank_name, iban, shared, added,
       (SELECT count(DISTINCT words)::int FROM mine JOIN named ON words = payer_words(label)
        WHERE named.account = account.id) AS familiar,
       EXISTS (SELECT FROM told JOIN v_printed_balance balance USING (document_id)
         WHERE bank_account_id = account.id AND told.last <= whole.first AND day >= told.last
           AND balance.amount = nullif($3::numeric, 0)) AS goes_on,
       whole.count > 1 AND EXISTS (SELECT FROM told JOIN bank_transaction txn USING (bank_account_id, document_id)
         WHERE bank_account_id = account.id AND txn.amount = whole.euros
           AND value_date BETWEEN whole.last AND whole.last + ${debitedWithin}) AS pays_all
     FROM whole, bank_account account CROSS JOIN LATERAL (
       SELECT count(*) FILTER (WHERE is_shared)::int AS shared,
         count(*) FILTER (WHERE NOT is_shared AND is_amid)::int AS added
       FROM mine CROSS JOIN LATERAL (
         SELECT EXISTS (
             SELECT FROM told JOIN bank_transaction txn USING (bank_account_id, document_id)
             WHERE bank_account_id = account.id AND txn.amount = euros
               AND value_date BETWEEN day - ${daysApart} AND day + ${daysApart}) AS is_shared,
           EXISTS (
             SELECT FROM told JOIN document other ON other.id = document_id
             JOIN source_file file ON file.id = source_file_id JOIN document statement ON statement.id = $1
             WHERE bank_account_id = account.id AND day > told.first AND day < told.last
               -- Of two exports the later one is in question, beside a statement with the account's IBAN any export.
               AND (stands_before(other, statement) OR replace(extract_json->>'iban', ' ', '') = account.iban)
               -- Who kept both has said that they are of one account.
               AND NOT coalesce(other.metadata #> '{answers,bank_statement_duplicate,about}' ? $1, false)
               AND NOT coalesce(statement.metadata #> '{answers,bank_statement_duplicate,about}' ? other.id, false)
           ) AS is_amid) AS found) AS compared
     ORDER BY account.created_at, account.id`,
    [
      documentId,
      json(
        movements.map(({ date, amount, label }) => ({ day: date, euros: toEuros(amount), label })),
      ),
      opening === undefined ? null : toEuros(opening),
    ],
  );
}
