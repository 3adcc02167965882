/*
 * Checks sorting in a browser on a strip of tabs: by pointer, by Escape and by keyboard.
 * `showTabs` holds the order in a signal that `onMove` rewrites, and `take` plays the hand with
 * made-up pointer events. The tests then compare the order, the picture, the focus and the
 * selected tab.
 */
import { createSignal, For } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Tabs } from "../tabs/tabs";
import { show } from "../testing";
import { DraggedPicture } from "./dragged-picture";
import { createSorting } from "./sorting";

const tab = (name: string) => page.getByRole("tab", { name });
/**
 * Waits for two frames: the second callback runs only after the first frame has had its turn to be
 * drawn.
 */
const frame = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));

function showTabs() {
  const [ids, setIds] = createSignal(["Journal", "Grand livre général", "TVA", "Tiers"]);
  // A component, so that the sorting is created inside the rendered tree and belongs to it.
  function Strip() {
    const sorting = createSorting({
      ids,
      axis: "x",
      onMove(id, over) {
        // The place is read before the item is taken out, so it lands where `over` stood, in
        // either direction. "TVA" over index 1 becomes index 1; "Journal" over "TVA" at index 2
        // becomes index 2, just behind it.
        const place = ids().indexOf(over);
        setIds(
          ids()
            .filter((other) => other !== id)
            .toSpliced(place, 0, id),
        );
      },
    });
    return (
      <Tabs defaultValue="Journal" variant="pill">
        <Tabs.List ref={sorting.list}>
          <For each={ids()}>{(id) => <Tabs.Trigger value={id}>{id}</Tabs.Trigger>}</For>
        </Tabs.List>
        <DraggedPicture sorting={sorting}>{(id) => `En main : ${id}`}</DraggedPicture>
      </Tabs>
    );
  }
  show(() => <Strip />);
  // `close` removes a tab from outside, even in the middle of a drag.
  return { ids, close: (id: string) => setIds(ids().filter((other) => other !== id)) };
}

const middleOf = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { clientX: left + width / 2, clientY: top + height / 2 };
};

/** Holds an item and moves it by pixels, in steps as a hand does. */
function take(name: string) {
  const item = tab(name).element();
  const start = middleOf(item);
  // Only the press is aimed at the item; later events go to the body, as the pointer may have left
  // the item by then.
  const point = (type: string, at: object) =>
    (type === "pointerdown" ? item : document.body).dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, button: 0, ...at }),
    );
  // Kept across calls, so a second `moveBy` goes on from where the first ended, and `drop` lets go
  // there.
  let way = 0;
  point("pointerdown", start);
  return {
    async moveBy(pixels: number) {
      for (let step = 0; step < 20; step += 1) {
        // A move of -150 takes 20 steps of -7.5 pixels, with time to redraw between them.
        way += pixels / 20;
        point("pointermove", { clientX: start.clientX + way, clientY: start.clientY });
        await frame();
      }
    },
    drop: () => point("pointerup", { clientX: start.clientX + way, clientY: start.clientY }),
  };
}

test("the order follows the pointer, there and back", async () => {
  const { ids } = showTabs();
  const hand = take("TVA");
  await hand.moveBy(-150);
  expect(ids()).toEqual(["Journal", "TVA", "Grand livre général", "Tiers"]);
  await expect.element(page.getByText("En main : TVA")).toBeVisible();
  // Back to the starting point, so the drop must leave the first order. Dragging selects nothing,
  // and a click afterwards still does.
  await hand.moveBy(150);
  hand.drop();
  expect(ids()).toEqual(["Journal", "Grand livre général", "TVA", "Tiers"]);
  await expect.element(page.getByText("En main : TVA")).not.toBeInTheDocument();
  await expect.element(tab("Journal")).toHaveAttribute("aria-selected", "true");

  await userEvent.click(tab("TVA"));
  await expect.element(tab("TVA")).toHaveAttribute("aria-selected", "true");
});

test("Escape puts it back, and a closed tab ends its drag", async () => {
  const { ids, close } = showTabs();
  const before = ids();
  const hand = take("Tiers");
  await hand.moveBy(-300);
  expect(ids()[0]).toBe("Tiers");
  // There is no drop here: Escape alone has to bring back the order from before the drag.
  await userEvent.keyboard("{Escape}");
  expect(ids()).toEqual(before);

  // Left held on purpose, so that only the closing of the tab can end this drag.
  await take("TVA").moveBy(-20);
  close("TVA");
  await expect.element(page.getByText("En main : TVA")).not.toBeInTheDocument();
});

test("by keyboard a tab moves with the focus on it", async () => {
  const { ids } = showTabs();
  await userEvent.click(tab("Journal"));
  // Both keys stay down for two arrows, which take the tab from index 0 to 2.
  await userEvent.keyboard("{Alt>}{Shift>}{ArrowRight}{ArrowRight}{/Shift}{/Alt}");
  expect(ids()).toEqual(["Grand livre général", "TVA", "Journal", "Tiers"]);
  await expect.element(tab("Journal")).toHaveFocus();
  await expect.element(tab("Journal")).toHaveAttribute("aria-selected", "true");
});
