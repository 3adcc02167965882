/*
 * Collects the reconciliation groups that touch a document and shapes each into one nested record.
 * The groups must come first, because their ids and clearing documents drive the three further
 * loads: items, booked entries and clearing lines. Those results are keyed by id, so the final
 * mapping only looks things up and keeps the order of the first query.
 */
import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { isReversible } from "../entries/reverse";
import { groupBy } from "../records/group";
import { loadLinesOfPieces } from "./entries";

/**
 * Nearly all is nullable: a group may have no transaction, hence no statement or account, and a
 * clearing document joins only when it counts.
 */
interface GroupRow {
  readonly id: string;
  readonly txn_id: string | null;
  readonly txn_date: string | null;
  readonly txn_label: string | null;
  readonly txn_amount: number | null;
  readonly txn_reference: string | null;
  readonly statement_id: string | null;
  readonly statement_label: string | null;
  readonly bank_account_id: string | null;
  readonly bank_name: string | null;
  readonly iban: string | null;
  readonly clearing_doc_id: string | null;
  readonly clearing_nature: string | null;
  readonly clearing_stage: string | null;
  readonly clearing_blockings: readonly unknown[] | null;
}

/** The settlements of a piece; for a statement those of all its movements. */
export async function loadReconciliations(tx: Reader, documentId: string) {
  // Three ways lead to a group: an item for the document, its id as a key in on_account, or a
  // movement of the statement. UNION drops repeats, so a group found twice appears once. Groups
  // without a transaction have no value_date and sort last. The test counts(clearing) stands in
  // the join and not in WHERE: a clearing document that fails it leaves null columns, while the
  // group itself stays.
  const groups = await tx.all<GroupRow>(
    `SELECT recon.id, recon.txn_id, recon.source_kind, recon.decision, recon.metadata,
       clearing.id AS clearing_doc_id, recon.adjustment_doc_id,
       txn.value_date AS txn_date, txn.label AS txn_label, txn.amount AS txn_amount,
       txn.reference AS txn_reference, statement.id AS statement_id,
       coalesce(statement.label, file.filename) AS statement_label,
       account.id AS bank_account_id, account.bank_name, account.iban,
       (SELECT CASE WHEN other.id = account.id THEN 'même compte'
          ELSE coalesce(other.bank_name, other.label) END FROM bank_transaction paired
        JOIN bank_account other ON other.id = paired.bank_account_id
        WHERE paired.id = recon.metadata->>'paired_txn_id') AS paired_bank,
       CASE WHEN is_sole_trader() THEN '108' ELSE '455' END AS owner_account,
       clearing.nature AS clearing_nature, clearing.stage AS clearing_stage,
       clearing.blocking_reasons AS clearing_blockings
     FROM reconciliation_group recon
     LEFT JOIN bank_transaction txn ON txn.id = recon.txn_id
     LEFT JOIN document statement ON statement.id = txn.document_id
     LEFT JOIN source_file file ON file.id = statement.source_file_id
     LEFT JOIN bank_account account ON account.id = txn.bank_account_id
     LEFT JOIN document clearing ON clearing.id = recon.clearing_doc_id
       AND counts(clearing)
     WHERE recon.id IN (
       SELECT group_id FROM reconciliation_item WHERE doc_id = $1
       -- Whose sale a till counts, that one's papers were paid for it.
       UNION SELECT id FROM reconciliation_group WHERE metadata ? 'on_account' AND metadata->'on_account' ? $1
       UNION SELECT own.id FROM reconciliation_group own JOIN bank_transaction moved
         ON moved.id = own.txn_id WHERE moved.document_id = $1)
     ORDER BY txn.value_date, recon.created_at, recon.id`,
    [documentId],
  );
  const items = groupBy(
    await loadItems(
      tx,
      groups.map(({ id }) => id),
      documentId,
    ),
    (item) => item.group_id,
  );
  const booked = await loadBooked(
    tx,
    groups.map(({ id }) => id),
  );
  // flatMap drops the groups without a clearing document: the ids a, null, b become a, b.
  const clearingLines = await loadLinesOfPieces(
    tx,
    groups.flatMap(({ clearing_doc_id }) => clearing_doc_id ?? []),
  );
  return groups.map((row) => {
    // What is taken out here reappears nested below or, like bank_account_id, only decides whether
    // an object is built. txn_id and clearing_doc_id are read from row instead, so they stay in
    // group and are returned at the top level too.
    const {
      txn_date,
      txn_label,
      txn_amount,
      txn_reference,
      statement_id,
      statement_label,
      bank_account_id,
      bank_name,
      iban,
      clearing_nature,
      clearing_stage,
      clearing_blockings,
      ...group
    } = row;
    // A missing transaction, account or clearing document gives null rather than an object full of
    // nulls; missing items give an empty list.
    return {
      ...group,
      transaction: row.txn_id && {
        date: txn_date,
        label: txn_label,
        amount: txn_amount,
        reference: txn_reference,
        statement_id,
        statement_label,
      },
      bank_account: bank_account_id && { bank_name, iban },
      items: items.get(row.id) ?? [],
      booked: booked.get(row.id) ?? null,
      clearing_doc: row.clearing_doc_id && {
        id: row.clearing_doc_id,
        nature: clearing_nature,
        stage: clearing_stage,
        blocking_reasons: clearing_blockings ?? [],
        lignes: clearingLines.get(row.clearing_doc_id) ?? [],
      },
    };
  });
}

