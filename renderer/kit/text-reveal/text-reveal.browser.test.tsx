/*
 * Follows one line of text through growth and replacement in a real browser, reading the two
 * layers, the swapping flag and the measured width.
 */
import { createSignal } from "solid-js";
import { expect, test } from "vitest";
import { show } from "../testing";
import { TextReveal } from "./text-reveal";

test("text that grows stays, other text swaps, and the line keeps its width", async () => {
  const [text, setText] = createSignal("Lecture des relevés");
  const host = show(() => <TextReveal text={text()} travel={25} duration={1} />);
  const root = host.firstElementChild as HTMLElement;
  const [entering, leaving] = root.querySelectorAll<HTMLElement>("[data-slot] > [data-slot]");
  // The leaving layer holds a no-break space while it has no text; `trim` turns that into an empty
  // string.
  const layers = () => [entering?.textContent, leaving?.textContent?.trim()];
  const width = () => root.getBoundingClientRect().width;
  expect(root.dataset.swapping).toBe("false");
  await expect.poll(() => root.dataset.ready).toBe("true");
  expect(root.style.getPropertyValue("--text-reveal-travel")).toBe("25px");

  setText("Lecture des relevés de novembre");
  // The new text begins with the old one, so it's exchanged in place and nothing leaves.
  expect(layers()).toEqual(["Lecture des relevés de novembre", ""]);
  expect(root.dataset.swapping).toBe("false");
  await expect.poll(() => Math.abs(width() - (entering?.scrollWidth ?? 0))).toBeLessThan(1);

  const before = width();
  setText("Fin");
  expect(root.dataset.swapping).toBe("true");
  expect(layers()).toEqual(["Fin", "Lecture des relevés de novembre"]);
  await expect.poll(() => root.dataset.swapping).toBe("false");
  // "Fin" needs far less room, but the width only ever grows.
  expect(width()).toBe(before);
});
