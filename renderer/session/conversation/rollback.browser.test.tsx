/*
 * Checks that messages which are rolled back return to the editor with their comments, and leave
 * it again when they are restored, without loss of what was typed since. The desk runs against
 * answers given here for the server. A screen inside it calls the hooks, which need its contexts,
 * and hands their results out, so that the draft and the comments can be read from outside.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { buildRequestParts } from "../../composer/request/request-parts";
import { madeSession } from "../../composer/testing/open-composer";
import { useComments } from "../../state/comments/context";
import { usePrompt } from "../../state/prompt/context";
import { withKey } from "../../state/prompt/context-items";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { useSessionDesk } from "../desk";
import { openDesk } from "../testing/open-desk";
import { useFork } from "./fork";

type Prompt = ReturnType<typeof usePrompt>;
type Comments = ReturnType<typeof useComments>;

test("a question comes back with its answer, also when the conversation was summed up meanwhile", async () => {
  const { messages, part, questions } = madeConversation(6, 0, "ses_1");
  const [, question, summary] = questions.map(({ id }) => id);
  // A summary is a user message with a compaction part. It isn't one that the user wrote, so the
  // question before it counts as the last.
  part[summary ?? ""] = [
    { id: "prt", messageID: summary ?? "", sessionID: "ses_1", type: "compaction" },
  ];
  const { state, callsOf, close } = await openDesk("ses_1", {
    answers: {
      "session.messages": () => messages.map((info) => ({ info, parts: part[info.id] ?? [] })),
    },
  });
  onTestFinished(close);
  const { shown, rollback } = state;
  await vi.waitFor(() =>
    expect([shown.info()?.id, shown.lastUserMessage()?.id]).toEqual(["ses_1", question]),
  );

  // Not awaited: the marker is set before the first request, so the next line already sees the
  // question as rolled back, without the summary that follows it.
  void rollback.rollBack("ses_1", question ?? "");
  expect(rollback.rolledBack()).toMatchObject([{ id: question }]);
  // While one move runs, another returns without doing anything, so restore has to wait for this.
  await vi.waitFor(() => expect(rollback.isRunning()).toBe(false));
  await rollback.restore(question ?? "");
  // No written message follows the question, so restore lifts the whole rollback instead of moving
  // the marker on.
  expect(callsOf("session.unrevert")).toHaveLength(1);
});

test("what the agent hadn't begun to answer when it was stopped comes back, before what was typed since", async () => {
  const { messages, part, questions } = madeConversation(4, 0, "ses_1");
  const [, asked] = questions.map(({ id }) => id);
  const uses: Prompt[] = [];
  const { state, callsOf, close } = await openDesk("ses_1", {
    screens: (props) => {
      uses.push(usePrompt());
      return props.children;
    },
    answers: {
      "session.messages": () =>
        messages.slice(0, -1).map((info) => ({ info, parts: part[info.id] ?? [] })),
      "session.revert": ({ messageID }) => madeSession({ revert: { messageID: `${messageID}` } }),
      "session.unrevert": () => madeSession(),
    },
  });
  onTestFinished(close);
  const { shown, rollback } = state;
  await vi.waitFor(() => expect(shown.lastUserMessage()?.id).toBe(asked));
  const [prompt] = uses;
  prompt?.set([{ type: "text", content: "Et le loyer", start: 0, end: 11 }]);

  // The question's id comes after that of the last answer, so it is taken back and joined with the
  // draft, a blank line between them.
  await rollback.takeBackUnanswered();
  expect(callsOf("session.revert")).toMatchObject([{ messageID: asked }]);
  const written = part[asked ?? ""]?.map((each) => (each.type === "text" ? each.text : ""));
  expect(prompt?.current()).toMatchObject([{ content: `${written}\n\nEt le loyer` }]);
  // Nothing unanswered is left by now, so the server isn't asked again.
  await rollback.takeBackUnanswered();
  expect(callsOf("session.revert")).toHaveLength(1);
  await rollback.restore(asked ?? "");
  // The draft begins with the returned message, so only what stands behind it is kept.
  expect(prompt?.current()).toMatchObject([{ content: "Et le loyer" }]);
  await rollback.rollBack("ses_1", asked ?? "");
  expect(prompt?.current()).toMatchObject([{ content: `${written}\n\nEt le loyer` }]);

  // Here a dropped file follows after a single line break, and a picture after it. Both were added
  // since and must stay when the message leaves.
  const typed = `${written}\n[Fichier déposé : /d/a.pdf]`;
  const picture = { type: "image", id: "p", filename: "p.png", mime: "image/png", dataUrl: "" };
  prompt?.set([{ type: "text", content: typed, start: 0, end: typed.length }, picture as never]);
  await rollback.restore(asked ?? "");
  expect(prompt?.current()).toMatchObject([{ content: "[Fichier déposé : /d/a.pdf]" }, picture]);
  await rollback.rollBack("ses_1", asked ?? "");
  // The draft no longer begins with the message, so there is nothing to take off and all of it
  // stays.
  prompt?.set([{ type: "text", content: "Autre chose", start: 0, end: 11 }]);
  await rollback.restore(asked ?? "");
  expect(prompt?.current()).toMatchObject([{ content: "Autre chose" }]);
});

/** A conversation whose only question came with a comment on two lines of a file. */
async function openCommented() {
  const { messages, part, questions } = madeConversation(2, 0, "ses_1");
  const [{ id: question } = { id: "" }] = questions;
  // The parts are built by the composer's own code, so the comment is read back from the form in
  // which it is really sent.
  const { requestParts } = buildRequestParts({
    prompt: [{ type: "text", content: "Regarde", start: 0, end: 7 }],
    context: [
      withKey({
        type: "file",
        path: "banque.csv",
        selection: { startLine: 2, startChar: 0, endLine: 3, endChar: 0 },
        comment: "En double ?",
      }),
    ],
    sessionID: "ses_1",
    messageID: question,
    sessionDirectory: "/books",
  });
  const place = { sessionID: "ses_1", messageID: question };
  // The message and the session are written onto the parts, as they are on those that the server
  // returns.
  part[question] = requestParts.map((written) => ({ ...written, ...place }));
  const uses: { prompt: Prompt; comments: Comments; fork(): void }[] = [];
  const { state, close } = await openDesk("ses_1", {
    screens: (props) => {
      const fork = useFork(useSessionDesk().shown, () => {});
      uses.push({ prompt: usePrompt(), comments: useComments(), fork });
      return props.children;
    },
    answers: {
      "session.messages": () => messages.map((info) => ({ info, parts: part[info.id] ?? [] })),
      "session.revert": ({ messageID }) => madeSession({ revert: { messageID: `${messageID}` } }),
      "session.unrevert": () => madeSession(),
      "session.fork": () => madeSession({ id: "ses_2" }),
    },
  });
  onTestFinished(close);
  await vi.waitFor(() => expect(state.shown.lastUserMessage()).toBeDefined());
  const [use] = uses;
  if (!use) throw new Error("no screen");
  const { prompt, comments, fork } = use;
  return {
    question,
    fork,
    rollback: state.rollback,
    // Both read when they are called, so after a fork they tell of the session that the page has
    // moved to.
    inPrompt: () => prompt.context.items().map(({ path, comment }) => [path, comment]),
    inFile: () => comments.list("banque.csv").map(({ selection, comment }) => [selection, comment]),
  };
}

/**
 * The selection from startLine 2 to endLine 3 stands beside the file as start 2 and end 3.
 */
const said = {
  inPrompt: [["banque.csv", "En double ?"]],
  inFile: [[{ start: 2, end: 3 }, "En double ?"]],
};

test("a message that is taken back brings its comments, which go again with it", async () => {
  const { question, rollback, inPrompt, inFile } = await openCommented();
  await rollback.rollBack("ses_1", question);
  expect({ inPrompt: inPrompt(), inFile: inFile() }).toEqual(said);
  await rollback.restore(question);
  // With no later message to go back to, nothing replaces the comments that leave.
  expect({ inPrompt: inPrompt(), inFile: inFile() }).toEqual({ inPrompt: [], inFile: [] });
});

test("a second conversation that begins at a message has its comments, also in their files", async () => {
  const { fork, inPrompt, inFile } = await openCommented();
  fork();
  await page.getByRole("dialog").getByText("Regarde").click();
  // The first session never had this draft: the comments can only be seen once the new session is
  // filled and shown.
  await vi.waitFor(() => expect({ inPrompt: inPrompt(), inFile: inFile() }).toEqual(said));
});
