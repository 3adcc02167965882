/*
 * Drives the whole composer in a browser, from key presses and dropped files to the calls that
 * reach a simulated agent server. Each test holds back, breaks or refuses one of the answers and
 * acts in the gap, then checks three places that must agree: the field, the conversation shown and
 * the prompts sent. `open` gives each test its own composer, and the items stored by one composer
 * can be handed to the next, which stands for a window that was closed and opened again.
 */
import { createSignal } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Message } from "../../../platform/agent-server/client";
import { pause } from "../../foundation/pause";
import { desktopWith } from "../../foundation/testing/under-platform";
import { show } from "../../kit/testing";
import { Toast } from "../../kit/toast/toast";
import { keepEarlyFiles } from "../../state/prompt/early-files";
import { promptText } from "../../state/prompt/parts";
import { dir, madeSession, openComposer } from "../testing/open-composer";

type Input = Omit<Parameters<typeof openComposer>[0], "host">;

async function open(input: Input = { session: "ses_1" }) {
  const host = document.body.appendChild(document.createElement("div"));
  const composer = await openComposer({ ...input, host });
  const close = () => {
    composer.close();
    host.remove();
  };
  // Runs even when a test fails halfway, so that a period chosen in one test can't add its call to
  // the next.
  onTestFinished(() => {
    // The page remembers it for the company.
    composer.state.database.setCurrentWorkContext({ kind: "global" });
    close();
  });
  const { prompt, sync } = composer.state;
  // Typing before the draft is read and the sync is complete would race with both.
  await vi.waitFor(() => {
    expect(prompt.ready()()).toBe(true);
    expect(sync.data.status).toBe("complete");
    expect(host.querySelector(".tolvo-prompt-input-control")).not.toBeNull();
  });
  const sessionID = input.session;
  if (sessionID) await sync.session.sync(sessionID);
  const field = host.querySelector<HTMLElement>("[role=textbox]");
  if (!field) throw new Error("no field");
  await userEvent.click(field);
  const sent = () => composer.callsOf("session.promptAsync");
  const shown = (id = "ses_1") =>
    (sync.data.message[id] ?? []).flatMap((message) =>
      (sync.data.part[message.id] ?? []).map((part) => (part.type === "text" ? part.text : "")),
    );
  return { ...composer, host, close, prompt, sync, field, sent, shown };
}

const refuse = () => {
  throw new Error("Modèle inconnu");
};

/** A connection that breaks so many times before it brings an answer. */
function breaking(times: number) {
  // Each call uses up one failure: with 2, the first and second calls throw and the third answers.
  let left = times;
  return () => {
    if (left-- > 0) throw new TypeError("Failed to fetch");
  };
}

/** A folder that stores dropped files only when it is let. */
function slowDrops() {
  let letStore = () => {};
  // The promise runs its function at once, so `letStore` is already the real resolver when it is
  // returned.
  const stored = new Promise<void>((resolve) => {
    letStore = resolve;
  });
  const platform: Input["platform"] = {
    async saveChatDropFile(_folder, { name }) {
      // Refused ahead of the wait, so the error arrives while the other files are still held back.
      if (name.endsWith(".exe")) throw new Error("Format non supporté");
      await stored;
      return { path: `/d/${name}`, kind: "file" };
    },
  };
  return { platform, letStore };
}

function drop(...names: string[]) {
  const dataTransfer = new DataTransfer();
  for (const name of names) dataTransfer.items.add(new File([], name));
  document.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
}

test("a prompt whose answer got lost is sent again under its id, and shown all the time", async () => {
  const { sent, shown, field, prompt } = await open({
    session: "ses_1",
    answers: { "session.promptAsync": breaking(2) },
  });
  await userEvent.keyboard("Prépare la TVA{Enter}");
  expect(field.textContent).toBe("");
  // Two broken attempts and the one that got through. They share one id, which lets the server run
  // the prompt once.
  await vi.waitFor(() => expect(sent()).toHaveLength(3));
  expect(new Set(sent().map(({ messageID }) => messageID)).size).toBe(1);
  expect(shown()).toEqual(["Prépare la TVA"]);
  // Once the server has answered, the draft no longer keeps the prompt as sent, so nothing can
  // bring it back into the field.
  await vi.waitFor(() => expect(prompt.at({ dir, id: "ses_1" }).sent.list()).toEqual({}));
  expect(field.textContent).toBe("");
});

