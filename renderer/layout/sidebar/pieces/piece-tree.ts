import { monthTitles } from "../../../../platform/accounting/records/months";
import {
  normalizeTolvoPiecePath,
  tolvoPieceNavigatorPath,
} from "../../../data/pieces/navigator-path";
import { groupBy, isRecord } from "../../../foundation/values";
import { plainText } from "../../../kit/plain-text";

export interface PieceRow {
  readonly path: string;
  readonly displayPath: string;
  readonly label: string;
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

const monthName = (month: string) => monthTitles[Number(month) - 1] ?? month;

const CATEGORY_LABELS: Readonly<Record<string, string>> = {
  FACTURE_FOURNISSEUR: "Factures fournisseur",
  AVOIR_FOURNISSEUR: "Avoirs fournisseur",
  ACOMPTE_FOURNISSEUR: "Acomptes fournisseur",
  FACTURE_CLIENT: "Factures client",
  AVOIR_CLIENT: "Avoirs client",
  ACOMPTE_CLIENT: "Acomptes client",
  RELEVE_BANCAIRE: "Relevés bancaires",
  REMISE_CHEQUE: "Remises de chèques",
  FRAIS: "Notes de frais",
  BULLETIN_PAIE: "Bulletins de paie",
  AVIS_FISCAL: "Avis fiscaux",
  ENGAGEMENT: "Engagements",
  OD: "Opérations diverses",
  OPENING_BALANCES: "Balances d'ouverture",
  FEC_IMPORT_MANIFEST: "Imports FEC",
  FEC_IMPORT_UPDATE: "Mises à jour FEC",
};

const textOf = (value: unknown) => (value === undefined || value === null ? "" : String(value));

/** One row of the answer, by position or by name. */
function readPiece(row: unknown): PieceRow[] {
  const { storage_url, filename, nature, navigator_date } = isRecord(row) ? row : {};
  const cells = Array.isArray(row) ? row : [storage_url, filename, nature, navigator_date];
  const [stored = "", name = "", kind, date] = cells.map(textOf);
  const path = normalizeTolvoPiecePath(stored);
  if (!path) return [];
  const displayPath = tolvoPieceNavigatorPath(path, kind, date);
  const [, year = "", month = "", category = ""] = displayPath.split("/");
  const searched = [
    name || path,
    path,
    displayPath,
    year,
    monthName(month),
    CATEGORY_LABELS[category] ?? category,
  ];
  const label = name || path.split("/").at(-1) || path;
  let searchText: string | undefined;
  return [
    {
      path,
      displayPath,
      label,
      // Large books would take a moment, and few readings are followed by a search.
      get searchText() {
        searchText ??= plainText(searched.join(" "));
        return searchText;
      },
    },
  ];
}

export const readPieces = (rows: unknown): PieceRow[] =>
  Array.isArray(rows) ? rows.flatMap(readPiece) : [];

const levels = [
  (segment: string) => segment,
  monthName,
  (segment: string) => CATEGORY_LABELS[segment] ?? segment,
];

/** Years with their months, with their categories, with their pieces. */
export function buildPieceTree(rows: readonly PieceRow[]): PieceFolder[] {
  const filed = rows
    .map((piece) => ({ piece, path: piece.displayPath.split("/") }))
    .filter(({ path }) => path.length >= 5);

  function group(items: typeof filed, level: number, parent: string): PieceFolder[] {
    const labelOf = levels[level];
    if (!labelOf) return [];
    const bySegment = groupBy(items, ({ path }) => path[level + 1] ?? "");
    return [...bySegment]
      .sort(([a], [b]) => a.localeCompare(b))
      .map(([segment, held]) => {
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
