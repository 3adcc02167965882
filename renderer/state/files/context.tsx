/*
 * Keeps one set of file contents, one folder tree and one view per session, and joins them behind
 * useFile under paths normalized against the SDK's directory. Callers may write a path in
 * different forms, since the returned functions normalize it before it reaches a store. Watcher
 * events run the other way: follow turns them into forced reads, dropped contents, new listings or
 * an announcement. Scroll positions and selected lines come from the view of the session in the
 * route, so they change with it, while contents and tree are shared by the sessions.
 */
import type { SelectedLineRange } from "@pierre/diffs";
import { useParams } from "@solidjs/router";
import { createMemo, onCleanup } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { announce } from "../../foundation/window-events";
import { createSimpleContext } from "../../kit/context";
import { showToast } from "../../kit/toast/toast";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { formatServerError, isNotFound } from "../../sync/requests/server-error";
import { useSessionLayout } from "../layout/current-session";
import { createLiveState, WORKSPACE_KEY } from "../live-state";
import { createFileContents } from "./contents";
import { createPathHelpers } from "./paths";
import { createFileTreeStore } from "./tree";
import { createViewSession } from "./view-session";

/** The files of the company's folder, known by their path below it. */
export const { provider: FileProvider, use: useFile } = createSimpleContext({
  name: "File",
  gate: false,
  init: () => {
    const { client, directory, event, scope } = useSDK();
    const { t } = useLanguage();
    const { tabs } = useSessionLayout();
    const params = useParams<{ id?: string }>();
    // While files are shown, their folder is followed.
    useSync();

    const { normalize, normalizeDir, tab, pathFromTab } = createPathHelpers(() => directory);

    // Both stores call the inner function when a read fails and keep the text it returns as the
    // error of that file or folder. The text is therefore returned for a missing file too,
    // although no toast is shown for it.
    const reporter =
      (title: "toast.file.loadFailed.title" | "toast.file.listFailed.title") =>
      (error: unknown) => {
        const description = formatServerError(error, t);
        // What is gone is told where it was to be shown.
        if (!isNotFound(error)) showToast({ variant: "error", title: t(title), description });
        return description;
      };
    const contents = createFileContents({
      read: async (path) => (await client.file.read({ path })).data,
      report: reporter("toast.file.loadFailed.title"),
    });
    const tree = createFileTreeStore({
      list: async (path) => (await client.file.list({ path })).data,
      report: reporter("toast.file.listFailed.title"),
    });

    // A route without a session id has its view under WORKSPACE_KEY.
    const viewOf = createLiveState(
      (sessionID: string | undefined) => sessionID ?? WORKSPACE_KEY,
      (sessionID) => createViewSession(scope, directory, sessionID),
    );
    const view = createMemo(() => viewOf(params.id));

    // Brings contents and tree up to date after one event on disk. The path must already be
    // normalized; an empty one is the followed folder itself and is passed over, like what lies in
    // .git.
    function follow(path: string, kind: "add" | "change" | "unlink") {
      if (!path || path.startsWith(".git/")) return;
      if (kind === "unlink") contents.forget(path);
      else if (contents.has(path) || tabs().all().includes(tab(path))) {
        // Without force, load would return at once for a file that is already loaded and the old
        // text would stay.
        void contents.load(path, { force: true });
      }
      // An added or removed entry alters its parent's listing: "vues/c.mdx" gives "vues", and
      // "b.md", where lastIndexOf is -1, gives "" for the root. For a change the path itself is
      // tried as a folder, so a changed file finds no loaded listing and causes none.
      const folder = kind === "change" ? path : path.slice(0, Math.max(0, path.lastIndexOf("/")));
      if (tree.isLoaded(folder)) void tree.refresh(folder);
      // The agent and other programs write views as plain files.
      if (kind === "add" && /^(views|reports)\/.+\.mdx$/.test(path)) {
        announce("tolvo-views-changed", { path, action: "created" });
      }
    }
    onCleanup(
      event.on("file.watcher.updated", ({ properties }) =>
        follow(normalize(properties.file), properties.event),
      ),
    );

    // A failed search gives an empty list, so callers can't tell it from one without matches, and
    // no toast appears.
    async function search(query: string, dirs: "true" | "false"): Promise<string[]> {
      try {
        return (await client.find.files({ query, dirs })).data.map(normalize);
      } catch {
        return [];
      }
    }

    return {
      // Tells whether the view of the current session is ready; contents and tree have their own
      // loading states.
      ready: () => view().ready(),
      normalize,
      tab,
      pathFromTab,
      tree: {
        // normalizeDir also takes off trailing slashes, so "vues/" and "vues" share one entry in
        // the tree.
        list: (dir: string) => tree.list(normalizeDir(dir)),
        refresh: (dir: string) => tree.refresh(normalizeDir(dir)),
        state: (dir: string) => tree.state(normalizeDir(dir)),
        children: (dir: string) => tree.children(normalizeDir(dir)),
        expand: (dir: string) => tree.expand(normalizeDir(dir)),
        collapse: (dir: string) => tree.collapse(normalizeDir(dir)),
        toggle: (dir: string) => tree.toggle(normalizeDir(dir)),
      },
      get: (path: string) => contents.get(normalize(path)),
      load: (path: string, options?: { force?: boolean }) =>
        contents.load(normalize(path), options),
      scrollTop: (path: string) => view().scrollTop(normalize(path)),
      scrollLeft: (path: string) => view().scrollLeft(normalize(path)),
      selectedLines: (path: string) => view().selectedLines(normalize(path)),
      setScrollTop: (path: string, top: number) => view().setScrollTop(normalize(path), top),
      setScrollLeft: (path: string, left: number) => view().setScrollLeft(normalize(path), left),
      setSelectedLines: (path: string, range: SelectedLineRange | null) =>
        view().setSelectedLines(normalize(path), range),
      searchFiles: (query: string) => search(query, "false"),
      searchFilesAndDirectories: (query: string) => search(query, "true"),
    };
  },
});
