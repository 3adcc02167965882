/*
 * Checks how models are grouped and searched for the model list, and which of them count as free.
 */
import { expect, test } from "vitest";
import type { ListedModel } from "../../state/models/context";
import { isFree } from "../../state/models/providers";
import { groupModels, modelMatches } from "./listing";

/**
 * Fills in only id, name and provider; the cast hides that the other fields are absent.
 */
const model = (provider: string, name: string) =>
  ({ id: name.toLowerCase(), name, provider: { id: provider, name: provider } }) as ListedModel;

test("models stand under their providers, the usual ones first", () => {
  // Deliberately out of order: openai precedes anthropic here, and Alpha's D its C.
  const models = [
    model("Zeta", "A"),
    model("openai", "B"),
    model("Alpha", "D"),
    model("anthropic", "B"),
    model("Alpha", "C"),
  ];
  const groups = groupModels(models).map(({ provider, models }) => [
    provider.name,
    ...models.map(({ name }) => name),
  ]);
  expect(groups).toEqual([
    ["anthropic", "B"],
    ["openai", "B"],
    ["Alpha", "C", "D"],
    ["Zeta", "A"],
  ]);
});

test("a search looks at names and ids; only the maker's gateway has free models", () => {
  // "anth" occurs only in the provider, and " SONNET" needs trimming and a match that ignores
  // case.
  const found = ["", "  ", " SONNET", "anth", "gpt"].map((query) =>
    modelMatches(model("anthropic", "Claude Sonnet"), query),
  );
  expect(found).toEqual([true, true, true, true, false]);
  expect(isFree("ferrolin", undefined)).toBe(true);
  expect(isFree("ferrolin", { input: 0.5, output: 0 })).toBe(false);
  expect(isFree("openai", { input: 0, output: 0 })).toBe(false);
});
