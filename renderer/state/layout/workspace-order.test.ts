/*
 * Checks that the root leads, that folders differing only in a trailing slash count once, and that
 * stored folders no longer present drop out.
 */
import { expect, test } from "vitest";
import { effectiveWorkspaceOrder } from "./workspace-order";

test.each([
  ["as listed", ["/p/", "/b", "/a", "/b/"], undefined, ["/p", "/b", "/a"]],
  [
    "as the user ordered them",
    ["/p", "/a", "/b", "/c"],
    ["/b/", "/p", "/gone", "/b"],
    ["/p", "/b", "/a", "/c"],
  ],
])("a project's folders stand %s", (_what, dirs, persisted, expected) => {
  expect(effectiveWorkspaceOrder("/p", dirs, persisted)).toEqual(expected);
});
