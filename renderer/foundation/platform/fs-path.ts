/** Joins parts of a path on disk with the separator that the base is written with. */
export function joinFsPath(base: string, ...segments: readonly string[]): string {
  const separator = base.includes("\\") && !base.includes("/") ? "\\" : "/";
  const parts = segments.map((segment) => segment.replace(/^[\\/]+/, ""));
  return [base.replace(/[\\/]+$/, ""), ...parts].join(separator);
}
