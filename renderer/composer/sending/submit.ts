import { useNavigate, useParams } from "@solidjs/router";
import { createSignal } from "solid-js";
import { useDatabase } from "../../data/context";
import type { WorkContext } from "../../data/work-context/work-context";
import { tellFailure } from "../../forms/failure";
import { base64Encode } from "../../foundation/base64";
import { useLanguage } from "../../foundation/language/context";
import { pause } from "../../foundation/pause";
import { sendWaiting } from "../../foundation/storage/change-writer";
import type { TextKey } from "../../i18n/dictionary";
import { useComments } from "../../state/comments/context";
import { useLocal } from "../../state/models/local";
import { usePrompt } from "../../state/prompt/context";
import { isCommentItem } from "../../state/prompt/context-items";
import type { PromptSession } from "../../state/prompt/draft";
import { clonePrompt, type Prompt, promptText } from "../../state/prompt/parts";
import { useSDK, useServerSync, useSync } from "../../sync/bundles/contexts";
import { errorMessage } from "../../sync/requests/server-error";
import type { PromptHistory } from "../history/prompt-history";
import type { ComposerMode } from "../mode";
import { useMissingModelNotice } from "../models/missing-model";
import { isBlankPrompt } from "../state";
import { divide } from "./divide";
import { removeEmptySession } from "./empty-session";
import { useNewSession } from "./new-session";
import { type FollowupDraft, sendFollowupDraft } from "./send-draft";
import { messageIDFor, settleSentPrompts } from "./settle";
import { sendUnderway, stopSending } from "./underway";

/** After that the user hears that nobody can answer. */
const longestWait = 30_000;

interface Place {
  readonly dir: string;
  readonly id?: string | undefined;
}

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

/** A prompt that has all it waited for. */
interface Departure {
  /** Of the session that gets it. */
  readonly draft: PromptSession;
  readonly followup: FollowupDraft;
  readonly workContext: WorkContext;
  /** What was written since it was sent. */
  readonly rest: Prompt;
  /** Whether the user is still where they sent it. */
  readonly isOnScreen: boolean;
}

/**
 * Prompts that were sent, and wait for their files, their session or to know who can answer: longer
 * than their field stands there, which gives way to what the agent asks.
 */
const [held, setHeld] = createSignal<readonly { readonly draft: PromptSession }[]>([]);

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
  const tellMissingModel = useMissingModelNotice();
  const heldHere = () => {
    const here = prompt.at({ dir: params.dir, id: params.id });
    return held().find(({ draft }) => draft === here);
  };
  const release = (hold: ReturnType<typeof heldHere>) =>
    void setHeld((all) => all.filter((other) => other !== hold));
  settleSentPrompts();
  removeEmptySession();

  const tell = (title: TextKey, description: string) => tellFailure(description, t(title));
  const reasonOf = (error: unknown) => errorMessage(error, t("common.requestFailed"), t);

  async function runCommand({ draft, followup, rest }: Departure) {
    const { sessionID, agent, model, prompt: written } = followup;
    const command = promptText(written);
    draft.set(rest);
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
    tellMissingModel();
    return undefined;
  }
  type Choice = NonNullable<ReturnType<typeof currentChoice>>;

  async function sendPrompt({ draft, followup, workContext, rest, isOnScreen }: Departure) {
    const { sessionID } = followup;
    const sent = { prompt: followup.prompt, comments: followup.context.filter(isCommentItem) };
    const messageID = messageIDFor(draft, sent, sync.data.message[sessionID]);
    draft.sent.add(messageID, sent, rest);
    // They stand in the conversation now, and no longer in their files.
    const marks = isOnScreen ? comments.all() : [];
    if (isOnScreen) comments.clear();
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

  /** The session that gets the prompt; a new one where none is open. */
  async function sessionFor({ dir, id }: Place, { model, variant, workContext }: Choice) {
    if (id) return { dir, id };
    try {
      const chosen = { id: model.id, providerID: model.provider.id, ...(variant && { variant }) };
      const session = await beginSession({ model: chosen, context: workContext });
      const place = { dir: base64Encode(directory), id: session.id };
      // A field takes no letters before its draft was read.
      await prompt.at(place).ready.promise;
      return place;
    } catch (error) {
      tell("prompt.toast.sessionCreateFailed.title", reasonOf(error));
      tell("prompt.toast.promptSendFailed.title", t("prompt.toast.promptSendFailed.description"));
      return undefined;
    }
  }

  /** Waits for all that the prompt needs, takes it out of its field and gives the way to send it. */
  async function prepare(place: Place, here: PromptSession, isHeld: () => boolean) {
    const isOnScreen = () => params.dir === place.dir && params.id === place.id;
    const written = clonePrompt(here.current());
    // A window that has just opened doesn't know yet who can answer.
    for (let waited = 0; input.isLoading() && waited < longestWait; waited += 50) await pause(50);
    // Whoever went elsewhere meanwhile sends it when they are back.
    const choice = isOnScreen() && currentChoice();
    if (!choice) return undefined;
    const { agent, model, variant, workContext } = choice;
    const isCommand = input.mode() === "shell";
    const context = isCommand ? [] : here.context.items().map((item) => ({ ...item }));
    const remarks = input.history.comments();

    await here.arrivals.done();
    const arrived = divide(written, here.current());
    // Whoever changes it meanwhile, or presses Escape, sends it when they are done.
    if (!arrived || !isHeld() || isBlankPrompt(arrived.sent, context)) return undefined;
    input.history.add(arrived.sent, remarks);
    input.history.leave();

    const to = await sessionFor(place, choice);
    if (!to || !isHeld()) return undefined;
    // What was dropped while the session was being made comes along.
    await here.arrivals.done();
    const { sent, rest } = divide(written, here.current()) ?? {
      sent: arrived.sent,
      rest: here.current(),
    };
    const draft = prompt.at(to);
    const followup: FollowupDraft = {
      sessionID: to.id,
      sessionDirectory: directory,
      prompt: sent,
      context,
      agent,
      model: { providerID: model.provider.id, modelID: model.id },
      variant,
    };
    return async () => {
      if (isOnScreen()) input.onSubmit();
      const departure = { draft, followup, workContext, rest, isOnScreen: isOnScreen() };
      const sending = isCommand ? runCommand(departure) : sendPrompt(departure);
      if (draft !== here) {
        here.leave({ prompt: here.current(), comments: context.filter(isCommentItem) });
        if (isOnScreen()) navigate(`/${to.dir}/session/${to.id}`);
      }
      await sending;
    };
  }

  async function submit(): Promise<void> {
    if (input.isBlank()) {
      if (input.isWorking()) await abort();
      return;
    }
    if (heldHere()) return;
    const place = { dir: params.dir, id: params.id };
    const hold = { draft: prompt.at(place) };
    setHeld((all) => [...all, hold]);
    const leave = await prepare(place, hold.draft, () => held().includes(hold)).finally(() =>
      release(hold),
    );
    await leave?.();
  }

  return {
    submit,
    abort,
    /** Whether the prompt on screen was sent and still waits. */
    isHeld: () => heldHere() !== undefined,
    /** Keeps it in its field. */
    holdBack: () => release(heldHere()),
  };
}
