import { expect, onTestFinished, test, vi } from "vitest";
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
