import type { PieceFile } from "../../../../bridge/companies";
import type { ExerciseDays } from "./pending-sql";

/** What a new piece is told by. */
export type DetectedPiece = Pick<PieceFile, "path" | "sha256" | "mtime_ms">;

export interface Span {
  readonly start: number;
  readonly end: number;
}

/** From the first moment of the first day to the last one of the last day. */
export const toSpan = ({ start_date, end_date }: ExerciseDays): Span => ({
  start: Date.parse(`${start_date}T00:00:00.000Z`),
  end: Date.parse(`${end_date}T23:59:59.999Z`),
});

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
