/*
 * Reads from the database what another accounting program left open, and the VAT that waits for
 * its payment, for the rules that tell how much of it a payment makes due. loadFormerBooks joins
 * the open debts, each with the waiting VAT of its entry, to the payments matched here, and uses
 * the sum from waitingVat to leave out VAT that was declared before. vatOfUnpaid takes the same
 * way for a debt that is given up, by treating it as one more payment. The database holds euros
 * and the rules count in cents, so amounts are converted on the way in and out. Nothing is
 * written.
 */
import { accounts, billedAccounts, unbilledVat } from "../core/accounts";
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Day } from "../records/days";
import type { VatPart } from "../records/given-up";
import { abs, type Cents, toCents, toEuros } from "../records/money";
import { debit } from "./rules/entry";
import {
  dueLater,
  type FormerBooks,
  type FormerPayment,
  openingDebts,
  vatOfFormerDebt,
  type WaitingVat,
  withoutDeclared,
} from "./rules/former-debts";

/** Entries of another program have no piece here. */
export const formerEntry = `source_doc_id IS NULL AND source_txn_id IS NULL
  AND header.id NOT IN (SELECT repeated_balances())`;

/** Where somebody entered its opening balances by hand, the file settles what stands in them. */
const beginning = `reversal_of_header_id IS NULL AND NOT ${isReversed("header.id")}
  AND source_doc_id IN (SELECT id FROM document WHERE nature = 'OPENING_BALANCES')`;

/** Some programs keep VAT that waits for a payment with that of what isn't billed yet. */
const waitingAccounts = [accounts.vatWaiting, ...Object.values(unbilledVat)]
  .map((account) => `'${account}'`)
  .join(", ");

/** VAT that these entries left on 4458, where it waits for the payment of its bills. */
export async function waitingVat(
  tx: Reader,
  entries: string,
  values: readonly unknown[] = [],
): Promise<WaitingVat> {
  // The lines beside it tell the side of the VAT: with 41 or 4457 it is of a sale, with 40 or 4456
  // of a purchase. A bill that credits 200 and a payment that debits 100 leave 100 owed. Both
  // sides are summed apart, so that VAT owed doesn't cancel out deductible VAT. The given
  // condition may name header and line, and its placeholders start at $1.
  const held = await tx.first<{ owed: number; deductible: number }>(
    `SELECT coalesce(sum(credit - debit) FILTER (WHERE is_sale), 0) AS owed,
       coalesce(sum(debit - credit) FILTER (WHERE NOT is_sale), 0) AS deductible
     FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
     CROSS JOIN LATERAL (
       SELECT bool_or(account_code ~ '^(41|4457)') AS sells, bool_or(account_code ~ '^(40|4456)') AS buys
       FROM journal_entry_line WHERE header_id = header.id) AS beside
     -- Balances hold both sides, and so may a month's entry that brings all of it due.
     CROSS JOIN LATERAL (SELECT CASE WHEN journal_code = 'AN' THEN credit > 0
       WHEN sells <> buys THEN sells ELSE debit > 0 END AS is_sale) AS side
     WHERE account_code = '${accounts.vatWaiting}' AND decision = 'APPROVED' AND (${entries})`,
    values,
  );
  return { owed: toCents(held?.owed ?? 0), deductible: toCents(held?.deductible ?? 0) };
}

/**
 * One account of one party within one entry. Amounts are in euros, and above zero where the party
 * owes.
 */
interface OwedRow {
  readonly is_former: boolean;
  readonly account: string;
  readonly party: string;
  readonly amount: number;
  /**
   * What the entry holds on the same side, for all parties together: where one owes 600 and
   * another 1800, both rows have a total of 2400 and 2 debtors, so that the VAT they share can be
   * divided.
   */
  readonly total: number;
  readonly debtors: number;
  readonly waiting: readonly { account: string; amount: number; rate: number | null }[];
}

/**
 * What another program's entries left open with third parties for whom VAT waits or waited, and what was
 * paid of it here.
 */
