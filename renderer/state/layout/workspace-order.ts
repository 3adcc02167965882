import { pathKey } from "../../foundation/storage/keys";

/** A project's folders as its user ordered them: its root, the ordered ones, then new ones. */
export function effectiveWorkspaceOrder(
  local: string,
  dirs: readonly string[],
  persisted: readonly string[] = [],
): string[] {
  const live = new Map<string, string>();
  for (const dir of dirs) if (!live.has(pathKey(dir))) live.set(pathKey(dir), dir);
  live.delete(pathKey(local));

  const ordered = new Set([...persisted.map(pathKey), ...live.keys()]);
  return [local, ...[...ordered].flatMap((key) => live.get(key) ?? [])];
}
