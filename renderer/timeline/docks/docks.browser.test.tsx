/*
 * Runs the composer region in a real browser, with its real state, over a server whose answers the
 * tests supply. `openRegion` builds the page and returns `tell`, which plays an event from the
 * server, and `callsOf`, which lists what the page sent. A test waits for the prompt, tells what
 * is asked, lets the reading time pass with `read`, and then acts by keyboard or pointer. Skipping
 * that wait makes presses count for nothing, which some tests do on purpose.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { FolderPayload } from "../../../platform/agent-server/client";
import { pause } from "../../foundation/pause";
import { Toast } from "../../kit/toast/toast";
import { useSync } from "../../sync/bundles/contexts";
import { madeSession, openSessionPage } from "../testing/session-page";
import { SessionComposerRegion } from "./composer-region";
import { createSessionComposerState } from "./composer-state";

/**
 * Works for the session "ses", so what it asks has to show up in the parent's page.
 */
const child = madeSession({ id: "ses_child", parentID: "ses" });

/**
 * Taken from the helper's own parameters, so the two can't drift apart.
 */
type Answers = Parameters<typeof openSessionPage>[0]["answers"];

/** The prompt of a session with what stands above it, over a server that can ask things. */
async function openRegion(
  answers: Answers = {},
  sessions = [madeSession(), child],
  items: Record<string, string> = {},
) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.height = "700px";
  /** What is asked while the page still reads its folder stands in the lists that it reads. */
  let open: FolderPayload[] = [];
  // Returns a function, so the list is put together when the page asks for it and holds whatever
  // was told up to then.
  const listOf = (type: FolderPayload["type"]) => () =>
    open.filter((payload) => payload.type === type).map(({ properties }) => properties);
  // A test's own answers are spread after these and win over them.
  const lists = {
    "question.list": listOf("question.asked"),
    "permission.list": listOf("permission.asked"),
  };
  // Filled in once the component has run, because the sync data can only be reached from inside
  // the page.
  let isWorking = () => false;
  const opened = await openSessionPage(
    { host, sessions, items, answers: { ...lists, ...answers } },
    () => {
      const state = createSessionComposerState();
      const { data } = useSync();
      isWorking = () => data.session_working("ses");
      return (
        <>
          <Toast.Region />
          <SessionComposerRegion state={state} ready>
            <textarea aria-label="Message" />
          </SessionComposerRegion>
        </>
      );
    },
  );
  // The first test calls this itself to leave the page, and it runs once more when that test ends.
  const close = () => {
    opened.close();
    host.remove();
  };
  onTestFinished(close);
  // An event told before the page is connected could be missed.
  await expect.poll(opened.connected).toBe(true);
  const tell = (payload: FolderPayload) => {
    // A reply takes away the oldest entry without comparing ids, so tests have to reply in the
    // order in which they asked. The list changes before the event goes out, so a page that reads
    // it in between sees the same state.
    open = /\.replied$/.test(payload.type) ? open.slice(1) : [...open, payload];
    opened.emit({ directory: "/boulangerie", payload });
  };
  // `isWorking` is wrapped so that each call reads the variable anew; passing it on directly could
  // hand out the placeholder that always says false.
  return { ...opened, tell, close, isWorking: () => isWorking() };
}

/**
 * A locator looks the element up at each use, so it also serves after the prompt was taken out and
 * put back.
 */
const prompt = page.getByRole("textbox", { name: "Message" });
/** Presses count once there was time to read what is asked, from the frame that shows it. */
async function read() {
  // The pause is counted from a drawn frame, not from the event, since the dock may appear later
  // than the event was told.
  await new Promise(requestAnimationFrame);
  await pause(800);
}

/**
 * One question with a single choice and one with several, so both radios and check boxes are
 * covered.
 */
const questions = [
  {
    question: "D’où vient le virement ?",
    options: [{ label: "Un apport" }, { label: "Une vente" }],
  },
  {
    question: "Quelles factures sont payées ?",
    options: [{ label: "1043" }, { label: "0987" }],
    multiple: true,
  },
];
/**
 * Comes from the child session while the parent is on screen.
 */
const asked: FolderPayload = {
  type: "question.asked",
  properties: { id: "que", sessionID: child.id, questions },
};

