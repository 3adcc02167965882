/*
 * Checks that a text tab's scroll position outlives its DOM element when the session is left for a
 * child session and opened again.
 */
import type { ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { FileComponentProvider } from "../../foundation/file-component";
import "../../kit/styles/base.css";
import { addressOf, openDesk } from "../testing/open-desk";
import { SessionSidePanel } from "./side-panel";

const tab = "file://notes.txt";

/** The panel with a viewer that draws nothing but height. */
const Panel = (props: ParentProps) => (
  <FileComponentProvider component={() => <div style={{ height: "2000px" }} />}>
    <div style={{ display: "flex", width: "500px", height: "300px" }}>
      <SessionSidePanel />
    </div>
    {props.children}
  </FileComponentProvider>
);

test("a text file comes back to where it was left in its session", async () => {
  await page.viewport(1000, 600);
  const { state, go } = await openDesk("ses_1", { screens: Panel, files: { "notes.txt": "1" } });
  const { shown, openTab } = state;
  const pane = () => document.querySelector("#review-panel .scroll-view__viewport");
  openTab(tab);
  // A height of 2000 in a 300px panel leaves room to scroll to 700; before the viewer is laid out,
  // the browser would clamp the jump.
  await vi.waitFor(() => expect(pane()?.scrollHeight).toBe(2000));
  pane()?.scrollTo(0, 700);
  // Saving waits for an animation frame, and the keeper's cleanup cancels a pending one, so the
  // position must be stored before the session is left.
  await vi.waitFor(() => expect(shown.view().scroll(tab)?.y).toBe(700));

  go(addressOf("ses_child"));
  await vi.waitFor(() => expect(pane()).toBeNull());
  go(addressOf("ses_1"));
  await vi.waitFor(() => expect(pane()?.scrollTop).toBe(700));
});