test("a refused prompt comes back, but not over what was written meanwhile", async () => {
  show(() => <Toast.Region />);
  const asked: (() => void)[] = [];
  // Each request waits in `asked` until the test releases it, and is refused only then. This
  // leaves time to look at the state in between and to type on.
  const waitThenRefuse = () => new Promise<void>((resolve) => asked.push(resolve)).then(refuse);
  const answerTo = async (count: number) => {
    await vi.waitFor(() => expect(asked).toHaveLength(count));
    asked.at(-1)?.();
  };
  const { field, shown, sync, state } = await open({
    session: "ses_1",
    answers: { "session.promptAsync": waitThenRefuse },
  });
  const { comments } = state;
  comments.add({ file: "a.csv", selection: { start: 1, end: 2 }, comment: "Faux" });
  await userEvent.keyboard("Bonjour{Enter}");
  // Comments leave along with the prompt, and have to return with it when it is refused.
  expect(comments.all()).toEqual([]);
  expect(shown()).toEqual(["Bonjour"]);
  expect(sync.data.session_working("ses_1")).toBe(true);
  await answerTo(1);
  await vi.waitFor(() => expect(field.textContent).toBe("Bonjour"));
  expect(shown()).toEqual([]);
  expect(sync.data.session_working("ses_1")).toBe(false);
  expect(comments.list("a.csv")).toMatchObject([{ comment: "Faux" }]);
  await vi.waitFor(() => expect(document.body.textContent).toContain("Modèle inconnu"));

  // Enter sends the returned prompt a second time, and the new words are typed while that request
  // is open. When it is refused too, they must not be overwritten.
  await userEvent.keyboard("{Enter}Autre chose");
  await answerTo(2);
  await vi.waitFor(() => expect(shown()).toEqual([]));
  expect(field.textContent).toBe("Autre chose");
});

test("a new session is made once, told its period first, and gets what was typed on", async () => {
  const made = madeSession({ id: "ses_2" });
  const calls: string[] = [];
  let endTyping = () => {};
  const typed = new Promise<void>((resolve) => {
    endTyping = resolve;
  });
  // All three answers wait for `typed`, so both presses of Enter and the words after them fall
  // into the time when the session is still being created.
  const tell = (name: string, answer: unknown) => async () => {
    calls.push(name);
    await typed;
    return answer;
  };
  const { field, state, sent, callsOf, prompt } = await open({
    answers: {
      "session.create": tell("create", made),
      "/database/mcp-call": tell("period", { status: "OK" }),
      "session.promptAsync": tell("prompt", null),
    },
  });
  state.database.setCurrentWorkContext({ kind: "period", periodId: "p1", label: "octobre" });
  await userEvent.keyboard("Bonjour{Enter}{Enter} Merci");
  endTyping();
  // One "create" shows that the second Enter made no other session. The period stands before the
  // prompt because the server must know it first.
  await vi.waitFor(() => expect(calls).toEqual(["create", "period", "prompt"]));
  expect(callsOf("session.create")[0]).toMatchObject({
    metadata: { tolvo: { work_context: { kind: "period", period_id: "p1" } } },
  });
  expect(sent()[0]).toMatchObject({ sessionID: "ses_2", parts: [{ text: "Bonjour" }] });
  // Only what was typed after Enter stays, with its leading space, and the draft of the
  // new-session view is left empty.
  expect(field.textContent).toBe(" Merci");
  expect(prompt.at({ dir }).dirty()).toBe(false);
});

test.each(["ses_1", undefined])(
  "files on their way go with their prompt (session %s)",
  async (session) => {
    const { platform, letStore } = slowDrops();
    const { field, sent } = await open({
      session,
      answers: { "session.create": () => madeSession({ id: "ses_2" }) },
      platform,
    });
    await userEvent.keyboard("Range");
    drop("a.pdf", "b.pdf");
    // Sent, stopped and sent again, all before a file is stored: this must still give one prompt,
    // and the words after it belong to the next.
    await userEvent.keyboard("{Enter}{Escape}{Enter}Merci");
    expect(sent()).toEqual([]);
    letStore();
    await vi.waitFor(() =>
      expect(sent()).toMatchObject([
        {
          sessionID: session ?? "ses_2",
          parts: [{ text: "Range\n[Fichier déposé : /d/a.pdf]\n[Fichier déposé : /d/b.pdf]" }],
        },
      ]),
    );
    expect(field.textContent).toBe("Merci");
  },
);

// The files fall while no composer is open, so `keepEarlyFiles` has to hold them until the second
// one takes them over.
test("files that fell before there was a prompt are in it, after what was left there", async () => {
  const { platform, letStore } = slowDrops();
  // Released from the start: here the files must be quick and the stored text slow.
  letStore();
  const first = await open({ session: "ses_1", platform });
  await userEvent.keyboard("Range");
  first.close();
  keepEarlyFiles();
  drop("a.pdf", "b.pdf");
  const stores = desktopWith({ ...first.items }).storage;
  /** The files are there before the text is read. */
  const storage: typeof stores = (name) => ({
    ...stores(name),
    getItem: (key) => pause(100).then(() => stores(name).getItem(key)),
  });
  const { field } = await open({ session: "ses_1", platform: { ...platform, storage } });
  // The order is what counts: the late text must neither replace the files nor land behind them.
  // The `s` flag lets the dots match line breaks.
  await vi.waitFor(() => expect(field.textContent).toMatch(/^Range.*a\.pdf.*b\.pdf/s));
});

test("a file of a type that isn’t taken is refused before the others are there", async () => {
  show(() => <Toast.Region />);
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { platform, letStore } = slowDrops();
  const { field } = await open({ session: "ses_1", platform });
  drop("a.pdf", "b.exe", "c.pdf");
  await expect.element(page.getByText("(b.exe)")).toBeVisible();
  // The refusal is already visible, yet the field is empty, since the two good files are still
  // waiting.
  expect(field.textContent).toBe("");
  letStore();
  await vi.waitFor(() => expect(field.textContent).toMatch(/a\.pdf.*c\.pdf/s));
});

