/*
 * Turns the code of a manual entry's kind into the defaults that the entry starts from. The label
 * and usual accounts come from one database row, and an unknown code gives empty defaults. Stock
 * kinds leave early with the goods to count; the others go on, with the partner account swapped
 * for the one that ownerAccount picks for the company. Allocating a result then adds a whole
 * proposed entry, and ending an invoice adds its lines. Nothing is written: each query goes
 * through the Reader that is passed in.
 */
import { accounts, ownerAccount } from "../core/accounts";
import type { Reader } from "../core/database";
import { loadCompany } from "../pieces/company-facts";
import type { Day } from "../records/days";
import { stockEntries, stockToCount } from "../records/stock";
import type { ProposedEntry } from "../records/workflow-actions";
import { stockOn } from "./counted-stock";
import { allocationEntry, legalReserve, stockReason, toBeCounted } from "./proposed-entries";
import { isAccrual } from "./written-entry";
import { suggestEnding } from "./written-off";

/** By the kind of an entry that ends an invoice, where the difference goes. */
const endings: Readonly<Record<string, string>> = {
  creance_perdue: "654",
  escompte_accorde: "665",
  escompte_obtenu: "765",
};

/**
 * A document_id may be followed by a space and a party, for a debt of the opening balances. A
 * montant without a document_id changes nothing.
 */
interface Ended {
  readonly document_id?: string | undefined;
  readonly montant?: number | undefined;
}

/** What usually stands in an entry of this kind; its lines where the books tell them. */
export async function suggest(tx: Reader, type: string, { document_id, montant }: Ended = {}) {
  const kind = await tx.first<{ label: string; debit: string | null; credit: string | null }>(
    `SELECT label, account_code AS debit, counter_account_code AS credit
     FROM ref_fiscal_category WHERE category_type = 'type_od' AND code = $1`,
    [type],
  );
  if (!kind) return { defaults: {} };
  const { label, debit, credit } = kind;
  // Returns before the accounts are used, so those in the row of a stock kind never reach its
  // defaults.
  if (stockEntries.includes(type))
    return { defaults: { label, ...(await stockDefaults(tx, type)) } };
  const owner = ownerAccount(await loadCompany(tx));
  const ours = (account: string) => (account === accounts.partner ? owner : account);
  const entry = type === "affectation_resultat" ? await allocationToDecide(tx) : undefined;
  const result = endings[type];
  // A montant below what is left ends that part; none, zero or a larger one ends all of it. With
  // several debts under one id and no party named, suggestEnding gives undefined and the key
  // lignes is left out.
  const lignes =
    document_id && result
      ? await suggestEnding(tx, document_id, { result, part: montant })
      : undefined;
  return {
    defaults: {
      // "Autre" would only stand before what the user types.
      ...(type !== "autre" && { label }),
      ...(debit && { compte_debit: ours(debit) }),
      ...(credit && { compte_credit: ours(credit) }),
      ...(isAccrual(type) && { needs_reversal: true }),
    },
    ...(entry && { entry }),
    ...(lignes && { lignes }),
  };
}

/** Kinds to count, whose worth somebody has to tell: in the year that is to be closed next. */
async function stockDefaults(tx: Reader, type: string) {
  // A running exercise is cut at today: one that ends on 31 December gives 30 June as "last" when
  // asked on 30 June.
  const exercise = await tx.first<{ first: Day; last: Day }>(
    `SELECT start_date AS first, least(end_date, current_date) AS last FROM period
     WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally AND end_date >= work_begins()
     ORDER BY start_date LIMIT 1`,
  );
  if (!exercise) return { justification: stockReason, stock: toBeCounted([]) };
  const { first, last } = exercise;
  // Only the date depends on the kind: the goods to count are looked up as of the last day, for
  // the opening stock too.
  return {
    date_piece: type === "stock_depart" ? first : last,
    justification: stockReason,
    stock: toBeCounted(stockToCount(await stockOn(tx, last))),
  };
}

/**
 * Amounts are debit minus credit, so a profit on a 12 account is negative; "opened" is the share
 * booked in journal AN.
 */
interface Undecided {
  readonly label: string;
  readonly day: Day;
  readonly legal_form: string | null;
  readonly balances: readonly {
    readonly account: string;
    readonly amount: number;
    readonly opened: number;
  }[];
}

/** The oldest result that its owners have still to decide on, as the plan proposes it. */
async function allocationToDecide(tx: Reader): Promise<ProposedEntry | undefined> {
  // Accounts are grouped without their trailing zeros, so 120 and 120000 make one balance. An
  // exercise with nothing on 12 accounts has a null result, which "result <> 0" drops just like
  // zero.
  const found = await tx.first<Undecided>(
    `SELECT coalesce(former.metadata->>'label', 'Exercice ' || extract(year FROM exercise.start_date - 1)) AS label, least(exercise.end_date, current_date) AS day,
       (SELECT legal_form FROM company), balances
     FROM period exercise
     LEFT JOIN period former ON former.type = 'EXERCICE' AND former.end_date = exercise.start_date - 1
     CROSS JOIN LATERAL (
       SELECT jsonb_agg(jsonb_build_object('account', account, 'amount', amount, 'opened', opened)) AS balances,
         sum(amount) FILTER (WHERE account LIKE '12%') AS result
       FROM (
         SELECT min(account_code) AS account, sum(debit - credit) AS amount,
           coalesce(sum(debit - credit) FILTER (WHERE journal_code = 'AN'), 0) AS opened
         FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
         WHERE exercise_id = exercise.id AND decision <> 'REJECTED'
           AND (account_code LIKE '10%' OR account_code LIKE '11%' OR account_code LIKE '12%')
         GROUP BY rtrim(account_code, '0')) AS held) AS equity
     WHERE exercise.type = 'EXERCICE' AND exercise.stage = 'open' AND result <> 0 AND NOT is_sole_trader()
       -- Balances from amid an exercise may hold its own result so far.
       AND (former.id IS NOT NULL OR books_begin() <= exercise.start_date)
     ORDER BY exercise.start_date LIMIT 1`,
  );
  if (!found) return undefined;
  const { balances, legal_form, label, day } = found;
  const reserve = legalReserve(balances, legal_form);
  return allocationEntry(balances, { reserve, form: legal_form }, { label }, day);
}
