import type { ParentProps } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import "../../kit/styles/base.css";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { ReviewArea } from "../review/review-area";
import { openDesk } from "../testing/open-desk";

const Area = (props: ParentProps) => (
  <>
    <ReviewArea />
    {props.children}
  </>
);

test("where it is switched on, the agent's work is shown again step by step", async () => {
  localStorage.setItem("tolvo.agentActivity.enabled", " On ");
  onTestFinished(() => localStorage.removeItem("tolvo.agentActivity.enabled"));
  const { messages } = madeConversation(2, 0, "ses_1");
  const answer = messages.find(({ role }) => role === "assistant");
  const call = (id: string, presentation: object) => ({
    id,
    messageID: answer?.id,
    sessionID: "ses_1",
    type: "tool",
    tool: id,
    toolCallId: id,
    state: {
      status: "completed",
      input: {},
      output: "",
      time: { start: 1, end: 2 },
      metadata: { presentation },
    },
  });
  const item = { key: "document_action:IMPORT:doc_1", label: "Pièce importée", detail: "Taxi" };
  const parts = [
    call("prt_1", {
      _correlation_id: "act_1",
      _tolvo_activity: [{ domain: "documents", label: "Documents", items: [item] }],
    }),
    call("prt_2", { action: "open_declarations", form_code: "CA3" }),
  ];
  await openDesk("ses_1", {
    screens: Area,
    answers: {
      "session.messages": () =>
        messages.map((info) => ({ info, parts: info === answer ? parts : [] })),
    },
  });
  const log = page.getByRole("region", { name: "Journal de l'agent" });
  await expect.element(log.getByText("Déclarations · CA3")).toBeVisible();
  await log.getByRole("button", { name: "Étape précédente" }).click();
  await expect.element(log.getByText("Pièce importée · Taxi")).toBeVisible();
  await expect.element(log.getByText("Replay")).toBeVisible();
  await log.getByRole("button", { name: "Passer en direct" }).click();
  await expect.element(log.getByText("En direct")).toBeVisible();
});
