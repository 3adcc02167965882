/*
 * Runs the comments context in a real test window and follows one session's comments through
 * adding, focusing, removing, leaving and opening again. The `items` object stands for the
 * window's storage, and both windows of the test are given the same one. That is how the second
 * window can find what the first has kept.
 */
import { expect, test, vi } from "vitest";
import { openState } from "../testing/open-state";
import { CommentsProvider, useComments } from "./context";

async function open(items: Record<string, string> = {}) {
  const window = await openState({
    providers: [CommentsProvider],
    use: useComments,
    items,
    path: "/YQ/session/ses_1",
  });
  // Stored comments may arrive after the window opens, so the test waits before it changes any.
  await vi.waitFor(() => expect(window.state.ready()).toBe(true));
  return { ...window, comments: window.state };
}

const on = (file: string, comment: string, time: number) => ({
  file,
  comment,
  time,
  selection: { start: 1, end: 2, side: "additions" as const },
});

test("comments are listed by time, and stay with their session", async () => {
  const items = {};
  const { comments, go, close } = await open(items);
  const first = comments.add(on("a.md", "un", 1));
  const last = comments.add(on("a.md", "trois", 3));
  // Added last but with time 2, so it has to be listed between the others.
  comments.add(on("b.md", "deux", 2));
  const texts = () => comments.all().map(({ comment }) => comment);
  expect(texts()).toEqual(["un", "deux", "trois"]);
  expect(comments.list("a.md")[0]?.selection).toEqual({ start: 1, end: 2, side: "additions" });

  comments.setFocus(last);
  comments.setActive(first);
  // Removing a comment that isn't focused leaves the focus alone, and the active reference stays
  // even though its comment is gone.
  comments.remove("a.md", first.id);
  expect([comments.focus()?.id, comments.active()?.id]).toEqual([last.id, first.id]);
  comments.remove("a.md", last.id);
  expect(comments.focus()).toBeNull();

  // The folder without a session has comments of its own, here none.
  go("/YQ/session");
  await vi.waitFor(() => expect(texts()).toEqual([]));
  // Visits 22 other sessions, so the first must come back even if its state is no longer held in
  // memory.
  for (let visited = 2; visited < 24; visited++) {
    go(`/YQ/session/ses_${visited}`);
    // Steps made at once would be one.
    await new Promise((arrive) => setTimeout(arrive));
  }
  go("/YQ/session/ses_1");
  await vi.waitFor(() => expect(texts()).toEqual(["deux"]));
  close();

  const next = await open(items);
  await vi.waitFor(() => expect(next.comments.all()).toHaveLength(1));
  next.comments.replace([]);
  expect(next.comments.list("b.md")).toEqual([]);
  next.close();
});
