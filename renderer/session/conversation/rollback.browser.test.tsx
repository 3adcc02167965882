import { expect, onTestFinished, test, vi } from "vitest";
import { buildRequestParts } from "../../composer/request/request-parts";
import { madeSession } from "../../composer/testing/open-composer";
import { usePrompt } from "../../state/prompt/context";
import { withKey } from "../../state/prompt/context-items";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { openDesk } from "../testing/open-desk";

test("a question comes back with its answer, also when the conversation was summed up meanwhile", async () => {
  const { messages, part, questions } = madeConversation(6, 0, "ses_1");
  const [, question, summary] = questions.map(({ id }) => id);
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

  void rollback.rollBack("ses_1", question ?? "");
  expect(rollback.rolledBack()).toMatchObject([{ id: question }]);
  await vi.waitFor(() => expect(rollback.isRunning()).toBe(false));
  await rollback.restore(question ?? "");
  expect(callsOf("session.unrevert")).toHaveLength(1);
});

test("a message that is taken back brings its comments, which go again with it", async () => {
  const { messages, part, questions } = madeConversation(2, 0, "ses_1");
  const [{ id: question } = { id: "" }] = questions;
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
  part[question] = requestParts.map((written) => ({ ...written, ...place }));
  const prompts: ReturnType<typeof usePrompt>[] = [];
  const { state, close } = await openDesk("ses_1", {
    screens: (props) => {
      prompts.push(usePrompt());
      return props.children;
    },
    answers: {
      "session.messages": () => messages.map((info) => ({ info, parts: part[info.id] ?? [] })),
      "session.revert": ({ messageID }) => madeSession({ revert: { messageID: `${messageID}` } }),
      "session.unrevert": () => madeSession(),
    },
  });
  onTestFinished(close);
  const { shown, rollback } = state;
  await vi.waitFor(() => expect(shown.lastUserMessage()).toBeDefined());
  const comments = () => prompts[0]?.context.items().map(({ path, comment }) => [path, comment]);

  await rollback.rollBack("ses_1", question);
  expect(comments()).toEqual([["banque.csv", "En double ?"]]);
  await rollback.restore(question);
  expect(comments()).toEqual([]);
});
