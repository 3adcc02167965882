/*
 * Feeds short lists of calls, oldest first, to latestReviewTarget and compares the place it names:
 * a view, the plan, or none. The cases vary one finished call at a time, by status, turn, time or
 * presentation.
 */
import { expect, test } from "vitest";
import type { AgentCall } from "../agent/calls";
import { latestReviewTarget } from "./latest-target";

/**
 * Unless a case says otherwise, a call is finished, in turn t1, at 10,000 ms, and shows nothing.
 */
const call = (fields: Partial<AgentCall>): AgentCall => ({
  key: "",
  turn: "t1",
  tool: "view",
  status: "completed",
  input: {},
  presentation: undefined,
  mutations: [],
  at: 10_000,
  output: "",
  ...fields,
});
const balance = call({ presentation: { component: "mdx", name: "balance", show: true } });
/**
 * 7,000 ms after the view, within the 8,000 ms in which a look at the plan counts as a check. The
 * later case at 18,001 is 8,001 ms after it, just past that limit.
 */
const status = call({
  tool: "vor-evovuz_workflow_status",
  presentation: { component: "workflow" },
  at: 17_000,
});
const declarations = call({ presentation: { action: "open_declarations" } });
const view = { kind: "view", viewId: "balance", stepId: "balance::" };
const plan = { kind: "plan" };

test.each<[string, AgentCall[], object | undefined]>([
  ["nothing was shown", [call({})], undefined],
  ["a view", [status, balance], view],
  [
    "a view that the agent read for itself",
    [status, call({ presentation: { component: "mdx", name: "balance" } })],
    plan,
  ],
  ["a view that is still being read", [status, { ...balance, status: "running" }], plan],
  ["a look at the plan right after a view only checks it", [balance, status], view],
  ["a look at the plan some time later", [balance, { ...status, at: 18_001 }], plan],
  ["a look at the plan for another question", [balance, { ...status, turn: "t2" }], plan],
  [
    "a look at the plan that changed something",
    [balance, { ...status, mutations: [{ table: "period" }] as unknown as AgentCall["mutations"] }],
    plan,
  ],
  ["declarations, which open by themselves", [balance, declarations], undefined],
  ["a look at the plan right after declarations", [declarations, status], undefined],
])("%s", (_, calls, target) => {
  expect(latestReviewTarget(calls)).toEqual(target);
});
