import { Show } from "solid-js";
import { useLanguage } from "../../../foundation/language/context";
import { OutlineIcon } from "../../../kit/icons/outline-icon";

const CHECK_BOX = ".tolvo-canon-checkbox-box";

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
  isWriting: boolean;
  onWrite: (text: string) => void;
  /** The words are written for now. */
  onEnd: () => void;
  /** It is no answer any more; its words stay for later. */
  onLeave: () => void;
}

/** The last row: an answer in the user's own words. */
export function OwnAnswerRow(props: OwnAnswerRowProps) {
  const { t } = useLanguage();
  let row: HTMLButtonElement | undefined;

  /** The check box alone takes the answer back. */
  function press(event: MouseEvent) {
    const isOnBox = event.target instanceof Element && event.target.closest(CHECK_BOX) !== null;
    if (!isOnBox || !props.isChosen) {
      props.onChoose();
      return;
    }
    event.preventDefault();
    props.onLeave();
    row?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    const isCommand = event.ctrlKey || event.metaKey || event.altKey;
    const isEnd = event.key === "Enter" && !event.shiftKey && !isCommand;
    // Both keys also end what an input method puts together.
    if (event.isComposing || (!isEnd && event.key !== "Escape")) return;
    event.preventDefault();
    props.onEnd();
    row?.focus();
  }

  return (
    <Show
      when={props.isWriting}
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
      <label
        class="tolvo-canon-question-option"
        data-selected="true"
        data-checked="true"
        onClick={press}
        onKeyDown={onKeyDown}
      >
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
        />
      </label>
    </Show>
  );
}
