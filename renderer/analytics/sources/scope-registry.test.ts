/*
 * Follows three sources through one registry as their scopes change and one of them leaves.
 */
import { expect, test } from "vitest";
import { createMdxSourceScopeRegistry } from "./scope-registry";

test("the first of the sources that share a scope tells of it, whichever is read first", () => {
  const registry = createMdxSourceScopeRegistry();
  const read = (source: string, label: string) =>
    registry.setSourceScope(source, { kind: "period", label });
  const telling = () => ["a", "b", "c"].filter(registry.tellsSourceScope);
  for (const source of ["a", "b", "c"]) read(source, "2026");
  expect(telling()).toEqual(["a"]);
  read("b", "2025");
  expect(telling()).toEqual(["a", "b"]);
  // Updating "c" before "a" changes nothing: a map keeps a key's first position when its value is
  // replaced.
  for (const source of ["c", "a"]) read(source, "2025");
  expect(telling()).toEqual(["a"]);
  registry.removeSourceScope("a");
  expect(telling()).toEqual(["b"]);
});
