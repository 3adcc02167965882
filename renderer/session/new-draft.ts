import { useSearchParams } from "@solidjs/router";
import { createEffect, on, untrack } from "solid-js";
import { useFile } from "../state/files/context";
import { useLayout } from "../state/layout/context";
import { useLocal } from "../state/models/local";
import { usePrompt } from "../state/prompt/context";
import { joinedPrompts, type Prompt, withText } from "../state/prompt/parts";
import { canonicalTab } from "../state/tabs/session-tabs";
import { useSync } from "../sync/bundles/contexts";
import { takeLeftAnswers } from "../timeline/docks/question/begun-answers";
import type { ShownSession } from "./shown-session";

const HANDOFF_MS = 60_000;

/** A link may bring the first prompt of a new session: it is put into the draft and leaves the address. */
export function takePromptFromAddress(shown: ShownSession): void {
  const [search, setSearch] = useSearchParams<{ prompt?: string }>();
  const prompt = usePrompt();
  createEffect(() => {
    const content = search.prompt;
    if (shown.id() || !content || !prompt.ready()()) return;
    untrack(() => {
      // The user may have been writing something else.
      const text = prompt.dirty() ? `\n\n${content}` : content;
      prompt.set(withText(prompt.current(), text));
    });
    setSearch({ prompt: undefined }, { replace: true });
  });
}

/** What was answered to questions that ended with the application: the agent hears it with the next message. */
export function takeLeftAnswersAlong(): void {
  const prompt = usePrompt();
  const { data } = useSync();
  const isAsked = (requestID: string) =>
    Object.values(data.question).some((asked) => asked?.some(({ id }) => id === requestID));
  async function add(text: string, draft: ReturnType<typeof prompt.at>) {
    await draft.ready.promise;
    const answers: Prompt = [{ type: "text", content: text, start: 0, end: text.length }];
    draft.set(joinedPrompts([draft.current(), answers]));
  }
  createEffect(async () => {
    if (data.status !== "complete") return;
    const left = await untrack(() => takeLeftAnswers(isAsked));
    for (const { place, text } of left) void add(text, prompt.at(place));
  });
}

/** The tabs that were opened before the session began go along into it. */
export function takeTabsAlong(shown: ShownSession): void {
  const { handoff, tabs: tabsOf } = useLayout();
  const file = useFile();
  const before = tabsOf(shown.workspaceKey);

  createEffect(
    on(
      shown.id,
      (id, earlier) => {
        const record = handoff.tabs();
        if (!id || earlier || !record) return;
        const isLate = Date.now() - record.at > HANDOFF_MS;
        if (record.id !== id && !isLate) return;
        handoff.clearTabs();
        if (isLate || record.dir !== shown.dir()) return;

        const { all, active } = before.tabs();
        const own = shown.tabs();
        if ((all.length === 0 && !active) || own.all().length > 0 || own.active()) return;
        own.setAll(all);
        const chosen = active && canonicalTab(file, active);
        // The review isn't listed among the tabs.
        const isOpen = chosen === "review" || (chosen && all.includes(chosen));
        own.setActive(isOpen ? chosen : own.all()[0]);
        before.setAll([]);
        before.setActive(undefined);
      },
      { defer: true },
    ),
  );
}

/** A session goes on with the agent and the model that answered last. */
export function restoreModelChoice(shown: ShownSession): void {
  const local = useLocal();
  createEffect(
    on(
      () => shown.lastUserMessage()?.id,
      () => {
        const message = shown.lastUserMessage();
        if (message) local.session.restore(message);
      },
    ),
  );
  createEffect(
    on(
      shown.id,
      (id, earlier) => {
        if (!id && earlier) local.session.reset();
      },
      { defer: true },
    ),
  );
}
