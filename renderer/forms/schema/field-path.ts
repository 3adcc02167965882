/** Leads from the root of a record to one of its fields; a place in a list is a decimal number. */
export type FieldPath = readonly string[];

export const draftPathKey = (path: FieldPath) => path.join(".");

/** Whether one path leads to a part of what the other leads to. */
export const hasPathOverlap = (a: FieldPath, b: FieldPath) =>
  a.slice(0, b.length).every((segment, index) => segment === b[index]);

/** Each path once, in the order in which they first come. */
export const distinctPaths = (paths: readonly FieldPath[]): FieldPath[] => [
  ...new Map(paths.map((path) => [draftPathKey(path), path])).values(),
];
