/*
 * Combines the open folders of the server connection with the project data synced from the server,
 * and sees to it that they show a project's own folder and a colour. Effects do the upkeep: one
 * swaps workspaces for their project's root, one passes on icon overrides, and one picks missing
 * colours and sends them to the server. A picked colour shows from a local store straight away,
 * without waiting for the server's answer. Sessions of the open projects are loaded after the
 * first paint.
 */
import { batch, createEffect, createMemo, onCleanup, onMount, untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { useServerSDK, useServerSync } from "../../sync/bundles/contexts";
import { createProjectList } from "../../sync/bundles/project-list";
import { useServer } from "../../sync/connections/context";
import { afterPaint } from "../../sync/root/after-paint";
import { type AvatarColor, pickAvatarColor } from "./avatar-colours";
import { projectRoot } from "./project-roots";

const GLOBAL_PROJECT = "global";

/** The open projects of the window's server. */
export function createProjects() {
  const { projects } = useServer();
  const { client } = useServerSDK();
  const sync = useServerSync();
  const enriched = createProjectList(projects.list, sync);
  const [colors, setColors] = createStore<Record<string, AvatarColor>>({});
  /** What the server was told, by folder: an answer can take longer than the next change. */
  const sent = new Map<string, AvatarColor>();

  // Reads the synced project list, so effects that call it run again once that list arrives or
  // changes.
  const rootFor = (directory: string) => projectRoot(sync.data.project, directory);

  function store(project: { id: string; worktree: string }, color: AvatarColor) {
    const { id, worktree } = project;
    // The colour effect can run again before the answer is there; without this check it would send
    // the same update repeatedly.
    if (sent.get(worktree) === color) return;
    sent.set(worktree, color);
    // The global project stands for more than one folder, so its colour is filed by folder instead
    // of by project id.
    if (id === GLOBAL_PROJECT) {
      sync.project.meta(worktree, { icon: { color } });
      return;
    }
    client.project
      .update({ projectID: id, directory: worktree, icon: { color } })
      .catch(() => sent.delete(worktree));
  }

  createEffect(() => {
    const moved = projects.list().filter(({ worktree }) => rootFor(worktree) !== worktree);
    if (moved.length === 0) return;
    // Batched, so that nothing reacts to the moment at which the workspace is closed and its root
    // not yet open. With /a2 a sandbox of /a, /a2 is closed and /a opened, expanded if /a2 was;
    // the next run then finds nothing to move.
    batch(() => {
      for (const { worktree, expanded } of moved) {
        const root = rootFor(worktree);
        projects.close(worktree);
        projects.open(root);
        if (expanded) projects.expand(root);
      }
    });
  });

  createEffect(() => {
    if (!sync.ready) return;
    for (const { id, worktree, icon } of enriched()) {
      if (id && id !== GLOBAL_PROJECT) sync.project.icon(worktree, icon?.override);
    }
  });

  createEffect(() => {
    const open = enriched();
    // Colours in use are gathered from the whole list first, so that a pick for an early project
    // doesn't take the colour of a later one.
    const used = new Set(
      open.flatMap(({ worktree, icon }) => icon?.color ?? colors[worktree] ?? []),
    );
    for (const { id, worktree, icon } of open) {
      // The project now has a colour of its own, so the note of what was sent is dropped and a
      // later change can be sent again.
      if (icon?.color) sent.delete(worktree);
      if (icon?.color || icon?.override || icon?.url) continue;
      const color = untrack(() => colors[worktree]) ?? pickAvatarColor(used);
      used.add(color);
      setColors(worktree, color);
      // Without an id the colour stays local; a later run that has the id sends the same one.
      if (id) store({ id, worktree }, color);
    }
  });

  let ended = false;
  onCleanup(() => {
    ended = true;
  });
  onMount(async () => {
    await afterPaint();
    // The owner may have been disposed of while the paint was awaited.
    if (ended) return;
    for (const { worktree } of projects.list()) void sync.project.loadSessions(worktree);
  });

  const list = createMemo(() =>
    enriched().map((project) => {
      const color = project.icon?.color ?? colors[project.worktree];
      return color ? { ...project, icon: { ...project.icon, color } } : project;
    }),
  );

  return {
    list,
    open(directory: string) {
      const root = rootFor(directory);
      // The check is made on the root, so opening a second workspace of an open project neither
      // reloads its sessions nor opens it again.
      if (projects.list().some(({ worktree }) => worktree === root)) return;
      void sync.project.loadSessions(root);
      projects.open(root);
    },
    close: projects.close,
    expand: projects.expand,
    collapse: projects.collapse,
    move: projects.move,
  };
}
