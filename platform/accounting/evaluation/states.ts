/*
 * Reads in one query what is stored of many documents and what hangs on each, and hands it out by
 * id. Entries are gathered per document, reversed ones are left out, and the rest is counted by
 * decision. The same counts decide whether the accounting section is filled, so a piece whose
 * entries were all reversed appears without it.
 */
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Stage } from "../pieces/facts";
import type { EntryCounts } from "../pieces/progress";
import type { Blocking, BlockingSection } from "../records/blockings";
import { unreadyStages } from "../records/stages";

/** What is stored of a piece, and what hangs on it. */
export interface PieceState {
  readonly id: string;
  readonly stage: Stage;
  readonly blocking_reasons: readonly Blocking[] | null;
  readonly sections: unknown;
  /** Of a statement those of its movements; reversed ones no longer count. */
  readonly entries: EntryCounts;
  /** They take back or correct other entries, and there is nothing else behind them. */
  readonly follows: boolean;
  /** The piece that it follows from has no entries yet. */
  readonly parent_unposted: boolean;
  /**
   * Sections for which something is stored. In the query a `CASE` without a match gives null, and
   * `array_remove` takes the nulls out, so a piece with nothing has an empty list.
   */
  readonly filled: readonly BlockingSection[];
}

/**
 * An id without a document is missing from the map, and one given twice has a single state.
 */
export async function loadStates(
  tx: Reader,
  ids: readonly string[],
): Promise<ReadonlyMap<string, PieceState>> {
  // `UNION` rather than `UNION ALL` keeps an entry that belongs to both the document and one of
  // its movements from counting twice; the header's id in each row keeps different entries apart.
  // Without entries the counts are 0 but `bool_and` is null, hence the `coalesce` to false. One
  // entry that neither reverses another nor comes from a movement is enough to make `follows`
  // false, and only pieces of nature OD can have it true.
  const states = await tx.all<PieceState>(
    `SELECT document.id, stage, blocking_reasons, sections, to_jsonb(entries) - 'follows' AS entries,
       nature = 'OD' AND coalesce(follows, false) AS follows,
       EXISTS (SELECT 1 FROM document_link JOIN document parent ON parent.id = parent_id
               WHERE child_id = document.id AND kind IN ('CLEARING', 'ADJUSTMENT')
                 AND parent.stage IN ${unreadyStages})
         AS parent_unposted,
       array_remove(ARRAY[
         CASE WHEN file.extract_json IS NOT NULL THEN 'annotation' END,
         CASE WHEN third_party_id IS NOT NULL THEN 'tiers' END,
         CASE WHEN EXISTS (SELECT 1 FROM commitment WHERE source_doc_id = document.id)
           THEN 'commitment' END,
         CASE WHEN document.metadata ? 'qualification' THEN 'qualification' END,
         CASE WHEN EXISTS (SELECT 1 FROM fixed_asset
           WHERE source_doc_id = document.id OR fixed_asset.metadata->>'sold_by' = document.id)
           THEN 'immobilisation' END,
         CASE WHEN EXISTS (SELECT 1 FROM reconciliation_item WHERE doc_id = document.id)
           OR EXISTS (SELECT 1 FROM bank_transaction txn JOIN reconciliation_group ON txn_id = txn.id
                      WHERE document_id = document.id) THEN 'reconciliation' END,
         CASE WHEN pending + approved + rejected > 0 THEN 'accounting' END], NULL) AS filled
     FROM document LEFT JOIN source_file file ON file.id = source_file_id
     CROSS JOIN LATERAL (
       SELECT count(*) FILTER (WHERE decision = 'PENDING') AS pending,
         count(*) FILTER (WHERE decision = 'APPROVED') AS approved,
         count(*) FILTER (WHERE decision = 'REJECTED') AS rejected,
         bool_and(reversal_of_header_id IS NOT NULL OR source_txn_id IS NOT NULL) AS follows
       FROM (SELECT id, decision, reversal_of_header_id, source_txn_id FROM journal_entry_header WHERE source_doc_id = document.id
             UNION
             SELECT header.id, decision, reversal_of_header_id, source_txn_id FROM bank_transaction txn
             JOIN journal_entry_header header ON source_txn_id = txn.id
             -- A long one would be read through for each of its pieces.
             WHERE nature = 'RELEVE_BANCAIRE' AND document_id = document.id) header
       WHERE NOT ${isReversed("header.id")}) entries
     WHERE document.id = ANY ($1)`,
    [ids],
  );
  return new Map(states.map((state) => [state.id, state]));
}
