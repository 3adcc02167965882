/*
 * Draws the rows and the text field in which one question is answered. They keep no answer
 * themselves: the text and what is chosen come in as props, and clicks, input and keys go back
 * through callbacks. OwnAnswerRow changes between a button and a label with a text field as the
 * caller sets isWriting. Both text fields share one test for the keys that end writing, and a key
 * that passes it has its default prevented, so that the dock around them leaves it alone.
 */
import { Show } from "solid-js";
import { useLanguage } from "../../../foundation/language/context";
import { OutlineIcon } from "../../../kit/icons/outline-icon";

/**
 * The class that Mark gives its span for several answers. With a single answer nothing in the row
 * matches it, so a press there can't take the answer back.
 */
const CHECK_BOX = ".tolvo-canon-checkbox-box";

interface AnswerRowProps {
  /** Several answers may be chosen. */
  multiple: boolean | undefined;
  isChosen: boolean;
  disabled: boolean;
  /**
   * Also called when the row is chosen already; the caller decides whether that takes the answer
   * back.
   */
  onChoose: () => void;
}

/** The whole row is the radio button or check box. */
const asChoice = ({ multiple, isChosen }: AnswerRowProps) =>
  ({ role: multiple ? "checkbox" : "radio", "aria-checked": isChosen }) as const;

/**
 * Mark isn't told whether its row is chosen: the tick is in the markup of every check box, and the
 * row around it carries the state.
 */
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

/** Enter or Escape in a field of words. Both keys also end what an input method puts together. */
function endsWords(event: KeyboardEvent): boolean {
  // Shift+Enter stays a line break. Enter with Ctrl or Meta isn't handled here either and rises to
  // the dock, which goes on with it.
  const isCommand = event.ctrlKey || event.metaKey || event.altKey;
  const isEnter = event.key === "Enter" && !event.shiftKey && !isCommand;
  return !event.isComposing && (isEnter || event.key === "Escape");
}

interface OwnAnswerRowProps extends AnswerRowProps {
  text: string;
  isWriting: boolean;
  onWrite: (text: string) => void;
  /** The words are written for now. */
  onEnd: () => void;
  /** Enter goes on from them. */
  onDone: () => void;
  /** It is no answer any more; its words stay for later. */
  onLeave: () => void;
}

/** The last row: an answer in the user's own words. */
export function OwnAnswerRow(props: OwnAnswerRowProps) {
  const { t } = useLanguage();
  // Set anew each time the button is drawn, which is why onEnd and onLeave have to run before the
  // focus is given to it.
  let row: HTMLButtonElement | undefined;

  /** The check box alone takes the answer back. */
  function press(event: MouseEvent) {
    // A click can land on the icon within the box, hence closest and not a comparison with the
    // target.
    const isOnBox = event.target instanceof Element && event.target.closest(CHECK_BOX) !== null;
    if (!isOnBox || !props.isChosen) {
      props.onChoose();
      return;
    }
    // A label hands a click on to its field by default, and here the field is being left.
    event.preventDefault();
    props.onLeave();
    row?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    if (!endsWords(event)) return;
    event.preventDefault();
    props.onEnd();
    row?.focus();
    // Comes last, so that the focus onDone sets isn't taken back by the row. Blank words leave the
    // focus on the row.
    if (event.key === "Enter" && props.text.trim()) props.onDone();
  }

  // The field takes the focus in a microtask, because its ref runs before the element is in the
  // document.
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

interface AnswerFieldProps extends Pick<OwnAnswerRowProps, "text" | "disabled" | "onWrite"> {
  labelledBy: string;
  /** Enter goes on from the words, Escape leaves them. */
  onEnd: (key: string) => void;
}

/** What a question without ready answers is answered in. */
export function AnswerField(props: AnswerFieldProps) {
  const { t } = useLanguage();
  return (
    <textarea
      class="tolvo-canon-textfield"
      data-answer-row
      rows={2}
      aria-labelledby={props.labelledBy}
      placeholder={t("ui.question.custom.placeholder")}
      value={props.text}
      disabled={props.disabled}
      onInput={(event) => props.onWrite(event.currentTarget.value)}
      onKeyDown={(event) => {
        if (!endsWords(event)) return;
        event.preventDefault();
        // The key goes along because the caller moves the focus elsewhere for Enter than for
        // Escape.
        props.onEnd(event.key);
      }}
    />
  );
}
