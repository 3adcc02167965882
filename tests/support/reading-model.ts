import { basename } from "node:path";
import type { Piece } from "../../scripts/company/pieces";
import type { ModelAnswer, ModelQuestion } from "./chat-server";

/** Drops are stored under plain letters, after the time at which they came. */
const storedName = (name: string) => name.replace(/[^\w .-]/g, "_");

/**
 * A model that reads what it is shown: it takes the dropped pieces into the books, asks what it can't
 * know, and says what it has done.
 */
export function readingModel(pieces: readonly Piece[]) {
  const byFile = new Map(pieces.map((piece) => [storedName(piece.name), piece]));
  return ({ prompt, results }: ModelQuestion): ModelAnswer => {
    const files = [...prompt.matchAll(/\[Fichier déposé : (.+?)\]/g)].map(([, path = ""]) => path);
    const known = files.flatMap((path) => {
      const piece = byFile.get(basename(path).replace(/^\d+-|\.\w+$/g, ""));
      return piece ? [{ path, piece }] : [];
    });
    if (known.length === 0) return "Bonjour ! Déposez vos pièces, je m’occupe du reste.";

    const act = (action: string, params: object) => ({
      tool: "document_action",
      input: { action, params, context: { reason: "Import des pièces déposées" } },
    });
    if (results.length === 0) {
      return known.map(({ path, piece: { nature, day: doc_date } }) =>
        act("IMPORT", { path, nature, doc_date }),
      );
    }
    if (results.length === known.length) {
      return known.map(({ piece: { nature, data } }, index) => {
        const { id } = JSON.parse(results[index] ?? "{}");
        return act("ANNOTATE", { document_id: id, nature, extract_json: data });
      });
    }
    if (results.length === 2 * known.length) {
      const options = [{ label: "Oui, tous" }, { label: "Non" }];
      const question = "Ces achats concernent-ils tous votre activité ?";
      return [{ tool: "question", input: { questions: [{ question, options }] } }];
    }
    return `J’ai enregistré **${known.length} pièces**. ${results.at(-1)?.includes("Oui") ? "Elles concernent toutes votre activité." : ""}`;
  };
}
