import { expect, test } from "vitest";
import { createMdxSourceScopeRegistry } from "./scope-registry";

test("one source alone tells of a scope, until it tells of another one", () => {
  const registry = createMdxSourceScopeRegistry();
  const claims = [
    ["march", "a"],
    ["march", "b"],
    ["march", "a"],
    ["april", "a"],
    ["march", "b"],
  ] as const;
  expect(claims.map(([key, owner]) => registry.claimSourceScope(key, owner))).toEqual([
    true,
    false,
    true,
    true,
    true,
  ]);
});
