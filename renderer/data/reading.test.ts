/*
 * Checks that readings share their reads, keep what they show while a new read runs, and start
 * empty for another company. `open` sets up two readings of the same name in one company and
 * collects each load in `waiting`, in the order asked, so a test can answer or fail them in any
 * order. The last test covers the version of the books, whose changes set off new reads.
 */
import { createRoot, createSignal } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { announce } from "../foundation/window-events";
import { booksVersion } from "./known";
import { createReading } from "./reading";

/**
 * A timer runs after the promise callbacks that are already due, so an answer has reached the
 * readings by then.
 */
const pause = () => new Promise((done) => setTimeout(done));
const bakery = { directory: "/bakery" };
const garage = { directory: "/garage" };

/** Readings of two screens, whose answers come when the test gives them. */
function open() {
  // What another test has read is of other books.
  announce("tolvo-db-changed", {});
  const [books, setBooks] = createSignal<{ directory: string } | undefined>(bakery);
  const waiting: { of: string; answer: (rows: string[]) => void; fail: () => void }[] = [];
  const load = ({ directory }: { directory: string }) =>
    new Promise<string[]>((answer, reject) =>
      waiting.push({ of: directory, answer, fail: () => reject(new Error("Base arrêtée")) }),
    );
  // Each reading gets its own root, as two separate screens would, and is closed when the test
  // ends.
  const show = () =>
    createRoot((close) => {
      onTestFinished(close);
      return createReading(books, () => "banks", load);
    });
  const [first, second] = [show(), show()];
  return { first, second, waiting, setBooks };
}

test("screens share one read until the books change, and keep what they show meanwhile", async () => {
  const { first, second, waiting } = open();
  waiting[0]?.answer(["BNP"]);
  await pause();
  expect([waiting.length, first.value(), second.value()]).toEqual([1, ["BNP"], ["BNP"]]);

  const before = first.value();
  announce("tolvo-db-changed", {});
  expect(first.value()).toBe(before);
  // The same content in a new array: the reading must keep the array it had, which the comparison
  // with `before` shows.
  waiting[1]?.answer(["BNP"]);
  await pause();
  expect([waiting.length, first.value() === before]).toEqual([2, true]);
});

test("a company begins with nothing, and no late answer takes the place of a newer one", async () => {
  const { first, waiting, setBooks } = open();
  // Comes before the first answer, so two reads of the bakery are open and can be answered in
  // reverse.
  announce("tolvo-db-changed", {});
  waiting[1]?.answer(["new"]);
  waiting[0]?.answer(["old"]);
  await pause();
  expect(first.value()).toEqual(["new"]);

  setBooks(garage);
  expect(first.value()).toBeUndefined();
  // Without books nothing is asked, hence three loads in all, and the garage's answer has no place
  // to appear any more.
  setBooks(undefined);
  waiting[2]?.answer(["of the garage"]);
  await pause();
  expect([first.value(), waiting.map(({ of }) => of)]).toEqual([
    undefined,
    ["/bakery", "/bakery", "/garage"],
  ]);
});

test("a failed read keeps what is shown, and is made again", async () => {
  const { first, waiting } = open();
  announce("tolvo-db-changed", {});
  waiting[1]?.answer(["BNP"]);
  await pause();
  announce("tolvo-db-changed", {});
  // Two changes in a row are read one after the other.
  await vi.waitFor(() => expect(waiting).toHaveLength(3));
  waiting[2]?.fail();
  await pause();
  expect([first.value(), first.failure()]).toEqual([["BNP"], "Base arrêtée"]);
  // Asks again without any change of the books; the success then clears the failure.
  first.retry();
  waiting[3]?.answer(["LCL"]);
  await pause();
  expect([first.value(), first.failure()]).toEqual([["LCL"], undefined]);
});

test("a window that stays open over midnight reads the books again: a new year began in them", () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 59) });
  onTestFinished(() => void vi.useRealTimers());
  // Settles what the first focus sets off, so that the version taken below is a steady starting
  // point.
  window.dispatchEvent(new Event("focus"));
  vi.runAllTimers();
  const before = booksVersion();
  vi.setSystemTime(new Date(2027, 0, 1, 0, 1));
  window.dispatchEvent(new Event("focus"));
  expect(booksVersion()).toBe(before + 1);
  window.dispatchEvent(new Event("focus"));
  // A second focus on the same day raises nothing at once; the next step comes only when the
  // timers have run.
  expect(booksVersion()).toBe(before + 1);
  vi.runAllTimers();
  expect(booksVersion()).toBe(before + 2);
});
