/*
 * Corrects the data read from a file and carries the correction on to the pieces made from it. The
 * changes are merged into what is stored, checked for the nature of each piece and refused where a
 * piece is locked; only then is the file written. Booking, nature and filing come after that
 * write, so that they follow the corrected data.
 */
import { z } from "zod";
import { isRecord } from "../../unknown";
import type { Reader } from "../core/database";
import { parse, record } from "../core/fields";
import { notFound } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { typeOverAnswers } from "../pieces/answers";
import { loadCompany } from "../pieces/company-facts";
import { bookAnew, checkedData, givesBack, natureFor, refuseLocked } from "../pieces/data";
import type { Data } from "../pieces/facts";
import { loadPiecesOf } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { refile } from "../pieces/storage";
import type { Nature } from "../records/labels";
import { isStatement } from "../records/pieces";
import { type EntityKind, unknownRecord } from "./kind";

const patchFields = z.object({ extract_json: record });

/** The data read from a file, corrected field by field. */
export const sourceFile = { patchFields, patch, shown } satisfies EntityKind;

/** With what was answered about its piece. */
async function shown(id: string, tx: Reader): Promise<Data> {
  const pieces = await tx.all<{ id: string }>("SELECT id FROM document WHERE source_file_id = $1", [
    id,
  ]);
  // Only the first piece is shown. A file without a piece, or a piece without data, gives an empty
  // record.
  const [piece] = await loadPiecesOf(tx, pieces);
  return piece?.data ? { extract_json: piece.data } : {};
}

async function patch(id: string, given: Data, call: ChangeCall): Promise<void> {
  const { tx } = call;
  const { extract_json: changes } = parse(patchFields, given);
  const file = await tx.first<{ extract_json: Data | null }>(
    "SELECT extract_json FROM source_file WHERE id = $1",
    [id],
  );
  // The id may be that of a piece instead of a file. The refusal then names the file's id, so that
  // the caller can try again with it.
  if (!file) {
    const piece = await tx.first<{ file: string | null }>(
      "SELECT source_file_id AS file FROM document WHERE id = $1",
      [id],
    );
    if (!piece?.file) throw unknownRecord();
    throw notFound(
      `Ceci est l’identifiant de la pièce\u00a0: ses données se corrigent par celui de son fichier, source_file_id «\u00a0${piece.file}\u00a0».`,
    );
  }
  const pieces = await tx.all<{ id: string; nature: Nature }>(
    "SELECT id, nature FROM document WHERE source_file_id = $1",
    [id],
  );
  const former = file.extract_json ?? {};
  let data = mergeData(former, changes);
  const [first] = pieces;
  // For a file that has no data yet, the company's own side is laid underneath: a sender that was
  // typed in replaces it whole.
  if (first && !file.extract_json) data = { ...(await ownSide(tx, first.nature)), ...data };
  for (const piece of pieces) {
    // Each check starts from the result of the one before, so what is written in the end has been
    // through the check for every piece.
    data = checkedData(piece.nature, data);
    // Statements are approved line by line: theirs are compared one by one. The account is that of all.
    if (!isStatement(piece.nature) || ("iban" in changes && data.iban !== former.iban)) {
      await refuseLocked(tx, piece.id);
    }
  }
  await tx.update("source_file", id, { extract_json: data });
  for (const piece of pieces) await typeOverAnswers(tx, piece.id, Object.keys(changes));
  await bookAnew(
    tx,
    pieces.map((piece) => piece.id),
  );
  const isTurned = "is_avoir" in changes || givesBack(data) !== givesBack(former);
  for (const piece of pieces) {
    const nature = isTurned ? natureFor(piece.nature, givesBack(data)) : piece.nature;
    if (nature !== piece.nature) await tx.update("document", piece.id, { nature });
    // Filing comes last because it needs the nature just settled, and the date is read under that
    // same nature.
    await refile(call, piece.id, nature, readFacts(nature, data).date);
  }
}

/** Whoever types an invoice in by hand needn't say whose books these are. */
async function ownSide(tx: Reader, nature: Nature): Promise<Data> {
  // FACTURE_CLIENT gives CLIENT, and the company is the sender. AVOIR_FOURNISSEUR gives
  // FOURNISSEUR, and it is the receiver. Another nature matches nothing and adds nothing.
  const [, party] = /^(?:FACTURE|AVOIR|ACOMPTE)_(CLIENT|FOURNISSEUR)$/.exec(nature) ?? [];
  const company = party && (await loadCompany(tx));
  if (!company) return {};
  const own = { nom: company.name, registration_number: company.siren };
  return party === "CLIENT" ? { sender: own } : { receiver: own };
}

/** Records are merged, lists replaced whole, null takes a value away. */
export function mergeData(stored: Data, changes: Data): Data {
  const merged: Record<string, unknown> = { ...stored };
  for (const [key, value] of Object.entries(changes)) {
    if (value === null) delete merged[key];
    else if (isRecord(value) && isRecord(stored[key])) merged[key] = mergeData(stored[key], value);
    else merged[key] = value;
  }
  return withoutStaleVat(stored, merged);
}

/** The printed VAT belongs to the amounts that it was printed with. */
function withoutStaleVat(stored: Data, merged: Record<string, unknown>): Data {
  const changed = JSON.stringify(stored.detail_ht) !== JSON.stringify(merged.detail_ht);
  // With a stored tva of 20, a new detail_ht alone removes the 20, while a tva of 22 sent along
  // with it stays. At a level without detail_ht both sides are undefined, so nothing changes.
  if (changed && merged.tva !== undefined && merged.tva === stored.tva) delete merged.tva;
  return merged;
}
