/*
 * Drives the composer in a real browser, with server answers and platform functions replaced where
 * a test needs it. open() mounts it on its own host, and the tests then type, click and trigger
 * commands as a user would. They judge by what the field and the page show, by the prompt and
 * comment state, and by the calls that callsOf returns. What happens later is awaited with
 * waitFor, and exact counts show that nothing was sent or stopped twice.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { pause } from "../foundation/pause";
import { show } from "../kit/testing";
import { Toast } from "../kit/toast/toast";
import { promptText } from "../state/prompt/parts";
import { madeModel, madeProviders, openComposer, sonnet } from "./testing/open-composer";

type Input = Omit<Parameters<typeof openComposer>[0], "host">;

/**
 * Waits for the prompt to be ready before the click, so that typing does not meet one still being
 * loaded. The click gives the field the focus that the keyboard calls rely on. The result joins
 * the composer, its state and a text() that reads the current prompt afresh.
 */
async function open(input: Input = { session: "ses_1" }) {
  const host = document.body.appendChild(document.createElement("div"));
  const composer = await openComposer({ ...input, host });
  // Registered before the waits below, so a test that fails in them still clears the page for the
  // next.
  onTestFinished(() => {
    composer.close();
    host.remove();
  });
  const { prompt } = composer.state;
  const field = page.getByRole("textbox");
  await vi.waitFor(() => expect(prompt.ready()()).toBe(true));
  await userEvent.click(field);
  return { ...composer, ...composer.state, field, text: () => promptText(prompt.current()) };
}

/**
 * Says that ses_1 is at work, which makes the stop button appear.
 */
const busy = { "session.status": () => ({ ses_1: { type: "busy" } }) };
const button = (name: string | RegExp) => page.getByRole("button", { name });

test("the arrows bring back what was sent, comments included, and then what was being written", async () => {
  const { text, prompt, comments, sync } = await open();
  await sync.session.sync("ses_1");
  const { id } = comments.add({ file: "a.csv", selection: { start: 1, end: 2 }, comment: "Faux" });
  // The commentID ties this item to the comment kept in the other store; sending has to clear
  // both.
  prompt.context.add({ type: "file", path: "a.csv", comment: "Faux", commentID: id });
  await expect
    .element(page.getByRole("textbox", { name: "Résumer le commentaire…" }))
    .toBeVisible();
  await userEvent.keyboard("Un{Enter}");
  expect([prompt.context.items(), comments.all()]).toEqual([[], []]);
  await userEvent.keyboard("Deux{Enter}");

  await userEvent.keyboard("{ArrowUp}");
  expect(text()).toBe("Deux");
  await userEvent.keyboard("{ArrowUp}");
  expect([text(), prompt.context.items()[0]?.comment]).toEqual(["Un", "Faux"]);
  expect(comments.list("a.csv")).toMatchObject([{ comment: "Faux" }]);
  // Two steps down pass "Deux" and reach the draft, which was empty.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  expect([text(), prompt.context.items()]).toEqual(["", []]);
  // Text that was typed but not sent is not replaced by an older prompt.
  await userEvent.keyboard("Trois{ArrowUp}");
  expect(text()).toBe("Trois");
});

test("Enter sends once and never stops; Escape, Ctrl+G and the button do", async () => {
  const { callsOf, text } = await open({ session: "ses_1", answers: busy });
  await expect.element(button("Arrêter")).toBeVisible();
  const stops = () => callsOf("session.abort").length;
  // The field is empty, so there is nothing to send, and the running answer must go on.
  await userEvent.keyboard("{Enter}");
  expect(stops()).toBe(0);
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(stops()).toBe(1));
  await userEvent.keyboard("{Control>}g{/Control}");
  await userEvent.click(button("Arrêter"));
  // One each from Escape, Ctrl+G and the button.
  await vi.waitFor(() => expect(stops()).toBe(3));

  await userEvent.keyboard("Et la TVA ?");
  await userEvent.dblClick(button("Envoyer"));
  await vi.waitFor(() => expect(callsOf("session.promptAsync")).toHaveLength(1));
  expect(stops()).toBe(3);
  await userEvent.keyboard("Et la TVA ?");
  // Three keydowns before one release, as from a held key; together they add one call to the
  // earlier one.
  await userEvent.keyboard("{Enter>3/}");
  await vi.waitFor(() => expect(callsOf("session.promptAsync")).toHaveLength(2));
  expect(text()).toBe("");
});

test("a prompt typed before it is known who can answer waits for that, and goes once", async () => {
  // Takes the resolver out of the promise, so the test decides when the providers are known.
  let tellProviders = () => {};
  const told = new Promise<void>((resolve) => {
    tellProviders = resolve;
  });
  const { callsOf, text } = await open({
    session: "ses_1",
    answers: { "provider.list": () => told.then(() => madeProviders({ Anthropic: [sonnet] })) },
  });
  // The second Enter comes while the first still waits, and must not queue another sending.
  await userEvent.keyboard("Bonjour{Enter}{Enter}");
  expect(text()).toBe("Bonjour");
  tellProviders();
  await vi.waitFor(() => expect(text()).toBe(""));
  await vi.waitFor(() => expect(callsOf("session.promptAsync")).toHaveLength(1));
});

