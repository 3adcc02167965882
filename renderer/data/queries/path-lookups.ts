import type { Fields } from "../../foundation/values";
import type { Books } from "../books";
import { readView } from "./views";

/** The piece that a file is. */
export interface DocumentPathMatch {
  readonly id: string;
  readonly nature: string;
  readonly stage: string;
  readonly source_file_id: string;
}

/** The declaration whose printed form a file is. */
export interface DeclarationArtifactMatch {
  readonly declarationId: string;
  readonly label: string;
}

const text = (value: unknown) => String(value ?? "");

const toDocument = (row: Fields): DocumentPathMatch => ({
  id: text(row.id),
  nature: text(row.nature),
  stage: text(row.stage),
  source_file_id: text(row.source_file_id),
});

function toArtifact({ declaration_id, filename, form_label }: Fields) {
  const declarationId = text(declaration_id);
  const label = text(filename ?? form_label ?? "PDF déclaration");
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
