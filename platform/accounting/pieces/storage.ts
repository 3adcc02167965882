import { basename, dirname, join } from "node:path";
import { fileTypeOf } from "../../file-types";
import type { Reader } from "../core/database";
import { exists, isDropped, moveFile, trashPath } from "../core/files";
import type { ChangeCall } from "../core/tool";
import type { Day } from "../records/days";
import type { Nature } from "../records/labels";

const kinds: Readonly<Record<string, string>> = { pdf: "PDF", image: "IMAGE", csv: "CSV" };

export function kindOfFile(name: string) {
  const { kind = "", mime } = fileTypeOf(name) ?? {};
  return { type: kinds[kind] ?? "OTHER", mime_type: mime };
}

/** What was dropped waits under its name and the moment of its drop. */
export const nameOfFile = (path: string) =>
  isDropped(path) ? basename(path).replace(/^\d{13}-/, "") : basename(path);

type PlaceCall = Pick<ChangeCall, "company"> & { readonly tx: Reader };

/** Where a piece is filed: by month and nature. */
export const placeFor = (call: PlaceCall, day: Day, nature: Nature, name: string) =>
  freeAddress(call, `pieces/${day.slice(0, 4)}/${day.slice(5, 7)}/${nature}`, name);

/** A name that is still free in the folder, and in the books: they may miss a file that they know. */
export const freeAddress = (call: PlaceCall, folder: string, name: string) =>
  nextAddress(call, folder, name, []);

/** The same for a file that has an address; names that others leave with this change are free too. */
async function nextAddress(
  { tx, company }: PlaceCall,
  folder: string,
  name: string,
  free: readonly string[],
): Promise<string> {
  const safe = safeName(name);
  const ending = /\.\w{1,9}$/.exec(safe)?.[0] ?? "";
  const stem = shortened(basename(safe, ending));
  // Phones give all their scans one name.
  const taken = await tx.first<{ last: number | null }>(
    `SELECT max(CASE WHEN storage_url = $1 THEN 1
       ELSE substring(substr(storage_url, length($2) + 1) FROM '^\\d{1,9}')::integer END) AS last
     FROM source_file
     WHERE (storage_url = $1 OR storage_url >= $2 AND storage_url < $3) AND storage_url <> ALL ($4)`,
    [`${folder}/${stem}${ending}`, `${folder}/${stem} (`, `${folder}/${stem} )`, free],
  );
  for (let number = (taken?.last ?? 0) + 1; ; number += 1) {
    const path = `${folder}/${stem}${number > 1 ? ` (${number})` : ""}${ending}`;
    if (free.includes(path) || !(await exists(join(company.folder, path)))) return path;
  }
}

/** A paper that was written anew waits in the trash for an undo, and the next one takes its name. */
export async function replaceFile(
  call: ChangeCall,
  former: string,
  next: { readonly id: string; readonly address: string; readonly name: string },
): Promise<string> {
  await discardFile(call, former);
  const { id, address, name } = next;
  const path = await nextAddress(call, dirname(address), name, [address, ...call.leaving]);
  await moveFile(call, address, path);
  await call.tx.update("source_file", id, { storage_url: path, filename: basename(path) });
  return path;
}

async function discardFile(call: ChangeCall, id: string): Promise<void> {
  const file = await call.tx.first<{ storage_url: string | null }>(
    `DELETE FROM source_file WHERE id = $1 AND NOT EXISTS (
       SELECT 1 FROM document WHERE source_file_id = $1) RETURNING storage_url`,
    [id],
  );
  const path = file?.storage_url;
  if (path) await moveFile(call, path, trashPath({ id, storage_url: path }));
}

/** Without what some systems refuse in a file's name. */
function safeName(name: string): string {
  const last = name.split(/[/\\]/).at(-1) ?? "";
  const kept = last.replace(/[\p{Cc}<>:"|?*]+/gu, "_").replace(/^[. ]+|[. ]+$/g, "");
  return kept || "piece";
}

/** Systems count up to 255 bytes, of which the number and the ending need some. */
function shortened(stem: string): string {
  const letters = [...stem];
  while (Buffer.byteLength(letters.join("")) > 230) letters.pop();
  return letters.join("").trimEnd();
}

interface StoredFile {
  readonly id: string;
  readonly storage_url: string | null;
  readonly filename: string;
  readonly pieces: number;
}

/** Refiles a piece whose month or nature changed; a file that others share stays where it is. */
export async function refile(
  call: ChangeCall,
  documentId: string,
  nature: Nature,
  day: Day | undefined,
): Promise<void> {
  const { tx } = call;
  const file = await tx.first<StoredFile>(
    `SELECT file.id, storage_url, filename,
       (SELECT count(*)::int FROM document other WHERE other.source_file_id = file.id) AS pieces
     FROM source_file file JOIN document ON source_file_id = file.id WHERE document.id = $1`,
    [documentId],
  );
  const filed = /^pieces\/(\d{4})\/(\d{2})\/([^/]+)\/[^/]+$/.exec(file?.storage_url ?? "");
  if (!file?.storage_url || !filed || file.pieces > 1) return;
  const [, year, month, folder] = filed;
  const target = day ?? `${year}-${month}-01`;
  if (target.startsWith(`${year}-${month}-`) && folder === nature) return;
  const path = await placeFor(call, target, nature, basename(file.storage_url));
  await moveFile(call, file.storage_url, path);
  await tx.update("source_file", file.id, { storage_url: path });
}
