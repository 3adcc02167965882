/*
 * Checks in a real browser what the rolling numbers and the list of counts show. Digits are read
 * from the positions of the cells, since each strip holds every digit several times and its text
 * alone wouldn't tell which one is in view.
 */
import { createSignal } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { show } from "../testing";
import { AnimatedNumber } from "./animated-number";
import { AnimatedCountList } from "./count-label";

/** The digits that the windows show, the highest place first. */
const visible = () =>
  [...document.querySelectorAll('[data-slot="animated-number-digit"]')]
    .map((digit) => {
      const frame = digit.getBoundingClientRect();
      const cells = [...digit.querySelectorAll('[data-slot="animated-number-cell"]')];
      // The cell in view is the one whose top meets the top of its window, give or take less than
      // a pixel.
      const cell = cells.find((one) => Math.abs(one.getBoundingClientRect().top - frame.top) < 1);
      // Between two cells, in the middle of a roll, none fits; the question mark makes the polls
      // below try again.
      return cell?.textContent ?? "?";
    })
    .reverse()
    .join("");

test("each place shows its digit, also after many changes in a row", async () => {
  const [value, setValue] = createSignal(9);
  show(() => <AnimatedNumber value={value()} />);
  expect(visible()).toBe("9");
  setValue(10);
  await expect.element(page.getByRole("img", { name: "10" })).toBeVisible();
  await expect.poll(visible).toBe("10");
  // Runs through 11, 17 and so on up to 89 without waiting, so rolls start before earlier ones
  // have ended.
  for (let next = 11; next < 90; next += 6) setValue(next);
  await expect.poll(visible).toBe("89");
  setValue(7);
  await expect.poll(visible).toBe("7");
  // The strip must also come to rest, which depends on the end of its transition being noticed.
  await expect
    .poll(() => document.querySelector('[data-slot="animated-number-strip"]'))
    .toHaveAttribute("data-animating", "false");
});

test("a list shows what counts, with commas between", () => {
  const item = (key: string, count: number) => ({
    key,
    count,
    one: `{{count}} ${key}`,
    other: `{{count}} ${key}s`,
  });
  const [items, setItems] = createSignal([
    item("lecture", 0),
    item("recherche", 2),
    item("liste", 1),
  ]);
  const host = show(() => <AnimatedCountList items={items()} fallback="Rien" />);
  const active = (part: string) =>
    [...host.querySelectorAll<HTMLElement>(`[data-slot="tool-count-summary-${part}"]`)].map(
      (element) => element.dataset.active,
    );
  // "lecture" counts nothing, so "recherche" is the first item shown and has no comma; only
  // "liste" has one before it.
  expect([active("item"), active("prefix"), active("empty")]).toEqual([
    ["false", "true", "true"],
    ["false", "false", "true"],
    ["false"],
  ]);
  // With nothing left to count, the fallback takes over.
  setItems([item("lecture", 0)]);
  expect(active("empty")).toEqual(["true"]);
});
