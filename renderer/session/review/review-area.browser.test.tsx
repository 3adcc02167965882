import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import "../../kit/styles/base.css";
import { recordOf, textOf } from "../../foundation/values";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { openDesk } from "../testing/open-desk";
import { ReviewArea } from "./review-area";

const Area = (props: ParentProps) => (
  <>
    <ReviewArea />
    {props.children}
  </>
);

test("what the agent did is taken back from its last action on, until the books refuse", async () => {
  const { messages } = madeConversation(2, 0, "ses_1");
  const answer = messages.find(({ role }) => role === "assistant");
  const call = (action: string, _correlation_id: string, label: string, detail: string) => ({
    ...{ id: _correlation_id, messageID: answer?.id, sessionID: "ses_1", type: "tool" },
    ...{ tool: "document_action", toolCallId: _correlation_id },
    state: {
      ...{ status: "completed", input: {}, output: "", time: { start: 1, end: 2 } },
      metadata: {
        presentation: {
          _correlation_id,
          _tolvo_activity: [
            {
              ...{ domain: "documents", label: "Documents" },
              items: [
                {
                  key: `document_action:${action}:doc_1`,
                  label,
                  detail,
                  target: "document://doc_1",
                },
              ],
            },
          ],
        },
      },
    },
  });
  const parts = [
    call("IMPORT", "act_1", "Pièce importée", "Facture fournisseur"),
    call("ANNOTATE", "act_2", "Pièce annotée", "Forfait mobile · 36,00 €"),
  ];
  const undone: string[] = [];
  let isFinal = true;
  const { callsOf } = await openDesk("ses_1", {
    screens: Area,
    answers: {
      "session.messages": () =>
        messages.map((info) => ({ info, parts: info === answer ? parts : [] })),
      "/database/mcp-call": ({ tool, args }) => {
        if (tool === "query") return { columns: ["id"], rows: undone.map((id) => ({ id })) };
        if (tool !== "undo_action") return { contexts: [] };
        const id = textOf(recordOf(recordOf(args).params).correlation_id);
        if (id === "act_1" && isFinal) return { status: "ERROR", error: "Pièce déjà rapprochée." };
        undone.push(id);
        return { status: "OK" };
      },
    },
  });
  await page.getByRole("tab", { name: "Activité" }).click();
  const undo = page.getByRole("button", { name: "Annuler : Forfait mobile" });
  await undo.click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("Pièce déjà rapprochée.");
  expect(undone).toEqual(["act_2"]);

  isFinal = false;
  await undo.click();
  await expect.element(page.getByText("Annulée")).toBeVisible();
  const undos = callsOf("/database/mcp-call").filter(({ tool }) => tool === "undo_action");
  expect(undos).toHaveLength(3);
});
