/*
 * Plays a chat model by rules: from the prompt and the results so far it works out the next tool
 * calls or the closing text. The returned function remembers nothing between turns, so the number
 * of results alone tells the stage. For n known files the results must come in order: n imports, n
 * annotations, at most one answer to a question, then the bookings. Files that match no piece are
 * left out of that count.
 */
import { basename } from "node:path";
import { formatDay } from "../../platform/accounting/records/days";
import type { Piece } from "../../scripts/company/pieces";
import type { ModelAnswer, ModelQuestion } from "./chat-server";

/** Drops are stored after the time at which they came, and without some signs of their names. */
const plainName = (name: string) => name.replace(/[^\w .-]/g, "_");

const idOf = (answer = "{}"): unknown => JSON.parse(answer).id;

/**
 * A model that reads what it is shown: it takes the dropped pieces into the books, asks what it can't
 * know, books what was agreed to, and says what it has done.
 */
export function readingModel(pieces: readonly Piece[]) {
  const byFile = new Map(pieces.map((piece) => [plainName(piece.name), piece]));
  return ({ prompt, results }: ModelQuestion): ModelAnswer => {
    const files = [...prompt.matchAll(/\[Fichier déposé : (.+?)\]/g)].map(([, path = ""]) => path);
    const known = files.flatMap((path) => {
      // A path ending in "17-releve-3.csv" gives "releve-3": the leading number and the last
      // extension go, and the hyphen inside the name stays.
      const piece = byFile.get(plainName(basename(path).replace(/^\d+-|\.\w+$/g, "")));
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
        return act("ANNOTATE", { document_id: idOf(results[index]), nature, extract_json: data });
      });
    }
    const read = results.slice(known.length, 2 * known.length);
    const asks = !prompt.includes("tout concerne l’activité");
    // With three files and a question this is 7: results 0 to 2 are imports, 3 to 5 annotations,
    // and 6 is the answer.
    const beforeBooking = 2 * known.length + (asks ? 1 : 0);
    if (results.length < beforeBooking) {
      const options = [{ label: "Oui, tous" }, { label: "Non" }];
      const question = "Ces achats concernent-ils tous votre activité ?";
      return [{ tool: "question", input: { questions: [{ question, options }] } }];
    }
    const isAgreed = !asks || results[2 * known.length]?.includes("Oui");
    // Equality keeps the bookings to one turn: once their results are in, the count is higher and
    // the closing text follows.
    if (isAgreed && results.length === beforeBooking) {
      const code = "accounting_validation_pending";
      const booked = read.flatMap((answer, index) =>
        answer.includes(code)
          ? [act("RESOLVE_BLOCKING", { document_id: idOf(results[index]), code })]
          : [],
      );
      if (booked.length > 0) return booked;
    }
    const last = formatDay(known.at(-1)?.piece.day ?? "");
    return `J’ai enregistré **${known.length} pièces**, jusqu’au ${last}. ${isAgreed ? "Elles concernent toutes votre activité." : ""}`;
  };
}
