/*
 * Turns entries into two linked rows each: a source file that carries the entry as extracted data,
 * and a document that points to it. New pieces are inserted in bulk, while a piece whose document
 * is known has only its source file rewritten. Both ways build the file's content from the same
 * function, with the names of third parties looked up beforehand. Removal first unties the
 * document from reconciliations and then deletes both rows.
 */
import { anyOf, type Columns, type Reader, type Transaction } from "../core/database";
import { negate, noCents, toEuros } from "../records/money";
import { type Entry, totalOf } from "./rules/entry";

export interface GeneratedPiece {
  readonly entry: Entry;
  /** A code of the kinds of entries written by hand. */
  readonly kind: string;
  readonly justification: string;
  readonly metadata?: Columns;
}

/** Pieces for entries that no file stands behind, so that people can open and approve them. */
export async function saveGeneratedPieces(
  tx: Transaction,
  pieces: readonly GeneratedPiece[],
): Promise<string[]> {
  const names = await namesIn(tx, pieces);
  // Files go in first because each document needs the id of its own, matched by index: the ids
  // must come back in the order of the pieces.
  const files = await tx.insertAll(
    "source_file",
    pieces.map((piece) => ({
      ...fileOf(piece, names),
      type: "OTHER",
      metadata: { generated: true },
    })),
  );
  // The piece's own metadata is spread last, so a key such as justification in it wins over the
  // one set here.
  return tx.insertAll(
    "document",
    pieces.map(({ entry, kind, justification, metadata }, index) => ({
      source_file_id: files[index],
      nature: "OD",
      label: entry.label,
      doc_date: entry.date,
      amount: totalOf(entry),
      metadata: { type_od: kind, libelle: entry.label, justification, ...metadata },
    })),
  );
}

/** The same for one alone, which is written anew where its id is known. */
export async function saveGeneratedPiece(
  tx: Transaction,
  piece: GeneratedPiece,
  known?: string | null,
): Promise<string> {
  if (!known) return String((await saveGeneratedPieces(tx, [piece]))[0]);
  const stored = await tx.first<{ source_file_id: string }>(
    "SELECT source_file_id FROM document WHERE id = $1",
    [known],
  );
  // Where no document has this id, nothing is written, yet the id is still returned.
  if (stored) {
    await tx.update(
      "source_file",
      stored.source_file_id,
      fileOf(piece, await namesIn(tx, [piece])),
    );
  }
  return known;
}

type Names = ReadonlyMap<string, string>;

async function namesIn(tx: Reader, pieces: readonly GeneratedPiece[]): Promise<Names> {
  const parties = await tx.all<{ id: string; name: string }>(
    `SELECT id, name FROM third_party WHERE id = ${anyOf("$1")}`,
    [pieces.flatMap(({ entry }) => entry.lines.flatMap(({ thirdPartyId }) => thirdPartyId ?? []))],
  );
  return new Map(parties.map(({ id, name }) => [id, name]));
}

function fileOf(
  { entry: { label, date, lines }, kind, justification }: GeneratedPiece,
  names: Names,
) {
  // The sign picks the column: 12000 cents give a debit of 120 and a credit of 0, -12000 the
  // reverse.
  return {
    filename: label,
    extract_json: {
      type_od: kind,
      date_piece: date,
      libelle: label,
      justification,
      lignes: lines.map(({ account, amount, thirdPartyId, label: own }) => ({
        compte: account,
        libelle: own ?? label,
        debit: toEuros(amount > 0 ? amount : noCents),
        credit: toEuros(amount < 0 ? negate(amount) : noCents),
        tiers_name: names.get(thirdPartyId ?? "") ?? null,
      })),
    },
  };
}

export async function removeGeneratedPiece(tx: Transaction, id: string): Promise<void> {
  await tx.run(
    `UPDATE reconciliation_group SET clearing_doc_id = nullif(clearing_doc_id, $1),
       adjustment_doc_id = nullif(adjustment_doc_id, $1)
     WHERE $1 IN (clearing_doc_id, adjustment_doc_id)`,
    [id],
  );
  // Deleting the document hands over its file's id, so one statement removes both.
  await tx.run(
    `WITH gone AS (DELETE FROM document WHERE id = $1 RETURNING source_file_id)
     DELETE FROM source_file USING gone WHERE source_file.id = source_file_id`,
    [id],
  );
}
