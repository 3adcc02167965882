import { createHash } from "node:crypto";
import { basename } from "node:path";
import type { Columns, Transaction } from "../core/database";
import { addFile } from "../core/files";
import type { ChangeCall } from "../core/tool";
import type { PrintedDocument } from "../printing/document";
import type { Day } from "../records/days";
import type { Nature } from "../records/labels";
import { fileNameOf } from "../records/names";
import { findPiece, refuseLocked } from "./data";
import type { Data } from "./facts";
import { placeFor, replaceFile } from "./storage";

/** A piece that comes from the company itself instead of from a file. */
interface WrittenPiece {
  readonly nature: Nature;
  readonly date: Day;
  readonly label: string;
  readonly data: Data;
  readonly metadata?: Columns;
  /** Null where several may be meant; left out, it is found by what the data say. */
  readonly thirdPartyId?: string | null;
  readonly filename: string;
  readonly paper: Uint8Array;
}

/**
 * Stores a piece with its paper. One that is written anew gets a new file, and the former one waits
 * in the trash, so that an undo finds both as they were.
 */
export async function saveWrittenPiece(call: ChangeCall, piece: WrittenPiece, known?: string) {
  const { tx } = call;
  const former = known ? await findPiece(tx, known) : undefined;
  if (known) await refuseLocked(tx, known);
  // Its label may hold a day: what stands before a slash would pass for a folder.
  const name = fileNameOf(piece.filename);
  const address = await placeFor(call, piece.date, piece.nature, name);
  await addFile(call, address, piece.paper);
  const source_file_id = await tx.insert("source_file", {
    storage_url: address,
    filename: basename(address),
    type: "PDF",
    mime_type: "application/pdf",
    sha256: createHash("sha256").update(piece.paper).digest("hex"),
    size: piece.paper.length,
    extract_json: piece.data,
    metadata: { generated: true },
  });
  const columns = {
    source_file_id,
    nature: piece.nature,
    label: piece.label,
    doc_date: piece.date,
    third_party_id: piece.thirdPartyId,
    metadata: piece.metadata ?? {},
  };
  if (!former) {
    const id = await tx.insert("document", columns);
    return { id, relative_path: address };
  }
  // What was taken back and then corrected is booked anew.
  const stage = former.stage === "reversed" ? "extracted" : undefined;
  // What was answered, or left aside, counts as long as it is about the same.
  const told = await tx.first<{ kept: Columns }>(
    `SELECT coalesce(jsonb_object_agg(key, value), '{}') AS kept
     FROM document, jsonb_each(metadata)
     WHERE id = $1 AND key IN ('answers', 'skipped_blockings') AND value <> 'null'`,
    [former.id],
  );
  const metadata = { ...told?.kept, ...columns.metadata };
  await tx.update("document", former.id, { ...columns, metadata, stage });
  const paper = { id: source_file_id, address, name };
  const relative_path = former.source_file_id
    ? await replaceFile(call, former.source_file_id, paper)
    : address;
  return { id: former.id, relative_path };
}

/** What every paper of the company has at its head and foot. */
export async function letterhead(
  tx: Transaction,
  date: Day,
): Promise<Pick<PrintedDocument, "company" | "period" | "madeOn">> {
  const found = await tx.first<{ name: string; siren: string; period: string; made_on: string }>(
    `SELECT name, siren, to_char(current_date, 'DD/MM/YYYY') AS made_on, coalesce((
       SELECT metadata->>'label' FROM period
       WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date), '') AS period
     FROM company`,
    [date],
  );
  const { name = "", siren = "", period = "", made_on = "" } = found ?? {};
  return { company: { name, siren }, period, madeOn: made_on };
}
