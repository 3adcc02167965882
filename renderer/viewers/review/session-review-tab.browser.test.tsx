/*
 * Mounts the review tab in a real browser over a stubbed session view and checks both halves of
 * its scroll memory. A saved place is restored without being written back, and the user's own
 * scroll is saved and ends the restoring.
 */
import { createSignal, type ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { FileComponentProvider } from "../../foundation/file-component";
import { UiI18nBridge } from "../../foundation/language/context";
import { LayoutProvider } from "../../state/layout/context";
import type { SessionView } from "../../state/layout/session-view";
import { openState } from "../../state/testing/open-state";
import { SDKProvider } from "../../sync/bundles/contexts";
import { SessionReviewTab } from "./session-review-tab";
import "../../kit/styles/base.css";

const change = (file: string) => ({ file, additions: 1, deletions: 0, status: "added" });
/**
 * Three frames by default leave time for a queued restore and the scroll event it causes, so a
 * check that nothing happened isn't made too early.
 */
const frames = async (count = 3) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};

test("the review returns to where it was left, until the user scrolls by himself", async () => {
  // Forty entries make the list taller than its 400px box, so that a scrollTop of 300 can be
  // reached.
  const [files, setFiles] = createSignal(Array.from({ length: 40 }, (_, i) => change(`${i}`)));
  const setScroll = vi.fn();
  const view = {
    scroll: () => ({ x: 0, y: 300 }),
    setScroll,
    review: { open: () => [], setOpen: () => {} },
  } as unknown as SessionView;
  let scrolling: HTMLElement | undefined;
  const Review = (props: ParentProps) => (
    <FileComponentProvider component={() => null}>
      <div style={{ height: "400px" }}>
        <SessionReviewTab
          diffs={files}
          view={() => view}
          onScrollRef={(element) => {
            scrolling = element;
          }}
        />
      </div>
      {props.children}
    </FileComponentProvider>
  );
  await openState({
    host: document.body.appendChild(document.createElement("div")),
    providers: [
      UiI18nBridge,
      LayoutProvider,
      (props: ParentProps) => <SDKProvider directory="/acme">{props.children}</SDKProvider>,
      Review,
    ],
    use: () => undefined,
  });
  await expect.poll(() => scrolling?.scrollTop).toBe(300);
  await frames();
  expect(setScroll).not.toHaveBeenCalled();

  // The dispatched wheel event moves nothing by itself, it only counts as a gesture, so the place
  // is set by hand.
  scrolling?.dispatchEvent(new WheelEvent("wheel"));
  if (scrolling) scrolling.scrollTop = 120;
  await expect.poll(() => setScroll.mock.lastCall).toEqual(["review", { x: 0, y: 120 }]);
  // A longer list queues another restore. The stub still says 300, so a restore that wrongly ran
  // would show here.
  setFiles([...files(), change("41")]);
  await frames();
  expect(scrolling?.scrollTop).toBe(120);
});
