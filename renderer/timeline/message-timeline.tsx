/*
 * Draws the conversation of the current session: a scrolling pane with the title bar and the rows,
 * a button that leads back to the end, and a sentence for screen readers when the agent stops. The
 * session's id decides how long everything lives, as another id builds a new provider and a new
 * conversation. The caller owns the scroll state, which the list and the button share: the list
 * works with it, and the button asks it whether the end is far and tells it to resume.
 */
import { createEffect, createSignal, on, onCleanup, Show } from "solid-js";
import type { UserMessage } from "../../platform/agent-server/client";
import { useLanguage } from "../foundation/language/context";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { ScrollView } from "../kit/scroll-view/scroll-view";
import { forgetDrawings } from "../message/markdown/kept-drawings";
import type { MessageActions } from "../message/user-message/message";
import { useSessionKey } from "../state/layout/current-session";
import { sessionTitle } from "../state/sessions/appearance";
import { useSync } from "../sync/bundles/contexts";
import { ConversationProvider, useConversation } from "./list/conversation";
import { RowList } from "./list/row-list";
import type { TimelineScroll } from "./scroll/timeline-scroll";
import { SessionTitleBar } from "./title-bar/title-bar";
import "./column.css";
import "./message-timeline.css";

interface MessageTimelineProps {
  /** The questions to show, the oldest first. */
  userMessages: readonly UserMessage[];
  /**
   * Read once when a conversation is built, so a different object passed later has no effect until
   * the session changes.
   */
  scroll: TimelineScroll;
  actions?: MessageActions | undefined;
  /** The agent waits for the user. */
  isBlocked?: boolean | undefined;
  /** The reader comes near the first question. */
  onNearStart?: (() => void) | undefined;
}

/** The conversation of the session on screen. */
export function MessageTimeline(props: MessageTimelineProps) {
  const { params, sessionKey } = useSessionKey();
  // `keyed` makes the id a plain value and rebuilds all below when it changes. Without it, signals
  // such as the pane would pass from one session to the next.
  return (
    <Show when={params.id} keyed>
      {(sessionID) => (
        <ConversationProvider
          sessionID={sessionID}
          userMessages={props.userMessages}
          actions={props.actions}
          isBlocked={props.isBlocked ?? false}
        >
          <Conversation {...props} sessionID={sessionID} sessionKey={sessionKey()} />
        </ConversationProvider>
      )}
    </Show>
  );
}

function Conversation(props: MessageTimelineProps & { sessionID: string; sessionKey: string }) {
  const { t } = useLanguage();
  const { scroll } = props;
  const sync = useSync();
  // The viewport exists only once `ScrollView` has drawn it. As a signal it lets the row list wait
  // for an element it can measure and scroll.
  const [pane, setPane] = createSignal<HTMLElement>();
  // Runs after the answers have put their drawings aside for a return, which there won't be.
  onCleanup(forgetDrawings);
  const title = () => sessionTitle(sync.session.get(props.sessionID)?.title, t);

  return (
    <div data-component="message-timeline">
      <ScrollView
        class="tolvo-scroll-fade"
        viewportRef={setPane}
        label={title() || t("command.session.new")}
      >
        <SessionTitleBar sessionID={props.sessionID} />
        <Show when={pane()}>
          {(element) => (
            <RowList
              sessionKey={props.sessionKey}
              pane={element()}
              scroll={scroll}
              onNearStart={props.onNearStart}
            />
          )}
        </Show>
      </ScrollView>
      <TurnEnd />
      <button
        type="button"
        class="timeline-to-end"
        aria-label={t("session.messages.jumpToLatest")}
        inert={!scroll.isFar()}
        onClick={scroll.resume}
      >
        <OutlineIcon name="arrow-down-to-line" />
      </button>
    </div>
  );
}

/** Tells who can't see it that the agent has stopped. */
function TurnEnd() {
  const { t } = useLanguage();
  const { status } = useConversation();
  // The effect skips its first run, so opening a conversation that is already idle says nothing.
  // Work that starts again sets this to false and takes the sentence out, so the next end is told
  // anew.
  const [hasEnded, setEnded] = createSignal(false);
  const isIdle = () => status().type === "idle";
  createEffect(on(isIdle, setEnded, { defer: true }));
  // The paragraph stays and only its content changes, as screen readers announce changes within a
  // status region that is already there.
  return (
    <p class="sr-only" role="status">
      <Show when={hasEnded()}>{t("session.turn.ended")}</Show>
    </p>
  );
}
