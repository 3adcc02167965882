import { useNavigate, useParams } from "@solidjs/router";
import { useDatabase } from "../../data/context";
import { base64Encode } from "../../foundation/base64";
import { useLanguage } from "../../foundation/language/context";
import { pause } from "../../foundation/pause";
import { sendWaiting } from "../../foundation/storage/change-writer";
import type { TextKey } from "../../i18n/dictionary";
import { showToast } from "../../kit/toast/toast";
import { useComments } from "../../state/comments/context";
import { useLocal } from "../../state/models/local";
import { usePrompt } from "../../state/prompt/context";
import { isCommentItem } from "../../state/prompt/context-items";
import type { PromptSession } from "../../state/prompt/draft";
import { clonePrompt, isPromptEqual, promptText } from "../../state/prompt/parts";
import { useSDK, useServerSync, useSync } from "../../sync/bundles/contexts";
import { isTransientError } from "../../sync/requests/retry";
import { errorMessage } from "../../sync/requests/server-error";
import type { PromptHistory } from "../history/prompt-history";
import type { ComposerMode } from "../mode";
import { useNewSession } from "./new-session";
import { type FollowupDraft, sendFollowupDraft } from "./send-draft";
import { messageIDFor, settleSentPrompts } from "./settle";
import { sendUnderway, stopSending } from "./underway";

/** After that the user hears that nobody can answer. */
const longestWait = 30_000;

interface SubmitInput {
  readonly mode: () => ComposerMode;
  readonly setMode: (mode: ComposerMode) => void;
  readonly isBlank: () => boolean;
  readonly isWorking: () => boolean;
  /** The agents and models to choose from are on their way. */
  readonly isLoading: () => boolean;
  readonly history: PromptHistory;
  /** A prompt leaves. */
  readonly onSubmit: () => void;
  /** The user stops the agent. */
  readonly onAbort: () => void;
}

/** What the user wrote while their session was being made goes on in its field. */
function takeRestAlong(from: PromptSession, to: PromptSession, { prompt, context }: FollowupDraft) {
  const [whole, sent] = [promptText(from.current()), promptText(prompt)];
  const content = whole.startsWith(sent) ? whole.slice(sent.length) : "";
  if (content) {
    to.set([{ type: "text", content, start: 0, end: content.length }]);
    from.reset();
  }
  from.leave({ prompt, comments: context.filter(isCommentItem) });
}

