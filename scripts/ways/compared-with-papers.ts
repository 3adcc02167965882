/*
 * Checks the books against a sum of their own sources: papers and payments go to worthOf, and what
 * it finds for each party is compared with the journal lines of that party. Bank accounts are
 * checked likewise, the operations read from statements against the lines on accounts 512, and
 * filed returns must leave no VAT behind. The queries on journal entries share the subselect
 * standing, so they agree on which entries count. comparedWithPapers runs them on one Reader and
 * returns a sentence for each difference, or an empty list.
 */
import type { Reader } from "../../platform/accounting/core/database";
import { type Paper, type Payment, worthOf } from "./arithmetic";

// Tables alone are read here: no view and no function of the books.

/** Entries that stand, without those that hand balances on to the next year. */
const standing = `
  SELECT header.* FROM journal_entry_header header
  WHERE decision <> 'REJECTED' AND reversal_of_header_id IS NULL AND (journal_code <> 'AN' OR source_doc_id IS NOT NULL)
    AND NOT EXISTS (SELECT FROM journal_entry_header back WHERE back.reversal_of_header_id = header.id AND back.decision = 'APPROVED')`;

/** Debts of before are told by one piece for all parties. What a till counts too waits for its answers. */
const papers = `
  SELECT document.id, nature, third_party_id AS party, extract_json AS data, coalesce(document.metadata->'answers', '{}') AS answers,
    CASE WHEN stage = 'reversed' THEN 'taken back'
      WHEN stage <> 'rejected' AND EXISTS (SELECT FROM (${standing}) AS entry WHERE source_doc_id = document.id) THEN 'counts'
      ELSE 'waits' END AS state
  FROM document JOIN source_file file ON file.id = source_file_id
  WHERE nature ~ '^(FACTURE|AVOIR|ACOMPTE)_' AND third_party_id IS NOT NULL AND stage NOT IN ('draft', 'cancelled')
    AND (stage <> 'rejected' OR document.metadata->'answers' ?| '{invoices_counted,deposits_counted,sold_at_till}')
  UNION ALL
  SELECT document.id || ' ' || party.id, CASE WHEN line->>'compte' = '401' THEN 'FACTURE_FOURNISSEUR' WHEN (line->>'credit')::numeric > 0 THEN 'AVOIR_CLIENT' ELSE 'FACTURE_CLIENT' END, party.id,
    jsonb_build_object('montants', jsonb_build_object('ttc', (line->>'debit')::numeric + (line->>'credit')::numeric, 'detail_ht', '[]'::jsonb)),
    '{}', CASE stage WHEN 'reversed' THEN 'taken back' WHEN 'done' THEN 'counts' ELSE 'waits' END
  FROM document JOIN source_file file ON file.id = source_file_id
  CROSS JOIN jsonb_array_elements(extract_json->'lignes') AS line JOIN third_party party ON party.name = line->>'tiers_name'
  WHERE nature = 'OPENING_BALANCES' AND stage NOT IN ('draft', 'rejected', 'cancelled')`;

/**
 * The left join keeps groups without a bank movement, whose moved is then null; only entry_id can
 * show that these are booked, and they are never pending. concat_ws skips nulls, so paper is the
 * bare document id or, where the item names a party, both ids with a space between, the same key
 * that papers builds for opening balances. If one of the two changes alone, worthOf no longer
 * finds the paper.
 */
const payments = `
  SELECT txn.amount AS moved,
    NOT EXISTS (SELECT FROM (${standing}) AS entry WHERE source_txn_id = txn_id OR entry.id = recon.metadata->>'entry_id') AS waits,
    EXISTS (SELECT FROM (${standing}) AS entry WHERE source_txn_id = txn_id AND decision = 'PENDING') AS pending, (
    SELECT jsonb_agg(jsonb_build_object('role', role, 'amount', amount,
      'paper', concat_ws(' ', doc_id, metadata->>'third_party_id')) ORDER BY item_no)
    FROM reconciliation_item WHERE group_id = recon.id) AS parts
  FROM reconciliation_group recon LEFT JOIN bank_transaction txn ON txn.id = txn_id`;

/**
 * Suppliers are on 401 and 404, customers on 411. Debit less credit gives the sign that worthOf
 * uses: an unpaid sale of 120 comes to 120, an unpaid bill of 120 to -120.
 */
const owed = `
  SELECT third_party_id AS party, sum(debit - credit) AS amount
  FROM journal_entry_line JOIN (${standing}) AS entry ON entry.id = header_id
  WHERE account_code ~ '^4(01|04|11)' AND third_party_id IS NOT NULL GROUP BY third_party_id`;

/**
 * The VAT of each entry, and whose it is. Returns settle what was due before. A payment of days whose return was filed
 * brings its VAT along once it is approved.
 */
const vat = `
  SELECT ARRAY(
    SELECT DISTINCT coalesce(item.metadata->>'third_party_id', piece.third_party_id)
    FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id JOIN document piece ON piece.id = doc_id
    WHERE txn_id = entry.source_txn_id OR recon.metadata->>'entry_id' = entry.id
      OR entry.source_doc_id IN (clearing_doc_id, adjustment_doc_id)
    UNION
    SELECT piece.third_party_id FROM document own JOIN document piece ON piece.id IN (own.id, own.metadata->>'brings_due')
    WHERE own.id = entry.source_doc_id AND piece.third_party_id IS NOT NULL) AS parties, amount,
    source_txn_id IS NOT NULL AND decision = 'PENDING' AND basis IS NULL AS lacks_vat
  FROM (
    SELECT header_id, coalesce(sum(credit - debit) FILTER (WHERE account_code ~ '^445(71|66|62)'), 0) AS amount
    FROM journal_entry_line GROUP BY header_id) AS line
  JOIN (${standing}) AS entry ON entry.id = header_id
  WHERE NOT EXISTS (SELECT FROM document WHERE id = entry.source_doc_id AND metadata ? 'settles')`;

