import { useParams } from "@solidjs/router";
import { createMemo, createSignal } from "solid-js";
import { usePrompt } from "../state/prompt/context";
import { isCommentItem, type PromptContextItem } from "../state/prompt/context-items";
import { type Prompt, promptText } from "../state/prompt/parts";
import { useSync } from "../sync/bundles/contexts";
import type { ComposerMode } from "./mode";

/** Whether there is nothing to send: no words, no pictures and nothing said about files. */
export const isBlankPrompt = (prompt: Prompt, context: readonly PromptContextItem[]): boolean =>
  !promptText(prompt).trim() &&
  prompt.every(({ type }) => type !== "image") &&
  !context.some(isCommentItem);

/** What the composer's pieces have to know of the prompt and of its session. */
export function createComposerState() {
  const prompt = usePrompt();
  const { data } = useSync();
  const params = useParams<{ id?: string }>();
  const [mode, setMode] = createSignal<ComposerMode>("normal");

  /** Commands go alone: the comments wait for the next prompt. */
  const contextItems = createMemo(() =>
    prompt.context.items().filter((item) => mode() === "normal" || !isCommentItem(item)),
  );
  const commentCount = () => contextItems().filter(isCommentItem).length;
  const images = createMemo(() => prompt.current().filter((part) => part.type === "image"));
  const isWorking = () => (params.id ? data.session_working(params.id) : false);
  const isBlank = createMemo(
    () => isBlankPrompt(prompt.current(), contextItems()) && !prompt.arrivals.any(),
  );

  return {
    mode,
    setMode,
    contextItems,
    commentCount,
    images,
    isWorking,
    isBlank,
    /** The send button stops the agent. */
    isStopping: () => isWorking() && isBlank(),
    /** The next prompt begins a session. */
    isBeginning: () => !params.id,
    /** Nothing was asked in the session yet. */
    isNew: () =>
      !(params.id && data.message[params.id]?.some((message) => message.role === "user")),
    /** Whether the agents and models to choose from are on their first way here. */
    isLoading: () =>
      !data.provider_ready || (data.agent.length === 0 && data.status !== "complete"),
  };
}

export type ComposerState = ReturnType<typeof createComposerState>;
