import { createMemo } from "solid-js";
import type { Message, UserMessage } from "../../platform/agent-server/client";
import { sameList } from "../foundation/values";
import { useSessionLayout } from "../state/layout/current-session";
import { useSync } from "../sync/bundles/contexts";

const none: readonly never[] = [];

/** The session that the route names, as the folder's store knows it; the page stays while it changes. */
export function createShownSession() {
  const { params, sessionKey, workspaceKey, tabs, view } = useSessionLayout();
  const sync = useSync();
  const id = () => params.id;
  const { data } = sync;

  const info = createMemo(() => (params.id ? sync.session.get(params.id) : undefined));
  const parentID = createMemo(() => info()?.parentID);
  const messages = createMemo<readonly Message[]>(() =>
    params.id ? (data.message[params.id] ?? none) : none,
  );
  const userMessages = createMemo<readonly UserMessage[]>(
    () => messages().filter((message) => message.role === "user"),
    none,
    { equals: sameList },
  );
  /** Without those that the user has rolled back. */
  const visibleUserMessages = createMemo<readonly UserMessage[]>(
    () => {
      const revert = info()?.revert?.messageID;
      return revert ? userMessages().filter((message) => message.id < revert) : userMessages();
    },
    none,
    { equals: sameList },
  );

  /** A summary of the conversation stands in it as a message of the user's. */
  const isWritten = ({ id }: UserMessage) =>
    !data.part[id]?.some(({ type }) => type === "compaction");

  return {
    id,
    /** The folder as the address has it. */
    dir: () => params.dir,
    sessionKey,
    workspaceKey,
    tabs,
    view,
    info,
    parentID,
    /** Of a sub-agent: the user watches it, and everything is opened in its parent. */
    isChild: () => parentID() !== undefined,
    messages,
    messagesReady: createMemo(() => !params.id || data.message[params.id] !== undefined),
    historyMore: () => (params.id ? sync.session.history.more(params.id) : false),
    historyLoading: () => (params.id ? sync.session.history.loading(params.id) : false),
    userMessages,
    visibleUserMessages,
    isWritten,
    lastUserMessage: createMemo(() => visibleUserMessages().findLast(isWritten)),
    statusType: () => (params.id && data.session_status[params.id]?.type) || "idle",
  };
}

export type ShownSession = ReturnType<typeof createShownSession>;
