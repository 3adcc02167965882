/*
 * Draws the written parts of a message, answer text and reasoning alike. Both read their text from
 * the store's accumulated pieces or else from the part, draw nothing while that is empty, and hand
 * it to PacedMarkdown with a flag for text still being written. Answer text alone can carry a copy
 * bar, in which a button stands beside a line on agent, model, duration and interruption.
 */
import { Show } from "solid-js";
import type { ReasoningPart, TextPart } from "../../../platform/agent-server/client";
import { capitalise, joined } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { CopyButton } from "../copy-button";
import { useData } from "../data";
import { plainNumber } from "../formats";
import { PacedMarkdown } from "../markdown/paced-markdown";
import { WhenResting } from "../when-resting";
import type { PartProps } from "./props";
import { answerSeconds, isStreaming, lastTextPartID, modelName, readPartText } from "./texts";
import "./text-part.css";

/** Who answered, with what, and how long it took. */
function AnswerMeta(props: PartProps<TextPart>) {
  const i18n = useI18n();
  const data = useData();

  // The total is already rounded to whole seconds before it is split, so 59.6 seconds become 60
  // and read as 1 minute 0 seconds, and 125 gives 2 and 5.
  const duration = () => {
    const total = answerSeconds(props.message, props.turnDurationMs);
    if (total === undefined) return undefined;
    const { format } = plainNumber(i18n.locale());
    if (total < 60) return i18n.t("ui.message.duration.seconds", { count: format(total) });
    return i18n.t("ui.message.duration.minutesSeconds", {
      minutes: format(Math.floor(total / 60)),
      seconds: format(total % 60),
    });
  };

  const items = () => {
    const { message } = props;
    if (message.role !== "assistant") return "";
    const isInterrupted = message.error?.name === "MessageAbortedError";
    return joined(
      capitalise(message.agent),
      modelName(data.store, message),
      duration(),
      isInterrupted && i18n.t("ui.message.interrupted"),
    );
  };

  return (
    <Show when={items()}>
      <span data-slot="text-part-meta">{items()}</span>
    </Show>
  );
}

export function TextPartDisplay(props: PartProps<TextPart>) {
  const i18n = useI18n();
  const data = useData();
  // This has to stay a function: a plain constant would keep the text of the first drawing while
  // more of it arrives.
  const text = () => readPartText(data.store.part_text_accum_delta, props.part);

  const hasCopyBar = () => {
    const chosen = props.message.role === "assistant" ? props.showAssistantCopyPartID : undefined;
    // The test is for undefined alone. A null choice matches no part and so leaves the message
    // without a bar, whereas `??` would turn it into the last text.
    const id = chosen === undefined ? lastTextPartID(data.store.part[props.message.id]) : chosen;
    return id === props.part.id;
  };
  const isInterrupted = () =>
    props.message.role === "assistant" && props.message.error?.name === "MessageAbortedError";

  return (
    <Show when={text()}>
      <div data-component="text-part">
        <PacedMarkdown text={text()} streaming={isStreaming(props.message, props.part)} />
        <Show when={hasCopyBar()}>
          <div data-slot="text-part-copy" data-interrupted={isInterrupted() ? "" : undefined}>
            <WhenResting>
              <CopyButton text={text} label={i18n.t("ui.message.copyResponse")} />
              <AnswerMeta {...props} />
            </WhenResting>
          </div>
        </Show>
      </div>
    </Show>
  );
}

export function ReasoningPartDisplay(props: PartProps<ReasoningPart>) {
  const data = useData();
  const text = () => readPartText(data.store.part_text_accum_delta, props.part);
  return (
    <Show when={text()}>
      <div data-component="reasoning-part">
        <PacedMarkdown text={text()} streaming={isStreaming(props.message, props.part)} />
      </div>
    </Show>
  );
}
