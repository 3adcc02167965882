import { type ComponentProps, createSignal, type JSX, mergeProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import type { Tone } from "../tone";

type InputFocusEvent = FocusEvent & { currentTarget: HTMLInputElement };

export interface TolvoTextInputProps extends Omit<ComponentProps<"input">, "onFocus" | "onBlur"> {
  /** Written after the value. Whether there is one is settled when the input is made. */
  unit?: string | undefined;
  tone?: Tone | undefined;
  density?: "compact" | undefined;
  /** For figures: they stand under each other. */
  align?: "right" | undefined;
  mono?: boolean | undefined;
  "data-invalid"?: "true" | "false" | undefined;
  onFocus?: ((event: InputFocusEvent) => void) | undefined;
  onBlur?: ((event: InputFocusEvent) => void) | undefined;
}

const FRAME = ["class", "classList", "style", "tone", "density"] as const;
const OWN = ["unit", "align", "mono", "data-invalid", "onFocus", "onBlur"] as const;

/** At the end of its row, unless the caller's classes place it. */
const ownPlace: JSX.CSSProperties = {
  display: "flex",
  "margin-left": "var(--field-place, auto)",
  width: "min(100%, calc(var(--charte-canon-control-height) * 4.45))",
};

const once = { once: true };

/** A click on the room before a figure means the figure: a 0 typed there would make "0110" of 110. */
function takeWhole({ currentTarget: input }: Event) {
  if (input instanceof HTMLInputElement && input.selectionEnd === 0) input.select();
}

/** Who entered it by another way and has typed stands in it: his next click leaves what he typed. */
const letStand = ({ currentTarget: input }: Event) =>
  input?.removeEventListener("click", takeWhole);

/** The frame and the unit look like the field, so that a press there means it. */
function enterField(event: MouseEvent & { currentTarget: HTMLElement }) {
  const input = event.currentTarget.querySelector("input");
  if (event.target === input) return;
  event.preventDefault();
  if (document.activeElement !== input) input?.select();
}

/** The input of the product's own screens. */
export function TolvoTextInput(props: TolvoTextInputProps) {
  const [frame, own, input] = splitProps(props, FRAME, OWN);
  const [focused, setFocused] = createSignal(false);

  const isInvalid = () => own["data-invalid"] === "true" || undefined;
  const textStyle = (): JSX.CSSProperties => ({
    ...(own.align === "right" && { "text-align": "right", "font-variant-numeric": "tabular-nums" }),
    ...(own.mono && { "font-family": "var(--font-mono)" }),
  });
  const frameStyle = (): JSX.CSSProperties => ({
    ...(own.unit && !frame.class && !frame.classList && ownPlace),
    ...(typeof frame.style === "object" && frame.style),
    ...(frame.density === "compact" && {
      height: "var(--charte-canon-nav-row-height)",
      "border-radius": "var(--charte-canon-radius-row)",
    }),
  });
  const looks = mergeProps({
    get classList() {
      return mergedClasses(frame, "tolvo-canon-textfield");
    },
    get "data-focus"() {
      return focused() ? "true" : undefined;
    },
    get "data-invalid"() {
      return own["data-invalid"];
    },
    get "data-mono"() {
      return own.mono ? "true" : undefined;
    },
    get "data-tone"() {
      return frame.tone;
    },
  });
  const handlers = {
    onFocus(event: InputFocusEvent) {
      setFocused(true);
      if (own.align === "right") {
        event.currentTarget.addEventListener("click", takeWhole, once);
        event.currentTarget.addEventListener("input", letStand, once);
      }
      own.onFocus?.(event);
    },
    onBlur(event: InputFocusEvent) {
      setFocused(false);
      own.onBlur?.(event);
    },
  };

  if (!own.unit) {
    return (
      <input
        aria-invalid={isInvalid()}
        {...input}
        {...looks}
        {...handlers}
        style={{ ...frameStyle(), ...textStyle() }}
      />
    );
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys reach the field itself
    <span {...looks} style={frameStyle()} onMouseDown={enterField}>
      <input
        aria-invalid={isInvalid()}
        {...input}
        {...handlers}
        data-invalid={own["data-invalid"]}
        style={textStyle()}
      />
      <span data-slot="tolvo-input-unit">{own.unit}</span>
    </span>
  );
}

/** For figures typed on a decimal keypad; the caller reads and checks them. */
export function TolvoNumberInput(props: TolvoTextInputProps) {
  return <TolvoTextInput {...props} type="text" inputMode={props.inputMode ?? "decimal"} />;
}
