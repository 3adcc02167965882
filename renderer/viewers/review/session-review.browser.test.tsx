/*
 * Mounts the review in a real browser and checks it from outside: which diffs are drawn, which
 * entries can be opened, how a focused comment is reached and whether the texts follow the
 * language. Signals play the host, so that props change under a mounted review as they would in
 * the app.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { FileComponentProvider } from "../../foundation/file-component";
import { englishBase, loadDict } from "../../foundation/language/dictionaries";
import { FURTHER_LOCALES } from "../../foundation/language/locales";
import { resolveTemplate } from "../../i18n/template";
import { I18nProvider } from "../../i18n/ui";
import { show } from "../../kit/testing";
import type { CommentReference, LineCommentRecord } from "../../state/comments/session";
import { File } from "../file/file";
import { SessionReview, type SessionReviewProps } from "./session-review";

/**
 * Lines are numbered from 1: two lines with the mark " !" give "ligne 1 !" and "ligne 2 !", each
 * with a line break.
 */
const lines = (count: number, mark = "") =>
  Array.from({ length: count }, (_, index) => `ligne ${index + 1}${mark}\n`).join("");
/**
 * The mark makes every line differ, so a change of count lines has twice as many changed lines:
 * 251 gives 502, just over the limit of 500.
 */
const change = (file: string, count = 3) => ({
  file,
  before: lines(count),
  after: lines(count, " !"),
  additions: count,
  deletions: count,
});
const entry = (file: string) => document.querySelector(`[data-file="${file}"]`);
/**
 * An expanded entry may still lack its diff, so this looks for the diff's own element. The loose
 * comparison also covers an entry that isn't there.
 */
const drawn = (file: string) => entry(file)?.querySelector("diffs-container") != null;
const button = (name: string | RegExp) => page.getByRole("button", { name });

function showReview(props: Partial<SessionReviewProps>) {
  show(() => (
    <FileComponentProvider component={File}>
      <div style={{ height: "500px", width: "700px" }}>
        <SessionReview diffs={[]} {...props} />
      </div>
    </FileComponentProvider>
  ));
}

test("entries open near the view; a large diff waits to be asked for, and stays asked for", async () => {
  const onViewFile = vi.fn();
  // Twelve diffs of 24 changed lines each reach far beyond the 500px box, so the first lies near
  // the view and the sixth doesn't.
  const far = Array.from({ length: 12 }, (_, index) => change(`vues/${index}.txt`, 12));
  // The host remembers a file that isn't in this list.
  const [open, setOpen] = createSignal(["ailleurs.txt"]);
  showReview({
    diffs: [change("a/grand.txt", 251), ...far, { file: 7 }],
    onViewFile,
    get open() {
      return open();
    },
    onOpenChange: setOpen,
  });
  // The button offers to expand although the host holds an open path, because only listed files
  // count.
  await userEvent.click(button("Expand all"));
  await expect.element(page.getByText("Diff too large to render")).toBeVisible();
  await expect.element(page.getByText(/Current: 502/)).toBeVisible();
  await expect.poll(() => drawn("vues/0.txt")).toBe(true);
  // Checked after the first one was drawn, so the missing diff isn't just a matter of waiting
  // longer.
  expect(drawn("vues/5.txt")).toBe(false);

  await userEvent.click(button("Render anyway"));
  await expect.poll(() => drawn("a/grand.txt")).toBe(true);
  const name = button("a/grand.txt");
  // Closing removes the diff, and opening again brings it back without the question, since the
  // review remembers by path what was asked for.
  await userEvent.click(name);
  await expect.poll(() => drawn("a/grand.txt")).toBe(false);
  await userEvent.click(name);
  await expect.poll(() => drawn("a/grand.txt")).toBe(true);

  await userEvent.hover(name);
  await userEvent.click(page.getByLabelText("Open file").first());
  expect(onViewFile).toHaveBeenCalledExactlyOnceWith("a/grand.txt");
  // Opening the file elsewhere must not also toggle its entry.
  expect(drawn("a/grand.txt")).toBe(true);
});

