/*
 * Opens a session's desk for tests, on made sessions and canned server answers. openDesk puts the
 * providers in a row, with the screens last if there are any, and hands them to openState, whose
 * result it returns. Platform functions and answers given by a test are spread after the defaults
 * and so replace them one by one. The two sessions live in one array per call, which reads and
 * updates share.
 */
import type { Component, ParentProps } from "solid-js";
import { madeSession } from "../../composer/testing/open-composer";
import { DatabaseProvider } from "../../data/context";
import { base64Encode } from "../../foundation/base64";
import { CommandProvider } from "../../foundation/commands/context";
import { UiI18nBridge } from "../../foundation/language/context";
import { SettingsProvider } from "../../foundation/settings/context";
import { DialogProvider } from "../../kit/dialog/stack";
import { CommentsProvider } from "../../state/comments/context";
import { FileProvider } from "../../state/files/context";
import { LayoutProvider } from "../../state/layout/context";
import { ModelsProvider } from "../../state/models/context";
import { LocalProvider } from "../../state/models/local";
import { PermissionProvider } from "../../state/permissions/context";
import { PromptProvider } from "../../state/prompt/context";
import { openState } from "../../state/testing/open-state";
import { SDKProvider } from "../../sync/bundles/contexts";
import { SessionDeskProvider, useSessionDesk } from "../desk";

export const directory = "/books/552100554";
/**
 * The one period that work_contexts answers with; other tools get an empty presentation.
 */
const november = { period_id: "november", label: "TVA novembre 2026", start_date: "2026-11-01" };
/**
 * Encoded, because the slashes of the folder would otherwise split the route into more parts.
 */
export const addressOf = (id: string) => `/${base64Encode(directory)}/session/${id}`;

interface DeskInput {
  /** Screens to draw, in the page. */
  readonly screens?: Component<ParentProps>;
  /**
   * Contents by path, as file.read asks for them; a path left out is answered with undefined
   * content.
   */
  readonly files?: Readonly<Record<string, string>>;
  /** What else the session's record holds. */
  readonly metadata?: Record<string, unknown>;
  /** What the agent server tells otherwise than in other tests. */
  readonly answers?: Parameters<typeof openState>[0]["answers"];
  readonly platform?: Parameters<typeof openState>[0]["platform"];
  readonly items?: Parameters<typeof openState>[0]["items"];
}

/** The page of a session, without its screens unless some are asked for. */
export function openDesk(id: string, input: DeskInput = {}) {
  const { screens, files = {}, metadata, answers, platform, items } = input;
  const child = madeSession({ id: "ses_child", parentID: "ses_1" });
  const sessions = [madeSession(metadata && { metadata }), child];
  // Takes unknown, since the id comes straight from a request's arguments.
  const find = (sessionID: unknown) => sessions.find(({ id }) => id === sessionID);
  const host = document.createElement("div");
  // Without screens the host stays outside the document, so nothing is left in the page.
  if (screens) document.body.append(host);
  const Folder = (props: ParentProps) => (
    <SDKProvider directory={directory}>{props.children}</SDKProvider>
  );
  // The type is written out because session.update below refers to desk within its own
  // initializer, where TypeScript can't infer it.
  const desk: ReturnType<typeof openState<ReturnType<typeof useSessionDesk>>> = openState({
    path: addressOf(id),
    platform: { dbReady: () => true, getLastSessionSiren: async () => "552100554", ...platform },
    providers: [
      ...[UiI18nBridge, DialogProvider, SettingsProvider, PermissionProvider, LayoutProvider],
      ...[ModelsProvider, CommandProvider, Folder, LocalProvider, FileProvider, PromptProvider],
      ...[DatabaseProvider, CommentsProvider, SessionDeskProvider],
      ...(screens ? [screens] : []),
    ],
    host,
    ...(items && { items }),
    use: useSessionDesk,
    answers: {
      "session.list": () => sessions,
      "session.get": ({ sessionID }) => find(sessionID),
      "session.messages": () => [],
      "file.read": ({ path }) => ({ type: "text", content: files[String(path)] }),
      "/database/mcp-call": ({ tool }) =>
        tool === "work_contexts" ? { contexts: [november] } : { presentation: {} },
      // Without the news, a record that was asked for earlier would undo the change.
      "session.update": async ({ sessionID, metadata }) => {
        // Changes the session in the shared array itself, so that a later session.get or
        // session.list tells the new metadata. An unknown id gets a fresh session that isn't kept.
        const info = Object.assign(find(sessionID) ?? madeSession(), { metadata });
        // emit comes with the opened state, so the answer waits until that is there.
        const { emit } = await desk;
        emit({ directory, payload: { type: "session.updated", properties: { info } } });
        return info;
      },
      ...answers,
    },
  });
  return desk;
}