/** What the accounts of the bank hold of its movements, and what its papers say of these. */
const held = `
  SELECT bank_account_id AS account, sum(debit - credit) AS amount
  FROM journal_entry_line JOIN (${standing}) AS entry ON entry.id = header_id
  LEFT JOIN document ON document.id = source_doc_id
  WHERE account_code LIKE '512%' AND nature IS DISTINCT FROM 'OPENING_BALANCES' GROUP BY bank_account_id`;
/**
 * The amount is taken from the statement's operation at extract_index, not from the transaction,
 * so a movement that was stored with another amount shows up. DEBIT on a statement is money that
 * went out and gets a minus, whereas a debit in the books adds to the account. Movements without a
 * standing entry are left out, as held has nothing for them.
 */
const moved = `
  SELECT bank_account_id AS account,
    sum(CASE operation->>'sens' WHEN 'DEBIT' THEN -1 ELSE 1 END * (operation->>'montant')::numeric) AS amount
  FROM bank_transaction txn JOIN document statement ON statement.id = document_id JOIN source_file file ON file.id = source_file_id
  CROSS JOIN LATERAL (SELECT extract_json->'operations'->extract_index AS operation) AS paper
  WHERE EXISTS (SELECT FROM (${standing}) AS entry WHERE source_txn_id = txn.id) GROUP BY bank_account_id`;

/** A return that was filed settles all VAT of its days, once that was approved. What a closed year hands on was there already. */
const unsettled = `
  SELECT metadata->>'label' AS period, sum(debit - credit) AS amount
  FROM (SELECT DISTINCT ON (period_id) period_id, state FROM fiscal_declaration
    WHERE form_code = 'CA3' AND state <> 'ARCHIVED' ORDER BY period_id, created_at DESC, id DESC) AS filed
  JOIN period ON period.id = period_id
  JOIN (${standing}) AS entry ON entry_date BETWEEN start_date AND end_date AND decision = 'APPROVED'
  JOIN journal_entry_line ON header_id = entry.id AND account_code ~ '^445(2|62|66|71)'
  WHERE state IN ('SUBMITTED', 'RECTIFIED') AND (SELECT bool_and(own.decision = 'APPROVED')
    FROM document JOIN (${standing}) AS own ON own.source_doc_id = document.id WHERE document.metadata->>'settles' = period_id)
  GROUP BY period.id HAVING sum(debit - credit) <> 0`;

/**
 * A row of the query vat, one for each entry. The amount is in euros, credit less debit, so VAT on
 * sales is positive and VAT that comes back is negative. An entry without lines on the VAT
 * accounts still has its row, with 0.
 */
interface Taxed {
  readonly parties: readonly string[];
  readonly amount: number;
  readonly lacks_vat: boolean;
}

/**
 * Serves three queries: owed fills the party, held and moved fill the account, and the other field
 * is then undefined.
 */
interface Sum {
  readonly party: string;
  readonly account: string;
  readonly amount: number;
}

const euros = (cents: number) => (cents / 100).toFixed(2);

/** Where the books hold something else than papers, answers and money come to. */
export async function comparedWithPapers(tx: Reader): Promise<readonly string[]> {
  const worth = worthOf(await tx.all<Paper>(papers), await tx.all<Payment>(payments));
  const owes = new Map((await tx.all<Sum>(owed)).map((one) => [one.party, one.amount]));
  const taxed = await tx.all<Taxed>(vat);
  const names = await tx.all<{ id: string; name: string }>("SELECT id, name FROM third_party");
  const differences: string[] = [];
  const compare = (what: string, expected: number, found: number) => {
    // What is expected comes in cents, what was found in euros. Less than 5 cents apart counts as
    // equal: 12000 against 120.04 passes, against 119.9 it is reported.
    if (Math.abs(found * 100 - expected) < 5) return;
    differences.push(`${what}: ${euros(expected)} by papers and money, ${found} in the books`);
  };
  // A party that worthOf left out isn't compared at all, whatever the books hold for it.
  for (const [party, { owed, vat }] of worth) {
    const name = names.find(({ id }) => id === party)?.name ?? party;
    // A party without lines on these accounts counts as 0, so a debt that is missing from the
    // books is reported.
    compare(`${name} owes`, owed, owes.get(party) ?? 0);
    const own = taxed.filter(({ parties }) => parties.includes(party));
    // A movement that pays two parties doesn't tell whose VAT it brings.
    const isUnclear = own.some(({ parties, lacks_vat }) => parties.length > 1 || lacks_vat);
    // What is owed has been compared by now, so only the VAT is passed over.
    if (vat === undefined || isUnclear) continue;
    // Without entries this is 0, which reports VAT that the papers call for and the books lack.
    const due = own.reduce((sum, { amount }) => sum + amount, 0);
    compare(`VAT of ${name}`, vat, due);
  }
  const balances = new Map((await tx.all<Sum>(held)).map((one) => [one.account, one.amount]));
  // Both sums are in euros, and compare wants the expected one in cents. Only accounts with a
  // booked movement come up here.
  for (const { account, amount } of await tx.all<Sum>(moved)) {
    compare(`Account ${account}`, amount * 100, balances.get(account) ?? 0);
  }
  // The query returns just the periods whose sum isn't 0, so each row is a difference already and
  // the tolerance of compare doesn't apply.
  for (const { period, amount } of await tx.all<{ period: string; amount: number }>(unsettled)) {
    differences.push(`${period}: ${amount} of its VAT are left once its return was filed`);
  }
  return differences;
}
