/*
 * Turns the raw answer of the pieces query into pieces, and these into a tree of years, months and
 * categories. Reading drops rows without a path and gives each piece the path it is filed under;
 * building splits that path and groups by one segment per level. The tree holds the same piece
 * objects, so a search text once made serves again after filtering.
 */
import {
  normalizeTolvoPiecePath,
  tolvoPieceNavigatorPath,
} from "../../../data/pieces/navigator-path";
import { categoryName, monthName, pieceSearchText } from "../../../data/pieces/search-text";
import { groupBy, isRecord } from "../../../foundation/values";

/** In the order of the columns. */
const COLUMNS = [
  ...["storage_url", "filename", "nature", "navigator_date"],
  ...["third_party", "label", "amount", "number"],
];

export interface PieceRow {
  readonly path: string;
  readonly displayPath: string;
  readonly label: string;
  /** Whom it is from or for. */
  readonly thirdParty: string;
  readonly searchText: string;
}

/** A year, a month or a category with what it holds. */
export interface PieceFolder {
  readonly key: string;
  readonly label: string;
  readonly folders: readonly PieceFolder[];
  readonly pieces: readonly PieceRow[];
  readonly count: number;
}

const textOf = (value: unknown) => (value === undefined || value === null ? "" : String(value));

/** One row of the answer, by position or by name. */
function readPiece(row: unknown): PieceRow[] {
  // A row that is neither an array nor a record gives eight undefined cells, hence no path and no
  // piece.
  const cells = Array.isArray(row)
    ? row
    : COLUMNS.map((name) => (isRecord(row) ? row[name] : undefined));
  const [stored = "", name = "", kind, date, third_party = "", label, amount, number] =
    cells.map(textOf);
  const path = normalizeTolvoPiecePath(stored);
  if (!path) return [];
  const displayPath = tolvoPieceNavigatorPath(path, kind, date);
  const title = name || path.split("/").at(-1) || path;
  let searchText: string | undefined;
  return [
    {
      path,
      displayPath,
      label: title,
      thirdParty: third_party,
      // Large books would take a moment, and few readings are followed by a search.
      get searchText() {
        // Made at the first reading and kept. An empty amount must become null, since Number("")
        // is 0 and would count as an amount.
        searchText ??= pieceSearchText(`${title} ${path}`, displayPath, {
          third_party,
          label,
          number,
          day: date,
          amount: amount ? Number(amount) : null,
        });
        return searchText;
      },
    },
  ];
}

export const readPieces = (rows: unknown): PieceRow[] =>
  Array.isArray(rows) ? rows.flatMap(readPiece) : [];

const levels = [(segment: string) => segment, monthName, categoryName];

/** Years with their months, with their categories, with their pieces. */
export function buildPieceTree(rows: readonly PieceRow[]): PieceFolder[] {
  // Root, year, month, category and file make five segments, as in
  // pieces/2024/12/FACTURE_FOURNISSEUR/F-9.pdf. A shorter path lacks a level and is left out of
  // the tree and its counts.
  const filed = rows
    .map((piece) => ({ piece, path: piece.displayPath.split("/") }))
    .filter(({ path }) => path.length >= 5);

  function group(items: typeof filed, level: number, parent: string): PieceFolder[] {
    const labelOf = levels[level];
    if (!labelOf) return [];
    const bySegment = groupBy(items, ({ path }) => path[level + 1] ?? "");
    // Sorted by the segment, not the label: 02 before 12 keeps the calendar, while Décembre would
    // come before Février.
    return [...bySegment]
      .sort(([a], [b]) => a.localeCompare(b))
      .map(([segment, held]) => {
        // The path down from the year, such as 2024/12, because a bare 12 would stand for December
        // of every year in the record of opened folders.
        const key = parent ? `${parent}/${segment}` : segment;
        const isLast = level === levels.length - 1;
        return {
          key,
          label: labelOf(segment),
          folders: group(held, level + 1, key),
          pieces: isLast ? held.map(({ piece }) => piece) : [],
          count: held.length,
        };
      });
  }
  return group(filed, 0, "");
}
