/*
 * Tests the scrolling pane in a browser: its keys, and a thumb that comes, changes and can be
 * dragged. The pane is 200 pixels tall throughout while the height of its content varies.
 * Scrolling may be animated and the thumb is measured a frame late, so most results are polled
 * for.
 */
import { createSignal, Show } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { ScrollView } from "./scroll-view";

const viewport = () => page.getByRole("region", { name: "scrollable content" }).element();
const thumb = () => document.querySelector<HTMLElement>(".scroll-view__thumb");

/**
 * Holds both kinds of editable text, a field and a contenteditable element, and passes key events
 * on so that a test can inspect them.
 */
function View(props: { height: number; onKeyDown?: (event: KeyboardEvent) => void }) {
  return (
    <ScrollView style={{ height: "200px" }} onKeyDown={(event) => props.onKeyDown?.(event)}>
      <div style={{ height: `${props.height}px` }}>
        <input aria-label="Note" />
        <div contenteditable="true">Message</div>
      </div>
    </ScrollView>
  );
}

test("keys scroll the view, but not while a text has the focus", async () => {
  const onKeyDown = vi.fn();
  show(() => <View height={1000} onKeyDown={onKeyDown} />);
  await userEvent.tab();
  await userEvent.keyboard("{PageDown}");
  // A page is 0.8 of the 200 visible pixels, so 160; the arrow key then adds 40.
  await expect.poll(() => viewport().scrollTop).toBe(160);
  await userEvent.keyboard("{ArrowDown}");
  await expect.poll(() => viewport().scrollTop).toBe(200);
  await userEvent.keyboard("{Home}");
  await expect.poll(() => viewport().scrollTop).toBe(0);
  expect(onKeyDown).toHaveBeenCalledTimes(3);

  for (const text of [page.getByLabelText("Note"), page.getByText("Message")]) {
    await userEvent.click(text);
    await userEvent.keyboard("{End}");
    // The event arrives after the view has dealt with it, so an unprevented default shows that the
    // key was left to the text.
    expect(onKeyDown.mock.lastCall?.[0]).toHaveProperty("defaultPrevented", false);
  }
});

test("the thumb follows what comes later, and grows without a scroll", async () => {
  const [height, setHeight] = createSignal(0);
  show(() => (
    <ScrollView style={{ height: "200px" }}>
      <h2>Conversation</h2>
      <Show when={height() > 0}>
        <div style={{ height: `${height()}px` }} />
      </Show>
    </ScrollView>
  ));
  // This child didn't exist on mount, so the thumb comes only if later children are observed too.
  setHeight(300);
  await expect.poll(thumb).not.toBeNull();
  setHeight(9000);
  // Nothing scrolls here, so the change of size alone must update the thumb. Its share of the
  // track would be about 4 pixels, and the least height of 32 applies.
  await expect.poll(() => thumb()?.offsetHeight).toBeLessThan(40);
});

test("the thumb follows the content and can be dragged", async () => {
  const [height, setHeight] = createSignal(200);
  show(() => <View height={height()} />);
  expect(thumb()).toBeNull();
  setHeight(1000);
  await expect.poll(thumb).not.toBeNull();

  await userEvent.hover(page.getByLabelText("Note"));
  expect(thumb()?.dataset.visible).toBe("true");
  const element = thumb() as HTMLElement;
  const fire = (type: string, clientY: number) =>
    element.dispatchEvent(new PointerEvent(type, { clientY, pointerId: 1, bubbles: true }));
  // The browser's own method throws for a pointer that isn't active, as a made-up one may be. The
  // loss of the capture is therefore fired by hand below.
  element.setPointerCapture = () => {};
  fire("pointerdown", 10);
  expect(element.dataset.dragging).toBe("true");
  // Half of the thumb's way stands for half of the 800 pixels that can be scrolled, so 400.
  // Comparing in tens allows for rounding.
  fire("pointermove", 10 + (200 - element.offsetHeight) / 2);
  await expect.poll(() => Math.round(viewport().scrollTop / 10)).toBe(40);
  fire("lostpointercapture", 10);
  expect(element.dataset.dragging).toBe("false");
});
