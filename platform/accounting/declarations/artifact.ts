import { rm } from "node:fs/promises";
import { makeNames, renameWhenFree, writeWhole } from "../../files";
import type { Transaction } from "../core/database";
import { addFile, placeOf } from "../core/files";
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
  const paper = await print(document);
  const stored = known
    ? await tx.first<{ storage_url: string }>("SELECT storage_url FROM source_file WHERE id = $1", [
        known,
      ])
    : undefined;
  if (known && stored) {
    const place = placeOf(company.folder, stored.storage_url);
    const draft = `${place}.draft`;
    await writeWhole(draft, paper);
    call.onFailure(() => rm(draft, { force: true }));
    call.onSuccess(() => makeNames(place, () => renameWhenFree(draft, place)));
    return known;
  }
  const place = await freePlace(company.folder, `${folder}/${fileNameOf(name)}.pdf`);
  const path = await relativePath(company.folder, place);
  await addFile(call, path, paper);
  return tx.insert("source_file", {
    filename: path.slice(folder.length + 1),
    type: "PDF",
    mime_type: "application/pdf",
    storage_url: path,
    metadata: { generated: true, declaration: true },
  });
}
