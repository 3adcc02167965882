import type { Part } from "../../../platform/agent-server/client";
import { parseCommentNote, readCommentMetadata } from "../../composer/request/comment-notes";

/** The comments on lines of files that were sent along with a question. */
export const messageComments = (parts: readonly Part[]) =>
  parts.flatMap((part) =>
    part.type === "text" && part.synthetic
      ? (readCommentMetadata(part.metadata) ?? parseCommentNote(part.text) ?? [])
      : [],
  );
