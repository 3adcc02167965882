/*
 * Holds the folder tree in two flat records, entries by path and folder states by path, joined by
 * the child paths in each folder's state. Expanding a folder lists it unless it is loaded, while
 * refresh asks again in any case. Both go through the same current reads, and place then swaps the
 * old children for the new.
 */
import { untrack } from "solid-js";
import { createStore, produce } from "solid-js/store";
import type { FileEntry } from "../../../platform/agent-server/client";
import { createCurrentReads } from "../../foundation/current-reads";

/** What the file tree shows of one folder. */
interface DirectoryState {
  readonly expanded: boolean;
  readonly loaded?: boolean;
  readonly loading?: boolean;
  readonly error?: string;
  /**
   * Paths only, in the order the server gave; the entries themselves are in node.
   */
  readonly children?: readonly string[];
}

interface Tree {
  node: Record<string, FileEntry>;
  dir: Record<string, DirectoryState>;
}

/** A folder's files, listed level by level as the user opens them. The root is the empty path. */
export function createFileTreeStore(input: {
  list: (directory: string) => Promise<readonly FileEntry[] | undefined>;
  report: (error: unknown) => string;
}) {
  const [tree, setTree] = createStore<Tree>({ node: {}, dir: { "": { expanded: true } } });

  // The store merges these fields into the folder's state, so a reload leaves expanded as it was.
  // A folder not known yet starts collapsed.
  const change = (directory: string, fields: Partial<DirectoryState>) =>
    setTree("dir", directory, (state) => ({ expanded: state?.expanded ?? false, ...fields }));

  function place(directory: string, entries: readonly FileEntry[]) {
    const children = entries.map(({ path }) => path);
    const present = new Set(children);
    // Must be worked out before change replaces the old children at the end, or nothing would
    // count as gone.
    const gone = (tree.dir[directory]?.children ?? []).filter((path) => !present.has(path));
    setTree(
      "node",
      produce((node) => {
        for (const path of gone) {
          const isFolder = node[path]?.type === "directory";
          delete node[path];
          if (!isFolder) continue;
          for (const below of Object.keys(node)) {
            // The slash keeps neighbours apart: when "vues" goes, "vues/tva" goes with it but
            // "vues2/a" stays.
            if (below.startsWith(`${path}/`)) delete node[below];
          }
        }
        for (const entry of entries) node[entry.path] = entry;
      }),
    );
    change(directory, { loading: false, loaded: true, children });
  }

  const listings = createCurrentReads(async (directory: string) => {
    change(directory, { loading: true, error: undefined });
    try {
      // An undefined answer counts as an empty folder and still marks it loaded.
      place(directory, (await input.list(directory)) ?? []);
    } catch (error) {
      // Children listed earlier stay in place. A folder that was never loaded remains so, and the
      // next expand tries again.
      change(directory, { loading: false, error: input.report(error) });
    }
  });

  const isLoaded = (directory: string) => untrack(() => tree.dir[directory]?.loaded) ?? false;
  const list = (directory: string) =>
    isLoaded(directory) ? Promise.resolve() : listings.start(directory, false);

  function expand(directory: string) {
    change(directory, { expanded: true });
    void list(directory);
  }
  const collapse = (directory: string) => change(directory, { expanded: false });
  const state = (directory: string): DirectoryState => tree.dir[directory] ?? { expanded: false };

  return {
    list,
    refresh: (directory: string) => listings.start(directory, true),
    isLoaded,
    isFolder: (path: string) => untrack(() => tree.node[path]?.type) === "directory",
    state,
    children: (directory: string): FileEntry[] =>
      (state(directory).children ?? []).flatMap((path) => tree.node[path] ?? []),
    expand,
    collapse,
    toggle: (directory: string) =>
      state(directory).expanded ? collapse(directory) : expand(directory),
  };
}
