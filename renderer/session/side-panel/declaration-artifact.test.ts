/*
 * Checks which badge label and which steps a raw declaration row leads to.
 */
import { expect, test } from "vitest";
import { readArtifact, stateBadge } from "./declaration-artifact";

// The two NEEDS_REVISION rows differ only in the submission date: with it a correction is offered,
// without it a new preparation or `submit_as_sent`.
test.each([
  ["prepared", null, "Générée", ["submit"]],
  ["SUBMITTED", "2026-11-20", "Déposée", ["correct"]],
  ["NEEDS_REVISION", "2026-11-20", "À réviser", ["correct"]],
  ["NEEDS_REVISION", null, "À réviser", ["prepare_again", "submit_as_sent"]],
  ["DRAFT", null, "DRAFT", []],
  [null, null, "Inconnue", []],
])("a declaration %s, submitted %s, reads %s: %j", (state, submitted_at, label, steps) => {
  const artifact = readArtifact({ declaration_id: 7, state, submitted_at });
  expect([stateBadge(artifact.state)[0], artifact.steps]).toEqual([label, steps]);
});
