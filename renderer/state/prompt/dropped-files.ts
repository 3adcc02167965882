import type { ChatDrop } from "../../../bridge/companies";
import { getOwnName } from "../../sync/requests/path-names";

/** How the agent is told where a file of the user lies. It reads French like everything else here. */
export function tolvoChatDropReference(drop: ChatDrop): string {
  if (drop.kind === "archive") {
    return `[Archive déposée : ${drop.path}]\n[Dossier extrait : ${drop.extractedPath}]`;
  }
  return `[${drop.kind === "directory" ? "Dossier" : "Fichier"} déposé : ${drop.path}]`;
}

const reference =
  /\[(Fichier|Dossier|Archive) déposée? : ([^\]\n]+)\](?:\n\[Dossier extrait : [^\]\n]+\])?/g;

/** A reference in a text, as its user knows it: by the name of the file. */
interface DroppedFile {
  readonly name: string;
  readonly type: "file" | "directory";
  /** Of what can be shown as it is: folders and archives can't. */
  readonly path: string | undefined;
  readonly start: number;
  readonly end: number;
}

export const droppedFiles = (text: string): DroppedFile[] =>
  [...text.matchAll(reference)].map(({ 0: whole, 1: kind, 2: path = "", index }) => ({
    name: getOwnName(path),
    type: kind === "Dossier" ? "directory" : "file",
    path: kind === "Fichier" ? path : undefined,
    start: index,
    end: index + whole.length,
  }));

/** A text for people: files by their names instead of their places. */
export const withFileNames = (text: string): string =>
  droppedFiles(text).reduceRight(
    (rest, { name, start, end }) => rest.slice(0, start) + name + rest.slice(end),
    text,
  );