test("a command goes to the shell alone, and leaves the comments for the next prompt", async () => {
  const { callsOf, command, prompt, text } = await open();
  prompt.context.add({ type: "file", path: "a.csv", comment: "Faux" });
  command.trigger("prompt.mode.shell");
  // The cancel button stands for shell mode, in which the comment's chip is hidden though its item
  // is kept.
  await expect.element(button("Annuler")).toBeVisible();
  expect(document.querySelector(".tolvo-prompt-input-chip")).toBeNull();
  await userEvent.keyboard("git status{Enter}");
  await vi.waitFor(() =>
    expect(callsOf("session.shell")).toMatchObject([{ command: "git status" }]),
  );
  await expect.element(page.getByText("a.csv")).toBeVisible();
  expect(text()).toBe("");

  command.trigger("prompt.mode.shell");
  await expect.element(button("Annuler")).toBeVisible();
  // In shell mode the arrow finds the command that was sent there.
  await userEvent.keyboard("{ArrowUp}");
  expect(text()).toBe("git status");
  // The first Backspace empties the field; the second finds nothing to delete and leaves shell
  // mode.
  await userEvent.keyboard("{Control>}a{/Control}{Backspace}{Backspace}");
  await expect.element(button(/Claude/)).toBeVisible();
});

test("chosen files stand in the prompt, slow ones after a notice; refused ones are named", async () => {
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  // Holds every path until arrive() is called, then answers by its ending: an unsupported format,
  // a damaged archive, a folder that is taken except for two files within, and otherwise a plain
  // file.
  const saveChatDropPath = vi.fn(async (_folder: string, path: string) => {
    await arrival;
    if (path.endsWith(".docx")) throw new Error("Format non supporté");
    if (path.endsWith(".zip")) throw new Error("Ce fichier est endommagé.\nZ_DATA_ERROR");
    if (path === "/2025") {
      return { path: "/d/2025", kind: "directory" as const, refused: ["banque.ods", "juin.zip"] };
    }
    return { path: `/d${path}`, kind: "file" as const };
  });
  const openFilePickerDialog = vi.fn(async () => {
    // Drops the focus as a native dialog would, so that its return can be tested.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    return ["/a.pdf", "/devis.docx", "/mai.zip", "/2025"];
  });
  const { text, field } = await open({
    session: "ses_1",
    platform: { saveChatDropPath, openFilePickerDialog },
  });
  show(() => <Toast.Region />);
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await userEvent.keyboard("{Control>}u{/Control}");
  const notice = page.getByText("Ajout de vos fichiers…");
  await expect.element(notice).toBeVisible();
  // Not later: by then, one may be working elsewhere.
  expect(document.activeElement).toBe(field.element());
  arrive();
  await expect.element(notice).not.toBeInTheDocument();
  // The refused paths leave no trace in the text, and each accepted one ends its line.
  await vi.waitFor(() =>
    expect(text()).toBe("[Fichier déposé : /d/a.pdf]\n[Dossier déposé : /d/2025]\n"),
  );
  expect(openFilePickerDialog).toHaveBeenCalledOnce();
  await expect.element(page.getByText("(devis.docx, banque.ods)")).toBeVisible();
  // Of the two-line error the first line is shown, followed directly by the file's name.
  await expect.element(page.getByText("Ce fichier est endommagé. (mai.zip)")).toBeVisible();
  await expect.element(page.getByText("(juin.zip)")).toHaveTextContent("se joint seule");
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("Range-les");
  expect(text()).toMatch(/\nRange-les$/);
});

test("a model is searched, chosen and asked with its effort", async () => {
  const opus = madeModel("opus", "Claude Opus", { variants: { max: {} } });
  // Enough rows to make the list scroll, so that "Aide 0" being in view says something about the
  // scroll position after a search.
  const others = Array.from({ length: 30 }, (_, index) => madeModel(`o${index}`, `Aide ${index}`));
  const { callsOf, field } = await open({
    session: "ses_1",
    answers: { "provider.list": () => madeProviders({ Anthropic: [sonnet, opus, ...others] }) },
  });
  await userEvent.click(button(/Claude Sonnet/));
  await expect.element(page.getByRole("searchbox")).toHaveFocus();
  await userEvent.keyboard("aide");
  await expect.element(button("Aide 0")).toBeInViewport();
  await userEvent.click(button("Aide 7"));
  await expect.element(page.getByRole("searchbox")).not.toBeInTheDocument();
  // The control kit gives the focus back right after the list's exit.
  await pause();
  await expect.element(field).toHaveFocus();
  await userEvent.click(button(/Aide 7/));
  await expect.element(page.getByRole("searchbox")).toHaveFocus();
  await userEvent.keyboard("opus{Enter}");
  await expect.element(field).toHaveFocus();
  await userEvent.click(button("Défaut"));
  await userEvent.click(page.getByRole("option", { name: "max" }));
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("Bonjour{Enter}");
  await vi.waitFor(() =>
    expect(callsOf("session.promptAsync")).toMatchObject([
      { model: { providerID: "anthropic", modelID: "opus" }, variant: "max" },
    ]),
  );
});
