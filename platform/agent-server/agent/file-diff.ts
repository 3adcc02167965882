import { createTwoFilesPatch, structuredPatch } from "diff";
import type { FileDiff } from "../client/records";

/** An absent text is a file that did not exist, or that exists no more. */
export function fileDiff(
  file: string,
  before: string | undefined,
  after: string | undefined,
): FileDiff {
  const texts = [before ?? "", after ?? ""] as const;
  const changed = structuredPatch(file, file, ...texts, "", "", { context: 0 })
    .hunks.flatMap(({ lines }) => lines)
    .map((line) => line[0]);
  return {
    file,
    patch: createTwoFilesPatch(file, file, ...texts),
    additions: changed.filter((mark) => mark === "+").length,
    deletions: changed.filter((mark) => mark === "-").length,
    status: before === undefined ? "added" : after === undefined ? "deleted" : "modified",
    before: texts[0],
    after: texts[1],
  };
}
