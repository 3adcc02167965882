import type { Columns, Transaction } from "../core/database";
import { negate, noCents, toEuros } from "../records/money";
import { type Entry, totalOf } from "./rules/entry";

interface GeneratedPiece {
  readonly entry: Entry;
  /** A code of the kinds of entries written by hand. */
  readonly kind: string;
  readonly justification: string;
  readonly metadata?: Columns;
}

/**
 * A piece for an entry that no file stands behind, so that people can open and approve it. With the
 * id of one it is written anew.
 */
export async function saveGeneratedPiece(
  tx: Transaction,
  { entry, kind, justification, metadata }: GeneratedPiece,
  known?: string | null,
): Promise<string> {
  const { label, date } = entry;
  const file = {
    filename: label,
    extract_json: {
      type_od: kind,
      date_piece: date,
      libelle: label,
      justification,
      lignes: await writtenLines(tx, entry),
    },
  };
  if (known) {
    const piece = await tx.first<{ source_file_id: string }>(
      "SELECT source_file_id FROM document WHERE id = $1",
      [known],
    );
    if (piece) await tx.update("source_file", piece.source_file_id, file);
    return known;
  }
  const source_file_id = await tx.insert("source_file", {
    ...file,
    type: "OTHER",
    metadata: { generated: true },
  });
  return tx.insert("document", {
    source_file_id,
    nature: "OD",
    label,
    doc_date: date,
    amount: totalOf(entry),
    metadata: { type_od: kind, libelle: label, justification, ...metadata },
  });
}

async function writtenLines(tx: Transaction, { label, lines }: Entry) {
  const parties = await tx.all<{ id: string; name: string }>(
    "SELECT id, name FROM third_party WHERE id = ANY ($1)",
    [lines.flatMap(({ thirdPartyId }) => thirdPartyId ?? [])],
  );
  return lines.map(({ account, amount, thirdPartyId, label: own }) => ({
    compte: account,
    libelle: own ?? label,
    debit: toEuros(amount > 0 ? amount : noCents),
    credit: toEuros(amount < 0 ? negate(amount) : noCents),
    tiers_name: parties.find(({ id }) => id === thirdPartyId)?.name ?? null,
  }));
}

export async function removeGeneratedPiece(tx: Transaction, id: string): Promise<void> {
  await tx.run(
    `UPDATE reconciliation_group SET clearing_doc_id = nullif(clearing_doc_id, $1),
       adjustment_doc_id = nullif(adjustment_doc_id, $1)
     WHERE $1 IN (clearing_doc_id, adjustment_doc_id)`,
    [id],
  );
  await tx.run(
    `WITH gone AS (DELETE FROM document WHERE id = $1 RETURNING source_file_id)
     DELETE FROM source_file USING gone WHERE source_file.id = source_file_id`,
    [id],
  );
}
