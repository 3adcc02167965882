/*
 * Turns the untyped file list of a patch call into entries that the patch card can draw.
 * `patchFile` checks one record, picks its texts and counts and passes them to `normalize`;
 * `patchFiles` runs it over the list and drops what it rejects.
 */
import { type Fields, isRecord } from "../../foundation/values";
import { type DiffView, normalize } from "../../viewers/diffs/file-diff";
import { textIn } from "./tool-info";

/**
 * A moved file is "modified" to the viewer; the entry's own `type` keeps the difference.
 */
const statuses = { add: "added", update: "modified", delete: "deleted", move: "modified" } as const;

type PatchType = keyof typeof statuses;

/** One file of a patch that the agent applied. */
export interface PatchFileEntry {
  readonly filePath: string;
  readonly relativePath: string;
  readonly type: PatchType;
  readonly view: DiffView;
}

/**
 * `Object.hasOwn` keeps inherited names such as "toString" from passing as types.
 */
const isPatchType = (type: unknown): type is PatchType =>
  typeof type === "string" && Object.hasOwn(statuses, type);

const numberIn = (fields: Fields, name: string) => {
  const value = fields[name];
  return typeof value === "number" ? value : 0;
};

/**
 * An empty string stays a value here, since one side of a created or deleted file can be empty.
 */
const contentIn = (fields: Fields, name: string) => {
  const value = fields[name];
  return typeof value === "string" ? value : undefined;
};

function patchFile(raw: unknown): PatchFileEntry | undefined {
  if (!isRecord(raw)) return undefined;
  const filePath = textIn(raw, "filePath");
  const patch = contentIn(raw, "patch") ?? contentIn(raw, "diff");
  const [before, after] = [contentIn(raw, "before"), contentIn(raw, "after")];
  // One of the three texts is enough, even an empty one, because `??` skips only null and
  // undefined.
  if (!filePath || !isPatchType(raw.type) || (patch ?? before ?? after) === undefined) {
    return undefined;
  }
  const relativePath = textIn(raw, "relativePath") ?? filePath;
  const counts = { additions: numberIn(raw, "additions"), deletions: numberIn(raw, "deletions") };
  const status = statuses[raw.type];
  const view = normalize({ file: relativePath, patch, before, after, status, ...counts });
  return { filePath, relativePath, type: raw.type, view };
}

/** The files of a patch, without those that nothing can be shown of. */
export const patchFiles = (raw: unknown): PatchFileEntry[] =>
  Array.isArray(raw) ? raw.flatMap((file) => patchFile(file) ?? []) : [];