test("what has no changed lines can't be opened, and what isn't there is told as removed", async () => {
  showReview({
    diffs: [
      { ...change("scan.png"), additions: 0, deletions: 0, status: "modified" },
      { ...change("vieux.txt"), after: "", additions: 0, status: "deleted" },
    ],
    onViewFile: () => {},
  });
  // No additions and no deletions make zero changed lines, as with a picture, so there is nothing
  // to expand.
  await expect.element(button("scan.png")).toBeDisabled();
  expect(entry("scan.png")?.textContent).toBe("scan.pngModified");
  expect(entry("vieux.txt")?.textContent).toBe("vieux.txtRemoved");
  // A path alone doesn't make a change, so the list counts as empty and the given text stands in
  // its place.
  showReview({ diffs: [{ file: "x" }], empty: "Rien n’a changé" });
  await expect.element(page.getByText("Rien n’a changé")).toBeVisible();
});

test("a comment is shown from wherever it is: its file opens, scrolls and stays", async () => {
  const comment: LineCommentRecord = {
    id: "c1",
    time: 1,
    file: "loin.txt",
    selection: { start: 190, end: 192, side: "additions" },
    comment: "Pourquoi ce point ?",
  };
  const [focused, setFocused] = createSignal<CommentReference | null>(null);
  const onLineCommentDelete = vi.fn();
  const onLineComment = vi.fn();
  // Both files start closed and the comment sits near the end of the second, so it can't be seen
  // unless the review opens the file, draws it and scrolls.
  showReview({
    diffs: [change("a.txt", 40), change("loin.txt", 200)],
    comments: [comment],
    // A getter keeps the prop reactive; a plain value would be read once and the later focus never
    // noticed.
    get focusedComment() {
      return focused();
    },
    onFocusedCommentChange: setFocused,
    onLineComment,
    onLineCommentDelete,
    lineCommentActions: { moreLabel: "Plus", editLabel: "M", deleteLabel: "Oter", saveLabel: "S" },
  });
  setFocused({ file: "loin.txt", id: "c1" });
  const card = page.getByText("Pourquoi ce point ?");
  await expect.element(card).toBeInTheDocument();
  // Distance in pixels between the middle of the card and the middle of the scroll area: a card at
  // 230 with height 40 in an area at 0 with height 500 gives 0. Without an area it is Infinity, so
  // polling goes on.
  const distance = () => {
    const view = document.querySelector('[data-slot="session-review-scroll"]');
    const area = view?.getBoundingClientRect();
    const place = card.element().getBoundingClientRect();
    return area ? Math.abs(place.top + place.height / 2 - area.top - area.height / 2) : Infinity;
  };
  await expect.poll(distance).toBeLessThan(60);
  // The host was told null in the first frame of the search, so its request is gone by the time
  // the card is centred.
  expect(focused()).toBeNull();
  await userEvent.click(button("Plus"));
  await userEvent.click(page.getByRole("menuitem", { name: "Oter" }));
  expect(onLineCommentDelete).toHaveBeenCalledExactlyOnceWith({ file: "loin.txt", id: "c1" });
});

test("the review speaks each language that has its texts", async () => {
  const [texts, setTexts] = createSignal(englishBase);
  // The texts sit in a signal, so each new dictionary translates the review that is already
  // mounted. Its one diff is over the limit and never forced, so the notice with the numbers stays
  // on screen.
  show(() => (
    <I18nProvider
      value={{
        locale: () => "en",
        t: (key, values) => resolveTemplate(texts()[key] ?? "", values),
      }}
    >
      <SessionReview diffs={[change("grand.txt", 251)]} open={["grand.txt"]} />
    </I18nProvider>
  ));
  for (const code of FURTHER_LOCALES) {
    const dict = await loadDict(code);
    setTexts(dict);
    const limit = { limit: "500", current: "502" };
    const meta = resolveTemplate(dict["ui.sessionReview.largeDiff.meta"] ?? "", limit);
    await expect.element(page.getByText(meta)).toBeVisible();
    await expect.element(page.getByText(dict["ui.sessionReview.title"] ?? "")).toBeVisible();
  }
});
