import { checksum } from "../../foundation/storage/targets";
import type { FileSelection } from "./parts";

/** Lines of a file that go with the prompt, with or without what the user says about them. */
export interface ContextItemInput {
  readonly type: "file";
  readonly path: string;
  /** Absent for the whole file. */
  readonly selection?: FileSelection;
  readonly comment?: string;
  /** The line comment that is shown in the file. */
  readonly commentID?: string;
  readonly commentOrigin?: "review" | "file";
  readonly preview?: string;
}

export type PromptContextItem = ContextItemInput & { readonly key: string };

/** One range is attached once without a comment, and once for each different comment. */
export function contextItemKey({ type, path, selection, comment, commentID }: ContextItemInput) {
  const range = `${type}:${path}:${selection?.startLine}:${selection?.endLine}`;
  const said = commentID || checksum(comment?.trim() ?? "");
  return said ? `${range}:c=${said}` : range;
}

export const withKey = (item: ContextItemInput): PromptContextItem => ({
  ...item,
  key: contextItemKey(item),
});

export const isCommentItem = ({ type, comment }: ContextItemInput): boolean =>
  type === "file" && Boolean(comment?.trim());
