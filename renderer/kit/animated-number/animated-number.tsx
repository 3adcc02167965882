/*
 * Shows a number as a row of digit strips that roll to their new place. `AnimatedNumber` rounds
 * the value, works out which way it went and splits it into places; each `Digit` then moves its
 * own strip by the rules' steps. When a roll ends, the strip returns to its middle copy, which
 * leaves room to roll either way next time.
 */
import { batch, createEffect, createMemo, createSignal, For, Index, on } from "solid-js";
import { restingStep, rolledStep, shownCount, TRACK } from "./rules";
import "./animated-number.css";

type Direction = 1 | -1;

function Digit(props: { value: number; direction: Direction }) {
  const [step, setStep] = createSignal(restingStep(props.value));
  const [isAnimating, setAnimating] = createSignal(false);

  createEffect(
    on(
      () => props.value,
      (to, from = to) => {
        // On the first run `from` is `to`, so a new digit stands still. When 9 becomes 10, the
        // units roll from 9 to 0, while the added tens place simply starts at 1.
        if (to === from) return;
        setAnimating(true);
        // Starts from the strip's present step, not from rest, so changes that come quickly add
        // up.
        setStep((at) => rolledStep(at, from, to, props.direction));
      },
    ),
  );

  return (
    <span data-slot="animated-number-digit">
      <span
        data-slot="animated-number-strip"
        data-animating={isAnimating()}
        style={{
          "--animated-number-offset": step(),
          "--animated-number-duration": "var(--tool-motion-odometer-ms, 600ms)",
        }}
        onTransitionEnd={(event) => {
          // Transitions of other properties may end here too; only the strip's own movement
          // counts.
          if (event.propertyName !== "transform") return;
          setAnimating(false);
          // `restingStep` is given the current step: 20 becomes 10, the same digit in the middle
          // copy.
          setStep(restingStep);
        }}
      >
        <For each={TRACK}>{(digit) => <span data-slot="animated-number-cell">{digit}</span>}</For>
      </span>
    </span>
  );
}

/** A whole number whose digits roll when it changes. */
export function AnimatedNumber(props: { value: number; class?: string | undefined }) {
  // Values that round to the same number, such as 2.3 and 2.4, cause no roll.
  const target = createMemo(() => shownCount(props.value));
  const [value, setValue] = createSignal(target());
  const [direction, setDirection] = createSignal<Direction>(1);

  createEffect(
    on(target, (next, previous = next) => {
      // Both change as one, so that no digit rolls in the direction of the previous change.
      batch(() => {
        if (next !== previous) setDirection(next > previous ? 1 : -1);
        setValue(next);
      });
    }),
  );

  /** Units first, so that each place keeps its digit when another is added. */
  const digits = () => [...String(value())].reverse().map((digit) => Number(digit) || 0);

  return (
    <span
      data-component="animated-number"
      class={props.class}
      role="img"
      aria-label={String(value())}
    >
      <span
        data-slot="animated-number-value"
        style={{ "--animated-number-width": `${digits().length}ch` }}
      >
        <Index each={digits()}>
          {(digit) => <Digit value={digit()} direction={direction()} />}
        </Index>
      </span>
    </span>
  );
}