test("a prompt that waits for its files goes once, though the agent asks something meanwhile", async () => {
  const [isShown, setShown] = createSignal(true);
  const { platform, letStore } = slowDrops();
  const { host, sent } = await open({
    session: "ses_1",
    isShown,
    platform,
  });
  await userEvent.keyboard("Range");
  drop("a.pdf");
  await userEvent.keyboard("{Enter}");
  // Hides the composer and shows it again while the prompt waits, as happens when the agent asks a
  // question.
  setShown(false);
  setShown(true);
  // Looked up afresh, because the field from before may have been replaced when the composer was
  // hidden.
  const field = host.querySelector<HTMLElement>("[role=textbox]");
  field?.focus();
  await userEvent.keyboard("{Enter}");
  letStore();
  await vi.waitFor(() => expect(field?.textContent).toBe(""));
  await userEvent.keyboard("Merci{Enter}");
  await vi.waitFor(() => expect(sent().at(-1)).toMatchObject({ parts: [{ text: "Merci" }] }));
  // The full list is compared: the second Enter must not have sent the waiting prompt again.
  expect(sent()).toMatchObject([
    { parts: [{ text: "Range\n[Fichier déposé : /d/a.pdf]" }] },
    { parts: [{ text: "Merci" }] },
  ]);
});

test("a prompt whose session can't be made stays in the field, and can be sent again", async () => {
  show(() => <Toast.Region />);
  // The answers are used in turn. Were the refusal retried by itself, the second one would succeed
  // at once and no message would appear.
  const answers = [refuse, () => madeSession({ id: "ses_2" })];
  const { field, sent } = await open({
    answers: { "session.create": () => answers.shift()?.() },
  });
  await userEvent.keyboard("Bonjour{Enter}");
  await vi.waitFor(() => expect(document.body.textContent).toContain("Modèle inconnu"));
  expect(document.body.textContent).toContain("Impossible de récupérer la session");
  // No session exists that could take the prompt, so the text has to be kept here.
  expect(field.textContent).toBe("Bonjour");

  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(sent()).toMatchObject([{ sessionID: "ses_2" }]));
});

test("Escape keeps what has not left yet from the agent", async () => {
  let tellPeriod = () => {};
  const periodTold = new Promise<void>((resolve) => {
    tellPeriod = resolve;
  });
  const { field, state, sent, callsOf } = await open({
    session: "ses_1",
    answers: { "/database/mcp-call": () => periodTold.then(() => ({ status: "OK" })) },
  });
  state.database.setCurrentWorkContext({ kind: "period", periodId: "p1" });
  await userEvent.keyboard("Bonjour{Enter}");
  await userEvent.keyboard("{Escape}");
  // The text returns although the period call is still open: stopping doesn't wait for it.
  await vi.waitFor(() => expect(field.textContent).toBe("Bonjour"));
  tellPeriod();
  await userEvent.keyboard(" Ana{Enter}");
  // Only the completed text arrives; the stopped prompt must not slip out once the period has been
  // told.
  await vi.waitFor(() => expect(sent()).toMatchObject([{ parts: [{ text: "Bonjour Ana" }] }]));
  expect(callsOf("session.abort")).toHaveLength(1);
});

test("what a window was sending when it ended is in the conversation, or in the field again", async () => {
  const first = await open({
    session: "ses_1",
    answers: { "session.promptAsync": () => new Promise(() => {}) },
  });
  await userEvent.keyboard("Prépare la TVA{Enter}");
  await vi.waitFor(() => expect(first.sent()).toHaveLength(1));
  const id = String(first.sent()[0]?.messageID);
  // Of another page: this one is still alive.
  const lost = `${id.slice(0, -4)}lost`;
  const left = Object.fromEntries(
    Object.entries(first.items).map(([key, text]) => [key, text.replaceAll(id, lost)]),
  );
  first.close();

  // A copy for each window, so that what this one stores can't change what the next one starts
  // from.
  const back = await open({ session: "ses_1", items: { ...left } });
  await vi.waitFor(() => expect(back.field.textContent).toBe("Prépare la TVA"));
  await userEvent.keyboard("{Enter}");
  // The conversation is empty, so the prompt goes out under its first id; had it arrived after
  // all, it would not run twice.
  await vi.waitFor(() => expect(back.sent()[0]?.messageID).toBe(lost));
  back.close();

  // The other outcome: the server lists a message under that id, so the prompt did arrive and must
  // leave both the draft's list and the field.
  const info = { id: lost, sessionID: "ses_1", role: "user", time: { created: 0 } } as Message;
  const arrived = await open({
    session: "ses_1",
    items: { ...left },
    answers: { "session.messages": () => [{ info, parts: [] }] },
  });
  const draft = arrived.prompt.at({ dir, id: "ses_1" });
  await vi.waitFor(() => expect(draft.sent.list()).toEqual({}));
  expect(promptText(draft.current())).toBe("");
});
