/*
 * Checks the plain functions behind the server settings without a screen: the order of the list,
 * the way from typed values to a stored connection, and when a typed address counts as complete.
 */
import { expect, test } from "vitest";
import type { ServerConnection } from "../../sync/connections/connection";
import { connectionOf, emptyForm, looksComplete, saysTheSame } from "./form";
import { listServersByHealth } from "./order";

const server = (url: string): ServerConnection => ({ type: "http", http: { url } });

test("the window's server comes first, also when it is down; then those that answer", () => {
  const [down, unknown, up, own] = ["down", "unknown", "up", "own"].map(server);
  // Removes nothing at run time; it takes the undefined out of the type.
  const servers = [down, unknown, up, own].filter((each) => each !== undefined);
  const health = { down: { healthy: false }, up: { healthy: true }, own: { healthy: false } };
  const order = listServersByHealth(servers, "own", health).map(({ http }) => http.url);
  // The ranks are own -1, up 0, unknown 1 and down 2; own is compared by key before its health is
  // looked at.
  expect(order).toEqual(["own", "up", "unknown", "down"]);
});

test("a typed server is stored with its whole address, and a user only where it has a meaning", () => {
  const typed = { ...emptyForm, url: " bureau:4096// ", name: "  " };
  const stored = { type: "http", http: { url: "http://bureau:4096" } };
  expect(connectionOf(typed, true)).toEqual(stored);
  expect(connectionOf({ ...typed, url: "  " }, true)).toBeUndefined();
  const named = connectionOf({ ...typed, username: "ana" }, false);
  expect(named?.http.username).toBe("ana");
  const secret = connectionOf({ ...typed, password: "p" }, true);
  // A password without a typed user gets a user name filled in.
  expect(secret?.http).toMatchObject({ username: "ferrolin", password: "p" });
  expect(named && secret && saysTheSame(named, secret)).toBe(false);
});

test("a half-typed name is nobody's address yet", () => {
  // A dot is enough, so "bureau." passes where "bur" doesn't; "localhost" passes without one.
  const typed = ["", "bur", "bureau.", "localhost", "https://a.fr/x", "10.0.0.2:80"];
  expect(typed.map(looksComplete)).toEqual([false, false, true, true, true, true]);
});
