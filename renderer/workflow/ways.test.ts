import { expect, test } from "vitest";
import { openDatabase } from "../data/testing/open-database";
import { ofPeriod } from "../data/testing/workflow-action";
import { wayOf } from "./ways";

test("only the entries that an action lists become final by it", async () => {
  const { database, requests } = openDatabase({ accounting_action: { status: "OK" } });
  const issue = { code: "accounting_validation_pending", entity_ids: ["piece"] } as const;
  const action = ofPeriod("P1", {
    subject_key: "entries.approve",
    family: "workflow.resolve_documents",
    caused_by: [{ ...issue, entry_ids: ["entry"] }],
  });
  await wayOf(action, database)?.go();
  expect(requests).toContainEqual(
    expect.objectContaining({
      name: "accounting_action",
      args: expect.objectContaining({ params: { period_id: "P1", entry_ids: ["entry"] } }),
    }),
  );
});
