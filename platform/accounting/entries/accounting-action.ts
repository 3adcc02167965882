/*
 * Offers the actions by which entries become final, are taken back or are written for
 * depreciation, and leaves the bookkeeping itself to the functions it calls. Approval and the
 * reversal of one entry first turn ids into stored entries, because the functions behind them take
 * whole entries. All reads and writes of an action go through the transaction of its call, so
 * later reads see what earlier steps changed.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import { day, optional, text } from "../core/fields";
import { type ActionTool, changes } from "../core/tool";
import { loadMissingWork } from "../periods/load-missing-work";
import { missingFrom, neededFor } from "../periods/missing-work";
import { findPeriod } from "../periods/scope";
import { approveEntries, findEntries, findEntry } from "./approve";
import { postDepreciation } from "./depreciation-entries";
import { isReversible, reverseDocument, reverseEntries, withTransfers } from "./reverse";

const dayOfReversal = optional(day).describe(
  "Left out, each entry is taken back on its own day, as long as that is open",
);

export const accountingAction = {
  name: "accounting_action",
  description:
    "Approves entries, takes approved ones back by a reversal, and writes the depreciation of a period. Approved entries never change: correct them by reversing and booking anew.",
  domain: "comptabilite",
  actions: {
    APPROVE_ENTRY: changes({
      label: "Écriture validée",
      params: z.object({ header_id: text }),
      // An unknown id throws in findEntry before anything is written; an entry already approved is
      // skipped and gives an approved_count of 0.
      run: async ({ header_id }, { tx }) => approveEntries(tx, [await findEntry(tx, header_id)]),
    }),
    APPROVE_PERIOD_ENTRIES: changes({
      label: "Écritures validées",
      params: z.object({ period_id: text, entry_ids: optional(z.array(text)) }),
      // Those that the plan counts: approved entries never change, so nothing unseen becomes final.
      run: async ({ period_id, entry_ids }, { tx }) => {
        const period = await findPeriod(tx, period_id);
        // Without entry_ids every entry the plan lists is taken. With them only the overlap is: if
        // e1 and e2 wait and the caller names e2 and e9, just e2 is approved and e9 is dropped
        // silently. An empty list approves nothing.
        const waiting = missingFrom(period, neededFor(period.type), await loadMissingWork(tx))
          .filter(({ kind, id }) => kind === "entry" && (entry_ids?.includes(id) ?? true))
          .map(({ id }) => id);
        // The order of this query matters, since approveEntries hands out numbers in the order of
        // the list it gets.
        const entries = await findEntries(tx, "header.id = ANY($1)", [waiting]);
        // The approval is awaited first, so the counts leave out what it has just made final. They
        // cover every exercise with pending entries, not just this period.
        return { ...(await approveEntries(tx, entries)), still_waiting: await stillWaiting(tx) };
      },
    }),
    REVERSE_ENTRY: changes({
      label: "Écriture contrepassée",
      params: z.object({ header_id: text, date_piece: dayOfReversal }),
      run: async ({ header_id, date_piece }, call) => {
        // Read first because its source_txn_id steers the search below: for an entry of a movement
        // $2 becomes null, which equals nothing in SQL, so only the movement branch can match.
        // Otherwise entries of the same piece count too, if they have no movement and no line
        // outside the 445 accounts.
        const entry = await findEntry(call.tx, header_id);
        // What completed it since means nothing without it: of a movement, or the VAT that a late bill deducts.
        const others = await findEntries(
          call.tx,
          `(source_txn_id IN (${withTransfers("header_id = $1")})
            OR source_doc_id = $2 AND source_txn_id IS NULL AND NOT EXISTS (SELECT FROM journal_entry_line
              WHERE header_id = header.id AND account_code NOT LIKE '445%'))
           AND header.id <> $1 AND ${isReversible}`,
          [header_id, entry.source_txn_id ? null : entry.source_doc_id],
        );
        // The query excludes $1, so the entry put in front here is not reversed twice.
        return reverseEntries(call, [entry, ...others], date_piece);
      },
    }),
    REVERSE_DOCUMENT_ENTRIES: changes({
      label: "Pièce contrepassée",
      params: z.object({ document_id: text, date_piece: dayOfReversal }),
      run: ({ document_id, date_piece }, call) => reverseDocument(call, document_id, date_piece),
    }),
    POST_DEPRECIATION: changes({
      label: "Amortissements comptabilisés",
      params: z.object({ period_id: text }),
      run: ({ period_id }, { tx }) => postDepreciation(tx, period_id),
    }),
  },
} as const satisfies ActionTool;

/** A VAT month leaves out wages and the like: whoever wants all approved goes on with these. */
const stillWaiting = (tx: Reader) =>
  tx.all<{ period_id: string; label: string; entries: number }>(
    `SELECT period.id AS period_id, period.metadata->>'label' AS label, count(*)::int AS entries
     FROM journal_entry_header header JOIN period ON period.id = exercise_id
     WHERE decision = 'PENDING' GROUP BY period.id ORDER BY start_date`,
  );
