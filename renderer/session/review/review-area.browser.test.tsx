/*
 * Takes the agent's actions back through the review area in a browser, against made-up books that
 * approve one action and at first refuse another. One message carries three calls on two
 * documents; the fake books remember what was undone and report it when queried, so the list is
 * redrawn from their answers. The test goes from the action that can't be undone, through a
 * partial undo, to a complete one.
 */
import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import "../../kit/styles/base.css";
import { recordOf, textOf } from "../../foundation/values";
import { keepLostFocus } from "../../layout/lost-focus";
import { madeConversation } from "../../timeline/testing/made-conversation";
import { openDesk } from "../testing/open-desk";
import { ReviewArea } from "./review-area";

/**
 * The main element carries keepLostFocus because the last check is about where focus goes once the
 * pressed button is gone.
 */
const Area = (props: ParentProps) => (
  <>
    <main ref={keepLostFocus}>
      <ReviewArea />
    </main>
    {props.children}
  </>
);

test("what the agent did is taken back from its last action on, until the books refuse", async () => {
  const { messages } = madeConversation(2, 0, "ses_1");
  const answer = messages.find(({ role }) => role === "assistant");
  // Twelve hours in milliseconds, so noon UTC on 1 January 1970; three times that is noon on the
  // 2nd. Midday keeps the date the same in time zones less than twelve hours away.
  const noon = 43_200_000;
  const tomorrow = noon * 3;
  // One correlation id serves as part id, call id and the key by which the action is undone. Calls
  // on doc_2 end a day later, which puts them under another date in the list.
  const call = (
    action: string,
    _correlation_id: string,
    label: string,
    detail: string,
    id = "doc_1",
  ) => ({
    id: _correlation_id,
    messageID: answer?.id,
    sessionID: "ses_1",
    type: "tool",
    tool: "document_action",
    toolCallId: _correlation_id,
    state: {
      status: "completed",
      input: {},
      output: "",
      time: { start: 1, end: id === "doc_2" ? tomorrow : noon },
      metadata: {
        presentation: {
          _correlation_id,
          _tolvo_activity: [
            {
              domain: "documents",
              label: "Documents",
              items: [
                {
                  key: `document_action:${action}:${id}`,
                  label,
                  detail,
                  target: `document://${id}`,
                },
              ],
            },
          ],
        },
      },
    },
  });
  // The first two actions are on the same document, doc_1, so the import can't be undone without
  // the annotation made after it. The third stands alone on doc_2.
  const parts = [
    call("IMPORT", "act_1", "Pièce importée", "Facture fournisseur"),
    call("ANNOTATE", "act_2", "Pièce annotée", "Forfait mobile · 36,00 €"),
    call("RESOLVE_BLOCKING", "act_3", "Pièce modifiée", "Loyer · 800,00 €", "doc_2"),
  ];
  const undone: string[] = [];
  let isFinal = true;
  const { callsOf } = await openDesk("ses_1", {
    screens: Area,
    answers: {
      "session.messages": () =>
        messages.map((info) => ({ info, parts: info === answer ? parts : [] })),
      "/database/mcp-call": ({ tool, args }) => {
        // Two questions share this tool. The one whose SQL names act_3 learns that it is approved;
        // the other gets the ids undone so far.
        if (tool === "query") {
          const asksWhatStands = textOf(recordOf(args).sql).includes("act_3");
          const approved = { id: "act_3", kind: "approved", by: "act_3", title: "" };
          return {
            columns: ["id"],
            rows: asksWhatStands ? [approved] : undone.map((id) => ({ id })),
          };
        }
        if (tool !== "undo_action") return { contexts: [] };
        const id = textOf(recordOf(recordOf(args).params).correlation_id);
        // A refusal returns before the id is noted, so a later query does not report act_1 as
        // undone.
        if (id === "act_1" && isFinal) return { status: "ERROR", error: "Pièce déjà rapprochée." };
        undone.push(id);
        return { status: "OK" };
      },
    },
  });
  await page.getByRole("tab", { name: "Activité" }).click();
  await expect.element(page.getByText("Autres activités du 02/01/1970")).toBeVisible();
  // Approval has made this action final: the details say so, and no undo button is offered.
  await page.getByRole("button", { name: "Détails : Loyer" }).click();
  await expect.element(page.getByText("elle ne s’annule plus")).toBeVisible();
  expect(page.getByRole("button", { name: "Annuler : Loyer" }).query()).toBeNull();

  // Goes backwards from the last action: act_2 is undone, then act_1 is refused. That is why the
  // message speaks of a part, and why act_2 alone is noted.
  await page.getByRole("button", { name: "Annuler : Forfait mobile" }).click();
  await expect
    .element(page.getByRole("alert"))
    .toHaveTextContent(/^Annulée en partie.* Pièce déjà rapprochée\.$/);
  expect(undone).toEqual(["act_2"]);

  // Its name went with what was read.
  isFinal = false;
  await page.getByRole("button", { name: "Annuler : Facture fournisseur" }).click();
  await expect.element(page.getByText("Annulée")).toBeVisible();
  // Three requests in all: act_2, act_1 refused, act_1 again. The action already undone was not
  // asked for a second time.
  const undos = callsOf("/database/mcp-call").filter(({ tool }) => tool === "undo_action");
  expect(undos).toHaveLength(3);
  // The button went with what it took back.
  await expect.element(page.getByRole("button", { name: "Forfait mobile" })).toHaveFocus();
});
