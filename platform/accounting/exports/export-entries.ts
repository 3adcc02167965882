import { createWriteStream } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { basename, dirname, isAbsolute, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Reader } from "../core/database";
import { exists } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ReadCall } from "../core/tool";
import { placeInFolder, writeWhole } from "../core/working-folder";
import type { Day } from "../records/days";
import { describe } from "./description";
import { type LegalLine, legalName, writeEntries } from "./entries-file";

interface Wish {
  readonly start_date: Day;
  readonly end_date: Day;
  readonly with_pieces: boolean;
  readonly output_path: string;
}

/** Writes the legal entries file and its description, with the pieces behind the entries if asked. */
export async function exportEntries({ tx, company: { folder }, caller }: ReadCall, wish: Wish) {
  const { start_date, end_date, with_pieces } = wish;
  if (!isAbsolute(wish.output_path)) throw new Refusal("Donnez le chemin complet du fichier.");
  // The user chose the place in a dialog; the agent may only write into the company's folder.
  const output =
    caller.actor === "LLM" ? await placeInFolder(folder, wish.output_path) : wish.output_path;
  const company = await tx.first<{ name: string; siren: string; closing: Day }>(
    `SELECT name, siren, coalesce((SELECT end_date FROM period
       WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date), $1) AS closing
     FROM company`,
    [end_date],
  );
  if (!company) throw new Refusal("Renseignez d’abord l’identité de la société.");
  const lines = await loadLines(tx, start_date, end_date);
  if (lines.length === 0) {
    return { rows: 0, pieces_included: 0, message: "Aucune écriture approuvée sur ces dates." };
  }

  const name = legalName(company.siren, company.closing);
  const text = writeEntries(lines);
  const described = (filename: string) =>
    describe({ company, start: start_date, end: end_date, filename, lines });
  const notes = `Descriptif ${company.siren} ${company.closing.replaceAll("-", "")}.txt`;
  if (!with_pieces) {
    await writeWhole(output, text);
    await writeWhole(join(dirname(output), notes), described(basename(output)));
    return answer(lines, 0, []);
  }
  const pieces = await loadPieces(tx, start_date, end_date);
  const there = await Promise.all(pieces.map((path) => exists(join(folder, path))));
  const found = pieces.filter((_, index) => there[index]);
  await writeZip(output, [
    { name: `${name}.txt`, content: text },
    { name: notes, content: described(`${name}.txt`) },
    ...found.map((path) => ({ name: path, file: join(folder, path) })),
  ]);
  return answer(
    lines,
    found.length,
    pieces.filter((_, index) => !there[index]),
  );
}

function answer(lines: readonly LegalLine[], pieces: number, lost: readonly string[]) {
  const missing =
    lost.length > 0
      ? ` Fichiers introuvables, absents de l’archive\u00a0: ${lost.map((path) => basename(path)).join(", ")}.`
      : "";
  return {
    rows: lines.length,
    pieces_included: pieces,
    message: `Le fichier des écritures comptables est prêt\u00a0: ${lines.length} lignes.${missing}`,
  };
}

/** Approved entries, without the one that brings charges and income to zero. */
const exported = `decision = 'APPROVED' AND entry_date BETWEEN $1 AND $2
  AND document.metadata->>'type_od' IS DISTINCT FROM 'cloture_resultat'`;

function loadLines(tx: Reader, start: Day, end: Day): Promise<LegalLine[]> {
  return tx.all(
    `SELECT line.header_id, line.journal_code, journal.label AS journal_label, line.ecriture_num,
       line.entry_date, line.account_code, line.account_label, line.third_party_id,
       third_party_name, line.piece_ref, line.piece_date, line_no, line_label,
       header.label AS entry_label, debit, credit, currency, currency_amount,
       -- A line that is settled in part has no code yet.
       CASE WHEN lettered = debit + credit THEN lettering_code END AS lettering_code,
       CASE WHEN lettered = debit + credit THEN lettering_date END AS lettering_date,
       (line.approved_at AT TIME ZONE 'Europe/Paris')::date AS approved_on
     FROM v_ecritures_normalisees line
     JOIN journal_entry_header header ON header.id = line.header_id
     JOIN ref_journal journal ON journal.code = line.journal_code
     LEFT JOIN document ON document.id = source_doc_id
     LEFT JOIN (SELECT entry_line_id, sum(amount) AS lettered FROM lettering_item
       GROUP BY entry_line_id) settled ON settled.entry_line_id = line_id
     WHERE ${exported.replaceAll("decision", "header.decision").replaceAll("entry_date", "header.entry_date")}`,
    [start, end],
  );
}

async function loadPieces(tx: Reader, start: Day, end: Day): Promise<string[]> {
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

type Packed =
  | { readonly name: string; readonly content: string }
  | { readonly name: string; readonly file: string };

async function writeZip(path: string, entries: readonly Packed[]): Promise<void> {
  const { ZipFile } = await import("yazl");
  const zip = new ZipFile();
  for (const entry of entries) {
    if ("content" in entry) zip.addBuffer(Buffer.from(entry.content), entry.name);
    else zip.addFile(entry.file, entry.name);
  }
  zip.end();
  const draft = `${path}.${process.pid}.tmp`;
  await mkdir(dirname(path), { recursive: true });
  const content = zip.outputStream as Readable;
  zip.on("error", (error: Error) => content.destroy(error));
  try {
    await pipeline(content, createWriteStream(draft));
    await rename(draft, path);
  } finally {
    await rm(draft, { force: true });
  }
}
