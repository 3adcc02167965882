import { type Fields, textOf } from "../../foundation/values";
import type { Books } from "../books";
import { readView } from "./views";

/** The piece that a file is. */
interface DocumentPathMatch {
  readonly id: string;
  readonly nature: string;
  readonly stage: string;
  readonly source_file_id: string;
}

/** The declaration whose printed form a file is. */
interface DeclarationArtifactMatch {
  readonly declarationId: string;
  readonly label: string;
}

const toDocument = (row: Fields): DocumentPathMatch => ({
  id: textOf(row.id),
  nature: textOf(row.nature),
  stage: textOf(row.stage),
  source_file_id: textOf(row.source_file_id),
});

function toArtifact(row: Fields): DeclarationArtifactMatch | null {
  const declarationId = textOf(row.declaration_id);
  const label = textOf(row.filename ?? row.form_label, "PDF déclaration");
  return declarationId ? { declarationId, label } : null;
}

/** What the books know of a file, by its path. */
export function createPathLookups(books: Books) {
  const caches: Map<string, unknown>[] = [];

  function lookup<Match>(view: string, toMatch: (row: Fields) => Match | null) {
    const found = new Map<string, Promise<Match | null>>();
    caches.push(found);

    return (path: string): Promise<Match | null> => {
      const known = found.get(path);
      if (known) return known;
      const search = readView(books, view, { path }).then(
        ({ rows: [row] }) => (row ? toMatch(row) : null),
        () => {
          // A failure tells nothing of the file: the next call asks again.
          if (found.get(path) === search) found.delete(path);
          return null;
        },
      );
      found.set(path, search);
      return search;
    };
  }

  return {
    resolveDocumentByPath: lookup("document-by-path", toDocument),
    resolveDeclarationArtifactByPath: lookup("declaration-artifact", toArtifact),
    /** A file that nobody knew may be a piece by now. */
    forgetPaths() {
      for (const cache of caches) cache.clear();
    },
  };
}
