import { extractPromptFromParts } from "../../composer/request/sent-prompt";
import { useLanguage } from "../../foundation/language/context";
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
