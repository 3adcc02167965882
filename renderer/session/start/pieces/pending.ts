import type { PieceFile } from "../../../../bridge/companies";
import type { Fields } from "../../../foundation/values";

/** What a new piece is told by. */
export type DetectedPiece = Pick<PieceFile, "path" | "sha256" | "mtime_ms">;

export interface Span {
  readonly start: number;
  readonly end: number;
}

export const OPEN_EXERCISES_SQL = `
SELECT start_date::text AS start_date, end_date::text AS end_date
FROM period
WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally
`;

/** From the first moment of the first day to the last one of the last day. */
export function readExercises(rows: readonly Fields[]): Span[] {
  return rows
    .map(({ start_date, end_date }) => ({
      start: Date.parse(`${start_date}T00:00:00.000Z`),
      end: Date.parse(`${end_date}T23:59:59.999Z`),
    }))
    .filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end));
}

/** Asks which of the files the books hold already. Nothing but digests reaches the SQL. */
export function importedPiecesSql(files: readonly DetectedPiece[]): string | undefined {
  const digests = files.map(({ sha256 }) => sha256).filter((text) => /^[0-9a-f]{64}$/.test(text));
  if (digests.length === 0) return undefined;
  const list = digests.map((digest) => `'${digest}'`).join(",");
  return `SELECT sha256 FROM source_file WHERE sha256 IN (${list})`;
}

/** How many were last changed outside of all open exercises; none while no exercise is known. */
export function countOutside(files: readonly DetectedPiece[], exercises: readonly Span[]): number {
  if (exercises.length === 0) return 0;
  const isInside = ({ mtime_ms: time }: DetectedPiece) =>
    exercises.some(({ start, end }) => time >= start && time <= end);
  return files.filter((file) => !isInside(file)).length;
}

export const buildImportPrompt = (paths: readonly string[]) =>
  [
    "Importe ces pièces comptables. Pour chaque fichier, délègue à l'agent doc-annotator avec le chemin absolu en argument :",
    ...paths.map((path) => `- ${path}`),
  ].join("\n");

/** What the folder holds when nothing is left to import. */
export function folderStatus(count: number): string {
  if (count === 0) return "Dossier de pièces vide";
  return count === 1
    ? "1 pièce dans le dossier, déjà importée"
    : `${count} pièces dans le dossier, toutes déjà importées`;
}
