/*
 * Finds the books that belong to the folder in the window's route. Folder and books are memos, so
 * whoever reads the accessor follows when the window turns to another company.
 */
import { useParams } from "@solidjs/router";
import { type Accessor, createMemo } from "solid-js";
import { type OpenBooks, useOpenBooks } from "../data/open-books";
import { decode64 } from "../foundation/base64";
import { getSirenFromWorktree } from "../state/layout/company-folder";

export type CompanyBooks = Accessor<OpenBooks | undefined>;

/** The books of the company that the window shows, if it shows one. */
export function useCompanyBooks(): CompanyBooks {
  const params = useParams<{ dir?: string }>();
  const openBooks = useOpenBooks();
  const directory = createMemo(() => decode64(params.dir));
  // A folder from which no SIREN can be read counts as no company.
  return createMemo(() => {
    const folder = directory();
    return folder && getSirenFromWorktree(folder) ? openBooks(folder) : undefined;
  });
}

/**
 * An empty text stands for missing books as well as for a folder without SIREN.
 */
export const sirenOf = (books: OpenBooks | undefined) =>
  getSirenFromWorktree(books?.directory ?? "") ?? "";
