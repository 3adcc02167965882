/*
 * Checks in a browser that a strip which was scrolled loses its fade once its content fits.
 */
import { createSignal, For } from "solid-js";
import { expect, test, vi } from "vitest";
import { fadeSideways } from "./scroll-fade";
import { show } from "./testing";

test("what was scrolled and then fits isn't faded any more", async () => {
  const [items, setItems] = createSignal(Array.from({ length: 9 }, (_, index) => index));
  show(() => (
    <div ref={fadeSideways} style={{ display: "flex", width: "300px", "overflow-x": "auto" }}>
      <For each={items()}>{(item) => <i style={{ flex: "none", width: "100px" }}>{item}</i>}</For>
    </div>
  ));
  const strip = document.querySelector("i")?.parentElement as HTMLElement;
  const fade = () => getComputedStyle(strip).getPropertyValue("--fade-start");
  // Nine items make 900 pixels, so 600 is the far end of a strip 300 wide. The two left later need
  // only 200.
  strip.scrollLeft = 600;
  await vi.waitFor(() => expect(fade()).toBe("20px"));
  setItems([0, 1]);
  await vi.waitFor(() => expect(fade()).toBe("0px"));
});
