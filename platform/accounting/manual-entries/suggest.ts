import { accounts, ownerAccount } from "../core/accounts";
import type { Reader } from "../core/database";
import { loadCompany } from "../pieces/company-facts";
import type { Day } from "../records/days";
import type { ProposedEntry } from "../records/workflow-actions";
import { allocationEntry, legalReserve } from "./proposed-entries";
import { isAccrual } from "./written-entry";

/** What usually stands in an entry of this kind; its lines where the books tell them. */
export async function suggest(tx: Reader, type: string) {
  const kind = await tx.first<{ label: string; debit: string | null; credit: string | null }>(
    `SELECT label, account_code AS debit, counter_account_code AS credit
     FROM ref_fiscal_category WHERE category_type = 'type_od' AND code = $1`,
    [type],
  );
  if (!kind) return { defaults: {} };
  const { label } = kind;
  const { debit, credit } = type === "variation_stock" ? ((await stockHeld(tx)) ?? kind) : kind;
  const owner = ownerAccount(await loadCompany(tx));
  const ours = (account: string) => (account === accounts.partner ? owner : account);
  const entry = type === "affectation_resultat" ? await allocationToDecide(tx) : undefined;
  return {
    defaults: {
      // "Autre" would only stand before what the user types.
      ...(type !== "autre" && { label }),
      ...(debit && { compte_debit: ours(debit) }),
      ...(credit && { compte_credit: ours(credit) }),
      ...(isAccrual(type) && { needs_reversal: true }),
    },
    ...(entry && { entry }),
  };
}

/** Materials (31) and supplies (32) aren't goods for resale (37): each changes where its purchases stand. */
const stockHeld = (tx: Reader) =>
  tx.first<{ debit: string; credit: string }>(
    `SELECT stock AS debit, change AS credit
     FROM (VALUES ('601', '310', '6031'), ('602', '322', '6032'), ('607', '370', '6037'))
       AS kind (bought, stock, change)
     JOIN journal_entry_line ON starts_with(account_code, bought)
       OR starts_with(account_code, left(stock, 2))
     JOIN journal_entry_header header ON header.id = header_id AND decision <> 'REJECTED'
     GROUP BY stock, change ORDER BY sum(debit - credit) DESC LIMIT 1`,
  );

interface Undecided {
  readonly label: string;
  readonly day: Day;
  readonly legal_form: string | null;
  readonly balances: readonly { readonly account: string; readonly amount: number }[];
}

/** The oldest result that its owners have still to decide on, as the plan proposes it. */
async function allocationToDecide(tx: Reader): Promise<ProposedEntry | undefined> {
  const found = await tx.first<Undecided>(
    `SELECT former.metadata->>'label' AS label, least(exercise.end_date, current_date) AS day,
       (SELECT legal_form FROM company), balances
     FROM period exercise
     JOIN period former ON former.type = 'EXERCICE' AND former.end_date = exercise.start_date - 1
     CROSS JOIN LATERAL (
       SELECT jsonb_agg(jsonb_build_object('account', account, 'amount', amount)) AS balances,
         sum(amount) FILTER (WHERE account LIKE '12%') AS result
       FROM (
         SELECT min(account_code) AS account, sum(debit - credit) AS amount
         FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
         WHERE exercise_id = exercise.id AND decision <> 'REJECTED'
           AND (account_code LIKE '10%' OR account_code LIKE '11%' OR account_code LIKE '12%')
         GROUP BY rtrim(account_code, '0')) AS held) AS equity
     WHERE exercise.type = 'EXERCICE' AND exercise.stage = 'open' AND result <> 0
     ORDER BY exercise.start_date LIMIT 1`,
  );
  if (!found) return undefined;
  const { balances, legal_form, label, day } = found;
  const reserve = legalReserve(balances, legal_form);
  return allocationEntry(balances, { reserve, form: legal_form }, { label }, day);
}
