/*
 * Mounts the prompt field for tests, inside the providers it reads from and over a server whose
 * answers are plain functions. The made models, providers, agent and session serve as default
 * answers, and a test replaces only those it cares about. The folder given to the SDK, the one in
 * the route and the one in the made session are the same, so that all three agree. What the
 * field's surroundings hold comes back through the hooks gathered at the end of openComposer.
 */
import { type ParentProps, Show } from "solid-js";
import type { Agent, Model, Session } from "../../../platform/agent-server/client";
import { DatabaseProvider, useDatabase } from "../../data/context";
import { base64Encode } from "../../foundation/base64";
import { CommandProvider, useCommand } from "../../foundation/commands/context";
import { UiI18nBridge } from "../../foundation/language/context";
import { SettingsProvider } from "../../foundation/settings/context";
import { DialogProvider } from "../../kit/dialog/stack";
import { CommentsProvider, useComments } from "../../state/comments/context";
import { FileProvider } from "../../state/files/context";
import { LayoutProvider } from "../../state/layout/context";
import { ModelsProvider } from "../../state/models/context";
import { LocalProvider } from "../../state/models/local";
import { PermissionProvider } from "../../state/permissions/context";
import { PromptProvider, usePrompt } from "../../state/prompt/context";
import { openState } from "../../state/testing/open-state";
import { SDKProvider, useSync } from "../../sync/bundles/contexts";
import { PromptInput, type PromptInputProps } from "../prompt-input";
import "../../kit/styles/base.css";

export const directory = "/boulangerie";
/**
 * Routes carry the folder encoded, in the same form that submit navigates to after it has made a
 * session.
 */
export const dir = base64Encode(directory);

/**
 * The given fields replace whole entries, without merging deeper: whoever passes capabilities has
 * to pass both input and reasoning again.
 */
export const madeModel = (id: string, name: string, fields: Partial<Model> = {}): Model => ({
  id,
  name,
  capabilities: {
    input: { text: true, image: true, audio: false, video: false, pdf: true },
    reasoning: true,
  },
  limit: { context: 200_000 },
  ...fields,
});

export const sonnet = madeModel("claude-sonnet-4-5", "Claude Sonnet 4.5 (latest)", {
  variants: { low: {}, high: {}, max: {} },
});
/** Providers by their names, all of them connected. */
export function madeProviders(models: Record<string, readonly Model[]>) {
  // The id is the name in lower case, so "Anthropic" becomes "anthropic"; names that differ only
  // in case would share one id. Models are keyed by their own id, and of two with the same id the
  // later one stays.
  const all = Object.entries(models).map(([name, offered]) => ({
    id: name.toLowerCase(),
    name,
    source: "api",
    models: Object.fromEntries(offered.map((model) => [model.id, model])),
  }));
  return { all, connected: all.map(({ id }) => id), default: {} };
}

const agent: Agent = { name: "comptable", mode: "primary" };

/**
 * The default answer to "session.get" gives this session whatever id is asked for, so a test that
 * opens another id should answer for itself.
 */
export const madeSession = (fields: Partial<Session> = {}): Session => ({
  id: "ses_1",
  projectID: "prj",
  directory,
  title: "TVA d’octobre",
  time: { created: 0, updated: 0 },
  ...fields,
});

type StateInput = Parameters<typeof openState>[0];

interface ComposerInput extends Pick<StateInput, "answers" | "platform" | "items"> {
  readonly host: HTMLElement;
  /** The new-session view when absent. */
  readonly session?: string | undefined;
  readonly props?: PromptInputProps;
  /** The composer gives way to what the agent asks. */
  readonly isShown?: () => boolean;
}

/** The composer over a server that answers as told, with what tests do to its surroundings. */
export function openComposer(input: ComposerInput) {
  const { host, session, props = {}, isShown = () => true, answers, platform, items } = input;
  const Folder = (inner: ParentProps) => (
    <SDKProvider directory={directory}>{inner.children}</SDKProvider>
  );
  // The field stands beside the children, not around them: when isShown turns false, only the
  // field is unmounted, and the providers with the draft in them live on. Show reads isShown as it
  // renders, so a signal behind it takes effect at once.
  const Composer = (inner: ParentProps) => (
    <>
      {inner.children}
      <Show when={isShown()}>
        <PromptInput {...props} />
      </Show>
    </>
  );
  // With session "ses_1" the path ends in /session/ses_1, and without one in /session. The
  // caller's platform and answers are spread last and win over the defaults, dbReady included.
  return openState({
    host,
    ...(items && { items }),
    platform: { dbReady: () => true, ...platform },
    path: `/${dir}/session${session ? `/${session}` : ""}`,
    providers: [
      UiI18nBridge,
      DialogProvider,
      SettingsProvider,
      PermissionProvider,
      LayoutProvider,
      ModelsProvider,
      CommandProvider,
      Folder,
      LocalProvider,
      FileProvider,
      PromptProvider,
      DatabaseProvider,
      CommentsProvider,
      Composer,
    ],
    // The hooks are called inside a function, because they find their contexts only beneath the
    // providers.
    use: () => ({
      command: useCommand(),
      prompt: usePrompt(),
      comments: useComments(),
      database: useDatabase(),
      sync: useSync(),
    }),
    answers: {
      "provider.list": () => madeProviders({ Anthropic: [sonnet] }),
      "app.agents": () => [agent],
      "session.list": () => [madeSession()],
      "session.get": () => madeSession(),
      "session.messages": () => [],
      ...answers,
    },
  });
}
