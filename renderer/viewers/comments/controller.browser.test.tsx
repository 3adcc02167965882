/*
 * Drives the line comment controller through a real file viewer in the browser, with pointer and
 * keyboard. A small host component keeps the comments, the opened comment, the selection and the
 * lines being commented in signals, and hands them to the controller and the viewer alike. Each
 * test mounts that host, acts on the page, and then checks both what is visible and what the
 * host's signals hold.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../kit/testing";
import { File } from "../file/file";
import type { SelectedLineRange } from "../lines/selected-lines";
import { createLineCommentController, type SavedLineComment } from "./controller";

const contents = Array.from({ length: 20 }, (_, index) => `ligne ${index + 1}`).join("\n");
/**
 * Locators are resolved when used, so this one finds whichever text field is there at that moment,
 * be it a new comment or an edited one.
 */
const textbox = page.getByRole("textbox");
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * The viewer draws its lines inside a shadow root, which a query on the document does not enter.
 * Before they are drawn, this finds nothing.
 */
const row = (number: number) =>
  document.querySelector("diffs-container")?.shadowRoot?.querySelector(`[data-line="${number}"]`);

/** A viewer whose host keeps comments as the session does. */
async function showCommented(start: SavedLineComment[] = []) {
  const [comments, setComments] = createSignal(start);
  const [opened, setOpened] = createSignal<string | null>(null);
  const [selected, setSelected] = createSignal<SelectedLineRange | null>(null);
  const [commenting, setCommenting] = createSignal<SelectedLineRange | null>(null);
  const onRendered = vi.fn();

  const Commented = () => {
    const controller = createLineCommentController({
      comments,
      label: "Ajouter",
      draftKey: () => "a.txt",
      mention: { items: async (query) => ["exports/", `exports/${query}.txt`] },
      state: { opened, setOpened, selected, setSelected, commenting, setCommenting },
      // The ID is the number of comments so far, so the first one gets "0", which the tests rely
      // on.
      onSubmit: (comment) =>
        setComments([...comments(), { id: `${comments().length}`, ...comment }]),
      onUpdate: (next) => setComments(comments().map((one) => (one.id === next.id ? next : one))),
      // Compares by identity, so the controller has to hand back the very object from this list; a
      // copy would remove nothing.
      onDelete: (gone) => setComments(comments().filter((one) => one !== gone)),
      editSubmitLabel: "Save",
      renderCommentActions: (_, { edit, remove }) => (
        <>
          <button type="button" onClick={edit}>
            Modifier
          </button>
          <button type="button" onClick={remove}>
            Supprimer
          </button>
        </>
      ),
    });
    return (
      <File
        mode="text"
        file={{ name: "a.txt", contents }}
        enableLineSelection
        enableGutterUtility
        selectedLines={selected()}
        commentedLines={comments().map(({ selection }) => selection)}
        annotations={controller.annotations()}
        renderAnnotation={controller.renderAnnotation}
        renderHoverUtility={controller.renderHoverUtility}
        onLineSelectionEnd={controller.onLineSelectionEnd}
        onRendered={onRendered}
      />
    );
  };
  show(Commented);
  // The lines can be hovered or clicked only after the viewer has reported its first rendering.
  await vi.waitFor(() => expect(onRendered).toHaveBeenCalled());
  return { comments, selected, setSelected, commenting };
}

/** The "+" that stands beside the line under the pointer. */
async function addOn(line: number) {
  // The button follows the pointer, so the hover has to come before the click.
  await userEvent.hover(row(line) as HTMLElement);
  await userEvent.click(button("Ajouter"));
}

