import {
  type ComponentProps,
  createEffect,
  createMemo,
  createSignal,
  createUniqueId,
  type JSX,
  on,
  splitProps,
  untrack,
} from "solid-js";
import { isDay, todayIso } from "../../../platform/accounting/records/days";
import { classNames, mergedClasses } from "../../kit/classes";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { AnchoredPopover } from "../../kit/popover/popover";
import { isWindowLeft } from "../../kit/text-field/window-left";
import { Calendar } from "./calendar";
import { formatDisplay, monthFromIso, parseDisplayDate, readLimits, withinBounds } from "./days";
import "./date-field.css";

type Handler<E extends Event> = (event: E & { currentTarget: HTMLInputElement }) => void;

export interface TolvoDateInputProps
  extends Omit<ComponentProps<"input">, "onInput" | "onBlur" | "onFocus" | "onKeyDown" | "style"> {
  /** An ISO day or moment, or empty. */
  value?: string | string[] | number | undefined;
  /** ISO days or D/M/YYYY, both allowed themselves. */
  min?: string | undefined;
  max?: string | undefined;
  /** Told of every day and of every emptying, also while typing. */
  onValueChange?: ((iso: string) => void) | undefined;
  /** Told on leaving the field and on choosing. */
  onCommit?: ((iso: string) => void) | undefined;
  /** Told on leaving a text that is no day, or one beyond the limits. It stays as typed, and marked. */
  onUnread?: ((text: string) => void) | undefined;
  onInput?: Handler<InputEvent> | undefined;
  onFocus?: Handler<FocusEvent> | undefined;
  onBlur?: Handler<FocusEvent> | undefined;
  onKeyDown?: Handler<KeyboardEvent> | undefined;
  tone?: "critical" | "warning" | undefined;
  invalid?: boolean | undefined;
  density?: "control" | "compact" | undefined;
  state?: "focus" | undefined;
  style?: JSX.CSSProperties | undefined;
  inputClass?: string | undefined;
}

const FRAME = ["class", "classList", "style", "tone", "invalid", "density", "state"] as const;
const OWN = [
  "value",
  "min",
  "max",
  "onValueChange",
  "onCommit",
  "onUnread",
  "onInput",
  "onFocus",
  "onBlur",
  "onKeyDown",
  "inputClass",
] as const;

