/*
 * Drives the prompt's field in a real browser, because selection, undo and input methods can't be
 * had without one. Each test opens its own composer, which is clicked once it has settled, since
 * keys and pastes go to whatever has the focus. Pastes and drops are made-up events that the
 * composer's handlers must answer. Most checks then compare the prompt's text, in which a pill
 * counts as its text, with what the user should have written.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { pause } from "../../foundation/pause";
import { promptText } from "../../state/prompt/parts";
import { dir, openComposer } from "../testing/open-composer";

async function open() {
  const host = document.body.appendChild(document.createElement("div"));
  // Nothing is stored: the answer is "/d/" and the file's name, so "a.pdf" appears below as
  // "/d/a.pdf".
  const saveChatDropFile = vi.fn(
    async (_folder: string, { name }: File) => ({ path: `/d/${name}`, kind: "file" }) as const,
  );
  const composer = await openComposer({
    host,
    session: "ses_1",
    platform: { saveChatDropFile },
  });
  // Registered before the waits below, so the composer and its host go away even when one of them
  // fails.
  onTestFinished(() => {
    composer.close();
    host.remove();
  });
  const { prompt, sync } = composer.state;
  // Whatever leaves the page ends what one undo takes back: the composer's first looks, too.
  await vi.waitFor(() => {
    expect(prompt.ready()()).toBe(true);
    expect(sync.data).toMatchObject({ status: "complete", provider_ready: true });
  });
  const field = host.querySelector<HTMLElement>("[role=textbox]");
  if (!field) throw new Error("no field");
  await userEvent.click(field);
  return {
    ...composer,
    prompt,
    field,
    text: () => promptText(prompt.current()),
    // Waits for the answer, not just the call. The path is known by then, but the prompt may not
    // hold the reference yet.
    stored: () => vi.waitFor(() => expect(saveChatDropFile).toHaveResolved()),
  };
}

/** As the file tree drags a file. */
function dropFile(path: string) {
  // The events go to the document itself and don't bubble, so the field's own drop handling has no
  // part in this.
  const dataTransfer = new DataTransfer();
  dataTransfer.setData("text/plain", `file:${path}`);
  for (const type of ["dragstart", "drop", "dragend"]) {
    document.dispatchEvent(new DragEvent(type, { dataTransfer, cancelable: true }));
  }
}

/**
 * A made-up paste has no default action: the browser inserts nothing, and whatever appears was put
 * there by the composer.
 */
function paste(types: Record<string, string>, files: readonly File[] = []) {
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(types)) clipboardData.setData(type, text);
  for (const file of files) clipboardData.items.add(file);
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(event);
}

const undo = () => userEvent.keyboard("{Control>}z{/Control}");

test("a pill is written, undone and done again like any word", async () => {
  const { prompt, text, field } = await open();
  await userEvent.keyboard("Lis @re");
  dropFile("exports/relevé.csv");
  await userEvent.keyboard("vite");
  expect(prompt.current()).toMatchObject([
    { content: "Lis " },
    { type: "file", path: "exports/relevé.csv", start: 4, end: 23 },
    { content: " vite" },
  ]);

  await undo();
  await undo();
  expect(text()).toBe("Lis @re");
  await userEvent.keyboard("{Control>}y{/Control}");
  expect(prompt.current()[1]).toMatchObject({ type: "file", path: "exports/relevé.csv" });
  // The first key takes the space behind the pill, the second the whole pill.
  await userEvent.keyboard("{Backspace}{Backspace}");
  expect(text()).toBe("Lis ");
  expect(field.querySelector("span")).toBeNull();
});

test("lines are broken and joined by one key each, also beside pills", async () => {
  const { text } = await open();
  await userEvent.keyboard("a{Shift>}{Enter}{Enter}{/Shift}");
  expect(text()).toBe("a\n\n");
  await userEvent.keyboard("b{Backspace}{Backspace}");
  expect(text()).toBe("a\n");
  dropFile("x");
  await userEvent.keyboard("{Shift>}{Enter}{/Shift}c{ArrowUp}{End}d");
  expect(text()).toBe("a\n@x d\nc");
  await userEvent.keyboard("{Control>}a{/Control}{Delete}");
  expect(text()).toBe("");
});

test("several lines that a program types at once stay lines", async () => {
  const { text } = await open();
  // The DevTools protocol sends the text as a single input with line feeds in it, which keys can't
  // do.
  const input = cdp() as { send(method: string, params: object): Promise<void> };
  await input.send("Input.insertText", { text: "un\ndeux\ntrois" });
  await userEvent.keyboard("!");
  expect(text()).toBe("un\ndeux\ntrois!");
});

test("one undo takes back a word with its first letter", async () => {
  const { text } = await open();
  await userEvent.keyboard("abcd");
  await undo();
  expect(text()).toBe("");
});

// Where the "Q" lands differs from row to row, so the test asks merely that it arrives and that
// the reference stays whole.
test.each([
  ["the start of the field", "{Control>}{Home}{/Control}Ra{Shift>}{Enter}{/Shift}"],
  ["a cut and a paste", "{Control>}axv{/Control}"],
  ["a deletion and its undoing", "{Backspace}{Control>}z{/Control}{Home}"],
  ["walks over the file", "{ArrowLeft}{ArrowLeft}{ArrowRight}{ArrowUp}"],
])("beside a dropped file one can still write after %s", async (_, keys) => {
  const { text } = await open();
  paste({}, [new File(["a"], "a.pdf")]);
  await vi.waitFor(() => expect(text()).toContain("a.pdf"));
  await userEvent.keyboard(keys);
  await userEvent.keyboard("Q");
  expect(text()).toContain("Q");
  expect(text()).toContain("[Fichier déposé : /d/a.pdf]");
});

