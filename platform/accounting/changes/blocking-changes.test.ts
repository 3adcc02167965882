/*
 * Checks which blockings `blockingChanges` reports as ended when a document goes from one state to
 * another. `row` builds both states, and each case lists the codes expected to end. No answered
 * code is passed and no row has skipped blockings, so whatever ends here ends through the data
 * alone.
 */
import { expect, test } from "vitest";
import type { BlockingCode, BlockingSection } from "../records/blockings";
import { blockingChanges } from "./blocking-changes";

const row = (stage: string, ...open: readonly (readonly [BlockingCode, BlockingSection])[]) => ({
  stage,
  blocking_reasons: open.map(([code, section]) => ({ code, section })),
});
/**
 * Payment and approval are asked in the same step, so one that stays open doesn't hide that the
 * other has ended.
 */
const unpaid = ["no_match", "reconciliation"] as const;
const approval = ["accounting_validation_pending", "accounting"] as const;

test.each([
  [
    "a piece that goes back to a wrong total resolved nothing",
    row("qualified", unpaid, approval),
    row("extracted", ["tva_mismatch", "annotation"]),
    [],
  ],
  [
    "nor does the closing of its period",
    row("qualified", unpaid),
    row("extracted", ["period_mismatch", "annotation"]),
    [],
  ],
  [
    "approved while unpaid, it is approved and no more",
    row("qualified", unpaid, approval),
    row("done"),
    ["accounting_validation_pending"],
  ],
  [
    "approved movements of a statement, with others left to explain",
    row("qualified", ["unreconciled_outflow", "reconciliation"], approval),
    row("qualified", ["unreconciled_outflow", "reconciliation"]),
    ["accounting_validation_pending"],
  ],
  ["paid, it waits for approval only", row("qualified", unpaid), row("posted"), ["no_match"]],
])("%s", (_, before, after, resolved) => {
  const change = { table: "document", id: "doc_1", op: "update", before, after } as const;
  const { ended } = blockingChanges([change], undefined);
  expect(ended.map(({ blocking }) => blocking.code)).toEqual(resolved);
});
