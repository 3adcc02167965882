/*
 * Draws the agent's views in a browser, on a desk whose messages and books are made up, and checks
 * what the reader sees as calls come in and steps are picked. Each test builds finished tool
 * calls, hands them to the desk as parts of one answer, and supplies the files and book rows that
 * the views ask for. The signal that hides and shows the views is shared by the whole module, so a
 * test has to leave it on.
 */
import { createSignal, type ParentProps, Show } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { ToolPart } from "../../../platform/agent-server/client";
import { FileComponentProvider } from "../../foundation/file-component";
import type { Fields } from "../../foundation/values";
import "../../kit/styles/base.css";
import { madePiece } from "../testing/made-piece";
import { openDesk } from "../testing/open-desk";
import { AgentViews } from "./agent-views";

const model = { providerID: "atelier", modelID: "lecteur" };
const place = { sessionID: "ses_1", agent: "comptable", time: { created: 0, completed: 1 } };
const question = { ...place, id: "msg_1", role: "user", model };
const answer = { ...place, ...model, id: "msg_2", role: "assistant", parentID: "msg_1" };

/**
 * A finished call as the agent server reports it: what it read travels as JSON text in output,
 * what it showed in metadata. The end time sets the order of calls, so a later one needs a higher
 * number than the default 2.
 */
function call(id: string, presentation: object, output: object = {}, end = 2): ToolPart {
  // Hides the outer place on purpose of shape: a part carries the ids of its message and session,
  // but no agent.
  const place = { id, messageID: "msg_2", sessionID: "ses_1", toolCallId: id };
  const metadata = { presentation };
  const state = { input: {}, output: JSON.stringify(output), metadata, time: { start: 1, end } };
  return { ...place, type: "tool", tool: "view", state: { status: "completed", ...state } };
}

/** As when another section takes their place, or gives it back. */
const [isShown, setShown] = createSignal(true);

/**
 * The file component draws nothing, so whatever text the tests find comes from the views
 * themselves. The fixed height gives the column a definite size to fill.
 */
const Views = (props: ParentProps) => (
  <FileComponentProvider component={() => null}>
    <div style={{ display: "flex", "flex-direction": "column", height: "600px" }}>
      <Show when={isShown()}>
        <AgentViews />
      </Show>
    </div>
    {props.children}
  </FileComponentProvider>
);

/**
 * The test's own answers are spread last, so they win over the messages given here if both name
 * the same request.
 */
const open = (parts: readonly ToolPart[], answers: object) =>
  openDesk("ses_1", {
    screens: Views,
    answers: {
      "session.messages": () => [
        { info: question, parts: [] },
        { info: answer, parts },
      ],
      ...answers,
    },
  });

test("the piece that the user reads stays while the agent works on", async () => {
  await page.viewport(1000, 600);
  const params = { doc_id: "d1" };
  const look = { component: "document-detail", name: "piece", params };
  const piece = call("prt_1", look);
  const { emit, state } = await open([piece], {
    "/database/document/d1": () => madePiece("pieces/recu.csv"),
    "file.read": () => ({ type: "text", content: "Date;Montant\n01/02/2026;12,50" }),
  });
  await expect.element(page.getByText("12,50")).toBeVisible();
  // The element itself is kept, not its text: a redraw would put the same "12,50" back in a new
  // cell, and a search by text could not tell the two apart.
  const cell = page.getByText("12,50").element();

  // Timers are faked only once the piece is visible, so the first drawing runs in real time. The
  // false clock starts at the present moment, so time does not jump, and the real one is given
  // back even if the test fails.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], now: Date.now() });
  onTestFinished(() => void vi.useRealTimers());
  // First a call that shows something other than a view, then the same look at the same piece
  // again, ending at 3.
  for (const part of [
    call("prt_2", { component: "workflow", label: "Plan" }),
    call("prt_3", look, {}, 3),
  ]) {
    emit({
      directory: "/books/552100554",
      payload: { type: "message.part.updated", properties: { part } },
    });
  }
  await expect
    .poll(async () => {
      // Faked time stands still by itself, so each poll moves it on 10 ms until the desk counts
      // three calls: the first and the two sent since.
      await vi.advanceTimersByTimeAsync(10);
      return state.calls().length;
    })
    .toBe(3);
  // Another drawing would come after the time in which one can look at the last, and a fade.
  await vi.advanceTimersByTimeAsync(5_000);
  // A cell that had been drawn anew would have left the page, and this would be false.
  expect(cell.isConnected).toBe(true);
});

// Each number names its source: 33 is what the books answer now, 22 what the agent's last call
// read, 11 what its first call read.
test("a view shows the books, or what the agent read of them, step by step", async () => {
  const file = `---\ntitle: Pièces\n---\n<Source view="documents">\n\n<Metric value="nombre" label="Pièces" />\n\n</Source>`;
  // Name and path are the same for both calls and only the nature differs, which makes them two
  // steps of one view.
  const look = (id: string, nature: string, nombre: number) =>
    call(
      id,
      {
        component: "mdx",
        name: "documents",
        label: "Pièces",
        path: "views/documents.mdx",
        show: true,
        params: { nature },
        filters: { nature },
      },
      { columns: ["nombre"], rows: [{ nombre }], total: 1 },
    );
  await open([look("prt_1", "FRAIS", 11), look("prt_2", "FACTURE_CLIENT", 22)], {
    "file.read": () => ({ type: "text", content: file }),
    "/database/mcp-call": ({ tool }: Fields) =>
      tool === "view"
        ? { columns: ["nombre"], rows: [{ nombre: 33 }], total: 1 }
        : { contexts: [], columns: [], rows: [] },
  });
  await expect.element(page.getByText("33", { exact: true })).toBeVisible();
  // Turning from the books to the agent's reading lands on its latest step, FACTURE_CLIENT, hence
  // 22.
  await page.getByText("Vu par l'agent").click();
  await expect.element(page.getByText("22", { exact: true })).toBeVisible();
  await page.getByRole("button", { name: "Facture client" }).click();
  await page.getByRole("menuitem", { name: "Note de frais" }).click();
  await expect.element(page.getByText("11", { exact: true })).toBeVisible();
  // Taking the views away and back builds them anew. The picked step has to outlast that: still
  // 11, not the latest step's 22 or the books' 33.
  setShown(false);
  setShown(true);
  await expect.element(page.getByText("11", { exact: true })).toBeVisible();
});
