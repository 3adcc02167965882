/*
 * Checks the plain rules behind the choice of a model, without a window or a server: parsing
 * references, reading input abilities, hiding superseded models, stepping through variants and
 * migrating stored selections.
 */
import { expect, test } from "vitest";
import { tolvoParseModelRef, tolvoSupportsInput } from "./reference";
import { migrateSelections } from "./selections";
import { cycleModelVariant, resolveModelVariant } from "./variants";
import { supersededModels } from "./visibility";

test.each([
  ["a/b/c", { providerID: "a", modelID: "b/c" }],
  ["/b", undefined],
  ["a/", undefined],
  ["a", undefined],
])("%s names a model", (text, reference) => {
  expect(tolvoParseModelRef(text)).toEqual(reference);
});

test("a model tells what it reads in today's form or in the older one", () => {
  const today = {
    capabilities: { input: { pdf: false } },
    modalities: { input: ["pdf", "image"] },
  };
  // The newer form wins where it speaks: pdf is false although the older list has it. It says
  // nothing of images, so the older list answers.
  expect([tolvoSupportsInput(today, "pdf"), tolvoSupportsInput(today, "image")]).toEqual([
    false,
    true,
  ]);
  expect(tolvoSupportsInput({}, "pdf")).toBe(false);
});

test("models stay out of choosers once old or followed by a newer one", () => {
  const model = (modelID: string, release_date?: string, family?: string) => ({
    providerID: "p",
    modelID,
    release_date,
    family,
  });
  // On the date given below, "sibling" falls to "new" of its family and "old" to its age of eight
  // months. "alone" is as old as "sibling" but has no family, and models without a readable date
  // stay.
  const models = [
    model("new", "2026-04-01", "one"),
    model("sibling", "2026-02-01", "one"),
    model("old", "2025-10-01", "two"),
    model("alone", "2026-02-01"),
    model("undated"),
    model("unreadable", "soon", "one"),
  ];
  expect([...supersededModels(models, new Date("2026-06-01"))]).toEqual(["p:sibling", "p:old"]);
});

const offered = ["low", "high"];

// Null is an explicit none and starts again at "low". Undefined steps on from the configured
// variant, and from "high" goes round to "low" without stopping at none. A name no longer offered
// counts as no choice.
test.each([
  ["high", undefined, undefined],
  [null, undefined, "low"],
  [undefined, "high", "low"],
  [undefined, "low", "high"],
  [undefined, undefined, "low"],
  ["gone", undefined, "low"],
])("after %s, with %s configured, comes %s", (selected, configured, next) => {
  expect(cycleModelVariant(offered, selected, configured)).toBe(next);
});

test("an explicit no passes over what the agent wants", () => {
  expect(resolveModelVariant(offered, null, "high")).toBeUndefined();
  expect(resolveModelVariant(offered, "gone", "high")).toBe("high");
});

test("choices of older releases are those of their sessions", () => {
  const choice = { agent: "comptable" };
  const session = { ses_1: choice };
  // The draft's entry under the workspace key is dropped; only real sessions are carried over.
  expect(migrateSelections({ pick: { __workspace__: choice, ses_1: choice } })).toEqual({
    session,
  });
  expect(migrateSelections({ session, other: 1 })).toEqual({ session });
  // Unusable stored values give an empty record instead of an error.
  expect([migrateSelections(3), migrateSelections({})]).toEqual([{ session: {} }, { session: {} }]);
});
