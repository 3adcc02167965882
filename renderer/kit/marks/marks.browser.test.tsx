/*
 * Renders the marks into a detached element and checks the geometry of their rectangles, then the
 * two ways of passing a `ref` to the splash.
 */
import { render } from "solid-js/web";
import { expect, onTestFinished, test, vi } from "vitest";
import { Logo, Splash, Wordmark } from "./marks";

/**
 * Turns a drawing into plain numbers; a missing element gives an empty list, which the length
 * checks then reject.
 */
const boxes = (svg: Element | null) =>
  [...(svg?.querySelectorAll("rect") ?? [])].map((rect) => {
    const [x = 0, y = 0, width = 0, height = 0] = ["x", "y", "width", "height"].map((name) =>
      Number(rect.getAttribute(name)),
    );
    return { x, y, width, height };
  });

test("the marks keep to their pixel grid and box", () => {
  const host = document.createElement("div");
  onTestFinished(
    render(
      () => (
        <>
          <Logo />
          <Splash />
          <Wordmark />
        </>
      ),
      host,
    ),
  );
  const [logo, splash, wordmark] = [...host.children].map(boxes);

  expect(logo).toHaveLength(9);
  expect(splash).toEqual(logo);
  expect(wordmark).toHaveLength(57);
  for (const [runs = [], right] of [
    [logo, 33],
    [wordmark, 171],
  ] as const) {
    // The right edge is columns times 3: 11 give 33 and 57 give 171. The last of seven rows starts
    // at 6 × 5 = 30.
    expect(Math.max(...runs.map(({ x, width }) => x + width))).toBe(right);
    expect(Math.max(...runs.map(({ y }) => y))).toBe(30);
    // A remainder other than 0 is truthy, so this keeps just the runs that are off the grid.
    expect(runs.filter(({ x, width }) => x % 3 || width % 3)).toEqual([]);
    expect(new Set(runs.map(({ height }) => height))).toEqual(new Set([5.3]));
  }
});

test("the splash hands its drawing to a callback or a variable", () => {
  const callback = vi.fn();
  let variable: SVGSVGElement | undefined;
  const host = document.createElement("div");
  onTestFinished(
    render(
      () => (
        <>
          <Splash ref={callback} />
          <Splash ref={variable} />
        </>
      ),
      host,
    ),
  );
  expect(callback.mock.calls.map(([element]) => element)).toEqual([host.children[0]]);
  // Solid calls a `ref` that is a function and assigns the element to one that is a variable.
  expect(variable).toBe(host.children[1]);
});
