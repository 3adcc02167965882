/*
 * Tries the viewer in a browser, through the same presses, keys and signals that a user or a
 * parent component would cause. Most tests draw with `showFile`, which waits for the first lines,
 * then act and read the result from the shadow root or from the page's highlights. Drawing,
 * scrolling and marking finish in later frames, so their results are polled, while callbacks of a
 * press are checked at once.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import type { FindHandle } from "../find/file-find";
import type { SelectedLineRange } from "../lines/selected-lines";
import { File } from "./file";
import type { FileProps, LineAnnotation } from "./props";

/**
 * The text ends with a line break, yet `numbered(20)` shows 20 lines, as the viewer drops the last
 * break.
 */
const numbered = (count: number) =>
  Array.from({ length: count }, (_, index) => `ligne ${index + 1}\n`).join("");
/**
 * Looked up anew on each call, because another drawing replaces the container. With two viewers on
 * the page this is the first one.
 */
const code = () => document.querySelector("diffs-container")?.shadowRoot;
/**
 * In a diff the same number can stand on both sides; `column` picks one.
 */
const line = (number: number, column = "") =>
  code()?.querySelector<HTMLElement>(`${column} [data-line="${number}"]`);
const marked = (mark: string) =>
  [...(code()?.querySelectorAll(`[data-line][${mark}]`) ?? [])].map((element) =>
    Number(element.getAttribute("data-line")),
  );

/**
 * Tests that change a prop later pass it as a getter. It must not be read out here, or the viewer
 * would keep the first value.
 */
async function showFile(props: Partial<FileProps>) {
  const onRendered = vi.fn();
  show(() => (
    <div data-testid="area" style={{ height: "400px", overflow: "auto" }}>
      <File mode="text" {...props} onRendered={onRendered} />
    </div>
  ));
  // The viewer tells this a frame after its first lines stand; before that there is nothing to
  // press.
  await vi.waitFor(() => expect(onRendered).toHaveBeenCalled());
}

/** Real presses: the lines lie in a shadow root. */
const press = (element: Element | null | undefined, type: string, buttons = 1) =>
  element?.dispatchEvent(
    new PointerEvent(type, { bubbles: true, composed: true, button: 0, buttons, pointerId: 1 }),
  );

test("lines are selected by pressing and dragging; the selection outlives another drawing", async () => {
  const onLineSelectionEnd = vi.fn();
  const [overflow, setOverflow] = createSignal<"wrap" | "scroll">("wrap");
  await showFile({
    file: { name: "a.txt", contents: numbered(20) },
    enableLineSelection: true,
    onLineSelectionEnd,
    commentedLines: [{ start: 12, end: 10 }],
    get overflow() {
      return overflow();
    },
  });
  expect(marked("data-comment-selected")).toEqual([10, 11, 12]);
  press(line(6), "pointerdown");
  press(line(4), "pointermove");
  press(line(4), "pointerup", 0);
  expect(onLineSelectionEnd).toHaveBeenCalledExactlyOnceWith({ start: 4, end: 6 });
  await expect.poll(() => marked("data-selected-line")).toEqual([4, 5, 6]);
  // A new overflow discards the whole drawing. The next check waits for the new one, so that the
  // marks read after it can't be those of the old lines.
  setOverflow("scroll");
  await expect.poll(() => code()?.querySelector("[data-overflow=scroll]")).toBeTruthy();
  await expect.poll(() => marked("data-selected-line")).toEqual([4, 5, 6]);

  // The button may be released beside the lines, and over another viewer's.
  press(line(9), "pointerdown");
  press(line(13), "pointermove");
  press(document.body, "pointerup", 0);
  expect(onLineSelectionEnd).toHaveBeenLastCalledWith({ start: 9, end: 13 });
  onLineSelectionEnd.mockClear();

  // Released outside of the window: nobody is told.
  press(line(1), "pointerdown");
  // A move with no button held shows that the release was missed, which ends the press; the later
  // `pointerup` then has nothing to finish.
  press(line(2), "pointermove", 0);
  press(line(2), "pointerup", 0);
  expect(onLineSelectionEnd).not.toHaveBeenCalled();
});

// The two counts lie on both sides of the 1000 lines up to which a text is drawn whole, so both
// ways of drawing are covered.
test.each([400, 4000])(
  "who reads a text of %d lines stays there when it changes",
  async (count) => {
    const [contents, setContents] = createSignal(numbered(count));
    await showFile({
      get file() {
        return { name: "a.txt", contents: contents() };
      },
    });
    const area = page.getByTestId("area").element();
    area.scrollTop = 3000;
    await expect.poll(() => line(130)).toBeTruthy();
    setContents(numbered(count).replace("ligne 130", "ligne cent trente"));
    await expect.poll(() => line(130)?.textContent).toBe("ligne cent trente");
    await expect.poll(() => area.scrollTop).toBe(3000);
  },
);

test("in a diff a selection knows its sides and goes from top to bottom", async () => {
  const onLineSelectionEnd = vi.fn();
  const contents = numbered(8);
  await showFile({
    mode: "diff",
    diffStyle: "split",
    before: { name: "a.txt", contents },
    after: { name: "a.txt", contents: contents.replace("ligne 4\n", "neuf 4\nneuf 5\n") },
    enableLineSelection: true,
    onLineSelectionEnd,
  });
  press(line(5, "[data-additions]"), "pointerdown");
  press(line(4, "[data-deletions]"), "pointermove");
  press(line(4, "[data-deletions]"), "pointerup", 0);
  expect(onLineSelectionEnd).toHaveBeenCalledExactlyOnceWith({
    start: 4,
    end: 5,
    side: "deletions",
    endSide: "additions",
  });
});

