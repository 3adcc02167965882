/*
 * Mounts messages, their parts and groups of tool calls within a session and checks what a reader
 * sees and what a click sets off. Parts come from small builders that fill in what a test doesn't
 * care about. State that lies outside a part, such as its siblings or text still arriving, is
 * handed to the session's store, and tests change it there to see the mounted view follow.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type {
  AssistantMessage,
  Part as PartInfo,
  ToolState,
  UserMessage,
} from "../../platform/agent-server/client";
import { listen } from "../foundation/window-events";
import { ContextToolGroup, TolvoMcpToolGroup } from "./grouping/tool-groups";
import { Part } from "./parts/part";
import { showInSession } from "./testing/in-session";
import { Message } from "./user-message/message";

const question: UserMessage = {
  id: "msg_q",
  sessionID: "ses",
  role: "user",
  agent: "comptable",
  time: { created: new Date(2026, 10, 3, 14, 5).getTime() },
  model: { providerID: "anthropic", modelID: "sonnet" },
};

/**
 * Completed after 59.5 seconds, which the copy bar rounds to "1m 0s" rather than showing 60
 * seconds.
 */
const answer: AssistantMessage = {
  id: "msg_a",
  sessionID: "ses",
  role: "assistant",
  parentID: question.id,
  agent: "comptable",
  providerID: "anthropic",
  modelID: "inconnu",
  time: { created: 0, completed: 59_500 },
  cost: 0,
  tokens: { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } },
};

const place = { messageID: answer.id, sessionID: "ses" };
const text = (id: string, content: string): PartInfo => ({
  ...place,
  id,
  type: "text",
  text: content,
});

/**
 * A completed call unless `state` says otherwise, as its fields are spread last. The cast is
 * needed because the mix need not fit any one kind of state. The tool's name serves as id, so two
 * calls of one tool share it.
 */
const call = (tool: string, state: Partial<ToolState> = {}) => ({
  ...place,
  id: tool,
  type: "tool" as const,
  tool,
  toolCallId: tool,
  state: {
    status: "completed",
    input: {},
    output: "",
    metadata: {},
    time: { start: 0, end: 1 },
    ...state,
  } as ToolState,
});

const failed = (tool: string, error: string) => call(tool, { status: "error", error });

test("a prompt shows its files, its words and who was asked; going back happens once", async () => {
  // Stays pending for 50 ms, so that the second click falls while the first is still at work and
  // must be ignored.
  const revert = vi.fn(() => new Promise((done) => setTimeout(done, 50)));
  const { host } = showInSession(() => (
    <Message
      message={question}
      actions={{ revert }}
      parts={[
        {
          ...place,
          id: "1",
          type: "file",
          mime: "image/png",
          url: "data:image/png;base64,",
          filename: "a.png",
        },
        { ...place, id: "2", type: "file", mime: "text/plain", url: "file:///b.csv" },
        { ...place, id: "3", type: "text", text: "(note)", synthetic: true },
        text("4", "Prépare la TVA"),
      ]}
    />
  ));
  // The synthetic note is part of the message but not of what the user wrote, so it is left out.
  expect(host.querySelector("[data-slot=user-message-text]")?.textContent).toBe("Prépare la TVA");
  await expect
    .poll(() => host.querySelector("[data-slot=user-message-meta]")?.textContent)
    .toMatch(/^Comptable\u00a0·\u00a0Claude Sonnet\u00a0·\u00a02:05\sPM$/);
  const back = host.querySelector<HTMLElement>("[aria-label='Revert message']");
  back?.click();
  back?.click();
  expect(revert).toHaveBeenCalledExactlyOnceWith({ sessionID: "ses", messageID: question.id });

  host.querySelector<HTMLElement>("[data-slot=user-message-image]")?.click();
  await vi.waitFor(() =>
    expect(document.querySelector("[data-slot=image-preview-image]")?.getAttribute("alt")).toBe(
      "a.png",
    ),
  );
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() =>
    expect(document.querySelector("[data-component=image-preview]")).toBeNull(),
  );
});