// Answers the first question, leaves in the middle of the second, and opens a new page to find
// both answers again.
test("questions are answered by keyboard alone, and kept while one is elsewhere", async () => {
  const first = await openRegion();
  await expect.element(prompt).toBeVisible();
  first.tell(asked);
  // The dock takes the focus by itself, which is what lets the rest go without a pointer.
  await expect.element(page.getByRole("region", { name: /virement/ })).toHaveFocus();
  await expect.element(prompt).not.toBeInTheDocument();
  await read();

  // What was meant for the prompt chooses nothing.
  await userEvent.keyboard(" {Enter}");
  await expect.element(page.getByRole("radio", { name: "Un apport" })).not.toBeChecked();
  // Together these keys reach the choices, move from "Un apport" to "Une vente", choose it and go
  // on to the second question.
  await userEvent.keyboard("{Tab}{ArrowDown}{Enter}{Control>}{Enter}{/Control}");
  await expect.element(page.getByRole("checkbox", { name: "1043" })).toHaveFocus();
  // The space ticks 1043, End goes to the last choice, which is the own answer, and Enter opens
  // its field.
  await userEvent.keyboard(" {End}{Enter}");
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await userEvent.keyboard("La 1051 aussi{Escape}");
  first.close();

  // The items stored by the first page are handed to the second, and `undefined` keeps the default
  // sessions. Without the items the draft would be lost with the first page.
  const { tell, callsOf } = await openRegion({}, undefined, first.items);
  await expect.element(prompt).toBeVisible();
  tell(asked);
  await expect.element(page.getByRole("checkbox", { name: "1043" })).toBeChecked();
  await read();
  await userEvent.keyboard("{ArrowDown}");
  // The own answer now carries the typed words in its name.
  await expect.element(page.getByRole("checkbox", { name: /La 1051 aussi/ })).toHaveFocus();
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  // One list for each question, in the order asked, with the own words after the ready answers.
  await expect
    .poll(() => callsOf("question.reply"))
    .toEqual([{ requestID: "que", answers: [["Une vente"], ["1043", "La 1051 aussi"]] }]);

  // The dock goes away on the server's word that the question was answered, and the prompt comes
  // back.
  tell({ type: "question.replied", properties: { sessionID: child.id, requestID: "que" } });
  await expect.element(prompt).toBeVisible();
});

// The second press of the double click lands when the next question may already be shown. If it
// counted, that question would be passed over without its answer.
test("a double click goes on to the next question, and doesn't pass over it", async () => {
  const { tell, callsOf } = await openRegion();
  await expect.element(prompt).toBeVisible();
  tell({ ...asked, properties: { ...asked.properties, id: "que_1" } } as FolderPayload);
  await expect.element(page.getByRole("radio", { name: "Une vente" })).toBeVisible();
  await read();
  await userEvent.click(page.getByRole("radio", { name: "Une vente" }));
  await userEvent.dblClick(page.getByRole("button", { name: "Suivant" }));
  await userEvent.click(page.getByRole("checkbox", { name: "0987" }));
  await userEvent.click(page.getByRole("button", { name: "Envoyer" }));
  // "0987" in the second list proves that the second question was still there to be answered.
  await expect
    .poll(() => callsOf("question.reply"))
    .toEqual([{ requestID: "que_1", answers: [["Une vente"], ["0987"]] }]);
});

// Two presses of Escape with different effects: the first only closes the field, the second
// rejects the question.
test("Escape leaves the own answer first, and only then the question", async () => {
  const { tell, callsOf } = await openRegion();
  await expect.element(prompt).toBeVisible();
  tell({
    ...asked,
    properties: { ...asked.properties, id: "que_2", questions: questions.slice(0, 1) },
  } as FolderPayload);
  const own = page.getByRole("radio", { name: /Saisir votre propre réponse/ });
  await expect.element(own).toBeVisible();
  await read();
  await userEvent.click(own);
  await userEvent.keyboard("{Escape}");
  // The focus goes back to the choice that holds the field, so the next Escape is still heard by
  // the dock.
  await expect.element(own).toHaveFocus();
  expect(callsOf("question.reject")).toEqual([]);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => callsOf("question.reject")).toEqual([{ requestID: "que_2" }]);
});

// The first question has no choices, so its field is open and has the focus from the start.
test("what has no ready answers is written at once; Enter ends the words, and once more sends them", async () => {
  const { tell, callsOf } = await openRegion();
  await expect.element(prompt).toBeVisible();
  const open = [{ question: "Son adresse ?", options: [] }, questions[0]];
  tell({
    ...asked,
    properties: { ...asked.properties, id: "que_4", questions: open },
  } as FolderPayload);
  await expect.element(page.getByRole("textbox", { name: "Son adresse ?" })).toHaveFocus();
  await read();
  // Home puts "Au " in front of what was typed, which gives "Au 3 rue Haute". The first Enter ends
  // the words and the second goes on.
  await userEvent.keyboard("3 rue Haute{Home}Au {Enter}{Enter}");
  await expect.element(page.getByRole("radio", { name: "Un apport" })).toHaveFocus();
  // End and Enter open the own answer of the second question; the last Enter sends both answers.
  await userEvent.keyboard("{End}{Enter}Un prêt{Enter}{Enter}");
  await expect
    .poll(() => callsOf("question.reply"))
    .toEqual([{ requestID: "que_4", answers: [["Au 3 rue Haute"], ["Un prêt"]] }]);
});

