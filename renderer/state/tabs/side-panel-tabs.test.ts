/*
 * Checks which tab the side panel settles on, and where its strip scrolls after a change. `shown`
 * builds the derived tabs from fixed input and reads the shown, the file and the closable tab
 * together, so a row proves that they fit each other. The strip's rule is plain arithmetic and
 * needs no element.
 */
import { createRoot, createSignal } from "solid-js";
import { expect, test } from "vitest";
import { createPathHelpers } from "../files/paths";
import { createSessionTabs } from "./side-panel-tabs";
import { nextTabListScrollLeft } from "./tab-strip";

const files = createPathHelpers(() => "/w");

/**
 * One flag stands for both whether a review may show and whether there is one.
 */
function shown(all: string[], active?: string, review = false) {
  return createRoot((dispose) => {
    const tabs = createSessionTabs({
      tabs: () => ({ all: () => all, active: () => active }),
      pathFromTab: files.pathFromTab,
      normalizeTab: files.tab,
      review: () => review,
      hasReview: () => review,
    });
    // The memos are read before the root is disposed, and only their values leave it.
    const result = [tabs.activeTab(), tabs.activeFileTab(), tabs.closableTab()];
    dispose();
    return result;
  });
}

const view = "view://balance";

// An active tab that is neither listed nor a file gives way to the first listed one. A file is
// shown even when unlisted, but then it is no open tab and can't be closed.
test.each([
  ["nothing", shown([]), ["empty", undefined, undefined]],
  ["a review", shown([], undefined, true), ["review", undefined, undefined]],
  ["the context tab alone", shown(["context"]), ["context", undefined, "context"]],
  ["a view beside the context tab", shown(["context", view]), [view, view, view]],
  [
    "the chosen context tab",
    shown(["context", view], "context"),
    ["context", undefined, "context"],
  ],
  ["the chosen review", shown([view], "review", true), ["review", undefined, undefined]],
  ["a review that can't show", shown([view], "review"), [view, view, view]],
  ["a tab that was closed", shown([view], "doc://1"), [view, view, view]],
  [
    "a file outside the list",
    shown([view], "file:///w/a.md"),
    ["file://a.md", undefined, undefined],
  ],
])("the panel agrees on %s", (_what, tabs, expected) => {
  expect(tabs).toEqual(expected);
});

test("tabs that stay the same are not drawn anew", () => {
  createRoot((dispose) => {
    // Both spellings name one file in /w, so they end up as one tab.
    const [all, setAll] = createSignal(["file:///w/a.md", "file://a.md", view]);
    const { openedTabs } = createSessionTabs({
      tabs: () => ({ all, active: () => undefined }),
      pathFromTab: files.pathFromTab,
      normalizeTab: files.tab,
    });
    const before = openedTabs();
    expect(before).toEqual(["file://a.md", view]);
    setAll(["context", "file://a.md", view]);
    // The context tab is left out of this list, so its content is unchanged and the very same
    // array must come back. A new array would make readers run again.
    expect(openedTabs()).toBe(before);
    dispose();
  });
});

// The strip starts 500 wide in a view of 400. Growing to 600 scrolls to 600 - 400 = 200, or to 0
// when the context tab is what came; shrinking, or fitting in 700, scrolls nowhere.
test.each([
  ["opened at its end", { scrollWidth: 600 }, 200],
  ["opened as context tab", { scrollWidth: 600, contextOpen: true }, 0],
  ["closed", { scrollWidth: 400 }, undefined],
  ["opened with room left", { scrollWidth: 600, clientWidth: 700 }, undefined],
])("a strip with a tab %s scrolls there", (_what, change, left) => {
  const strip = {
    prevScrollWidth: 500,
    clientWidth: 400,
    prevContextOpen: false,
    contextOpen: false,
  };
  expect(nextTabListScrollLeft({ ...strip, ...change })).toBe(left);
});
