import { createRoot } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { createAutoScroll } from "./auto-scroll";

/** A pane of 300 pixels at its end, where something can be opened. */
function openPane() {
  const pane = document.body.appendChild(document.createElement("div"));
  pane.style.cssText = "height: 300px; overflow: auto; overflow-anchor: none;";
  const above = pane.appendChild(document.createElement("div"));
  above.style.height = "1000px";
  const opener = pane.appendChild(document.createElement("button"));
  opener.ariaExpanded = "false";
  opener.onclick = () => {
    opener.ariaExpanded = "true";
  };
  const scroll = createRoot((close) => {
    onTestFinished(() => {
      close();
      pane.remove();
    });
    const scroll = createAutoScroll(() => {});
    scroll.watch(pane);
    return scroll;
  });
  const move = async (way: number) => {
    const moved = new Promise((done) => pane.addEventListener("scroll", done, { once: true }));
    pane.scrollTop += way;
    await moved;
  };
  return { above, opener, scroll, move };
}

test("who has opened something at the end follows it again by his own step alone", async () => {
  const { above, opener, scroll, move } = openPane();
  await move(1000);
  opener.click();
  // The list keeps the text in its place when a row above it comes out higher.
  above.style.height = "1034px";
  await move(34);
  expect(scroll.userScrolled()).toBe(true);

  await move(-100);
  await move(100);
  expect(scroll.userScrolled()).toBe(false);
});