// Covers the own answer beside ready ones: a click on its words edits them, and only its box takes
// them out.
test("own words are written on by a click, and taken back by their check box alone", async () => {
  let isDown = true;
  const { tell, callsOf } = await openRegion({
    "question.reply": () => {
      if (isDown) throw new Error("Disque plein");
      return null;
    },
  });
  await expect.element(prompt).toBeVisible();
  tell({
    ...asked,
    properties: { ...asked.properties, id: "que_3", questions: questions.slice(1) },
  } as FolderPayload);
  const own = page.getByRole("checkbox", { name: /Saisir votre propre réponse/ });
  const field = page.getByRole("textbox");
  // The boxes follow the choices, 1043, 0987 and then the own answer, so index 2 is the own one.
  const box = () => document.querySelectorAll(".tolvo-canon-checkbox-box")[2] as HTMLElement;
  await expect.element(own).toBeVisible();
  await read();
  await userEvent.click(own);
  await userEvent.keyboard("La 1051{Enter}");
  await userEvent.click(page.getByText("La 1051"));
  await expect.element(field).toHaveFocus();
  // Unticking keeps the words, and ticking again brings them back into the field.
  await userEvent.click(box());
  await expect.element(own).not.toBeChecked();
  await userEvent.click(box());
  await expect.element(field).toHaveValue("La 1051");
  // Choosing another answer leaves the own one ticked, as this question allows several.
  await userEvent.click(page.getByRole("checkbox", { name: "0987" }));
  await expect.element(own).toBeChecked();

  // Refused once: the keyboard is still where it was.
  const send = "{Control>}{Enter}{/Control}";
  await userEvent.keyboard(send);
  await expect.element(page.getByText(/Disque plein/)).toBeVisible();
  await expect.element(own).toHaveFocus();
  isDown = false;
  await userEvent.keyboard(send);
  // The refused call is counted too, so the one that succeeds is the second, at index 1.
  await expect.poll(() => callsOf("question.reply")).toHaveLength(2);
  expect(callsOf("question.reply")[1]).toMatchObject({ answers: [["0987", "La 1051"]] });
});

// The server fails the first answer; the request has to stay open so that it can be answered
// again.
test("a permission is given by keyboard, once, and again when the server failed", async () => {
  let isDown = true;
  const { tell, callsOf } = await openRegion({
    "permission.respond": () => {
      if (isDown) throw new Error("Base occupée");
      return null;
    },
  });
  await expect.element(prompt).toBeVisible();
  // `always` is left out, which still shows the button for good, so there are three buttons and
  // the one that allows once is the last.
  const properties = {
    id: "per",
    sessionID: "ses",
    permission: "bash",
    patterns: ["rm -r pieces"],
  };
  tell({ type: "permission.asked", properties });
  await expect.element(page.getByText("rm -r pieces")).toBeVisible();
  await read();
  // Keys that were meant for the prompt decide nothing.
  await userEvent.keyboard("{Enter} ");
  // The dock came up under the user's hands, so Enter and space typed then must not answer it.
  expect(callsOf("permission.respond")).toEqual([]);

  await userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}");
  await expect.element(page.getByText(/Base occupée/)).toBeVisible();
  isDown = false;
  // Pressed twice, and without a pointer: the notice may lie over it.
  const allow = page.getByRole("button", { name: "Autoriser une fois" }).element();
  // Both clicks happen in one go. The first marks the request as being answered and the second
  // finds that mark, so with the failed try there are two calls, not three.
  for (const _ of [1, 2]) (allow as HTMLButtonElement).click();
  await expect.poll(() => callsOf("permission.respond")).toHaveLength(2);
  expect(callsOf("permission.respond")[1]).toEqual({
    sessionID: "ses",
    permissionID: "per",
    response: "once",
  });
});

