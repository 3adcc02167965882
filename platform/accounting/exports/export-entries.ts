/*
 * Writes the approved entries between two days to a text file with its description, or packs both
 * into a zip with the pieces. Rows stream from a database cursor through an async generator into
 * the output, and on their way they fill a shared `Contents`. The description is drawn from that,
 * so it can be made only after the last row has been taken. Refusals and the answer for dates
 * without entries come before anything is written. Where files go depends on the caller: the
 * user's path is taken as it is, an agent gets a free name in exports/.
 */
import { basename, dirname, isAbsolute, join } from "node:path";
import { Readable } from "node:stream";
import { finished } from "node:stream/promises";
import type { ZipFile } from "yazl";
import { isFolder, writeWhole } from "../../files";
import type { Reader } from "../core/database";
import { exists, placeOf } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ReadCall } from "../core/tool";
import { freePlace, relativePath } from "../core/working-folder";
import { counted } from "../records/counted";
import type { Day } from "../records/days";
import { fileNameOf } from "../records/names";
import { Contents, describe } from "./description";
import { firstRow, type LegalLine, legalName, writeRows } from "./entries-file";

interface Wish {
  readonly start_date: Day;
  readonly end_date: Day;
  readonly with_pieces: boolean;
  readonly output_path: string;
}

/** Writes the legal entries file and its description, with the pieces behind the entries if asked. */
export async function exportEntries({ tx, company: { folder }, caller }: ReadCall, wish: Wish) {
  const { start_date, end_date, with_pieces } = wish;
  const isAgents = caller.actor === "LLM";
  if (!isAgents && !isAbsolute(wish.output_path)) {
    throw new Refusal("Donnez le chemin complet du fichier.");
  }
  // The user chose the place in a dialog, and was asked about the file that stood there. The agent says
  // what its file is called: it replaces none.
  const placeFor = (path: string) =>
    isAgents ? freePlace(folder, `exports/${fileNameOf(basename(path)) || "FEC.txt"}`) : path;
  const output = await placeFor(wish.output_path);
  if (await isFolder(output)) throw new Refusal("Donnez un nom de fichier, pas un dossier.");
  // The closing day is the end of the exercise that holds `end_date`, or `end_date` itself where
  // there is none. An export up to 30 June thus still names the text in the archive after 31
  // December.
  const company = await tx.first<{ name: string; siren: string; closing: Day }>(
    `SELECT name, siren, coalesce((SELECT end_date FROM period
       WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date), $1) AS closing
     FROM company`,
    [end_date],
  );
  if (!company) throw new Refusal("Renseignez d’abord l’identité de la société.");
  const { entries = 0, waiting = 0 } =
    (await tx.first<{ entries: number; waiting: number }>(
      `SELECT count(*) FILTER (WHERE ${exported})::int AS entries,
         count(*) FILTER (WHERE header.decision = 'PENDING')::int AS waiting
       FROM journal_entry_header header LEFT JOIN document ON document.id = source_doc_id
       WHERE header.entry_date BETWEEN $1 AND $2`,
      [start_date, end_date],
    )) ?? {};
  const counts = { entries, waiting };
  if (entries === 0) {
    const message = "Aucune écriture validée sur ces dates.";
    return { rows: 0, ...counts, pieces_included: 0, pieces_missing: [], message };
  }

  // False for the user, and spreading false adds no field: only the agent is told a path within
  // the folder.
  const place = isAgents && { relative_path: await relativePath(folder, output) };
  const contents = new Contents();
  // Nothing is read yet: the generator starts when its output is consumed, and `contents` stays
  // empty until then. It can be consumed only once.
  const lines = writeEntries(tx, start_date, end_date, contents);
  // Half a year has a description of its own.
  const notes = `Descriptif ${company.siren} ${end_date.replaceAll("-", "")}.txt`;
  const described = (filename: string) =>
    describe(contents, { company, start: start_date, end: end_date, filename });
  if (!with_pieces) {
    await writeWhole(output, lines);
    // Must follow the writing of the lines, which fills `contents`. For the agent the folder given
    // here is dropped again, and the description finds a free name in exports/ too.
    await writeWhole(await placeFor(join(dirname(output), notes)), described(basename(output)));
    return { ...answer(contents.lines, counts, 0, []), ...place };
  }
  const pieces = await loadPieces(tx, start_date, end_date);
  // The answers keep the order of `pieces`, so the same index tells both what is packed and what
  // is reported as lost.
  const there = await Promise.all(pieces.map((path) => exists(placeOf(folder, path))));
  const found = pieces.filter((_, index) => there[index]);
  const name = `${legalName(company.siren, company.closing)}.txt`;
  const zip = await packed(name, lines, (zip) => {
    // Runs once the entries have gone through, so the totals are complete. The description names
    // the text inside the archive, not the archive.
    zip.addBuffer(Buffer.from(described(name)), notes);
    for (const path of found) zip.addFile(placeOf(folder, path), path);
  });
  await writeWhole(output, zip);
  const lost = pieces.filter((_, index) => !there[index]).map((path) => basename(path));
  return { ...answer(contents.lines, counts, found.length, lost), ...place };
}

