import { extractPromptFromParts } from "../../composer/request/sent-prompt";
import { useLanguage } from "../../foundation/language/context";
import type { LineCommentRecord } from "../../state/comments/session";
import { withFileNames } from "../../state/prompt/dropped-files";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { messageComments } from "../../timeline/rows/comments";

/** What the user wrote, as it stood in the field, and in one line. */
export function useWrittenMessages() {
  const { directory } = useSDK();
  const { data } = useSync();
  const { t } = useLanguage();
  const attachment = () => t("common.attachment");

  const promptOf = (messageID: string) =>
    extractPromptFromParts(data.part[messageID] ?? [], {
      directory,
      attachmentName: attachment(),
    });
  const lineOf = (messageID: string) =>
    promptOf(messageID)
      .map((part) =>
        part.type === "image" ? `[image:${part.filename}]` : withFileNames(part.content),
      )
      .join("")
      .replace(/\s+/g, " ")
      .trim() || `[${attachment()}]`;
  /** What went with it about lines of files, each known by the part that holds it. */
  const commentsOf = (messageID: string) =>
    (data.part[messageID] ?? []).flatMap((part) =>
      messageComments([part]).map(
        ({ origin, ...comment }) =>
          ({
            type: "file",
            commentID: part.id,
            ...comment,
            ...(origin && { commentOrigin: origin }),
          }) as const,
      ),
    );
  return { promptOf, lineOf, commentsOf };
}

type WrittenComment = ReturnType<ReturnType<typeof useWrittenMessages>["commentsOf"]>[number];

/** The same comments as they stand beside the lines of their files. */
export const besideLines = (comments: readonly WrittenComment[]): LineCommentRecord[] =>
  comments.flatMap(({ commentID: id, path: file, comment, selection }) => {
    if (!selection) return [];
    const { startLine: start, endLine: end } = selection;
    return { id, file, comment, time: Date.now(), selection: { start, end } };
  });
