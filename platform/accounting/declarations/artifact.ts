import { rename, rm } from "node:fs/promises";
import { writeWhole } from "../../files";
import type { Transaction } from "../core/database";
import { placeOf } from "../core/files";
import type { ChangeCall } from "../core/tool";
import { fileNameOf, freePlace, relativePath } from "../core/working-folder";
import type { PrintedDocument } from "../printing/document";
import { print } from "../printing/print";

const folder = "exports/declarations";

/**
 * Keeps a declaration's PDF. The former version keeps its place until the books have changed for
 * certain.
 */
export async function saveArtifact(
  call: Pick<ChangeCall, "company" | "onFailure" | "onSuccess"> & { readonly tx: Transaction },
  document: PrintedDocument,
  name: string,
  known: string | null,
): Promise<string> {
  const { tx, company } = call;
  const stored = known
    ? await tx.first<{ storage_url: string }>("SELECT storage_url FROM source_file WHERE id = $1", [
        known,
      ])
    : undefined;
  const place = stored
    ? placeOf(company.folder, stored.storage_url)
    : await freePlace(company.folder, `${folder}/${fileNameOf(name)}.pdf`);
  const draft = `${place}.draft`;
  await writeWhole(draft, await print(document));
  call.onFailure(() => rm(draft, { force: true }));
  call.onSuccess(() => rename(draft, place));
  if (known && stored) return known;
  const path = await relativePath(company.folder, place);
  return tx.insert("source_file", {
    filename: path.slice(folder.length + 1),
    type: "PDF",
    mime_type: "application/pdf",
    storage_url: path,
    metadata: { generated: true, declaration: true },
  });
}