/** The road of a prompt from the field to the agent. */
export function createPromptSubmit(input: SubmitInput) {
  const { client, directory } = useSDK();
  const sync = useSync();
  const serverSync = useServerSync();
  const local = useLocal();
  const prompt = usePrompt();
  const comments = useComments();
  const database = useDatabase();
  const { t } = useLanguage();
  const navigate = useNavigate();
  const params = useParams<{ dir: string; id?: string }>();
  const beginSession = useNewSession();
  /** A prompt that was sent still waits for its session, or to know who can answer it. */
  let isHeld = false;
  settleSentPrompts();

  const tell = (title: TextKey, description: string) =>
    showToast({ variant: "error", title: t(title), description });
  const reasonOf = (error: unknown) =>
    isTransientError(error)
      ? t("prompt.toast.unreachable.description")
      : errorMessage(error, t("common.requestFailed"));

  async function runCommand(draft: PromptSession, followup: FollowupDraft) {
    const { sessionID, agent, model, prompt: written } = followup;
    const command = promptText(written);
    draft.leave({ prompt: written, comments: [] });
    input.setMode("normal");
    try {
      await client.session.shell({ sessionID, agent, model, command });
    } catch (error) {
      tell("prompt.toast.shellSendFailed.title", reasonOf(error));
      if (draft.dirty()) return;
      draft.set(written);
      input.setMode("shell");
    }
  }

  async function abort(): Promise<void> {
    const sessionID = params.id;
    if (!sessionID) return;
    serverSync.todo.set(sessionID, []);
    sync.set("todo", sessionID, []);
    input.onAbort();
    stopSending(sessionID);
    await client.session.abort({ sessionID }).catch(() => {});
  }

  /** Who is asked, and about what: all of it may change while the prompt is on its way. */
  function currentChoice() {
    const agent = local.agent.current()?.name;
    const model = local.model.current();
    if (agent && model) {
      const variant = local.model.variant.current();
      return { agent, model, variant, workContext: database.currentWorkContext() };
    }
    showToast({
      title: t("prompt.toast.modelAgentRequired.title"),
      description: t("prompt.toast.modelAgentRequired.description"),
    });
    return undefined;
  }
  type Choice = NonNullable<ReturnType<typeof currentChoice>>;

  /** The session that gets the prompt; a new one where the route has none. */
  async function sessionFor({ model, variant, workContext }: Choice) {
    const { dir, id } = params;
    if (id) return { dir, id };
    isHeld = true;
    try {
      const chosen = { id: model.id, providerID: model.provider.id, ...(variant && { variant }) };
      const session = await beginSession({ model: chosen, context: workContext });
      return { dir: base64Encode(directory), id: session.id };
    } catch (error) {
      tell("prompt.toast.sessionCreateFailed.title", reasonOf(error));
      tell("prompt.toast.promptSendFailed.title", t("prompt.toast.promptSendFailed.description"));
      return undefined;
    } finally {
      isHeld = false;
    }
  }

  /** A window that has just opened doesn't know yet who can answer. */
  async function untilKnown() {
    isHeld = true;
    for (let waited = 0; input.isLoading() && waited < longestWait; waited += 50) await pause(50);
    isHeld = false;
  }

  async function sendPrompt(draft: PromptSession, followup: FollowupDraft, choice: Choice) {
    const { sessionID } = followup;
    const { workContext } = choice;
    const sent = { prompt: followup.prompt, comments: followup.context.filter(isCommentItem) };
    const messageID = messageIDFor(draft, sent, sync.data.message[sessionID]);
    draft.sent.add(messageID, sent);
    // They stand in the conversation now, and no longer in their files.
    const marks = comments.all();
    comments.clear();
    // Whatever dies from here on, the prompt is written down.
    sendWaiting();

    const before = async () => {
      if (workContext.kind === "period") {
        await database.ensureRemoteWorkContextSynced(workContext, { sessionId: sessionID });
      }
    };
    await sendUnderway({ messageID, sessionID }, async (signal) => {
      try {
        await sendFollowupDraft({ client, sync, draft: followup, messageID, before, signal });
        draft.sent.forget(messageID);
      } catch (error) {
        draft.sent.takeBack(messageID);
        if (params.id === sessionID) comments.replace([...comments.all(), ...marks]);
        if (!signal.aborted) tell("prompt.toast.promptSendFailed.title", reasonOf(error));
      }
    });
  }

  async function submit(): Promise<void> {
    if (input.isBlank()) {
      if (input.isWorking()) await abort();
      return;
    }
    if (isHeld) return;
    const written = clonePrompt(prompt.current());
    if (input.isLoading()) {
      await untilKnown();
      // Whoever writes on, or went elsewhere, sends it when they are done.
      if (input.isBlank() || !isPromptEqual(prompt.current(), written)) return;
    }
    const choice = currentChoice();
    if (!choice) return;

    const here = prompt.at({ dir: params.dir, id: params.id });
    const isCommand = input.mode() === "shell";
    const context = isCommand ? [] : here.context.items().map((item) => ({ ...item }));
    input.history.add(written);
    input.history.leave();

    const place = await sessionFor(choice);
    if (!place) return;
    const draft = prompt.at(place);
    const { agent, model, variant } = choice;
    const followup: FollowupDraft = {
      sessionID: place.id,
      sessionDirectory: directory,
      prompt: written,
      context,
      agent,
      model: { providerID: model.provider.id, modelID: model.id },
      variant,
    };
    input.onSubmit();
    const sending = isCommand ? runCommand(draft, followup) : sendPrompt(draft, followup, choice);
    if (draft !== here) {
      takeRestAlong(here, draft, followup);
      navigate(`/${place.dir}/session/${place.id}`);
    }
    await sending;
  }

  return { submit, abort };
}
