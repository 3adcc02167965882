/*
 * Checks a file of entries, translates its account numbers to those used here and hands it to the
 * import of balances alone or of the year. Both give back an id, a count of lines and remarks, to
 * which the remark on joined accounts is added. The digest and the file name are checked before
 * the file is read. The importers store the file through keep after their own checks, so a refused
 * file isn't stored by them.
 */
import { readFile } from "node:fs/promises";
import type { Transaction } from "../core/database";
import { addFile, digest, sizeOf } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { nameOfFile, placeFor } from "../pieces/storage";
import { datedAtOpening } from "./group-entries";
import { importOpening } from "./import-opening";
import { exerciseOf, joinedAccounts, withOurAccounts } from "./import-targets";
import { importYear } from "./import-year";
import type { ImportedFile } from "./imported-file";
import { type FileLine, readEntries } from "./read-entries";

/** Brings in the books of another program: all of the file, or nothing. */
export async function importEntries(
  call: ChangeCall,
  path: string,
  mode: "OPENING_ONLY" | "FULL" | "DIFF",
  otherCompany: boolean,
) {
  const { tx } = call;
  const size = await sizeOf(path);
  const sha256 = await digest(path);
  await refuseKnown(tx, sha256);
  const filename = nameOfFile(path);
  if (!otherCompany) await refuseOthers(tx, filename);
  const { readText } = await import("./read-text");
  // The lines as given are kept beside the translated ones: joined accounts can only be found and
  // shown by the numbers of the file.
  const given = readEntries(readText(await readFile(path)));
  const read = await withOurAccounts(tx, given);
  if (read.length === 0) throw new Refusal("Ce fichier ne contient aucune écriture.");
  const exercise = await exerciseOf(tx, read, mode === "OPENING_ONLY" ? "balances" : "entries");
  const lines = datedAtOpening(read, exercise.start);
  const file: ImportedFile = {
    filename,
    lines,
    exercise,
    // An import of the year passes its own count, since it may book fewer lines than the file has.
    keep: async (nature, day, imported_lines = lines.length) => {
      const storage_url = await placeFor(call, day, nature, filename);
      await addFile(call, storage_url, path);
      return {
        filename,
        storage_url,
        sha256,
        type: "FEC",
        mime_type: "text/plain",
        size,
        metadata: { fec_import: true, state: "done", mode, imported_lines },
      };
    },
  };
  const { id, imported_lines, remarks } =
    mode === "OPENING_ONLY"
      ? await importOpening(call, file)
      : await importYear(call, file, { onlyMissing: mode === "DIFF" });
  const to_check = [...joinedRemarks(given), ...remarks];
  return { id, imported_lines, ...(to_check.length > 0 && { to_check }) };
}

function joinedRemarks(given: readonly FileLine[]): string[] {
  const joined = joinedAccounts(given);
  if (joined.length === 0) return [];
  const shown = `${joined.slice(0, 5).join(", ")}${joined.length > 5 ? "…" : ""}`;
  return [
    `Un numéro de compte a ici dix caractères au plus\u00a0: des comptes du fichier ont été réunis (${shown}). Vérifiez leurs soldes.`,
  ];
}

/** Balances that were taken back can come from the same file again. */
async function refuseKnown(tx: Transaction, sha256: string): Promise<void> {
  // Only the digest is cleared, so the stored file and its document stay. This has to run before
  // the lookup below, which would otherwise still find the file.
  await tx.run(
    `UPDATE source_file file SET sha256 = NULL
     WHERE sha256 = $1 AND type = 'FEC' AND EXISTS (
       SELECT 1 FROM document WHERE source_file_id = file.id AND NOT counts(document))`,
    [sha256],
  );
  if (await tx.first("SELECT 1 FROM source_file WHERE sha256 = $1", [sha256])) {
    throw new Refusal("Ce fichier a déjà été importé.");
  }
}

async function refuseOthers(tx: Transaction, filename: string): Promise<void> {
  // From 987654321FEC20251231.txt this takes 987654321. A name without nine digits right before
  // FEC isn't checked, nor is any name while no company is recorded.
  const named = /(\d{9})FEC/i.exec(filename)?.[1];
  const company = await tx.first<{ siren: string }>("SELECT siren FROM company");
  if (named && company && named !== company.siren) {
    throw new Refusal(
      `Le nom de ce fichier porte le SIREN ${named}, qui n’est pas celui de la société. Confirmez qu’il s’agit bien de ses comptes avant de l’importer.`,
    );
  }
}
