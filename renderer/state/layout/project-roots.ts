import { isCompanyWorktreePath } from "./company-folder";

interface Worktree {
  readonly worktree: string;
  readonly sandboxes?: readonly string[];
}

/** The project that a folder belongs to: a further workspace leads to its project's own folder. */
export function projectRoot(projects: readonly Worktree[], directory: string): string {
  if (isCompanyWorktreePath(directory)) return directory;
  const parents = new Map(
    projects.flatMap(({ worktree, sandboxes = [] }) => sandboxes.map((dir) => [dir, worktree])),
  );
  const visited = new Set<string>();
  let root = directory;
  for (let parent = parents.get(root); parent !== undefined; parent = parents.get(root)) {
    if (visited.has(root)) return directory;
    visited.add(root);
    root = parent;
  }
  return root;
}