export async function loadFormerBooks(tx: Reader, until: Day = "infinity"): Promise<FormerBooks> {
  // Settled debts are dropped only after the totals are taken. If the 1800 beside a debt of 600 is
  // already paid, the total stays 2400, and of 400 of VAT the 600 still gets 100, not all of it.
  // Only VAT of the opposite sign is attached, as a bill debits its client and credits the VAT.
  const owed = await tx.all<OwedRow>(
    `WITH written AS (
       SELECT header.id AS entry, source_doc_id IS NULL AS is_former, entry_date,
         account_code AS account, third_party_id AS party,
         sum(debit - credit) AS amount, bool_and(EXISTS (
           SELECT 1 FROM lettering_item item JOIN lettering_group lettered ON lettered.id = group_id
           WHERE entry_line_id = line.id AND is_balanced
             -- What was paid here was open there, and so was what a later year's opening balances repeat.
             AND NOT EXISTS (
               SELECT 1 FROM lettering_item other
               JOIN journal_entry_line paid ON paid.id = other.entry_line_id
               JOIN journal_entry_header payment ON payment.id = paid.header_id
               WHERE other.group_id = lettered.id AND (source_txn_id IS NOT NULL
                 OR payment.id IN (SELECT repeated_balances()))))) AS settled
       FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
       WHERE (${formerEntry} OR ${beginning}) AND decision = 'APPROVED'
         AND account_code ~ '${billedAccounts}' AND third_party_id IN (
           SELECT debt.third_party_id FROM journal_entry_line vat
           JOIN journal_entry_line debt USING (header_id) WHERE vat.account_code IN (${waitingAccounts}))
       GROUP BY header.id, account_code, third_party_id
     ), shared AS (
       SELECT *, sum(amount) OVER side AS total, count(*) OVER side AS debtors FROM written
       WINDOW side AS (PARTITION BY entry, left(account, 2), sign(amount)))
     SELECT is_former, account, party, amount, total, debtors::int, coalesce((
         SELECT jsonb_agg(jsonb_build_object('account', account_code, 'amount', debit - credit,
           'rate', charged_rate(entry, credit - debit)) ORDER BY line_no)
         FROM journal_entry_line
         -- Beside bills that are only awaited it is theirs.
         WHERE header_id = entry AND account_code IN (${waitingAccounts})
           AND (account_code = '${accounts.vatWaiting}' OR NOT EXISTS (
             SELECT FROM journal_entry_line awaited
             WHERE awaited.header_id = entry AND awaited.account_code LIKE left(account, 2) || '8%'))
           AND sign(debit - credit) = -sign(amount)), '[]') AS waiting
     FROM shared WHERE NOT settled AND amount <> 0 ORDER BY entry_date, entry`,
  );
  const lines = owed.map(({ is_former, account, party, waiting, debtors, ...sums }) => {
    const amount = toCents(sums.amount);
    const vat = waiting.map((one) => ({ ...one, amount: toCents(one.amount) }));
    const total = toCents(sums.total);
    return {
      is_former,
      account,
      party,
      amount,
      due: dueLater({ account, amount, total, debtors, waiting: vat }),
      waitsOn: waiting[0]?.account ?? "",
    };
  });
  // Both kinds of entries are added up, since the file may bring due what only the opening
  // balances hold.
  const held = await waitingVat(tx, `${formerEntry} OR ${beginning}`);
  // The lines of the opening balances go out last: the held sum includes their VAT, so
  // withoutDeclared needs them beside those of the file. The day limits the payments only; debts
  // are loaded whatever their date.
  return {
    lines: withoutDeclared(lines, held).filter(({ is_former }) => is_former),
    payments: await loadFormerPayments(tx, "nature LIKE 'FEC_%' AND value_date <= $1", [until]),
  };
}

/** What was paid here of the debts that these pieces stand for. */
export async function loadFormerPayments(
  tx: Reader,
  pieces: string,
  values: readonly unknown[],
): Promise<FormerPayment[]> {
  // An item's amount has no sign, so the movement gives it: a client's 1100 that bounces counts as
  // -1100. Without a named party, the line on 40 or 41 with the same amount tells it. A payment
  // whose entry was reversed still counts, but has only what its item names. Approved payments
  // come before those that still wait for approval.
  const paid = await tx.all<Omit<FormerPayment, "moved"> & { readonly moved: number }>(
    // Where nobody said which debt it was, the payment's entry does.
    `SELECT item.id AS item, item.amount * sign(txn.amount) AS moved,
       coalesce(item.metadata->>'third_party_id', entry.party) AS party,
       coalesce(item.metadata->>'account', entry.account) AS account
     FROM reconciliation_item item JOIN document ON document.id = doc_id
     JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id
     LEFT JOIN journal_entry_header header
       ON header.id = txn.header_id AND NOT ${isReversed("header.id")}
     LEFT JOIN LATERAL (
       SELECT line.third_party_id AS party, account_code AS account FROM journal_entry_line line
       WHERE header_id = header.id AND account_code ~ '^4[01]' AND debit + credit = item.amount
         AND line.third_party_id = coalesce(item.metadata->>'third_party_id', line.third_party_id)
       LIMIT 1) AS entry ON true
     WHERE ${pieces}
     ORDER BY approved_at NULLS LAST, value_date, item.id`,
    values,
  );
  return paid.map(({ moved, ...payment }) => ({ ...payment, moved: toCents(moved) }));
}

/** A part of a debt of before the books that nobody pays. */
interface Unpaid {
  /** The opening balances or the file that hold it. */
  readonly id: string;
  readonly party: string | null;
  readonly account: string;
  /** Above zero for money that would have come in. */
  readonly moved: Cents;
}

/** The VAT that waited for it, by account: a payment would have made it due. */
export async function vatOfUnpaid(
  tx: Reader,
  { id, ...debt }: Unpaid,
): Promise<readonly VatPart[]> {
  // The part that nobody pays is put as a payment, so that the same rules find its VAT.
  const own = { ...debt, item: "" };
  // Entries of an imported file have no source document, so this finds lines only for opening
  // balances. Those awaiting approval count as well, unlike in loadFormerBooks.
  const opening = await tx.all<{ account: string; party: string; label: string; amount: number }>(
    `SELECT account_code AS account, third_party_id AS party, line.label, debit - credit AS amount
     FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
     WHERE source_doc_id = $1 AND decision <> 'REJECTED' AND NOT ${isReversed("header.id")}
     ORDER BY line_no`,
    [id],
  );
  const written = opening.map(({ account, party, label, amount }) =>
    debit(account, toCents(amount), { thirdPartyId: party, label }),
  );
  // Opening balances are set against payments of that document alone, a file against the payments
  // of all imported files.
  const { lines, payments } =
    opening.length > 0
      ? {
          lines: openingDebts(written),
          payments: await loadFormerPayments(tx, "doc_id = $1", [id]),
        }
      : await loadFormerBooks(tx);
  // It comes last, after what was really paid.
  const due = vatOfFormerDebt({ lines, payments: [...payments, own] }, own);
  // The result also has the accounts where VAT would become due; only the waiting side is kept,
  // without its sign. Of 4458 150 with 44571 -100 and -50, the 150 remains.
  return due.flatMap(({ account, amount }) =>
    account.startsWith(accounts.vatWaiting) ? { account, amount: toEuros(abs(amount)) } : [],
  );
}
