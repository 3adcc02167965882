import { createSignal, Show } from "solid-js";
import type { UserMessage } from "../../platform/agent-server/client";
import { useLanguage } from "../foundation/language/context";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { ScrollView } from "../kit/scroll-view/scroll-view";
import type { MessageActions } from "../message/user-message/message";
import { useSessionKey } from "../state/layout/current-session";
import { ConversationProvider } from "./list/conversation";
import { RowList } from "./list/row-list";
import type { TimelineScroll } from "./scroll/timeline-scroll";
import { SessionTitleBar } from "./title-bar/title-bar";
import "./column.css";
import "./message-timeline.css";

export interface MessageTimelineProps {
  /** The questions to show, the oldest first. */
  userMessages: readonly UserMessage[];
  scroll: TimelineScroll;
  actions?: MessageActions | undefined;
  /** The reader comes near the first question. */
  onNearStart?: (() => void) | undefined;
}

/** The conversation of the session on screen. */
export function MessageTimeline(props: MessageTimelineProps) {
  const { params, sessionKey } = useSessionKey();
  return (
    <Show when={params.id} keyed>
      {(sessionID) => (
        <ConversationProvider
          sessionID={sessionID}
          userMessages={props.userMessages}
          actions={props.actions}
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
  const [pane, setPane] = createSignal<HTMLElement>();

  return (
    <div data-component="message-timeline">
      <ScrollView viewportRef={setPane}>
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
