import { useShell } from "../shell";

/** Which sections and folders the user has opened; a search shows all of them open meanwhile. */
export function createOpenRows(worktree: string, query: () => string) {
  const { page, setPage } = useShell().store;
  const isOpen = (key: string) => page.openRows[worktree]?.[key] ?? false;
  const set = (key: string, isOpen: boolean) =>
    setPage("openRows", worktree, (rows) => ({ ...rows, [key]: isOpen }));
  return {
    isOpen: (key: string) => query() !== "" || isOpen(key),
    toggle: (key: string) => set(key, !isOpen(key)),
    open: (key: string) => set(key, true),
  };
}

export type OpenRows = ReturnType<typeof createOpenRows>;
