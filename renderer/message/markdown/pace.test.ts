/*
 * Checks how a text is let out step by step, on fake timers so that a step takes no real time. A
 * helper puts the paced value on signals for its source and its live state; tests then advance the
 * clock or change a signal and read what is shown.
 */
import { createRoot, createSignal } from "solid-js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createPacedValue } from "./pace";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function pace(first = "") {
  const [source, setSource] = createSignal(first);
  const [live, setLive] = createSignal(true);
  const shown = createRoot(() => createPacedValue(source, live));
  return { shown, setSource, setLive };
}

/** How much is shown after each step. */
function steps(text: string) {
  const { shown, setSource } = pace();
  setSource(text);
  const ends: number[] = [];
  while (shown() !== text) {
    vi.advanceTimersByTime(24);
    ends.push(shown().length);
  }
  return ends;
}

test("text comes in even steps that end behind words", () => {
  // With 22 characters hidden the step is 4, and the next space is taken along: 6. Then 10 moves
  // on to 13 behind the full stop, 15 to 20 behind the space, and the rest follows.
  expect(steps("Payer Guillo.Solder le")).toEqual([6, 13, 20, 22]);
  expect(steps("abcdefghij")).toEqual([2, 4, 6, 8, 10]);
  expect(steps("a".repeat(4_000)).length).toBeLessThan(200);
});

test("what stood there first, another text and the end are shown at once", () => {
  const { shown, setSource, setLive } = pace("Déjà là");
  expect(shown()).toBe("Déjà là");
  setSource("Autre chose");
  expect(shown()).toBe("Autre chose");
  setSource("Autre chose, et bien plus encore à lire");
  // No timer has run since the longer text came, so ending the stream must itself show the rest.
  setLive(false);
  expect(shown()).toBe("Autre chose, et bien plus encore à lire");
});