test("a line feed is deleted without the file after it", async () => {
  const { text } = await open();
  await userEvent.keyboard("Range");
  paste({}, [new File(["a"], "a.pdf")]);
  await vi.waitFor(() => expect(text()).toContain("a.pdf"));
  // The caret stayed behind "Range" when the file got its own line, so the first Delete meets the
  // line feed and the second the pill.
  await userEvent.keyboard("{Delete}");
  expect(text()).toBe("Range[Fichier déposé : /d/a.pdf]");
  await userEvent.keyboard("{Delete}");
  expect(text()).toBe("Range");
});

test("a word being composed is left alone, and a file that came meanwhile stands after it", async () => {
  const { text, field, stored } = await open();
  await userEvent.keyboard("«\u202fO");
  const input = cdp() as { send(method: string, params: object): Promise<void> };
  // Leaves an unfinished accent in the field, as a dead key does, so the paste falls into the
  // middle of a word.
  await input.send("Input.imeSetComposition", { text: "`", selectionStart: 1, selectionEnd: 1 });
  const composed = field.firstChild;
  paste({}, [new File(["a"], "a.pdf")]);
  await stored();
  // The file is stored by now; the pause gives a reference that didn't wait for the word the time
  // to show up.
  await pause();
  await userEvent.keyboard("{Escape}");
  expect(field.textContent).toBe("«\u202fO`");
  // It must be the same text node, not just the same text: an input method loses its word when the
  // node under it is replaced.
  expect(field.firstChild).toBe(composed);
  await input.send("Input.insertText", { text: "ù" });
  await vi.waitFor(() => expect(text()).toBe("«\u202fOù\n[Fichier déposé : /d/a.pdf]"));
  await userEvent.keyboard("\u202f»");
  expect(text()).toBe("«\u202fOù\u202f»\n[Fichier déposé : /d/a.pdf]");
});

test("office text comes as plain text, however long it is", async () => {
  const { text, field } = await open();
  const picture = new File(["png"], "image.png", { type: "image/png" });
  // The tab stays, "\r\n" and "\v" become line feeds, the invisible space goes, and the HTML
  // leaves no trace in the text.
  paste({ "text/plain": "Total\t12\r\nNet\u200b\v3", "text/html": "<b>Total</b>" }, [picture]);
  expect(text()).toBe("Total\t12\nNet\n3");
  await undo();

  // Makes 4,001 lines. The time limit covers the paste and the key after it together.
  const long = `${"Écriture «\u202fachats\u202f»  <b>\n".repeat(4_000)}fin`;
  const began = performance.now();
  paste({ "text/plain": long });
  await userEvent.keyboard("!");
  expect(performance.now() - began).toBeLessThan(30_000);
  expect(text()).toBe(`${long}!`);
  const scroller = field.parentElement;
  expect(
    scroller && scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight,
  ).toBeLessThan(22);
  // One undo for the "!" and one for the whole paste, however many lines it had.
  await undo();
  await undo();
  expect(text()).toBe("");
});

test("the caret is in sight wherever it is put", async () => {
  const { prompt, field } = await open();
  const content = Array.from({ length: 30 }, (_, line) => `Pièce ${line}`).join("\n");
  // Without a cursor the caret goes to the end of the text.
  const write = (cursor?: number) =>
    prompt.set([{ type: "text", content, start: 0, end: content.length }], cursor);
  const scroller = field.parentElement;
  const rest = () => scroller && scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight;

  write();
  await vi.waitFor(() => expect(rest()).toBe(0));
  prompt.reset();
  write(content.indexOf("Pièce 20"));
  await vi.waitFor(() => expect(scroller?.scrollTop).toBeGreaterThan(100));
  expect(rest()).toBeGreaterThan(100);
  prompt.reset();
  // Text written without the focus moves no caret. It is the focus handler that must then take it
  // from the start, where the browser leaves it, to the end.
  field.blur();
  write();
  field.focus();
  await vi.waitFor(() => expect(rest()).toBe(0));
});

test("each session has its own words, and undoing brings none of another one", async () => {
  const { text, go, prompt, field } = await open();
  await userEvent.keyboard("Première");
  go(`/${dir}/session/ses_2`);
  await vi.waitFor(() => expect(field.textContent).toBe(""));
  // Until the second session's prompt has been read, the field holds typing back, so the keys
  // below have to wait for this.
  await vi.waitFor(() => expect(prompt.ready()()).toBe(true));
  // The first session's word was typed in this same field, and must not come back here.
  await undo();
  await userEvent.keyboard("Seconde");
  expect(text()).toBe("Seconde");
  go(`/${dir}/session/ses_1`);
  await vi.waitFor(() => expect(field.textContent).toBe("Première"));
  // Typing goes on behind the old word, so the caret must have come back to its end with the
  // session.
  await userEvent.keyboard(" fois");
  expect(text()).toBe("Première fois");
});