test("a dropped file opens by a click", () => {
  const opened: string[] = [];
  onTestFinished(listen("openfile", ({ path }) => opened.push(path)));
  // The button's title goes without the folder and the number before the name, but the event has
  // to carry the full path.
  const path = "/books/.chat-drops/1798016523204-Ticket.pdf";
  const { host } = showInSession(() => (
    <Message message={question} parts={[text("a", `[Fichier déposé : ${path}]`)]} />
  ));
  host.querySelector<HTMLElement>("button[title='Ticket.pdf']")?.click();
  expect(opened).toEqual([path]);
});

// `null` and `undefined` differ: `null` asks for no bar at all, while `undefined` leaves the
// choice to the view, which takes the last part with words and so passes over the one that holds a
// single space.
test.each([
  ["the chosen part", "b", [text("a", "Un"), text("b", "Deux")], "b"],
  ["no part while the turn works", null, [text("b", "Deux")], undefined],
  ["the last with words", undefined, [text("b", "Deux"), text("c", " ")], "b"],
])("the copy bar stands under %s", async (_, chosen, parts, expected) => {
  const { host } = showInSession(
    () =>
      parts.map((part) => <Part part={part} message={answer} showAssistantCopyPartID={chosen} />),
    { part: { [answer.id]: parts } },
  );
  const bar = host.querySelector("[data-slot=text-part-copy]");
  // Without an expected part this compares with `undefined`, which is what a missing bar gives.
  await expect.poll(() => bar?.textContent).toBe(expected && "Comptable · inconnu · 1m 0s");
  expect(bar?.parentElement?.textContent?.startsWith("Deux") ?? false).toBe(expected === "b");
});

test("before a question, a table that the agent has finished shows its last row too", async () => {
  const table = "| Facture |\n|---|\n| FA-1 |\n| FA-12 |\n";
  const part: PartInfo = {
    ...place,
    id: "a",
    type: "text",
    text: table,
    time: { start: 0, end: 1 },
  };
  // The message has no end yet but the part has one, and the part's own end decides: its last row
  // is complete and need not be held back as one that may still grow.
  const working = { ...answer, time: { created: 0 } };
  const { host } = showInSession(() => <Part part={part} message={working} />, {
    part: { [answer.id]: [part] },
  });
  await expect.poll(() => host.querySelectorAll("tbody tr").length).toBe(2);
});

test("text on its way stands before the part's own, and its view stays when the answer ends", () => {
  // The part itself is empty, so the words can only come from the store's text on its way.
  const part = text("a", "");
  const { host, setStore } = showInSession(() => <Part part={part} message={answer} />, {
    part_text_accum_delta: { a: "Je **lis**" },
  });
  const word = host.querySelector("strong");
  setStore("part_text_accum_delta", "a", "Je **lis** la pièce");
  expect(host.querySelector("p")?.textContent).toBe("Je lis la pièce");
  // The source of the block has changed, yet the same element must stand there: the paragraph is
  // adjusted, not replaced.
  expect(host.querySelector("strong")).toBe(word);
});

// The expected text is all that the host contains, run together. A running question says nothing,
// an error is told up to its colon, and for an unknown tool the query comes first without its
// name, then the plain values as `name=value`, while the object is left out.
test.each([
  [call("question", { status: "running" }), ""],
  [failed("question", "The user dismissed this question"), "Questions dismissed"],
  [failed("propose_blocker_resolution", "dismissed without a decision"), "Proposition ignorée"],
  [failed("fiscal_action", "Période close: octobre"), "fiscal_actionPériode close"],
  [call("bash", { input: { command: "ls", description: "Liste" } }), "ShellShellListe"],
  [
    call("autre", { input: { deep: true, query: "q", list: {}, a: 1 } }),
    "Called `autre`Called `autre`qdeep=truea=1",
  ],
])("a call is told in a line: %#", (part, told) => {
  const { host } = showInSession(() => <Part part={part} message={answer} />);
  expect(host.textContent).toBe(told);
});

