/*
 * Turns one timeline row into its view. The row's tag picks the view; rows mostly carry IDs, and
 * the views look up messages and parts in the data store and the conversation, so content that
 * changes there shows without a new row. What the user has opened among tool calls is kept in the
 * conversation, not in the view.
 */
import { type JSX, Show } from "solid-js";
import { useSettings } from "../../foundation/settings/context";
import { useI18n } from "../../i18n/ui";
import { Card } from "../../kit/card/card";
import { TolvoSpinnerTetris } from "../../kit/spinner-tetris/spinner-tetris";
import { TextReveal } from "../../kit/text-reveal/text-reveal";
import { TextShimmer } from "../../kit/text-shimmer/text-shimmer";
import { useData } from "../../message/data";
import { partDefaultOpen } from "../../message/grouping/grouping";
import { MessageDivider } from "../../message/parts/divider";
import { Part } from "../../message/parts/part";
import { lastTextPartID, turnDurationMs } from "../../message/parts/texts";
import { Message } from "../../message/user-message/message";
import { useConversation } from "../list/conversation";
import type { RowOf, TimelineRow } from "../rows/row";
import { CommentStrip } from "./comment-strip";
import { DiffSummary } from "./diff-summary";
import { SessionRetry } from "./retry";
import "./rows.css";

/** Whose words follow: others see it by their place. */
const Speaker = (props: { name: string }) => <h2 class="sr-only">{props.name}</h2>;

/**
 * Draws the user's message once the conversation knows it, and nothing before. The hidden heading
 * that names the speaker is left out when a part marks a compaction, as those are not the user's
 * words.
 */
function Question(props: { id: string }) {
  const i18n = useI18n();
  const data = useData();
  const conversation = useConversation();
  // The parts may arrive after the message, so a missing entry counts as none.
  const parts = () => data.store.part[props.id] ?? [];
  return (
    <Show when={conversation.question(props.id)}>
      {(message) => (
        <div aria-live="off">
          <Show when={!parts().some(({ type }) => type === "compaction")}>
            <Speaker name={i18n.t("ui.message.you")} />
          </Show>
          <Message message={message()} parts={parts()} actions={conversation.actions} />
        </div>
      )}
    </Show>
  );
}

/**
 * Draws a single part of an answer; a message with several parts is spread over several rows.
 * Message and part are both looked up by ID, and if either is missing the row stays empty. The
 * speaker is named only on the row that directly follows the question, so a screen reader hears it
 * once per answer.
 */
function Answer(props: { row: RowOf<"AssistantPart"> }) {
  const data = useData();
  const { general } = useSettings();
  const conversation = useConversation();
  const questionID = () => props.row.userMessageID;
  const answers = () => conversation.answersTo(questionID());
  const message = () => answers().find(({ id }) => id === props.row.messageID);
  const part = () =>
    data.store.part[props.row.messageID]?.find(({ id }) => id === props.row.partID);

  /** Answers are copied whole, from below their last words. */
  const copyPartID = () => {
    // While the turn is still worked on, no part is offered for copying, as more words may follow.
    if (conversation.isWorking(questionID())) return null;
    // Searches backwards for a message that has text at all. If the second of two answers holds
    // nothing but tool calls, the last text of the first is chosen, and without any text the
    // result is undefined.
    const last = answers().findLast(({ id }) => lastTextPartID(data.store.part[id]));
    return last && lastTextPartID(data.store.part[last.id]);
  };

  return (
    <Show when={message()}>
      {(answer) => (
        <Show when={part()}>
          {(shown) => (
            <div>
              <Show when={props.row.place === "after-question"}>
                <Speaker name="Tolvo" />
              </Show>
              <Part
                part={shown()}
                message={answer()}
                showAssistantCopyPartID={copyPartID()}
                turnDurationMs={turnDurationMs(conversation.question(questionID()), answers())}
                defaultOpen={partDefaultOpen(
                  shown(),
                  general.shellToolPartsExpanded(),
                  general.editToolPartsExpanded(),
                )}
                toolOpen={conversation.isCallOpen(shown().id)}
                onToolOpenChange={(isOpen) => conversation.setCallOpen(shown().id, isOpen)}
              />
            </div>
          )}
        </Show>
      )}
    </Show>
  );
}

/**
 * The heading of the current reasoning appears only while reasoning summaries are turned off in
 * the settings. The spinner is hidden from screen readers, since the text beside it says the same.
 */
function Thinking(props: { heading: string | undefined }) {
  const i18n = useI18n();
  const { general } = useSettings();
  return (
    <div data-component="session-thinking">
      <span aria-hidden="true">
        <TolvoSpinnerTetris />
      </span>
      <TextShimmer text={i18n.t("ui.sessionTurn.status.thinking")} />
      <Show when={!general.showReasoningSummaries()}>
        <TextReveal
          text={props.heading}
          class="session-turn-thinking-heading"
          travel={25}
          duration={700}
        />
      </Show>
    </div>
  );
}

/** What a row shows. Its kind never changes: another row is another view. */
export function TimelineRowView(props: { row: TimelineRow }): JSX.Element {
  // Read once, outside of tracking: if the parent passed another row object to the same view, it
  // would go unnoticed. The parent has to create a new view for it.
  const { row } = props;
  const i18n = useI18n();
  const conversation = useConversation();
  switch (row._tag) {
    case "CommentStrip":
      return <CommentStrip messageID={row.userMessageID} />;
    case "UserMessage":
      return <Question id={row.userMessageID} />;
    // Compaction has its own label; whatever else the row gives reads as an interruption.
    case "TurnDivider":
      return (
        <MessageDivider
          label={i18n.t(
            row.label === "compaction" ? "ui.messagePart.compaction" : "ui.message.interrupted",
          )}
        />
      );
    case "AssistantPart":
      return <Answer row={row} />;
    case "Thinking":
      return <Thinking heading={row.reasoningHeading} />;
    case "Waiting":
      return <p data-component="session-waiting">{row.reason}</p>;
    case "Retry":
      // The row holds no status of its own. It is read live from the conversation, so the
      // countdown follows each new attempt, and the notice empties itself once the status is no
      // longer a retry.
      return <SessionRetry status={conversation.status()} />;
    case "DiffSummary":
      return <DiffSummary diffs={row.diffs} />;
    case "Error":
      return (
        <Card variant="error" class="error-card" data-scrollable>
          {row.text}
        </Card>
      );
  }
}
