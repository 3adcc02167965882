/*
 * Finds from when until when the company owes contributions and tax for staff, and which payments
 * to the funds are the manager's own. loadStaff reads this from payslips, entries taken over and
 * the settings; employerOf then narrows it to one day and one set of company facts, which gives
 * the Employer that the entry rules work with. employerTies goes the other way: from what was
 * changed it selects the documents whose entries rest on these answers.
 */
import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { isTakenOver } from "../core/taken-over";
import { inWork, type TiesOf } from "../core/ties";
import type { CompanyFacts } from "../pieces/company-facts";
import { type Day, startOfMonth } from "../records/days";
import { toCents } from "../records/money";
import { isOfFormerBooks } from "../records/pieces";
import { type Employer, paymentKey } from "./rules/employer";

/**
 * Staff whom another program paid: tax was withheld from their wages (4421), or contributions (431).
 * A manager who pays his own has neither.
 */
const formerWages = `
  SELECT entry_date AS day FROM journal_entry_header header
  JOIN journal_entry_line line ON header_id = header.id
  WHERE ${isTakenOver} AND decision <> 'REJECTED'
    AND (account_code LIKE '431%' OR account_code LIKE '4421%') AND credit > 0
    AND (account_code LIKE '4421%' OR EXISTS (SELECT FROM journal_entry_line wages
      WHERE wages.header_id = header.id AND wages.debit > 0 AND wages.account_code ~ '^(421|641)'))`;

/**
 * Holds whatever the day is; employerOf uses up the last day and does not hand it on.
 */
interface Staff extends Pick<Employer, "since" | "ownPayments"> {
  /** Until then contributions for them were paid; none while there are some. */
  readonly until: Day | undefined;
}

export async function loadStaff(tx: Reader, company: CompanyFacts | undefined): Promise<Staff> {
  // Staff until 15 May: the quarter began on 1 April, four months later is 1 August, less a day
  // gives 31 July. The condition wants 1 June to be later than the last wages found, so a payslip
  // of June leaves until null. max(day) belongs to the outer query and spans payslips and former
  // wages alike.
  const found = await tx.first<{ first_wages: Day | null; until: Day | null }>(
    `SELECT min(day) AS first_wages,
       -- Funds are paid by the month after a quarter. Who gets a payslip later was hired anew.
       (SELECT (date_trunc('quarter', salaries_jusqu_au) + interval '4 months')::date - 1
        FROM fiscal_settings WHERE date_trunc('month', salaries_jusqu_au) + interval '1 month' > max(day)) AS until
     FROM (
       SELECT doc_date AS day FROM document
       WHERE nature = 'BULLETIN_PAIE' AND (counts(document) OR stage = 'reversed')
       UNION ALL ${formerWages}) AS paid`,
  );
  const since = found?.first_wages ? startOfMonth(found.first_wages) : undefined;
  // Former regimes count too: a manager who was self-employed once may have left approved
  // payments. Without company facts this is undefined and the query below is spared.
  const selfEmployed = company && [company, ...company.formerRegimes].some(isSelfEmployed);
  // Payments to URSSAF are told apart (431, 646) only where staff and a self-employed manager both owe some.
  const own =
    since && selfEmployed
      ? await tx.all<{ label: string; amount: number }>(
          `SELECT DISTINCT txn.label, txn.amount FROM journal_entry_line
           JOIN standing_entries() header ON header.id = header_id
           JOIN bank_transaction txn ON txn.id = source_txn_id
           WHERE account_code = $1 AND decision = 'APPROVED'`,
          [accounts.managerContributions],
        )
      : [];
  // Payments of the same label and sum share one key, so they are not told apart here.
  const ownPayments = own.map(({ label, amount }) => paymentKey(label, toCents(amount)));
  return { since, until: found?.until ?? undefined, ownPayments: new Set(ownPayments) };
}

type Insured = Pick<CompanyFacts, "soleTrader" | "insuresManager">;

const isSelfEmployed = ({ soleTrader, insuresManager }: Insured) => soleTrader || insuresManager;

/**
 * The last day still counts: with until on 31 July, a payment of that day keeps since, one of 1
 * August has none. Without a day since stays. Former regimes are not looked at here, so the facts
 * passed in must be those that hold on the day.
 */
export const employerOf = (
  { since, until, ownPayments }: Staff,
  company: Insured | undefined,
  day: Day | undefined,
): Employer => ({
  since: until && day && day > until ? undefined : since,
  ownPayments,
  soleTrader: company?.soleTrader ?? false,
  selfEmployed: company !== undefined && isSelfEmployed(company),
});

const tellsWages = (nature: unknown) =>
  nature === "BULLETIN_PAIE" || nature === "OPENING_BALANCES" || isOfFormerBooks(nature);

export const employerTies: TiesOf = (changed) => [
  // Wages owe contributions and tax.
  [
    changed.in("document").values("nature").filter(tellsWages),
    `SELECT document_id FROM journal_entry_header header
     JOIN bank_transaction txn ON txn.id = source_txn_id
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id
     WHERE cardinality($::text[]) > 0 AND header.decision = 'PENDING'
       AND item.metadata->>'direct_category' IN (
         'indemnites_journalieres', 'pas_salaries', 'prelevement_obligatoire', 'urssaf')
     UNION SELECT id FROM document WHERE nature = 'AVIS_FISCAL' AND ${inWork}`,
  ],
  // Of two payments to the funds (URSSAF) the same sum is the manager's own, once one was approved as such.
  [
    changed.values("source_txn_id"),
    `SELECT txn.document_id FROM bank_transaction approved JOIN bank_transaction txn USING (amount)
     JOIN journal_entry_header header ON source_txn_id = txn.id AND header.decision = 'PENDING'
     JOIN reconciliation_group recon ON recon.txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id
     WHERE approved.id = ANY ($) AND item.metadata->>'direct_category' = 'urssaf'`,
  ],
];
