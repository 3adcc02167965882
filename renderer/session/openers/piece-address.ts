import type { Database } from "../../data/database";
import { normalizeTolvoPiecePath } from "../../data/pieces/navigator-path";
import { docTab } from "../../data/tabs";
import { getFilename } from "../../sync/requests/path-names";

const PIECE = "document://";
export const pieceOfAddress = (address: string) =>
  address.startsWith(PIECE) ? address.slice(PIECE.length) : undefined;

/** Sources that were drawn from the legal entries file have no file of their own. */
const WITHOUT_FILE = "internal://fec/";

/** Where the file of a piece is filed by now, as soon as the piece was read. */
export function fileOfPiece(database: Database, docId: string): string | undefined {
  const url = database.documentDetail(docId)?.source_file?.storage_url;
  return url && !url.startsWith(WITHOUT_FILE) ? url : undefined;
}

/** However a piece was found, its tab is the one that the sidebar opens: that of its file. */
export async function fileTabOf(database: Database, docId: string): Promise<string | undefined> {
  const { filename } = database.documentDetail(docId)?.source_file ?? {};
  const url = fileOfPiece(database, docId);
  if (!url) return undefined;
  const path = normalizeTolvoPiecePath(url);
  // Several pieces can have come in one file, and a former path still leads to its piece.
  const piece = await database.resolveDocumentByPath(path);
  return piece?.id === docId ? docTab(path, filename || getFilename(path)) : undefined;
}

/** The tab of a piece that was read: that of its file where one was left open, and else one that is there at once. */
export async function tabOfPiece(
  database: Database,
  docId: string,
  isOpen: (path: string) => boolean,
): Promise<string> {
  const { document, source_file } = database.documentDetail(docId) ?? {};
  const name = source_file?.filename ?? document?.id ?? "Document";
  const url = fileOfPiece(database, docId);
  const left = url && isOpen(normalizeTolvoPiecePath(url)) && (await fileTabOf(database, docId));
  return left || docTab(PIECE + docId, name);
}