// Two requests wait in line, so the press for the first could hit the button of the second.
test("a command is allowed once it was read: to its end, and not by the press that allowed the last", async () => {
  const { tell, callsOf } = await openRegion();
  await expect.element(prompt).toBeVisible();
  const ask = (id: string, command: string) => {
    const properties = { id, sessionID: "ses", permission: "bash", patterns: [command] };
    tell({ type: "permission.asked", properties });
  };
  // 2,000 times eight signs make 16,000, enough for the list to scroll. The second line hides a
  // sign that turns the order of the text, which the dock has to spell out.
  ask("per_1", `echo${" bonjour".repeat(2_000)}\nrm -r \u202epieces`);
  ask("per_2", "echo fin");
  const allow = page.getByRole("button", { name: "Autoriser une fois" });
  // Held because the end of the command hasn't been in sight yet.
  await expect.element(allow).toBeDisabled();
  await read();
  const command = document.querySelector("code");
  // Brings the last line into view, which counts as having read to the end.
  command?.scrollIntoView({ block: "end" });
  await expect.element(allow).toBeEnabled();
  // biome-ignore lint/performance/useDomNodeTextContent: the line has to break on screen
  expect(command?.innerText).toMatch(/bonjour\nrm -r \\u\{202e\}pieces$/);

  await userEvent.click(allow);
  // Takes the first request away, and the second gets a dock of its own.
  tell({ type: "permission.replied", properties: { sessionID: "ses", requestID: "per_1" } });
  // From within the page: a press that comes late finds a command that was read.
  await vi.waitFor(() => expect(document.querySelector("code")?.textContent).toBe("echo fin"), {
    interval: 5,
  });
  // This press comes before the reading time of the new command is over, so the count stays at 1
  // on the next line.
  (allow.element() as HTMLButtonElement).click();
  expect(callsOf("permission.respond")).toHaveLength(1);
  await read();
  // The same button works once there was time to read, and the count goes to 2.
  await userEvent.click(allow);
  expect(callsOf("permission.respond")).toHaveLength(2);
});

// An empty `always` takes the button for good away; with a pattern in it the button is there, and
// the text says what it covers.
test("what is asked for each time can't be allowed for good", async () => {
  const { tell } = await openRegion();
  await expect.element(prompt).toBeVisible();
  const ask = (id: string, always: string[]) => {
    const patterns = ["/home/ana/.profile"];
    const properties = { id, sessionID: "ses", permission: "edit", patterns, always };
    tell({ type: "permission.asked", properties });
  };
  ask("per_4", []);
  await expect.element(page.getByRole("button", { name: "Autoriser une fois" })).toBeVisible();
  await expect
    .element(page.getByRole("button", { name: "Toujours autoriser" }))
    .not.toBeInTheDocument();
  // The first request has to be answered before the second can come up.
  tell({ type: "permission.replied", properties: { sessionID: "ses", requestID: "per_4" } });
  ask("per_5", ["/home/ana/*"]);
  await expect.element(page.getByText("vaut pour /home/ana/*")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Toujours autoriser" })).toBeVisible();
});

// Follows a plan from its arrival through done, left unfinished and a new turn, and checks when
// its dock is open.
test("a plan is shown while the agent works on it", async () => {
  // The plan comes before the page knows that the agent works.
  let tellStatus = () => {};
  // Holds back the answer about the session's status until the test lets it go, so the plan surely
  // arrives first. A plan cleared too early would never be shown.
  const statusTold = new Promise<void>((resolve) => {
    tellStatus = resolve;
  });
  const { tell, isWorking } = await openRegion({
    "session.status": () => statusTold.then(() => ({ ses: { type: "busy" } })),
  });
  // The first task is always done, so "pending" gives 1 of 2 and "completed" gives 2 of 2.
  const todos = (status: "pending" | "completed") => [
    { id: "1", content: "Lire les tickets", status: "completed" as const },
    { id: "2", content: "Calculer la TVA", status },
  ];
  tell({ type: "todo.updated", properties: { sessionID: "ses", todos: todos("pending") } });
  tellStatus();
  const head = page.getByRole("button", { name: "Tâches terminées : 1 sur 2" });
  await expect.element(head).toBeVisible();
  await userEvent.click(head);
  await expect.element(head).toHaveAttribute("aria-expanded", "false");
  // Undefined if the dock isn't in the page, so a height of 0 means that it is there but closed.
  const height = () => document.querySelector("[data-component=todo-dock]")?.clientHeight;
  // With nothing pending the dock closes, although the agent is still at work.
  tell({ type: "todo.updated", properties: { sessionID: "ses", todos: todos("completed") } });
  await expect.poll(height).toBe(0);

  // What was left of it doesn't come back with the next question.
  tell({ type: "todo.updated", properties: { sessionID: "ses", todos: todos("pending") } });
  await expect.poll(height).toBeGreaterThan(0);
  const become = (type: "idle" | "busy") =>
    tell({ type: "session.status", properties: { sessionID: "ses", status: { type } } });
  // Stopping with a task still pending makes the page empty the plan.
  become("idle");
  await expect.poll(height).toBe(0);
  become("busy");
  // Without this wait the check below could pass merely because the new turn isn't known yet.
  await expect.poll(isWorking).toBe(true);
  await expect.element(head).not.toBeInTheDocument();
});

test("a sub-agent’s session has a way back instead of a prompt", async () => {
  // The order matters: the first session is the one on screen, here the child.
  await openRegion({}, [child, madeSession()]);
  await expect
    .element(page.getByRole("button", { name: "Retour à la session maître" }))
    .toBeVisible();
  await expect.element(prompt).not.toBeInTheDocument();
});
