/*
 * Remembers scroll positions and selected lines for each file in one persisted store per scope,
 * directory and session. Setters write only when a value differs, and each write is followed by
 * pruning, so the record stays at 500 files at most.
 */
import type { SelectedLineRange } from "@pierre/diffs";
import { createEffect, untrack } from "solid-js";
import { createStore, produce } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { legacySessionKey } from "../live-state";
import { normalizeSelectedLines, sameLines } from "./line-selection";

const MAX_VIEW_FILES = 500;

interface FileView {
  scrollTop?: number;
  scrollLeft?: number;
  selectedLines?: SelectedLineRange | null;
}

/** How the files of a folder were left in one session. */
export function createViewSession(scope: string, directory: string, sessionID?: string) {
  const legacy = legacySessionKey(directory, "file", sessionID, "v1");
  const [views, setViews, , ready] = persisted(
    Persist.serverScoped(scope, directory, sessionID, "file-view", [legacy]),
    createStore<{ file: Record<string, FileView> }>({ file: {} }),
  );

  // Drops the first paths in key order until the limit is met, passing over the one to keep: with
  // 502 paths, the first two others go.
  function prune(keep?: string) {
    const paths = Object.keys(views.file);
    const others = paths.filter((path) => path !== keep);
    const dropped = others.slice(0, Math.max(0, paths.length - MAX_VIEW_FILES));
    if (dropped.length === 0) return;
    setViews(
      "file",
      produce((file) => {
        for (const path of dropped) delete file[path];
      }),
    );
  }
  // Stored views may exceed the limit when they arrive. Untracked, the pruning doesn't make the
  // effect run again with each change of the views.
  createEffect(() => {
    if (ready()) untrack(prune);
  });

  function set(path: string, fields: FileView) {
    // Fields are merged, so a new scrollTop leaves the file's selected lines alone.
    setViews("file", path, fields);
    prune(path);
  }

  return {
    ready,
    scrollTop: (path: string) => views.file[path]?.scrollTop,
    scrollLeft: (path: string) => views.file[path]?.scrollLeft,
    selectedLines: (path: string) => views.file[path]?.selectedLines,
    setScrollTop(path: string, scrollTop: number) {
      if (views.file[path]?.scrollTop !== scrollTop) set(path, { scrollTop });
    },
    setScrollLeft(path: string, scrollLeft: number) {
      if (views.file[path]?.scrollLeft !== scrollLeft) set(path, { scrollLeft });
    },
    setSelectedLines(path: string, range: SelectedLineRange | null) {
      // A file without a stored selection counts as null, so clearing it writes nothing.
      if (sameLines(views.file[path]?.selectedLines ?? null, range)) return;
      set(path, { selectedLines: range && normalizeSelectedLines(range) });
    },
  };
}