/** A date as the French write it, typed or picked. Callers give and get ISO days or empty text. */
export function TolvoDateInput(props: TolvoDateInputProps) {
  const [frame, own, field] = splitProps(props, FRAME, OWN);
  let box: HTMLElement | undefined;
  let input: HTMLInputElement | undefined;
  let calendar: HTMLDivElement | undefined;

  const value = createMemo(() => {
    const text = String([own.value ?? ""].flat()[0] ?? "");
    return isDay(text.slice(0, 10)) ? text.slice(0, 10) : text;
  });
  const limits = createMemo(() => readLimits(own));
  const [draft, setDraft] = createSignal(untrack(() => formatDisplay(value())));
  const [isOpen, setIsOpen] = createSignal(false);
  const [view, setView] = createSignal(untrack(() => monthFromIso(value(), limits())));
  const [isTyping, setTyping] = createSignal(false);
  /** Beyond the limits. Other texts are seen to be no day, whoever wrote them. */
  const [refused, refuse] = createSignal<string>();
  const isWrong = () =>
    !isTyping() && (parseDisplayDate(draft()) === undefined || refused() === draft());
  const selected = createMemo(() => parseDisplayDate(draft()) ?? value());

  /** Text that the caller doesn't know yet: a late answer must not take it away. */
  let isUntold = false;

  createEffect(
    on(value, (iso) => {
      // "2/11/2026" on its way to "25/11/2026" must not be completed under the user's hand.
      if (!isUntold && parseDisplayDate(draft()) !== iso) setDraft(formatDisplay(iso));
    }),
  );
  createEffect(() => {
    if (isOpen()) setView(monthFromIso(selected(), limits()));
  });

  function changeOpen(open: boolean) {
    if (open && (field.disabled || field.readOnly)) return;
    if (!open && calendar?.contains(document.activeElement)) input?.focus();
    setIsOpen(open);
  }

  function commit(iso: string) {
    setDraft(formatDisplay(iso));
    own.onValueChange?.(iso);
    own.onCommit?.(iso);
  }

  function commitDraft() {
    isUntold = false;
    setTyping(false);
    const iso = parseDisplayDate(draft());
    if (iso !== undefined && withinBounds(iso, limits())) return commit(iso);
    refuse(draft());
    own.onUnread?.(draft().trim());
  }

  function choose(iso: string) {
    if (!withinBounds(iso, limits())) return;
    isUntold = false;
    setTyping(false);
    changeOpen(false);
    commit(iso);
  }

  const onInput: Handler<InputEvent> = (event) => {
    own.onInput?.(event);
    setTyping(true);
    setDraft(event.currentTarget.value);
    // "28/12/20" is on its way to 2026, until the field is left.
    const iso = parseDisplayDate(draft(), { shortYears: false });
    const isDay = iso !== undefined && withinBounds(iso, limits());
    isUntold = !isDay || !own.onValueChange;
    if (isDay) own.onValueChange?.(iso);
    // What lies below can be clicked again: nobody picks the day that he has just typed.
    if (isDay && iso) changeOpen(false);
  };
  const onFocus: Handler<FocusEvent> = (event) => {
    own.onFocus?.(event);
    const { relatedTarget: from } = event;
    // A form that refused the day leads back here, and says why: the calendar would lie over that.
    const isMarked = frame.tone === "critical" || frame.invalid || isWrong();
    // Without a control that one came from, a window or a question before it only gave the focus back.
    const isEntered = from instanceof Node && !calendar?.contains(from);
    if (isEntered && !isMarked) changeOpen(true);
  };
  const onBlur: Handler<FocusEvent> = (event) => {
    // "28/12/20" would become a day of 2020 under the hand.
    if (isWindowLeft(event)) return;
    commitDraft();
    own.onBlur?.(event);
  };
  const onKeyDown: Handler<KeyboardEvent> = (event) => {
    own.onKeyDown?.(event);
    if (event.key === "Enter") {
      // The first Enter is for the day: the form isn't sent with the calendar open over it.
      const isTaken = event.defaultPrevented;
      if (isOpen()) event.preventDefault();
      if (!isTaken) commitDraft();
      // Also where a form around it has saved by this key: it left the field and came back.
      changeOpen(false);
    }
    if (event.key !== "ArrowDown" || event.defaultPrevented) return;
    event.preventDefault();
    changeOpen(true);
    requestAnimationFrame(() =>
      calendar?.querySelector<HTMLElement>('[data-iso][tabindex="0"]')?.focus(),
    );
  };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the text field inside takes the keys */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the text field inside takes the keys */}
      <span
        ref={box}
        id={createUniqueId()}
        class="tolvo-canon-datefield"
        classList={mergedClasses(frame)}
        style={frame.style}
        data-tone={frame.tone}
        data-invalid={frame.invalid || isWrong() ? "true" : undefined}
        data-density={frame.density ?? "control"}
        data-state={frame.state}
        onClick={() => {
          input?.focus();
          changeOpen(true);
        }}
      >
        <input
          autocomplete="off"
          placeholder="JJ/MM/AAAA"
          aria-haspopup="dialog"
          aria-invalid={frame.invalid || isWrong() || undefined}
          {...field}
          ref={input}
          type="text"
          inputMode="numeric"
          class={classNames("tolvo-canon-datefield-input", own.inputClass)}
          value={draft()}
          onInput={onInput}
          onFocus={onFocus}
          onBlur={onBlur}
          onKeyDown={onKeyDown}
        />
        <OutlineIcon name="calendar" class="tolvo-canon-datefield-icon" />
      </span>
      <AnchoredPopover
        open={isOpen()}
        onOpenChange={changeOpen}
        anchorRef={() => box}
        placement="bottom-start"
        class="tolvo-canon-datefield-popover"
      >
        <Calendar
          ref={(element) => {
            calendar = element;
          }}
          view={view()}
          onViewChange={setView}
          selected={selected()}
          today={todayIso()}
          limits={limits()}
          onChoose={choose}
        />
      </AnchoredPopover>
    </>
  );
}
