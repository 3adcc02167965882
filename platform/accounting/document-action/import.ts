import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { isPaper } from "../../file-types";
import { asSpelt, renameWhenFree } from "../../files";
import { unreadable } from "../../unreadable.mjs";
import { addFile, addressIn, digest, exists, isDropped, placeOf, sizeOf } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { freePlace } from "../core/working-folder";
import { countPages } from "../pieces/pdf";
import { kindOfFile, nameOfFile, placeFor } from "../pieces/storage";
import type { Day } from "../records/days";
import type { Nature } from "../records/labels";

interface ImportedFile {
  readonly path: string;
  readonly doc_date?: Day | undefined;
  readonly nature?: Nature | undefined;
}

/** Takes a copy of a file into the books; the original stays where it is. */
export async function importPiece(call: ChangeCall, given: ImportedFile) {
  const { tx } = call;
  const { doc_date, nature = "FACTURE_FOURNISSEUR" } = given;
  const path = asSpelt(given.path);
  const size = await sizeOf(path);
  if (size === 0) throw new Refusal(unreadable.empty);
  const sha256 = await digest(path);
  const known = await tx.first<KnownFile>(
    `SELECT coalesce(document.id, file.id) AS id, file.id AS source_file_id,
       file.storage_url AS relative_path,
       coalesce(part.extract_json, file.extract_json) IS NULL AS is_unread
     FROM source_file file LEFT JOIN source_file part ON part.parent_id = file.id
     LEFT JOIN document ON document.source_file_id = ANY (ARRAY[file.id, part.id])
     WHERE file.sha256 = $1 LIMIT 1`,
    [sha256],
  );
  if (known) return giveBack(call, path, known, sha256);

  const filename = nameOfFile(path);
  // Screens go by what a file holds: under another ending the agent could write what passes for an invoice.
  if (!isPaper(filename)) throw new Refusal(unreadable.format);
  const kind = kindOfFile(filename);
  const [today] = await tx.all<{ day: Day }>("SELECT current_date AS day");
  const relative_path = await placeFor(call, doc_date ?? today?.day ?? "", nature, filename);
  await addFile(call, relative_path, path);
  const source_file_id = await tx.insert("source_file", {
    storage_url: relative_path,
    filename,
    ...kind,
    sha256,
    size,
    page_count: kind.type === "PDF" ? await countPages(await readFile(path)) : undefined,
    // The conversation names the file by that, and leads to its piece.
    ...(isDropped(path) && { metadata: { dropped_as: basename(path) } }),
  });
  const id = await tx.insert("document", { source_file_id, nature, doc_date });
  call.detail(filename);
  return { id, source_file_id, relative_path };
}

interface KnownFile {
  readonly id: string;
  readonly source_file_id: string;
  readonly relative_path: string | null;
  /** Whoever read it was stopped in between, and may go on. */
  readonly is_unread: boolean;
}

/**
 * A piece that has lost its file takes the copy; there is no other way to it, nor to a backup. Something
 * else that stands in its place stays beside it.
 */
async function giveBack(call: ChangeCall, path: string, known: KnownFile, sha256: string) {
  const { folder } = call.company;
  const address = addressIn(folder, known.relative_path ?? "");
  const place = placeOf(folder, address);
  const isTaken = await exists(place);
  if (!address.startsWith("pieces/") || (isTaken && (await digest(place)) === sha256)) {
    const told = `Ce fichier est déjà dans les livres (pièce ${known.id})`;
    if (!known.is_unread) throw new Refusal(`${told}.`);
    const unread_id = known.id;
    throw new Refusal(`${told}, mais ses données n’y sont pas encore.`, { unread_id });
  }
  if (isTaken) {
    const aside = await freePlace(folder, address);
    await renameWhenFree(place, aside);
    call.onFailure(() => renameWhenFree(aside, place));
  }
  await addFile(call, address, path);
  const { id, source_file_id } = known;
  return { id, source_file_id, relative_path: address };
}
