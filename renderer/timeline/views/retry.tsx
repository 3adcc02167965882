/*
 * Shows why a request failed and counts down to the next attempt, as long as the session status is
 * a retry. The status carries the target time, the message and the attempt number; a signal
 * refreshed each second turns the time into the remaining seconds, from which the info line is
 * worded.
 */
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import type { SessionStatus } from "../../../platform/agent-server/client";
import { useI18n } from "../../i18n/ui";
import { Card } from "../../kit/card/card";
import { Spinner } from "../../kit/spinner/spinner";
import { Tooltip } from "../../kit/tooltip/tooltip";

/**
 * A message of 81 characters is cut to 80 plus three dots, and the tooltip then holds the full
 * text.
 */
const SHOWN_CHARACTERS = 80;
/** From here on, nobody counts the seconds. */
const LONG_PAUSE_SECONDS = 120;

type Retry = Extract<SessionStatus, { type: "retry" }>;

/** Whole seconds until a time, counted down. */
function createCountdown(next: () => number) {
  // Rounds to the nearest second, so 4.4 s reads as 4 and 0.4 s already as 0. A time that has
  // passed stays at 0 and never turns negative.
  const left = () => Math.max(0, Math.round((next() - Date.now()) / 1_000));
  const [seconds, setSeconds] = createSignal(left());
  createEffect(() => {
    const update = () => setSeconds(left());
    // Besides showing the right number at once, this call reads next() inside the effect and so
    // subscribes to it. A new retry time therefore clears the old timer and starts another; the
    // calls from the interval track nothing.
    update();
    const timer = setInterval(update, 1_000);
    onCleanup(() => clearInterval(timer));
  });
  return seconds;
}

function RetryNotice(props: { status: Retry }) {
  const i18n = useI18n();
  const seconds = createCountdown(() => props.status.next);
  const message = () => props.status.message;
  const isLong = () => message().length > SHOWN_CHARACTERS;

  const shown = () => {
    if (message().includes("exceeded your current quota") && message().includes("gemini")) {
      return i18n.t("ui.sessionTurn.retry.geminiHot");
    }
    return isLong() ? `${message().slice(0, SHOWN_CHARACTERS)}...` : message();
  };
  // At 0 only the word for retrying is left. Otherwise 119 is given in seconds, 120 as 2 minutes
  // and 121 as 3, since minutes are rounded up.
  const line = () => {
    const retrying = i18n.t("ui.sessionTurn.retry.retrying");
    if (seconds() === 0) return retrying;
    const pause =
      seconds() < LONG_PAUSE_SECONDS
        ? i18n.t("ui.sessionTurn.retry.inSeconds", { seconds: seconds() })
        : i18n.t("ui.sessionTurn.retry.inMinutes", { minutes: Math.ceil(seconds() / 60) });
    return `${retrying} ${pause}`;
  };

  return (
    <Card variant="error" class="session-retry">
      <Spinner />
      <Tooltip value={message()} inactive={!isLong()} placement="top">
        <p data-slot="session-retry-message">{shown()}</p>
      </Tooltip>
      <p data-slot="session-retry-info">
        {i18n.t("ui.sessionTurn.retry.attemptLine", {
          line: line(),
          attempt: props.status.attempt,
        })}
      </p>
    </Card>
  );
}

/** The provider failed: why, and when it is asked again. */
export function SessionRetry(props: { status: SessionStatus }) {
  // The condition yields the status itself, not just true, so the child receives it narrowed to
  // the retry kind.
  return (
    <Show when={props.status.type === "retry" && props.status}>
      {(status) => <RetryNotice status={status()} />}
    </Show>
  );
}
