/*
 * Wraps the session page in the providers for files, prompt, database, comments and desk, so that
 * everything beneath can use their contexts; an inner provider can read those around it, not the
 * reverse.
 */
import { DatabaseProvider } from "../data/context";
import { CommentsProvider } from "../state/comments/context";
import { FileProvider } from "../state/files/context";
import { PromptProvider } from "../state/prompt/context";
import { SessionDeskProvider } from "./desk";
import { SessionPage } from "./page";

/** A company's conversation, or the beginning of a new one. */
export default function SessionRoute() {
  return (
    <FileProvider>
      <PromptProvider>
        <DatabaseProvider>
          <CommentsProvider>
            <SessionDeskProvider>
              <SessionPage />
            </SessionDeskProvider>
          </CommentsProvider>
        </DatabaseProvider>
      </PromptProvider>
    </FileProvider>
  );
}
