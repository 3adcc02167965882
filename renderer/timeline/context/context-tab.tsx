/*
 * Shows the context tab of a session: figures, a bar of what fills the input, the system prompt
 * and the raw messages. One session context feeds them all, while the breakdown also reads the
 * parts from the message store. The scroll position lives in the session's layout view, not in the
 * component, so it outlasts unmounting.
 */
import { createMemo, For, on, onCleanup, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import { useData } from "../../message/data";
import { Markdown } from "../../message/markdown/markdown";
import { useSessionLayout } from "../../state/layout/current-session";
import { useSync } from "../../sync/bundles/contexts";
import { type BreakdownSegment, estimateSessionContextBreakdown } from "./breakdown";
import { RawMessage } from "./raw-message";
import { type SessionContext, useSessionContext } from "./session-context";
import "./context-tab.css";

/**
 * The bar and its legend both read from here. The key type makes the compiler ask for a colour
 * whenever a segment key is added.
 */
const colours: Readonly<Record<BreakdownSegment["key"], string>> = {
  system: "var(--syntax-info)",
  user: "var(--syntax-success)",
  assistant: "var(--syntax-property)",
  tool: "var(--syntax-warning)",
  other: "var(--syntax-comment)",
};

/** The tab comes back where it was left in the session. */
function createKeptPosition() {
  const view = useSessionLayout().view();
  let frame = 0;
  // A save still waiting when the tab closes must be dropped: by then the viewport may be
  // detached, where scrollTop reads 0, and that would overwrite the kept place.
  onCleanup(() => cancelAnimationFrame(frame));
  return {
    restore(viewport: HTMLElement) {
      viewport.scrollTop = view.scroll("context")?.y ?? 0;
    },
    save({ currentTarget }: Event) {
      // Taken now because the browser clears currentTarget once the event has been dispatched, and
      // the frame runs after that.
      const viewport = currentTarget as HTMLElement;
      // Replaces the waiting save, so a burst of scroll events writes the layout once per frame,
      // with the position read at that moment.
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() =>
        view.setScroll("context", { x: 0, y: viewport.scrollTop }),
      );
    },
  };
}

function Figures(props: { context: SessionContext }) {
  const { t } = useLanguage();
  const sync = useSync();
  // Taking the context apart is harmless to reactivity because its changing members are functions,
  // called later inside figures.
  const { sessionID, totals, used, number, percent, cost, time } = props.context;
  const session = () => sync.session.get(sessionID() ?? "");

  const figures = () => {
    // The user's messages are worked out as all minus answers, such as 5000 - 3100 = 1900. If the
    // total is unknown or zero, it is passed on without subtracting.
    const { messages, answers } = totals();
    const latest = used();
    const tokens = latest?.message.tokens;
    // The rows appear in this order. An empty title falls back to the session's id, and a value
    // that is null or undefined is drawn as a dash below.
    return [
      [t("context.stats.session"), session()?.title || sessionID()],
      [t("context.stats.messages"), number(messages)],
      [t("context.stats.provider"), latest?.providerLabel],
      [t("context.stats.model"), latest?.modelLabel],
      [t("context.stats.limit"), number(latest?.limit)],
      [t("context.stats.totalTokens"), number(latest?.total)],
      [t("context.stats.usage"), percent(latest?.usage)],
      [t("context.stats.inputTokens"), number(tokens?.input)],
      [t("context.stats.outputTokens"), number(tokens?.output)],
      [t("context.stats.reasoningTokens"), number(tokens?.reasoning)],
      [
        t("context.stats.cacheTokens"),
        `${number(tokens?.cache.read)} / ${number(tokens?.cache.write)}`,
      ],
      [t("context.stats.userMessages"), number(messages && messages - (answers ?? 0))],
      [t("context.stats.assistantMessages"), number(answers)],
      [t("context.stats.totalCost"), cost()],
      [t("context.stats.sessionCreated"), time(session()?.time.created)],
      [t("context.stats.lastActivity"), time(latest?.message.time.created)],
    ];
  };

  return (
    <dl data-slot="context-figures">
      <For each={figures()}>
        {([label, value]) => (
          <div>
            <dt>{label}</dt>
            <dd>{value ?? "—"}</dd>
          </div>
        )}
      </For>
    </dl>
  );
}

function Breakdown(props: { segments: readonly BreakdownSegment[] }) {
  const { t, intl } = useLanguage();
  // Shares run from 0 to 100, whereas the percent style multiplies by 100 itself; 58.5 is
  // therefore passed as 0.585.
  const percent = (share: number) =>
    new Intl.NumberFormat(intl(), { style: "percent", maximumFractionDigits: 1 }).format(
      share / 100,
    );
  // The bar is hidden from screen readers because the legend gives the same shares as text.
  return (
    <section>
      <h2>{t("context.breakdown.title")}</h2>
      <div data-slot="context-bar" aria-hidden="true">
        <For each={props.segments}>
          {({ key, share }) => <span style={{ width: `${share}%`, background: colours[key] }} />}
        </For>
      </div>
      <ul data-slot="context-legend">
        <For each={props.segments}>
          {({ key, share }) => (
            <li style={{ "--colour": colours[key] }}>
              {`${t(`context.breakdown.${key}`)} ${percent(share)}`}
            </li>
          )}
        </For>
      </ul>
    </section>
  );
}

/** What fills the model's context in the session on screen, down to the raw messages. */
export function SessionContextTab() {
  const { t } = useLanguage();
  const { store } = useData();
  const sync = useSync();
  const position = createKeptPosition();
  const context = useSessionContext();
  const { sessionID, messages, used } = context;

  // Finds the prompt sent with the latest user message that carries one. It is also one of the
  // three triggers of the breakdown below, along with the input count and the number of messages;
  // text that grows within a message isn't among them.
  const systemPrompt = createMemo(() => {
    // After a revert, the message it names and those following no longer count. The test compares
    // ids as strings, so it relies on ids that sort in the order of the conversation.
    const revert = sync.session.get(sessionID() ?? "")?.revert?.messageID;
    const sent = messages().findLast(
      (message) => message.role === "user" && message.system && !(revert && message.id >= revert),
    );
    // A prompt of nothing but blanks becomes undefined, which hides its section and counts as no
    // characters in the breakdown.
    return (sent?.role === "user" && sent.system?.trim()) || undefined;
  });
  // Not at each word that streams in: the whole conversation is counted.
  const segments = createMemo(
    on(
      [() => used()?.message.tokens.input ?? 0, () => messages().length, systemPrompt],
      ([input, , prompt]) =>
        estimateSessionContextBreakdown({
          messages: messages(),
          parts: store.part,
          input,
          systemPrompt: prompt,
        }),
    ),
  );

  // The breakdown is left out while its list is empty, as it is until an answer has a count of
  // input tokens.
  return (
    <ScrollView
      data-component="context-tab"
      viewportRef={position.restore}
      onScroll={position.save}
    >
      <div data-slot="context-contents">
        <Figures context={context} />
        <Show when={segments().length > 0}>
          <Breakdown segments={segments()} />
        </Show>
        <Show when={systemPrompt()}>
          {(prompt) => (
            <section>
              <h2>{t("context.systemPrompt.title")}</h2>
              <Markdown text={prompt()} class="context-prompt" />
            </section>
          )}
        </Show>
        <section>
          <h2>{t("context.rawMessages.title")}</h2>
          <For each={messages()}>
            {(message) => <RawMessage message={message} time={context.time} />}
          </For>
        </section>
      </div>
    </ScrollView>
  );
}
