/*
 * Checks that the project list makes no store before it is first read, and that a change to one
 * project neither replaces the other's record nor makes further stores.
 */
import { createRoot } from "solid-js";
import { createStore } from "solid-js/store";
import { expect, test } from "vitest";
import type { Project } from "../../../platform/agent-server/client";
import type { ServerProject } from "../connections/server-projects";
import type { DirectoryHandle, DirectoryStore } from "../stores/directory-store";
import type { ServerGlobalStore } from "../stores/global-store";
import { createProjectList } from "./project-list";

test("a project that changes leaves the others, and their stores, as they are", () => {
  // The server knows only /a, so the entry of /b has to come from the window's own fields and its
  // folder's store.
  const [state, setState] = createStore({
    projects: ["/a", "/b"].map((worktree): ServerProject => ({ worktree, expanded: true })),
    server: [{ id: "1", worktree: "/a", name: "A" }] as unknown as Project[],
  });
  const stores = new Map<string, DirectoryHandle>();
  let made = 0;
  const child = (directory: string) => {
    made++;
    // With an empty project id, the list matches the server's projects by worktree instead of by
    // id.
    const [store, setStore] = createStore({ project: "" } as DirectoryStore);
    const handle: DirectoryHandle = [store, setStore];
    stores.set(directory, handle);
    return handle;
  };
  createRoot((dispose) => {
    const data = {
      get project() {
        return state.server;
      },
    } as ServerGlobalStore;
    const list = createProjectList(() => state.projects, { child, data });
    expect(made).toBe(0);
    const [first] = list();
    expect(first).toEqual({ id: "1", worktree: "/a", name: "A", expanded: true });

    // The store merges this into the record it has, so the list keeps its row for /b and only
    // recomputes that row.
    setState("projects", 1, { worktree: "/b", expanded: false });
    stores.get("/b")?.[1]("icon", "data:b");
    // Identity is compared here; an equal copy would fail.
    expect(list()[0]).toBe(first);
    expect(list()[1]).toEqual({ worktree: "/b", expanded: false, icon: { override: "data:b" } });
    expect(made).toBe(2);
    dispose();
  });
});
