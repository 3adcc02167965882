/*
 * Checks how the presentation of a call becomes entries of the log: changes to records, settled
 * questions, declarations and views. Calls are made up either through `madeCalls` or as a bare
 * presentation, and the tests compare labels, ids and replay events.
 */
import { expect, test } from "vitest";
import { collectEvents } from "../events/collect";
import { type MadeCall, madeCalls } from "../testing/made-calls";
import { agentPhase, projectionEntries } from "./entries";

/**
 * Keys and times come from the position of the call, so ids such as "call_0:checklist" are known
 * beforehand.
 */
const logOf = (...calls: readonly MadeCall[]) =>
  madeCalls(...calls).flatMap((call, index) =>
    projectionEntries({ ...call, key: `call_${index}`, at: index }),
  );
const shown = (presentation: object, status: "running" | "completed" = "completed") =>
  projectionEntries({ key: "k", at: 1, status, presentation });

const payment: MadeCall = {
  key: "reconciliation_action:MATCH:rg_1",
  domain: "rapprochement",
  label: "Rapprochement effectué",
  detail: "PRLV MOBILE · -36,00 €",
  target: "document://doc_9",
};

test("badly formed records of calls tell what they can", () => {
  // Null records and missing fields must give an empty list, not an exception.
  const badly = { _workflow_effects: {}, _db_mutations: [null], _tolvo_activity: [null, {}] };
  const call = { key: "a", tool: "", input: {}, output: "", at: 0, status: "completed" } as const;
  const presentation = badly as never;
  expect(projectionEntries({ ...call, presentation })).toEqual([]);
  expect(collectEvents([{ ...call, presentation, mutations: [] }], () => undefined)).toEqual([]);
});

test("each record that was worked on is shown again, and what it settled", () => {
  const log = logOf({
    ...payment,
    resolved: [
      ["doc_1", "no_match"],
      ["doc_2", "no_match"],
    ],
  });
  // Only the part of the detail before the first " · " is told, so the amount is missing from the
  // label.
  expect(log.map(({ id, label }) => [id, label])).toEqual([
    ["call_0:action:0:0", "Rapprochement effectué · PRLV MOBILE"],
    ["call_0:checklist", "2 blocages levés"],
  ]);
  expect(log[0]).toMatchObject({
    change: { correlationId: "act_0", periodId: "per_1" },
    replay: { kind: "action-target", target: "document://doc_9" },
  });
  // Two questions were settled, but the entry carries the key of the first alone.
  expect(log[1]).toMatchObject({ movesPeriod: true, resolvedKey: { code: "no_match" } });
  // The checklist entry comes last but has no domain, so the phase is found one entry earlier, in
  // the action.
  expect(agentPhase(log)).toBe("rapprochement");
});

test.each<[object, string, object]>([
  [
    { action: "open_declarations", form_code: "LIASSE_RN", params: { visible_forms: "2050" } },
    "Déclarations · 2050",
    { kind: "declarations", periodId: null, formCode: "2050" },
  ],
  [
    { component: "mdx", name: "documents", label: "Pièces", params: { nature: "FRAIS" } },
    "Pièces · Note de frais",
    { kind: "view", viewId: "documents", stepId: "documents::nature=FRAIS" },
  ],
  [
    { component: "mdx", name: "balance", label: "Balance générale" },
    "Balance générale",
    { kind: "view", viewId: "balance", stepId: "balance::" },
  ],
])("%o is told as %s", (presentation, label, replay) => {
  expect(shown(presentation)).toMatchObject([{ label, replay }]);
  // The same presentation gives no entry while its call still runs.
  expect(shown(presentation, "running")).toEqual([]);
});
