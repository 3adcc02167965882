import { batch, createMemo, createSignal } from "solid-js";
import type { Session } from "../../../platform/agent-server/client";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { useComments } from "../../state/comments/context";
import { usePrompt } from "../../state/prompt/context";
import type { PromptScope } from "../../state/prompt/draft";
import { DEFAULT_PROMPT, joinedPrompts, type Prompt, promptBehind } from "../../state/prompt/parts";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { searchById } from "../../sync/records/sorted";
import { formatServerError } from "../../sync/requests/server-error";
import { mergeSession } from "../../sync/stores/session-list";
import type { ShownSession } from "../shown-session";
import { besideLines, useWrittenMessages } from "./written";

/**
 * Takes the conversation back to before one of the user's messages, and brings messages back. The page
 * changes at once; when the server refuses, all is as it was.
 */
export function createRollback(shown: ShownSession, keepFocus: () => void) {
  const { client } = useSDK();
  const sync = useSync();
  const prompt = usePrompt();
  const { promptOf, lineOf, commentsOf } = useWrittenMessages();
  const comments = useComments();
  const { t } = useLanguage();
  const [running, setRunning] = createSignal<{ readonly restored?: string }>();

  /** What was said about lines of files goes along with the message, in the prompt and in these files. */
  function moveComments(scope: PromptScope, from: string | undefined, to: string | undefined) {
    const { context } = prompt.at(scope);
    const left = from ? commentsOf(from) : [];
    const back = to ? commentsOf(to) : [];
    for (const { path, commentID } of left) context.removeComment(path, commentID);
    for (const comment of back) context.add(comment);
    comments.replace([
      ...comments.all().filter(({ id }) => !left.some(({ commentID }) => commentID === id)),
      ...besideLines(back),
    ]);
  }

  function setMarker(sessionID: string, messageID: string | undefined) {
    const { found, index } = searchById(sync.data.session, sessionID);
    if (found) sync.set("session", index, "revert", messageID ? { messageID } : undefined);
  }

  /** Rolls back to a message, which returns to the editor; without one, nothing stays rolled back. */
  async function moveTo(
    sessionID: string,
    messageID: string | undefined,
    { restored, written }: { readonly restored?: string; readonly written?: Prompt } = {},
  ) {
    if (running()) return;
    const before = {
      marker: sync.session.get(sessionID)?.revert?.messageID,
      draft: prompt.current(),
    };
    const scope = { dir: shown.dir(), id: sessionID };
    const typed = typedSince(before.draft);
    setRunning({ ...(restored && { restored }) });
    batch(() => {
      setMarker(sessionID, messageID);
      moveComments(scope, before.marker, messageID);
      const back = messageID ? promptOf(messageID) : DEFAULT_PROMPT;
      prompt.set(written ?? joinedPrompts([back, typed]), undefined, scope);
    });
    keepFocus();
    try {
      if (shown.statusType() !== "idle") await client.session.abort({ sessionID }).catch(() => {});
      const { data } = messageID
        ? await client.session.revert({ sessionID, messageID })
        : await client.session.unrevert({ sessionID });
      store(data);
    } catch (error) {
      batch(() => {
        setMarker(sessionID, before.marker);
        moveComments(scope, messageID, before.marker);
        prompt.set(before.draft, undefined, scope);
      });
      const description = formatServerError(error, t);
      tellFailure(description, t("common.requestFailed"));
    } finally {
      setRunning(undefined);
    }
  }
  /** What was written since the messages in the editor came back, over them too: it stays when they leave. */
  function typedSince(draft: Prompt): Prompt {
    const returned = rolledBack().map(({ id }) => promptOf(id));
    const [first] = returned;
    if (!first) return draft;
    // Those that the agent hadn't begun to answer came all at once.
    return promptBehind(joinedPrompts(returned), draft) ?? promptBehind(first, draft) ?? draft;
  }
  const store = (session: Session) =>
    mergeSession({ store: sync.data, setStore: sync.set }, session);

  const rolledBack = createMemo(() => {
    const marker = shown.info()?.revert?.messageID;
    if (!marker) return [];
    return shown
      .userMessages()
      .filter((message) => message.id >= marker && shown.isWritten(message))
      .map(({ id }) => ({ id, text: lineOf(id) }));
  });

  return {
    rolledBack,
    isRunning: () => running() !== undefined,
    restoring: () => running()?.restored,
    rollBack: (sessionID: string, messageID: string) => moveTo(sessionID, messageID),
    /** Brings a message back with all before it; the next one becomes the one to edit. */
    async restore(messageID: string) {
      const sessionID = shown.id();
      if (!sessionID) return;
      const next = shown
        .userMessages()
        .find((message) => message.id > messageID && shown.isWritten(message));
      await moveTo(sessionID, next?.id, { restored: messageID });
    },
    /** The user stops the agent: what it hadn't begun to answer returns to the editor, before what stands there. */
    async takeBackUnanswered() {
      const sessionID = shown.id();
      if (!sessionID) return;
      const answered = shown.messages().findLast(({ role }) => role === "assistant")?.id ?? "";
      const leaving = prompt.at({ dir: shown.dir(), id: sessionID }).sent.list();
      const left = shown
        .visibleUserMessages()
        .filter((message) => message.id > answered && shown.isWritten(message))
        .filter(({ id }) => !leaving[id]);
      const [first] = left;
      if (!first) return;
      const written = joinedPrompts([...left.map(({ id }) => promptOf(id)), prompt.current()]);
      await moveTo(sessionID, first.id, { written });
    },
  };
}

export type Rollback = ReturnType<typeof createRollback>;