test("find counts all places of a long text and goes to lines that were not drawn", async () => {
  await showFile({ file: { name: "a.txt", contents: numbered(30_000) } });
  // Shows that the text is virtualized; otherwise the search below would prove nothing about lines
  // that aren't drawn.
  expect(code()?.querySelectorAll("[data-line]").length).toBeLessThan(300);
  const viewer = document.querySelector<HTMLElement>("[data-component=file]");
  viewer?.focus();
  viewer?.dispatchEvent(new KeyboardEvent("keydown", { key: "f", ctrlKey: true, bubbles: true }));
  const field = page.getByPlaceholder("Find");
  // Right away: what is typed next must not go elsewhere.
  expect(document.activeElement).toBe(field.element());
  await userEvent.keyboard("LIGNE 2999");
  await expect.element(page.getByText("1/11")).toBeVisible();
  await userEvent.keyboard("{Shift>}{Enter}{/Shift}");
  await expect.element(page.getByText("11/11")).toBeVisible();
  await expect.poll(() => line(29_999)?.textContent).toBe("ligne 29999");
  await expect.poll(() => CSS.highlights.get("ferrolin-find-current")?.size).toBe(1);
  await userEvent.keyboard("{Escape}");
  await expect.element(field).not.toBeInTheDocument();
  expect(CSS.highlights.size).toBe(0);
});

test("the keys of find are for the viewer in sight, and what was unfolded is found", async () => {
  const [isHidden, setHidden] = createSignal(false);
  const contents = numbered(80);
  const diff = {
    before: { name: "b.txt", contents },
    after: { name: "b.txt", contents: contents.replace("ligne 40\n", "neuf\n") },
  };
  show(() => (
    <>
      <div style={{ display: isHidden() ? "none" : "block" }}>
        <File mode="text" file={{ name: "a.txt", contents }} />
      </div>
      <File mode="diff" {...diff} />
    </>
  ));
  // Sent to the body and not to a viewer, so the viewers themselves must settle whose find opens.
  const find = () =>
    document.body.dispatchEvent(
      new KeyboardEvent("keydown", { key: "f", ctrlKey: true, bubbles: true }),
    );
  find();
  await userEvent.keyboard("ligne 7");
  await expect.element(page.getByText("1/11")).toBeVisible();
  setHidden(true);
  await expect.element(page.getByPlaceholder("Find")).not.toBeInTheDocument();

  // The hidden viewer is still in the document, so the diff's container is the second.
  const folds = () =>
    document
      .querySelectorAll("diffs-container")[1]
      ?.shadowRoot?.querySelectorAll<HTMLElement>("[data-expand-button]");
  await expect.poll(() => folds()?.length).toBeGreaterThan(0);
  find();
  await userEvent.keyboard("ligne 5");
  await expect.element(page.getByText("0/0")).toBeVisible();
  [...(folds() ?? [])].at(-1)?.click();
  await expect.element(page.getByText("1/10")).toBeVisible();
});

test("side by side, find marks what it counts, also in lines that didn't change", async () => {
  let find: FindHandle | null = null;
  const contents = numbered(8);
  await showFile({
    mode: "diff",
    diffStyle: "split",
    before: { name: "a.txt", contents: contents.replace("ligne 3\n", "") },
    after: { name: "a.txt", contents },
    search: {
      register: (handle) => {
        find = handle;
      },
    },
  });
  // The cast is needed because TypeScript sees only the `null` assigned above, not the assignment
  // in the callback.
  (find as FindHandle | null)?.focus();
  await userEvent.keyboard("ligne 5");
  await expect.element(page.getByText("1/2")).toBeVisible();
  const sizes = () =>
    ["-current", ""].map((end) => CSS.highlights.get(`ferrolin-find${end}`)?.size);
  await expect.poll(sizes).toEqual([1, 1]);
});

test("a row of ours keeps its element and its caret while the code is drawn anew", async () => {
  const editor = document.createElement("textarea");
  const annotation: LineAnnotation = { lineNumber: 2, metadata: "draft" };
  const [file, setFile] = createSignal({ name: "a.txt", contents: numbered(5) });
  const [ranges, setRanges] = createSignal<readonly SelectedLineRange[]>([]);
  const [annotations, setAnnotations] = createSignal([annotation]);
  await showFile({
    get file() {
      return file();
    },
    get commentedLines() {
      return ranges();
    },
    get annotations() {
      return annotations();
    },
    renderAnnotation: () => editor,
  });
  // The slot is assigned once the renderer has made room for the row and the element hangs in its
  // container.
  await expect.poll(() => editor.assignedSlot).toBeTruthy();
  editor.focus();
  await userEvent.keyboard("Voir la facture");
  // New ranges only mark the drawn lines again; the new file after them replaces the drawing.
  setRanges([{ start: 1, end: 2 }]);
  setFile({ name: "a.txt", contents: numbered(9) });
  await expect.poll(() => line(9)).toBeTruthy();
  await expect.element(editor).toHaveFocus();
  // Typed without another click: the text lands at the end only if focus and caret both survived.
  await userEvent.keyboard(" !");
  expect(editor.value).toBe("Voir la facture !");
  // With no annotation left, the row itself must leave the container, not just its slot.
  setAnnotations([]);
  await expect.poll(() => editor.isConnected).toBe(false);
});
