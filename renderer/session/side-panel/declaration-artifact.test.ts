import { expect, test } from "vitest";
import { nextStep, readArtifact, stateBadge } from "./declaration-artifact";

test.each([
  ["prepared", null, "Générée", "submit"],
  ["READY", null, "À déposer", "submit"],
  ["SUBMITTED", "2026-11-20", "Déposée", undefined],
  ["NEEDS_REVISION", "2026-11-20", "À réviser", "correct"],
  ["NEEDS_REVISION", null, "À réviser", "prepare_again"],
  ["DRAFT", null, "DRAFT", undefined],
  [null, null, "Inconnue", undefined],
])("a declaration %s, submitted %s, reads %s: %s", (state, submitted_at, label, step) => {
  const artifact = readArtifact({ declaration_id: 7, state, submitted_at });
  expect([stateBadge(artifact.state)[0], nextStep(artifact)]).toEqual([label, step]);
});
