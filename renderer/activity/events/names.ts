import { capitalise } from "../../foundation/values";
import { toneOfStatus } from "./checks";
import type { ReadItem } from "./read-call";
import { isName, plain, readableParts, type Text } from "./text";
import { typologies, typologyOf, typologyRank } from "./typologies";

const pieceWork: Readonly<Record<string, Text>> = {
  insert: "Pièce ajoutée",
  update: "Pièce modifiée",
  delete: "Pièce supprimée",
  critical: "Pièce à vérifier",
  warning: "Pièce à traiter",
  ingestion: "Pièce importée",
};

/** What became of a piece, where its item only names it. */
function pieceDone({ key = "", domain, detail = "", status }: ReadItem): Text {
  if (plain(detail).startsWith("deja traite")) return "Pièce déjà présente";
  const [, change = ""] = key.split(":");
  return pieceWork[change] ?? pieceWork[toneOfStatus(status)] ?? pieceWork[plain(domain)];
}

/** How a record is called and what was done to it; nothing where only its id is known. */
export function nameOf(item: ReadItem) {
  const { key = "", domain, label, detail, isAction } = item;
  const typology = typologyOf(domain, key.split(":")[0] ?? "");
  const parts = readableParts(detail);
  if (isAction) return { typology, parts, done: label };
  const [name] = readableParts(label).filter(isName);
  const isNamed = isName(parts[0]);
  if (!name && !isNamed) return undefined;
  // Of a third party or a setting the label names it, and the detail tells what was done.
  if (name && parts[0] !== name && isNamed && typologyRank(typology) >= typologyRank("settings")) {
    return { typology, parts: [name, ...parts.slice(1)], done: parts[0] ?? name };
  }
  const done =
    (typology === "documents" && pieceDone(item)) || capitalise(typologies[typology].subject);
  return { typology, parts: [...new Set([name ?? [], ...parts].flat())], done };
}
