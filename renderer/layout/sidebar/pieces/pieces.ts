import { createMemo } from "solid-js";
import { useOpenBooks } from "../../../data/open-books";
import { buildTolvoPiecesNavigatorQuery } from "../../../data/pieces/pieces-sql";
import type { WorkContext } from "../../../data/work-context/work-context";
import { type PieceRow, readPieces } from "./piece-tree";

export type PiecesState =
  | { readonly status: "loading" | "failed" }
  | { readonly status: "ready"; readonly pieces: readonly PieceRow[] };

/** The pieces of a scope, read again whenever the books change. */
export function createPieces(directory: string, context: () => WorkContext) {
  // Told anew with each session, though most look at the same pieces.
  const statement = createMemo(() => buildTolvoPiecesNavigatorQuery(context()));
  const reading = useOpenBooks()(directory).rows(statement);

  return createMemo((): PiecesState => {
    const files = reading.value();
    // To somebody with pieces an empty list would read as their loss: what was shown stays.
    if (files) return { status: "ready", pieces: readPieces(files) };
    return { status: reading.failure() ? "failed" : "loading" };
  });
}
