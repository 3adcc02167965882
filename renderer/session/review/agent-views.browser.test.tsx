import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { ToolPart } from "../../../platform/agent-server/client";
import { FileComponentProvider } from "../../foundation/file-component";
import "../../kit/styles/base.css";
import { madePiece } from "../testing/made-piece";
import { openDesk } from "../testing/open-desk";
import { AgentViews } from "./agent-views";

const model = { providerID: "atelier", modelID: "lecteur" };
const place = { sessionID: "ses_1", agent: "comptable", time: { created: 0, completed: 1 } };
const question = { ...place, id: "msg_1", role: "user", model };
const answer = { ...place, ...model, id: "msg_2", role: "assistant", parentID: "msg_1" };

function call(id: string, presentation: object, output: object = {}): ToolPart {
  const place = { id, messageID: "msg_2", sessionID: "ses_1", toolCallId: id };
  const metadata = { presentation };
  const state = { input: {}, output: JSON.stringify(output), metadata, time: { start: 1, end: 2 } };
  return { ...place, type: "tool", tool: "view", state: { status: "completed", ...state } };
}

const Views = (props: ParentProps) => (
  <FileComponentProvider component={() => null}>
    <div style={{ display: "flex", "flex-direction": "column", height: "600px" }}>
      <AgentViews />
    </div>
    {props.children}
  </FileComponentProvider>
);

const open = (part: ToolPart, answers: object) =>
  openDesk("ses_1", {
    screens: Views,
    answers: {
      "session.messages": () => [
        { info: question, parts: [] },
        { info: answer, parts: [part] },
      ],
      ...answers,
    },
  });

test("the piece that the user reads stays while the agent works on", async () => {
  const params = { doc_id: "d1" };
  const piece = call("prt_1", { component: "document-detail", name: "piece", params });
  const { emit } = await open(piece, {
    "/database/document/d1": () => madePiece("pieces/recu.csv"),
    "file.read": () => ({ type: "text", content: "Date;Montant\n01/02/2026;12,50" }),
  });
  await expect.element(page.getByText("12,50")).toBeVisible();
  const cell = page.getByText("12,50").element();

  const next = call("prt_2", { component: "workflow", label: "Plan" });
  emit({
    directory: "/books/552100554",
    payload: { type: "message.part.updated", properties: { part: next } },
  });
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(cell.isConnected).toBe(true);
});

test("of a long view the agent reads the beginning, and the user finds all of it", async () => {
  const rows = ["Achats", "Ventes", "Loyer"].map((libelle) => ({ libelle }));
  const presentation = { component: "mdx", name: "grand_livre", label: "Grand livre", show: true };
  const excerpt = { columns: ["libelle"], rows: rows.slice(0, 1), total: 3, has_more: true };
  let tell = () => {};
  const told = new Promise<void>((resolve) => {
    tell = resolve;
  });
  const ledger = call("prt_1", { ...presentation, params: { period_id: "november" } }, excerpt);
  const { callsOf } = await open(ledger, {
    "/database/mcp-call": async ({ tool }: { tool: string }) => {
      if (tool === "view") await told;
      return tool === "view" ? { columns: ["libelle"], rows, total: 3 } : { contexts: [] };
    },
  });
  await expect.element(page.getByText("Les 1 premières lignes sur 3")).toBeVisible();
  await expect.element(page.getByText("Achats")).toBeVisible();
  tell();
  await expect.element(page.getByText("3 lignes")).toBeVisible();
  await page.getByRole("searchbox").fill("loyer");
  await expect.element(page.getByText("Loyer")).toBeVisible();
  expect(callsOf("/database/mcp-call")).toContainEqual({
    tool: "view",
    args: { name: "grand_livre", params: { period_id: "november" }, limit: 0 },
  });
});