test("a card opens when its call is done, unless its owner decides otherwise", () => {
  const asked: boolean[] = [];
  const part = call("bash", { input: { command: "ls" }, output: "\u001b[31ma\u001b[0m\r\nb" });
  // Three cards for one click each: the first looks after itself, the second is held shut by
  // `toolOpen`, the third is still running.
  const { host } = showInSession(() => [
    <Part part={part} message={answer} />,
    <Part
      part={part}
      message={answer}
      toolOpen={false}
      onToolOpenChange={(open) => asked.push(open)}
    />,
    <Part
      part={{ ...part, state: { status: "running", input: {}, time: { start: 0 } } }}
      message={answer}
    />,
  ]);
  for (const trigger of host.querySelectorAll<HTMLElement>("[data-slot=collapsible-trigger]"))
    trigger.click();
  // Only the first card has opened. Colour codes are gone from its output, and the Windows line
  // end has become a plain one.
  expect([...host.querySelectorAll("pre")].map(({ textContent }) => textContent)).toEqual([
    "$ ls\n\na\nb",
  ]);
  // The card that is held shut still reports the wish to open, so that its owner can act on it.
  expect(asked).toEqual([true]);
});

test("answers to a question stand open until somebody closes them", () => {
  const asked = vi.fn();
  const part = call("question", {
    input: { questions: [{ question: "Quel compte ?" }, { question: "Quand ?" }] },
    metadata: { answers: [["606", "607"], []] },
  });
  const { host } = showInSession(() => (
    <Part part={part} message={answer} onToolOpenChange={asked} />
  ));
  const shown = () => host.querySelector("dl")?.textContent;
  // Read before any click, so the card must be open from the start. The empty list of the second
  // question counts as no answer.
  expect(shown()).toBe("Quel compte ?606, 607Quand ?(no answer)");
  host.querySelector<HTMLElement>("[data-slot=collapsible-trigger]")?.click();
  expect(asked).toHaveBeenCalledExactlyOnceWith(false);
});

test("a task in the background works until its end is reported, and leads to its session", async () => {
  // The call itself is completed, since it only started the task. That the task goes on shows in
  // `background` and the running state in the output.
  const task = call("task", {
    input: { description: "Lecture", subagent_type: "doc-annotator" },
    metadata: { sessionId: "child", background: true },
    output: '<task id="child" state="running">',
  });
  const { host, setStore, navigated } = showInSession(() => <Part part={task} message={answer} />, {
    message: { ses: [answer] },
    part: { [answer.id]: [] },
  });
  const spinner = () => host.querySelector("[data-component=tolvo-spinner-tetris]");
  expect(host.textContent).toBe("Doc-annotatorLecture (background)");
  expect(spinner()).not.toBeNull();
  // The end comes as text in another part of the session, tied to the call by the task's id.
  setStore("part", answer.id, [text("end", '<task id="child" state="completed"></task>')]);
  expect(spinner()).toBeNull();
  // Whoever reads that all pieces were taken in must see which one wasn't.
  setStore("part", answer.id, [text("end", '<task id="child" state="error"></task>')]);
  expect(host.textContent).toBe("Doc-annotatorLecture (background)Failed");
  host.querySelector("a")?.click();
  // The link leads to the session named in the call's metadata.
  expect(navigated).toEqual(["child"]);
});

test("runs of calls are counted and open to a line for each", () => {
  const read = (filePath: string) => call("read", { input: { filePath, limit: 20 } });
  const { host } = showInSession(() => [
    <ContextToolGroup
      parts={[
        read("/acme/a.csv"),
        call("grep", { input: { path: "/acme/notes/x", pattern: "four" } }),
      ]}
    />,
    <TolvoMcpToolGroup
      parts={[
        call("document_action", { metadata: { presentation: { label: " Facture enregistrée " } } }),
        call("mcp-autre_period_action"),
      ]}
    />,
  ]);
  expect(host.querySelector("[data-slot=tool-group-count]")?.textContent).toMatch(/read,.*search/);
  for (const trigger of host.querySelectorAll<HTMLElement>("[data-slot=collapsible-trigger]"))
    trigger.click();
  const lines = [...host.querySelectorAll("[data-slot=basic-tool-tool-info-main]")];
  // Pieces with a label are read by it, others by their text.
  expect(
    lines.map((line) =>
      [...line.children].map(
        (piece) => piece.querySelector("[aria-label]")?.ariaLabel ?? piece.textContent,
      ),
    ),
  ).toEqual([
    ["Read", "a.csv", "limit=20"],
    ["Grep", "/notes/", "pattern=four"],
    ["Facture enregistrée"],
    ["period action"],
  ]);
});
