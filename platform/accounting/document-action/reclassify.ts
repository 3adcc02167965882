/*
 * Gives a stored piece another nature, or cuts its PDF into several pieces with a nature each.
 * Both paths find the piece, refuse import records and locked pieces before changing anything, and
 * then decide through `keptData` whether the data already read still fit. What they return is the
 * list of pieces that must be read again, so an empty list means that the data were kept. When
 * cutting, the first segment takes over the existing document and the others become new ones, all
 * with files whose parent is the original.
 */
import { readFile } from "node:fs/promises";
import { z } from "zod";
import { documentType } from "../annotation/documents";
import { boolean, choice, optional, text } from "../core/fields";
import { addFile, placeOf } from "../core/files";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import {
  changeNature,
  findPiece,
  refuseImportRecord,
  refuseLocked,
  type StoredPiece,
} from "../pieces/data";
import type { Data } from "../pieces/facts";
import { cutPages, type PageRange } from "../pieces/pdf";
import { readFacts } from "../pieces/read-facts";
import { placeFor, refile } from "../pieces/storage";
import { type Nature, natureLabels } from "../records/labels";
import { isOfFormerBooks } from "../records/pieces";

/** What a piece can be said to be: the record of an import is made by that import alone. */
export const natures = Object.keys(natureLabels).filter((nature) => !isOfFormerBooks(nature)) as [
  Nature,
  ...Nature[],
];

/**
 * `reannotate` matters only when it is explicitly `false`; left out, the segment is read anew.
 * `allow_page_reuse` speaks for its own segment alone.
 */
export const segment = z.object({
  type: choice(natures),
  pages: optional(text).describe("2-4, or 3"),
  reannotate: optional(boolean),
  summary: optional(text),
  allow_page_reuse: optional(boolean),
});

type Segment = z.output<typeof segment>;

/** Data of the former nature that the new one has no use for are dropped. */
function keptData({ nature, extract_json }: StoredPiece, next: Nature): Data | null {
  // Null means that the piece has to be read again: either it was never read, or the two natures
  // belong to different document types.
  if (!extract_json || documentType(nature) !== documentType(next)) return null;
  // `type` and `confidence` described the former reading and are left out of the copy.
  const { type: _, confidence: __, ...data } = extract_json;
  // The credit note flag follows the new nature, but is set only where the data already had one.
  return "is_avoir" in data ? { ...data, is_avoir: next.startsWith("AVOIR") } : data;
}

/** A piece that has to be read, with where its file lies. */
interface SegmentToAnnotate {
  readonly type: Nature;
  readonly file: string | null;
  /**
   * Null stands for the whole file, as after `reclassify`; a cut gives `3` or `2-4`.
   */
  readonly pages: string | null;
  readonly segment_id: string;
  readonly summary: string | null;
}

/** Gives a piece another nature; tells whether it has to be read again. */
export async function reclassify(
  call: ChangeCall,
  id: string,
  nature: Nature,
): Promise<SegmentToAnnotate[]> {
  const piece = await findPiece(call.tx, id);
  refuseImportRecord(piece);
  await refuseLocked(call.tx, id);
  const data = keptData(piece, nature);
  // Also runs when `data` is null, so that a reading made for the former nature doesn't stay on
  // the file.
  if (piece.source_file_id) {
    await call.tx.update("source_file", piece.source_file_id, { extract_json: data });
  }
  await changeNature(call, piece, nature);
  await refile(call, id, nature, data ? readFacts(nature, data).date : undefined);
  if (data) return [];
  const file = await call.tx.first<{ path: string | null }>(
    "SELECT storage_url AS path FROM source_file WHERE id = $1",
    [piece.source_file_id],
  );
  return [{ type: nature, file: file?.path ?? null, pages: null, segment_id: id, summary: null }];
}

interface OriginalFile {
  readonly id: string;
  readonly storage_url: string | null;
  readonly filename: string;
  readonly type: string;
  /**
   * The document's date or, without one, today; it serves to choose where the cut files are
   * placed.
   */
  readonly day: string;
}

