import { createEffect, createSignal, on, Show } from "solid-js";
import { useLanguage } from "../../../foundation/language/context";
import { OutlineIcon } from "../../../kit/icons/outline-icon";

interface AnswerRowProps {
  /** Several answers may be chosen. */
  multiple: boolean | undefined;
  isChosen: boolean;
  disabled: boolean;
  onChoose: () => void;
}

/** The whole row is the radio button or check box. */
const asChoice = ({ multiple, isChosen }: AnswerRowProps) =>
  ({ role: multiple ? "checkbox" : "radio", "aria-checked": isChosen }) as const;

function Mark(props: { multiple: boolean | undefined }) {
  return (
    <span class={props.multiple ? "tolvo-canon-checkbox-box" : "tolvo-canon-radio"}>
      <Show when={props.multiple}>
        <OutlineIcon name="check" size={12} />
      </Show>
    </span>
  );
}

export function OptionRow(
  props: AnswerRowProps & { label: string; description?: string | undefined },
) {
  return (
    <button
      type="button"
      class="tolvo-canon-question-option"
      data-answer-row
      {...asChoice(props)}
      disabled={props.disabled}
      onClick={props.onChoose}
    >
      <Mark multiple={props.multiple} />
      <span class="tolvo-canon-question-option-label">{props.label}</span>
      <Show when={props.description}>
        <span class="tolvo-canon-question-option-desc">{props.description}</span>
      </Show>
    </button>
  );
}

interface OwnAnswerRowProps extends AnswerRowProps {
  text: string;
  onWrite: (text: string) => void;
  onLeave: () => void;
}

/** The last row: an answer in the user's own words. */
export function OwnAnswerRow(props: OwnAnswerRowProps) {
  const { t } = useLanguage();
  const [isWriting, setWriting] = createSignal(false);
  let row: HTMLButtonElement | undefined;
  // Another answer was chosen meanwhile.
  createEffect(
    on(
      () => props.isChosen,
      (isChosen) => isChosen || setWriting(false),
    ),
  );

  function open() {
    props.onChoose();
    setWriting(true);
  }

  /** The check box alone takes the answer back; its words stay for later. */
  function press(event: MouseEvent) {
    const isOnMark = event.target instanceof Element && event.target.closest("span") !== null;
    if (props.multiple && props.isChosen && isOnMark) props.onLeave();
    else open();
  }

  function close() {
    setWriting(false);
    row?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    const isCommand = event.ctrlKey || event.metaKey || event.altKey;
    const isEnd = event.key === "Enter" && !event.shiftKey && !isCommand;
    if (!isEnd && event.key !== "Escape") return;
    event.preventDefault();
    close();
  }

  return (
    <Show
      when={isWriting()}
      fallback={
        <button
          ref={row}
          type="button"
          class="tolvo-canon-question-option"
          data-answer-row
          {...asChoice(props)}
          disabled={props.disabled}
          onClick={press}
        >
          <Mark multiple={props.multiple} />
          <span class="tolvo-canon-question-option-label">
            {t("ui.messagePart.option.typeOwnAnswer")}
          </span>
          <span class="tolvo-canon-question-option-desc">
            {props.text.trim() || t("ui.question.custom.placeholder")}
          </span>
        </button>
      }
    >
      <label class="tolvo-canon-question-option" data-selected="true" data-checked="true">
        <Mark multiple={props.multiple} />
        <span class="tolvo-canon-question-option-label">
          {t("ui.messagePart.option.typeOwnAnswer")}
        </span>
        <textarea
          ref={(field) => queueMicrotask(() => field.focus())}
          class="tolvo-canon-question-option-desc"
          rows={1}
          placeholder={t("ui.question.custom.placeholder")}
          value={props.text}
          disabled={props.disabled}
          onInput={(event) => props.onWrite(event.currentTarget.value)}
          onKeyDown={onKeyDown}
        />
      </label>
    </Show>
  );
}