/** A zip with what is told once its first file is through. */
async function packed(
  name: string,
  content: AsyncIterable<Uint8Array>,
  addMore: (zip: ZipFile) => void,
): Promise<Readable> {
  // Loaded only when an archive is asked for.
  const { ZipFile } = await import("yazl");
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // Breaks the output off, so that whoever reads it gets the error instead of waiting for an end
  // that never comes.
  const fail = (error: Error) => output.destroy(error);
  zip.on("error", fail);
  const first = Readable.from(content);
  zip.addReadStream(first, name);
  // Not awaited: the entries flow only while someone reads `output`, and the caller can't do so
  // before it is returned. Waiting here could stall a long file for good. `end` comes last, since
  // a zip takes no more files after it.
  finished(first)
    .then(() => addMore(zip))
    .then(() => zip.end(), fail);
  return output;
}

function answer(
  rows: number,
  { entries, waiting }: { readonly entries: number; readonly waiting: number },
  pieces_included: number,
  lost: readonly string[],
) {
  const missing =
    lost.length > 0
      ? ` ${counted(lost.length, "pièce manque", "pièces manquent")} dans l’archive, faute de fichier.`
      : "";
  const left =
    waiting > 0
      ? ` ${counted(waiting, "écriture non validée n’y figure pas", "écritures non validées n’y figurent pas")}.`
      : "";
  return {
    rows,
    entries,
    waiting,
    pieces_included,
    pieces_missing: lost,
    message: `Le fichier des écritures comptables est prêt\u00a0: ${counted(entries, "écriture")}, ${counted(rows, "ligne")}.${left}${missing}`,
  };
}

/** Approved entries, without the one that brings charges and income to zero. */
const exported = `header.decision = 'APPROVED' AND header.entry_date BETWEEN $1 AND $2
  AND document.metadata->>'type_od' IS DISTINCT FROM 'cloture_resultat'`;

/** Lines that are read and written at a time: others get their answers in between. */
const batch = 2000;

async function* writeEntries(
  tx: Reader,
  start: Day,
  end: Day,
  contents: Contents,
): AsyncGenerator<Uint8Array> {
  // All of it is wanted, not its beginning soon.
  await tx.all("SET LOCAL cursor_tuple_fraction = 1");
  // A cursor lives only inside a transaction. The order matters to `Contents`: lines of one entry
  // stay together, and equal numbers of several journals become neighbours. "AC10" splits into
  // "AC" and 10; a number without digits at its end has null there and sorts last. Lettering is
  // grouped by line first, so that a line in several groups isn't doubled; it counts as settled
  // only if all its groups balance.
  await tx.all(
    `DECLARE legal_lines CURSOR FOR
     SELECT line.header_id, line.journal_code, journal.label AS journal_label, line.ecriture_num,
       line.entry_date, line.account_code, line.account_label, line.third_party_id,
       third_party_name, line.piece_ref, line.piece_date, line_no, line_label,
       header.label AS entry_label, debit, credit, currency, currency_amount,
       -- A debt that is settled in part has no code yet, nor has its payment.
       CASE WHEN is_settled THEN lettering_code END AS lettering_code,
       CASE WHEN is_settled THEN lettering_date END AS lettering_date,
       (line.approved_at AT TIME ZONE 'Europe/Paris')::date AS approved_on
     FROM v_ecritures_normalisees line
     JOIN journal_entry_header header ON header.id = line.header_id
     JOIN ref_journal journal ON journal.code = line.journal_code
     LEFT JOIN document ON document.id = source_doc_id
     LEFT JOIN (SELECT entry_line_id, bool_and(is_balanced) AS is_settled FROM lettering_item
       JOIN lettering_group lettered ON lettered.id = group_id
       GROUP BY entry_line_id) settled ON settled.entry_line_id = line_id
     CROSS JOIN LATERAL rtrim(line.ecriture_num, '0123456789') AS series
     WHERE ${exported}
     -- "10" comes after "9", and "AC10" after "AC9".
     ORDER BY series, nullif(substr(line.ecriture_num, length(series) + 1), '')::numeric,
       line.ecriture_num, line.journal_code, line.header_id, line_no`,
    [start, end],
  );
  yield Buffer.from(firstRow);
  for (;;) {
    // Each fetch goes on where the last one stopped: 4500 lines come as 2000, 2000 and 500, and
    // the empty fetch after them ends the file.
    const lines = await tx.all<LegalLine>(`FETCH ${batch} FROM legal_lines`);
    if (lines.length === 0) return;
    for (const line of lines) contents.add(line);
    yield Buffer.from(writeRows(lines));
  }
}

async function loadPieces(tx: Reader, start: Day, end: Day): Promise<string[]> {
  // An entry made from a bank transaction has no document of its own, so that of the transaction
  // stands in. A file behind several entries is packed once, and paths that begin with "internal:"
  // are left out.
  const files = await tx.all<{ path: string }>(
    `SELECT DISTINCT storage_url AS path
     FROM journal_entry_header header
     LEFT JOIN bank_transaction txn ON txn.id = source_txn_id
     JOIN document ON document.id = coalesce(source_doc_id, txn.document_id)
     JOIN source_file file ON file.id = source_file_id
     WHERE ${exported} AND storage_url NOT LIKE 'internal:%' ORDER BY storage_url`,
    [start, end],
  );
  return files.map(({ path }) => path);
}
