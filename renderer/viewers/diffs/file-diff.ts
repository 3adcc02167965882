import {
  type FileDiffMetadata,
  parseDiffFromFile,
  parsePatchFiles,
  processFile,
} from "@pierre/diffs";
import { parsePatch, type StructuredPatch } from "diff";

/** What the agent server tells of a changed file: a patch, or both texts. */
export interface FileChange {
  readonly file: string;
  readonly patch?: string | undefined;
  readonly before?: string | undefined;
  readonly after?: string | undefined;
  readonly additions: number;
  readonly deletions: number;
  readonly status?: "added" | "deleted" | "modified" | undefined;
}

/** A changed file, ready to be drawn. */
export interface DiffView extends Pick<FileChange, "file" | "additions" | "deletions" | "status"> {
  readonly fileDiff: FileDiffMetadata;
}

type Texts = Readonly<Record<"before" | "after", string>>;

/** The library's default needs ten times as long. */
const QUICK = { preferredDiffLib: "@pierre/patches" } as const;

const DIFF_CACHE_LIMIT = 16;
const recentDiffs = new Map<string, FileDiffMetadata>();

/** The same object for the same texts: viewers draw anew only what is another one. */
function remembered(texts: readonly string[], make: () => FileDiffMetadata): FileDiffMetadata {
  const key = texts.join("\0");
  const diff = recentDiffs.get(key) ?? make();
  recentDiffs.delete(key);
  recentDiffs.set(key, diff);
  const [oldest] = recentDiffs.keys();
  if (recentDiffs.size > DIFF_CACHE_LIMIT && oldest !== undefined) recentDiffs.delete(oldest);
  return diff;
}

export const fileDiffFromContent = (file: string, before: string, after: string) =>
  remembered([file, before, after], () =>
    parseDiffFromFile({ name: file, contents: before }, { name: file, contents: after }, QUICK),
  );

const emptyFileDiff = (file: string) => fileDiffFromContent(file, "", "");

const isNamed = (patch: StructuredPatch) =>
  Boolean(patch.index || patch.oldFileName || patch.newFileName);

function firstFile(patch: string): StructuredPatch | undefined {
  try {
    return parsePatch(patch)[0];
  } catch {
    return undefined;
  }
}

/** Whether the head is one of those that stand over whole texts. */
const isFromTexts = (patch: string) =>
  patch.startsWith("diff --git ") || /^--- .*\t\r?\n\+\+\+ .*\t\r?$/m.test(patch);

/** Both texts of a file, when its patch holds all of it. */
export function completePatchContents(patch: string): Texts | undefined {
  const file = firstFile(patch);
  const [hunk, ...others] = file?.hunks ?? [];
  if (!file || !isNamed(file) || !isFromTexts(patch)) return undefined;
  if (!hunk || others.length > 0 || hunk.oldStart > 1 || hunk.newStart > 1) return undefined;

  const before: string[] = [];
  const after: string[] = [];
  const sides: Readonly<Record<string, readonly string[][]>> = {
    "-": [before],
    "+": [after],
    " ": [before, after],
  };
  let last: readonly string[][] = [];
  for (const line of hunk.lines) {
    if (line.startsWith("\\")) {
      // No line feed at the end of the line before.
      for (const side of last) side.push(side.pop()?.replace(/\n$/, "") ?? "");
      continue;
    }
    const touched = sides[line.charAt(0)];
    if (!touched) return undefined;
    for (const side of touched) side.push(`${line.slice(1)}\n`);
    last = touched;
  }
  return { before: before.join(""), after: after.join("") };
}

/** A patch that the diff renderer reads; one without a head gets the one that is missing. */
function patchInput(file: string, patch: string): string | undefined {
  const first = firstFile(patch);
  if (!first) return undefined;
  if (isNamed(first)) return patch;
  if (first.hunks.length === 0) return undefined;
  return [`Index: ${file}`, "=".repeat(67), `--- ${file}\t`, `+++ ${file}\t`, patch].join("\n");
}

function readPatch(file: string, patch: string): FileDiffMetadata {
  const texts = completePatchContents(patch);
  if (texts) return fileDiffFromContent(file, texts.before, texts.after);
  const input = patchInput(file, patch);
  return (input && parsePatchFiles(input)[0]?.files[0]) || emptyFileDiff(file);
}

const fileDiffFromPatch = (file: string, patch: string) =>
  remembered([file, patch], () => readPatch(file, patch));

/** A patch with the texts that it was made from: nothing has to be compared once more. */
function readWholePatch(file: string, patch: string, { before, after }: Texts) {
  const input = patchInput(file, patch);
  const texts = {
    oldFile: { name: file, contents: before },
    newFile: { name: file, contents: after },
  };
  return (input && processFile(input, texts)) || fileDiffFromContent(file, before, after);
}

/** With both texts at hand, the lines between the changes can be opened too. */
export function resolveFileDiff({
  file,
  patch,
  before,
  after,
}: Pick<FileChange, "file" | "patch" | "before" | "after">): FileDiffMetadata {
  if (patch === undefined) return fileDiffFromContent(file, before ?? "", after ?? "");
  if (before === undefined || after === undefined) return fileDiffFromPatch(file, patch);
  return remembered([file, patch, before, after], () =>
    readWholePatch(file, patch, { before, after }),
  );
}

export const normalize = (change: FileChange): DiffView => ({
  file: change.file,
  additions: change.additions,
  deletions: change.deletions,
  status: change.status,
  fileDiff: resolveFileDiff(change),
});

/** One side of a change, as far as its diff holds it. */
export const text = ({ fileDiff }: Pick<DiffView, "fileDiff">, side: string | undefined) =>
  (side === "deletions" ? fileDiff.deletionLines : fileDiff.additionLines).join("");
