/*
 * Holds one directory's documents and folders in a signal, arranged by the saved order. `load`
 * fills it from the files, once the platform is furnished and on each `tolvo-views-changed` event.
 * The two move functions change the signal first and save the order afterwards.
 */
import { createEffect, createSignal, onCleanup } from "solid-js";
import type { AnalyticsDirectory } from "../../../analytics/factory/records";
import { type AnalyticsEntry, AnalyticsFiles } from "../../../analytics/files/files";
import {
  applyFolderOrder,
  applyOrder,
  byFolder,
  moveEntryInOrder,
  moveFolderInOrder,
} from "../../../analytics/files/order";
import { usePlatform } from "../../../foundation/platform/context";
import { listen } from "../../../foundation/window-events";

interface Listed {
  /** False before the first reading, when an empty list tells nothing. */
  readonly isRead: boolean;
  readonly entries: readonly AnalyticsEntry[];
  readonly folders: readonly string[];
}

/** A directory's documents in the user's order, read again whenever one of them changes. */
export function createAnalyticsDocuments(workdir: string, directory: AnalyticsDirectory) {
  const platform = usePlatform();
  const files = new AnalyticsFiles(platform, workdir, directory);
  const [listed, setListed] = createSignal<Listed>({ isRead: false, entries: [], folders: [] });
  let latest = 0;

  async function load() {
    const own = ++latest;
    const [found, order] = await Promise.all([files.scan(), files.order()]);
    // Readings can overlap. If the first ends after a second has begun, its `own` is 1 while
    // `latest` is 2, and the older result is dropped.
    if (own !== latest) return;
    const folders = applyFolderOrder(found.folders, order.folders);
    const entries = byFolder(applyOrder(found.entries, order.files), folders);
    setListed({ isRead: true, entries, folders });
  }

  createEffect(() => {
    if (platform.isFurnished()) void load();
  });
  onCleanup(listen("tolvo-views-changed", () => void load()));
  onCleanup(() => {
    // Makes a reading still under way count as outdated, so that it sets nothing after the
    // cleanup.
    latest++;
  });

  return {
    files,
    listed,
    /** Shown at once; the file that keeps the order follows. */
    moveEntry({ path }: AnalyticsEntry, direction: "up" | "down") {
      const entries = moveEntryInOrder(listed().entries, path, direction);
      // Without a new list there is nothing to move, and neither the signal nor the saved order is
      // touched.
      if (!entries) return;
      setListed({ ...listed(), entries });
      // Hands over only the order of the files; `moveFolder` does the same for the folders alone.
      void files.saveOrder({ files: entries.map((entry) => entry.path) });
    },
    moveFolder(name: string, direction: "up" | "down") {
      const folders = moveFolderInOrder(listed().folders, name, direction);
      if (!folders) return;
      setListed({ ...listed(), folders });
      void files.saveOrder({ folders });
    },
  };
}
