/*
 * Draws a piece of a session's page inside the providers around it, with functions that answer the
 * calls to the server. `openSessionPage` hands `openState` the providers, the address of the first
 * session and the answers. The last provider in the list starts the sync of that session and draws
 * the piece once its messages and the session itself are in the store. One directory serves the
 * address, the SDK provider and the made sessions, so that they agree.
 */
import { type JSX, type ParentProps, Show } from "solid-js";
import type { Session } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { FileComponentProvider } from "../../foundation/file-component";
import { UiI18nBridge } from "../../foundation/language/context";
import { SettingsProvider } from "../../foundation/settings/context";
import { DialogProvider } from "../../kit/dialog/stack";
import { DataProvider } from "../../message/data";
import { FileProvider } from "../../state/files/context";
import { LayoutProvider } from "../../state/layout/context";
import { PermissionProvider } from "../../state/permissions/context";
import { openState } from "../../state/testing/open-state";
import { SDKProvider, useSync } from "../../sync/bundles/contexts";
import { File } from "../../viewers/file/file";
import { MarkedProvider } from "../../viewers/markdown/context";
import { madeConversation } from "./made-conversation";
import "../../kit/styles/base.css";

const directory = "/boulangerie";
const dir = base64Encode(directory);

type StateInput = Parameters<typeof openState>[0];

interface PageInput {
  /** The first one is on screen. */
  readonly sessions?: readonly Session[];
  /**
   * Goes out whichever session is asked for, as the default answer doesn't look at the id. Left
   * out, it has no messages.
   */
  readonly conversation?: ReturnType<typeof madeConversation>;
  /**
   * Laid over the default answers by name: one given here replaces its namesake and leaves the
   * others.
   */
  readonly answers?: StateInput["answers"];
  readonly platform?: StateInput["platform"];
  readonly items?: StateInput["items"];
  readonly host: HTMLElement;
}

/**
 * The default id is also the one `madeConversation` gives its messages, so the two fit together
 * unless a test changes either.
 */
export const madeSession = (fields: Partial<Session> = {}): Session => ({
  id: "ses",
  projectID: "prj",
  directory,
  title: "TVA d’octobre et pièces de Bénodet",
  time: { created: 0, updated: 0 },
  ...fields,
});

/** Shows a piece of a session's page over a server that answers as told. */
export function openSessionPage(input: PageInput, piece: () => JSX.Element) {
  const { sessions = [madeSession()], conversation = madeConversation(0) } = input;
  const sessionID = sessions[0]?.id ?? "";

  const Folder = (props: ParentProps) => (
    <SDKProvider directory={directory}>
      <Folded>{props.children}</Folded>
    </SDKProvider>
  );
  // A component of its own, so that `useSync` runs below `SDKProvider`; in the body of `Folder` it
  // would run outside it.
  const Folded = (props: ParentProps) => {
    const sync = useSync();
    // Not awaited: the `Show` below waits for the result. An empty list of messages counts as
    // loaded, so a conversation without any is drawn too.
    void sync.session.sync(sessionID);
    return (
      <DataProvider data={sync.data} directory={directory}>
        <FileProvider>
          <Show when={sync.data.message[sessionID] && sync.session.get(sessionID)}>{piece()}</Show>
          {props.children}
        </FileProvider>
      </DataProvider>
    );
  };
  // Binds the viewer to its provider, as the list below holds bare components and has no place for
  // props.
  const Files = (props: ParentProps) => (
    <FileComponentProvider component={File}>{props.children}</FileComponentProvider>
  );
  // `session.get` answers with the first session whatever id is asked for, so a test that needs
  // another one gives its own answer. `platform` and `items` are left out when not given, rather
  // than passed as undefined.
  return openState({
    providers: [
      UiI18nBridge,
      DialogProvider,
      MarkedProvider,
      Files,
      SettingsProvider,
      PermissionProvider,
      LayoutProvider,
      Folder,
    ],
    use: () => undefined,
    path: `/${dir}/session/${sessionID}`,
    answers: {
      "session.list": () => sessions,
      "session.get": () => sessions[0],
      "session.messages": () =>
        conversation.messages.map((info) => ({ info, parts: conversation.part[info.id] ?? [] })),
      ...input.answers,
    },
    ...(input.platform && { platform: input.platform }),
    ...(input.items && { items: input.items }),
    host: input.host,
  });
}