/** Cuts the file of a piece into several, each a piece of its own. The original stays, as parent. */
export async function cutPiece(call: ChangeCall, id: string, segments: readonly Segment[]) {
  const { tx, company } = call;
  const piece = await findPiece(tx, id);
  refuseImportRecord(piece);
  await refuseLocked(tx, id);
  const file = await tx.first<OriginalFile>(
    `SELECT file.id, storage_url, filename, type, coalesce(doc_date, current_date) AS day
     FROM source_file file JOIN document ON source_file_id = file.id WHERE document.id = $1`,
    [id],
  );
  if (!file?.storage_url || file.type !== "PDF") {
    throw new Refusal("Seul un document PDF peut être découpé.");
  }
  // One reading can't describe two segments, so at most one may keep it. Segments that leave
  // `reannotate` out aren't counted here.
  if (segments.filter(({ reannotate }) => reannotate === false).length > 1) {
    throw new Refusal("Un seul segment peut conserver l’annotation existante.");
  }
  // Checked before the file is read or any part is stored, so a wrong or overlapping range leaves
  // nothing behind.
  const ranges = pageRanges(segments);
  const content = await readFile(placeOf(company.folder, file.storage_url)).catch(() => {
    throw new Refusal("Le fichier de cette pièce est introuvable.");
  });
  const parts = await cutPages(content, ranges);

  const result: SegmentToAnnotate[] = [];
  for (const [index, { type, summary, reannotate }] of segments.entries()) {
    // `pageRanges` returns one range per segment in the same order; the fallback is there for the
    // type of an indexed access.
    const { first, last } = ranges[index] ?? { first: 1, last: 1 };
    const pages = first === last ? `${first}` : `${first}-${last}`;
    const part = parts[index] ?? new Uint8Array();
    // Pages 2-4 of `releve.pdf` become `releve p2-4.pdf`.
    const filename = `${file.filename.replace(/\.pdf$/i, "")} p${pages}.pdf`;
    const path = await placeFor(call, file.day, type, filename);
    await addFile(call, path, part);
    // Asking to keep the data isn't enough: if the segment's type calls for another document type,
    // this is still null and the segment is listed for reading.
    const data = reannotate === false ? keptData(piece, type) : null;
    const source_file_id = await tx.insert("source_file", {
      parent_id: file.id,
      storage_url: path,
      filename,
      type: "PDF",
      mime_type: "application/pdf",
      size: part.length,
      page_count: last - first + 1,
      extract_json: data,
      metadata: { pages, ...(summary && { summary }) },
    });
    // The first segment keeps the id of the piece that was cut, so what refers to that document
    // still finds one.
    const segment_id =
      index === 0
        ? await becomeSegment(call, piece, type, source_file_id)
        : await tx.insert("document", { source_file_id, nature: type });
    if (!data) result.push({ type, file: path, pages, segment_id, summary: summary ?? null });
  }
  return result;
}

async function becomeSegment(
  call: ChangeCall,
  piece: StoredPiece,
  nature: Nature,
  source_file_id: string,
): Promise<string> {
  await changeNature(call, piece, nature);
  await call.tx.update("document", piece.id, { source_file_id });
  return piece.id;
}

/** Ranges as people write them, each page in one segment unless they say otherwise. */
function pageRanges(segments: readonly Segment[]): PageRange[] {
  // Shared by all segments, since an overlap can only be seen across them.
  const used = new Set<number>();
  return segments.map(({ pages, allow_page_reuse }) => {
    // `2-4` gives 2 and 4; `3` gives 3 twice, as `to` defaults to `from`. Missing pages or a list
    // such as `2,4` don't match, leave `from` empty and are refused below.
    const [, from = "", to = from] = /^(\d+)(?:\s*-\s*(\d+))?$/.exec(pages ?? "") ?? [];
    const range = { first: Number(from), last: Number(to) };
    if (!from || range.first < 1 || range.last < range.first) {
      throw new Refusal("Indiquez les pages de chaque segment, par exemple «\u00a02-4\u00a0».");
    }
    for (let page = range.first; page <= range.last; page += 1) {
      // The later segment needs the permission: with 1-2 followed by 2-3, it is the second that
      // must allow reuse of page 2.
      if (used.has(page) && !allow_page_reuse) {
        throw new Refusal("Les segments ne peuvent pas se chevaucher.");
      }
      used.add(page);
    }
    return range;
  });
}
