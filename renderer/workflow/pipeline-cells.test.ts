/*
 * Checks the order that openFirst gives to periods, with lanes of all three ranks and two that are
 * tied until their deadlines are compared.
 */
import { expect, test } from "vitest";
import type { ProjectionLane } from "../../platform/accounting/records/plan-projection";
import { openFirst } from "./pipeline-cells";

test("periods with work come first, as they fall due, and closed ones last", () => {
  const lane = (
    period_id: string,
    status: ProjectionLane["status"],
    deadline: string | null = null,
    state: "actionable" | "done" = "done",
  ) =>
    ({
      period_id,
      status,
      deadline,
      stages: { bank: { state, count: 1, blocking: false } },
    }) as unknown as ProjectionLane;
  // Their ranks are 2, 0, 1 and 0; of the two at 0, "2026-12-21" comes before "2027-05-04".
  const lanes = [
    lane("closed", "closed"),
    lane("year", "open", "2027-05-04", "actionable"),
    lane("settled", "open"),
    lane("november", "open", "2026-12-21", "actionable"),
  ];
  expect(openFirst(lanes).map(({ period_id }) => period_id)).toEqual([
    ...["november", "year", "settled", "closed"],
  ]);
});
