/*
 * Pins down how folder paths, server scopes and session routes become storage keys, and how such
 * keys are taken apart again. The cases cover the one form of a path, the separator between parts
 * and the move of unscoped records. The functions are called directly and share no state.
 */
import { expect, test } from "vitest";
import {
  migrateLegacySessionStateKeys,
  pathKey,
  ScopedKey,
  ServerScope,
  SessionRouteKey,
  SessionStateKey,
} from "./keys";

// Backslashes turn into slashes only in Windows paths; in the /home path one is part of a name and
// stays. Trailing slashes go, but a bare drive or root keeps one.
test.each([
  ["C:\\Users\\Ana\\", "C:/Users/Ana"],
  ["C:/Users/Ana", "C:/Users/Ana"],
  ["C:\\", "C:/"],
  ["//", "/"],
  ["\\\\server\\share\\", "//server/share"],
  ["/home/ana/a\\b/", "/home/ana/a\\b"],
  ["", ""],
])("the folder %s is filed as %s", (path, key) => {
  expect(pathKey(path)).toBe(key);
});

test("the built-in server and its canonical address share the local scope", () => {
  const scopes = ["sidecar", "http://a", "http://b"].map((key) =>
    ServerScope.fromServerKey(key, "http://a"),
  );
  expect(scopes).toEqual(["local", "local", "http://b"]);
});

test("a folder's prefix never matches a folder whose name only begins alike", () => {
  // The prefix ends with a separator, and /books-2 has a hyphen in that place.
  const prefix = ScopedKey.prefix("local", "/books");
  expect(ScopedKey.from("local", "/books", "ses_1").startsWith(prefix)).toBe(true);
  expect(ScopedKey.from("local", "/books-2", "ses_1").startsWith(prefix)).toBe(false);
});

test("a part that holds the separator is refused", () => {
  expect(() => ScopedKey.from("local", "a\0b")).toThrow(
    "Scoped key part cannot contain null bytes",
  );
  expect(() => SessionRouteKey.fromRoute("a\0b")).toThrow(
    "Session route cannot contain null bytes",
  );
});

test("session state keys give back their scope and route, old ones the local scope", () => {
  const key = SessionStateKey.from("http://b", SessionRouteKey.fromRoute("dir", "ses_1"));
  expect([SessionStateKey.scope(key), SessionStateKey.route(key)]).toEqual([
    "http://b",
    "dir/ses_1",
  ]);
  expect([SessionStateKey.scope("dir"), SessionStateKey.route("dir")]).toEqual(["local", "dir"]);
});

test("unscoped records move under the local server without replacing scoped ones", () => {
  // The scoped place of a is taken, so 3 stays and the old 1 is dropped; b moves.
  expect(migrateLegacySessionStateKeys({ a: 1, b: 2, "local\0a": 3 })).toEqual({
    "local\0a": 3,
    "local\0b": 2,
  });
  expect(migrateLegacySessionStateKeys([1])).toEqual([1]);
});
