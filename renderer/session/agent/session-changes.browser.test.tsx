/*
 * Opens a desk on made-up server answers and reads the list of changes from the page. The changes
 * reach it by two ways, as parts of the loaded messages and from "session.changes", and must come
 * out as one list.
 */
import type { ParentProps } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import type { ToolPart } from "../../../platform/agent-server/client";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { useSessionDesk } from "../desk";
import { openDesk } from "../testing/open-desk";
import { createSessionChanges } from "./session-changes";

/**
 * Stands in the desk as its screen, since `useSessionDesk` needs the context around it. The tools
 * are written as one joined text, so that their order can be checked as well.
 */
function Changes(props: ParentProps) {
  const { shown, calls } = useSessionDesk();
  const changes = createSessionChanges(shown, calls);
  return (
    <>
      <output>
        {changes()
          .map(({ tool }) => tool)
          .join(", ")}
      </output>
      {props.children}
    </>
  );
}

test.each([
  ["changes of messages that aren't loaded are listed too, and none twice", "9", "fiscal_action"],
  ["what a sub-agent changed is listed once it has ended", "", "task"],
])("%s", async (_, cursor, tool) => {
  const { messages } = madeConversation(2, 0, "ses_1");
  const [question, answer] = messages;
  // The tool's name serves as id, so two calls made with the same arguments pass for the same
  // part.
  const call = (tool: string, messageID = answer?.id ?? ""): ToolPart => ({
    id: tool,
    messageID,
    sessionID: "ses_1",
    type: "tool",
    tool,
    toolCallId: tool,
    state: { status: "completed", input: {}, output: "", metadata: {}, time: { start: 1, end: 2 } },
  });
  const loaded = messages.map((info) => ({
    info,
    parts: info === answer ? [call(tool)] : [],
  }));
  const parentID = question?.id;
  // The second change is the very call that the loaded answer carries; the first belongs to
  // "msg_1", which no loaded part names.
  const { close } = await openDesk("ses_1", {
    screens: Changes,
    answers: {
      "session.messages": () => Response.json(loaded, { headers: { "x-next-cursor": cursor } }),
      "session.changes": () => [
        { parentID: "msg_0", part: call("document_action", "msg_1") },
        { parentID, part: call(tool) },
      ],
    },
  });
  onTestFinished(close);
  // The change known only from the server's list comes before the loaded one.
  await expect.element(page.getByText(`document_action, ${tool}`)).toBeVisible();
});