test("a comment goes from the + to its row, is edited there, and deleted", async () => {
  const { comments, setSelected } = await showCommented();
  setSelected({ start: 7, end: 3 });
  await addOn(5);
  await expect.element(page.getByText("Commenting on lines 3-7")).toBeVisible();
  await expect.element(textbox).toHaveFocus();
  // The first Enter meets only spaces and must not submit. Shift with Enter then breaks the line,
  // and the last Enter saves the text without the leading spaces, which leaves exactly one
  // comment.
  await userEvent.keyboard("   {Enter}Voir{Shift>}{Enter}{/Shift}la facture{Enter}");
  expect(comments()).toEqual([
    { id: "0", comment: "Voir\nla facture", selection: { start: 7, end: 3 } },
  ]);
  await expect.element(page.getByText("Comment on lines 3-7")).toBeVisible();

  await userEvent.click(button("Modifier"));
  await expect.element(textbox).toHaveValue("Voir\nla facture");
  await userEvent.fill(textbox, "Payée");
  await userEvent.click(button("Save"));
  expect(comments()).toEqual([{ id: "0", comment: "Payée", selection: { start: 7, end: 3 } }]);
  await userEvent.click(button("Supprimer"));
  await expect.element(page.getByText("Payée")).not.toBeInTheDocument();
  expect(comments()).toEqual([]);
});

test("while a comment is open, + comments its own line alone", async () => {
  const saved = { id: "a", comment: "Vu", selection: { start: 2, end: 9 } };
  const { commenting } = await showCommented([saved]);
  await addOn(8);
  expect(commenting()).toEqual({ start: 8, end: 8 });
  await userEvent.click(page.getByText("Vu"));
  // The selected lines have no hold on it.
  await addOn(14);
  expect(commenting()).toEqual({ start: 14, end: 14 });
});

test("what was begun goes on when other lines are clicked, and moves with the +", async () => {
  const { comments } = await showCommented();
  await addOn(2);
  await userEvent.fill(textbox, "À vérifier");
  // A click on another line selects it and closes any opened comment, but a draft that is not
  // blank has to survive.
  await userEvent.click(row(6) as HTMLElement);
  await expect.element(textbox).toHaveValue("À vérifier");
  await addOn(9);
  await expect.element(textbox).toHaveValue("À vérifier");
  await userEvent.click(textbox);
  await userEvent.keyboard("{Enter}");
  expect(comments()).toMatchObject([{ comment: "À vérifier", selection: { start: 9, end: 9 } }]);
});

test("a begun change of a saved comment outlasts the + of other lines", async () => {
  const saved = { id: "a", comment: "Vu", selection: { start: 2, end: 2 } };
  const { comments, commenting } = await showCommented([saved]);
  await userEvent.click(button("Modifier"));
  await userEvent.fill(textbox, "Vu avec Ana");
  await addOn(9);
  expect(commenting()).toBeNull();
  await userEvent.click(button("Save"));
  expect(comments()).toEqual([{ ...saved, comment: "Vu avec Ana" }]);

  // Nothing was begun here: the + does as always.
  await userEvent.click(button("Modifier"));
  await addOn(9);
  expect(commenting()).toEqual({ start: 9, end: 9 });
  // An unchanged edit gives way to the new draft, and the saved text must not be carried over into
  // it.
  await expect.element(textbox).toHaveValue("");
});

test("a path is picked by keyboard; Escape closes the list first, then the comment", async () => {
  const { commenting } = await showCommented();
  await addOn(2);
  await expect.element(textbox).toHaveFocus();
  // The query "notes" yields the folder exports/ and then exports/notes.txt. The arrow moves from
  // the first to the second, and Enter picks it instead of submitting the comment.
  await userEvent.keyboard("voir @notes");
  const candidate = page.getByText("notes.txt", { exact: true });
  await expect.element(candidate).toBeVisible();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(textbox).toHaveValue("voir @exports/notes.txt ");
  await expect.element(candidate).not.toBeInTheDocument();

  // The pick left a space at the end, so this @ begins a new mention.
  await userEvent.keyboard("@x");
  await expect.element(page.getByText("x.txt", { exact: true })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("x.txt", { exact: true })).not.toBeInTheDocument();
  // The first Escape was used up by the list; only the next one, with no list open, gives up the
  // comment.
  expect(commenting()).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  expect(commenting()).toBeNull();
});
