/*
 * Prints a declaration to PDF bytes, stores them under the declarations folder and records them as
 * a source_file row in the caller's transaction. The path is chosen before the file is added, and
 * the row then repeats that path and the length of the bytes.
 */
import type { Transaction } from "../core/database";
import { addFile } from "../core/files";
import type { ChangeCall } from "../core/tool";
import { freeAddress } from "../pieces/storage";
import type { PrintedDocument } from "../printing/document";
import { print } from "../printing/print";
import { fileNameOf } from "../records/names";

const folder = "exports/declarations";

/** Keeps a declaration's PDF: each preparation has its own, which an undo finds again. */
export async function saveArtifact(
  call: Pick<ChangeCall, "company" | "onFailure"> & { readonly tx: Transaction },
  document: PrintedDocument,
  title: string,
) {
  const paper = await print(document);
  const name = `${fileNameOf(title)}.pdf`;
  const path = await freeAddress(call, folder, name);
  await addFile(call, path, paper);
  // The + 1 drops the slash after the folder as well, so the row's filename follows the chosen
  // path, not the title.
  const id = await call.tx.insert("source_file", {
    filename: path.slice(folder.length + 1),
    type: "PDF",
    mime_type: "application/pdf",
    storage_url: path,
    size: paper.length,
    metadata: { generated: true, declaration: true },
  });
  return { id, address: path, name };
}
