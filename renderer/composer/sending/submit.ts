import { useNavigate, useParams } from "@solidjs/router";
import { useDatabase } from "../../data/context";
import { base64Encode } from "../../foundation/base64";
import { useLanguage } from "../../foundation/language/context";
import { sendWaiting } from "../../foundation/storage/change-writer";
import type { TextKey } from "../../i18n/dictionary";
import { showToast } from "../../kit/toast/toast";
import { useLocal } from "../../state/models/local";
import { usePrompt } from "../../state/prompt/context";
import { isCommentItem } from "../../state/prompt/context-items";
import type { PromptSession, SentPrompt } from "../../state/prompt/draft";
import { clonePrompt, promptText } from "../../state/prompt/parts";
import { useSDK, useServerSync, useSync } from "../../sync/bundles/contexts";
import { isTransientError } from "../../sync/requests/retry";
import { errorMessage } from "../../sync/requests/server-error";
import type { PromptHistory } from "../history/prompt-history";
import type { ComposerMode } from "../mode";
import { useNewSession } from "./new-session";
import { type FollowupDraft, sendFollowupDraft } from "./send-draft";
import { messageIDFor, settleSentPrompts } from "./settle";
import { sendUnderway, stopSending } from "./underway";

interface SubmitInput {
  readonly mode: () => ComposerMode;
  readonly setMode: (mode: ComposerMode) => void;
  readonly isBlank: () => boolean;
  readonly isWorking: () => boolean;
  readonly history: PromptHistory;
  /** A prompt leaves. */
  readonly onSubmit: () => void;
  /** The user stops the agent. */
  readonly onAbort: () => void;
}

/** What the user wrote while their session was being made goes on in its field. */
function takeRestAlong(from: PromptSession, to: PromptSession, sent: SentPrompt) {
  const [whole, left] = [promptText(from.current()), promptText(sent.prompt)];
  const content = whole.startsWith(left) ? whole.slice(left.length) : "";
  if (content) {
    to.set([{ type: "text", content, start: 0, end: content.length }], content.length);
    from.reset();
  } else from.leave(sent);
}

/** The road of a prompt from the field to the agent. */
export function createPromptSubmit(input: SubmitInput) {
  const { client, directory } = useSDK();
  const sync = useSync();
  const serverSync = useServerSync();
  const local = useLocal();
  const prompt = usePrompt();
  const database = useDatabase();
  const { t } = useLanguage();
  const navigate = useNavigate();
  const params = useParams<{ dir: string; id?: string }>();
  const beginSession = useNewSession();
  let isBeginning = false;
  settleSentPrompts();

  function tell(title: TextKey, error: unknown) {
    const description = isTransientError(error)
      ? t("prompt.toast.unreachable.description")
      : errorMessage(error, t("common.requestFailed"));
    showToast({ variant: "error", title: t(title), description });
  }

  async function runCommand(draft: PromptSession, sent: SentPrompt, followup: FollowupDraft) {
    const { sessionID, agent, model } = followup;
    input.setMode("normal");
    try {
      await client.session.shell({ sessionID, agent, model, command: promptText(sent.prompt) });
    } catch (error) {
      tell("prompt.toast.shellSendFailed.title", error);
      if (draft.dirty()) return;
      draft.set(sent.prompt, promptText(sent.prompt).length);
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

  async function submit(): Promise<void> {
    if (input.isBlank()) {
      if (input.isWorking()) await abort();
      return;
    }
    if (isBeginning) return;
    const agent = local.agent.current()?.name;
    const model = local.model.current();
    const variant = local.model.variant.current();
    if (!agent || !model) {
      showToast({
        title: t("prompt.toast.modelAgentRequired.title"),
        description: t("prompt.toast.modelAgentRequired.description"),
      });
      return;
    }

    const isCommand = input.mode() === "shell";
    const here = prompt.at({ dir: params.dir, id: params.id });
    const context = here.context.items().map((item) => ({ ...item }));
    const sent: SentPrompt = {
      prompt: clonePrompt(here.current()),
      comments: isCommand ? [] : context.filter(isCommentItem),
    };
    // The choice may change while the prompt is on its way.
    const workContext = database.currentWorkContext();
    input.history.add(sent.prompt);
    input.history.leave();

    let { dir, id: sessionID } = params;
    if (!sessionID) {
      isBeginning = true;
      try {
        const chosen = { id: model.id, providerID: model.provider.id, ...(variant && { variant }) };
        ({ id: sessionID } = await beginSession({ model: chosen, context: workContext }));
      } catch (error) {
        tell("prompt.toast.sessionCreateFailed.title", error);
        return;
      } finally {
        isBeginning = false;
      }
      dir = base64Encode(directory);
    }
    const draft = prompt.at({ dir, id: sessionID });
    const followup: FollowupDraft = {
      sessionID,
      sessionDirectory: directory,
      prompt: sent.prompt,
      context,
      agent,
      model: { providerID: model.provider.id, modelID: model.id },
      variant,
    };
    const messageID = messageIDFor(draft, sent, sync.data.message[sessionID]);
    if (isCommand) draft.leave(sent);
    else draft.sent.add(messageID, sent);
    // Whatever dies from here on, the prompt is written down.
    sendWaiting();
    if (draft !== here) {
      takeRestAlong(here, draft, sent);
      navigate(`/${dir}/session/${sessionID}`);
    }
    input.onSubmit();
    if (isCommand) return runCommand(draft, sent, followup);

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
        if (!signal.aborted) tell("prompt.toast.promptSendFailed.title", error);
      }
    });
  }

  return { submit, abort };
}