/** By group the approved entry that rests on it; one on 471, the suspense account, rests on nothing yet. */
async function loadBooked(tx: Reader, groupIds: readonly string[]) {
  // HAVING drops a group whose lines all lie on the waiting or bank accounts: one bank line and
  // one waiting line make bool_and true, while a single line on a supplier account makes it false
  // and keeps the group. Joining the lines repeats each entry, hence DISTINCT: one entry with
  // three lines counts as 1.
  const rows = await tx.all<{ group_id: string; header_id: string; count: number }>(
    `SELECT recon.id AS group_id, count(DISTINCT entry.id)::int AS count,
       coalesce(txn.header_id, recon.metadata->>'entry_id') AS header_id
     FROM reconciliation_group recon LEFT JOIN bank_transaction txn ON txn.id = recon.txn_id
     JOIN (SELECT id, source_txn_id FROM journal_entry_header header WHERE ${isReversible}) entry
       ON entry.source_txn_id = recon.txn_id OR entry.id = recon.metadata->>'entry_id'
     JOIN journal_entry_line line ON line.header_id = entry.id
     WHERE recon.id = ANY ($1) GROUP BY recon.id, txn.header_id
     HAVING NOT bool_and(account_code = $2 OR account_code LIKE $3 || '%')`,
    [groupIds, accounts.waiting, accounts.bank],
  );
  // A group has at most one transaction, so grouping by its header_id as well still yields one row
  // per group, and no key of the Map overwrites another.
  return new Map(rows.map(({ group_id, ...booked }) => [group_id, booked]));
}

/**
 * The label falls back step by step, and this works because string_agg over no rows is null, which
 * lets the third party's name take over, then the document's label, then the file name. A third
 * party named in the item's own metadata goes before the document's.
 */
function loadItems(
  tx: Reader,
  groupIds: readonly string[],
  documentId: string,
): Promise<{ group_id: string }[]> {
  // is_taken_off holds when the movement runs against the document's payment sign: -50 with a sign
  // of 1 gives -50, below zero. NOT gives_back reads the joined column, not the coalesced output,
  // so an item without a payment row gets null there and ends as false.
  return tx.all(
    `SELECT item.id, item.group_id, item_no, item.role, item.amount, item.doc_id,
       -- What a till's paper got for customers' invoices is told by these.
       coalesce((
         SELECT string_agg(piece_name(invoice), ', ' ORDER BY doc_date) FROM document invoice
         WHERE is_of_till(third_party.name) AND recon.metadata ? 'on_account' AND id IN (
           SELECT jsonb_object_keys(recon.metadata->'on_account'))
       ), third_party.name, document.label, file.filename) AS doc_label,
       coalesce(item.doc_id = $2 OR is_of_till(third_party.name) AND recon.metadata->'on_account' ? $2, false)
         AS is_current_document,
       coalesce(payment.gives_back, false) AS gives_back, coalesce(payment.untold, 0) AS untold,
       coalesce(txn.amount * payment_sign(document) < 0 AND NOT gives_back, false) AS is_taken_off,
       item.original_amount, item.original_currency, exchange_rate, item.metadata
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = item.group_id
     LEFT JOIN bank_transaction txn ON txn.id = recon.txn_id
     LEFT JOIN v_doc_payment payment ON payment.id = item.id
     LEFT JOIN document ON document.id = item.doc_id
     -- Former books and opening balances hold the debts of many.
     LEFT JOIN third_party ON third_party.id =
       coalesce(item.metadata->>'third_party_id', document.third_party_id)
     LEFT JOIN source_file file ON file.id = source_file_id
     WHERE item.group_id = ANY ($1) ORDER BY item.group_id, item_no`,
    [groupIds, documentId],
  );
}
