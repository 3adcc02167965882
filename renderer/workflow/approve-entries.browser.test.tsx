/*
 * Runs the approval hook in a browser with its real dialog, while the database's answers are
 * stubbed. One test walks through three cases on the same state: a refused question, a piece with
 * unsaved corrections, and two periods that need no question. The order matters, as `approvals`
 * gathers the calls of all three.
 */
import type { ParentProps } from "solid-js";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { DatabaseProvider } from "../data/context";
import { ofPeriod } from "../data/testing/workflow-action";
import { toWorkContextOptions } from "../data/work-context/options";
import { base64Encode } from "../foundation/base64";
import { UiI18nBridge } from "../foundation/language/context";
import { recordOf } from "../foundation/values";
import { DialogProvider } from "../kit/dialog/stack";
import { openState } from "../state/testing/open-state";
import { createUnsavedWork } from "../state/unsaved-work";
import { SDKProvider } from "../sync/bundles/contexts";
import { useEntryApproval } from "./approve-entries";

const directory = "/books/552081317";
/**
 * The hook never looks at `subject_key`, so these actions do without one.
 */
const waiting = (id: string) =>
  ofPeriod(`period of ${id}`, {
    caused_by: [
      { code: "accounting_validation_pending", entity_ids: [id], entry_ids: [`entry of ${id}`] },
    ],
  });

/** Those of a month with VAT, and those without. */
const options = toWorkContextOptions(
  ["TVA", "EXERCICE"].map((period_type) => ({
    period_id: `period of ${period_type}`,
    exercise_id: "2026",
    period_type,
  })),
);

test("entries become final after a question where several periods or a correction wait", async () => {
  const approvals: unknown[] = [];
  const { state } = await openState({
    path: `/${base64Encode(directory)}/session/ses_1`,
    platform: { dbReady: () => true },
    providers: [
      UiI18nBridge,
      DialogProvider,
      (props: ParentProps) => <SDKProvider directory={directory}>{props.children}</SDKProvider>,
      DatabaseProvider,
    ],
    // `corrected` stands for unsaved work on piece b; it holds nothing until the test writes to
    // it.
    use: () => ({ approval: useEntryApproval(() => options), corrected: createUnsavedWork("b") }),
    answers: {
      "/database/mcp-call": ({ tool, args }) => {
        // Keeps only the parameters of approvals; other tool calls get the same answer but are not
        // counted.
        if (tool === "accounting_action") approvals.push(recordOf(args).params);
        return { status: "OK", approved_count: 1 };
      },
    },
  });
  const answer = (name: string) => page.getByRole("dialog").getByRole("button", { name }).click();
  // Neither period is among `options`, so they can't pass for one month and the question comes.
  const first = state.approval.approve([waiting("a"), waiting("b")]);
  await answer("Pas encore");
  await first;
  expect(approvals).toEqual([]);

  await vi.waitFor(() => expect(state.corrected.ready()).toBe(true));
  state.corrected.write("data", [1]);
  // With b left out, a single period remains. The question now comes from the unsaved piece alone,
  // and its button counts 1 entry.
  const second = state.approval.approve([waiting("a"), waiting("b")]);
  await answer("Valider 1 écriture");
  await second;
  expect(approvals).toEqual([{ period_id: "period of a", entry_ids: ["entry of a"] }]);

  // The last dialog must be gone first, so that the next call starts with none open.
  await vi.waitFor(() => expect(page.getByRole("dialog").query()).toBeNull());
  // Both belong to exercise 2026 and only one is other than `EXERCICE`, so no answer is needed; a
  // question would leave this `await` hanging. Two more calls make 3.
  await state.approval.approve([waiting("TVA"), waiting("EXERCICE")]);
  expect(approvals).toHaveLength(3);
});
