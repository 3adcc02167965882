/*
 * Checks with plain values, and nothing rendered, what the tool rows rely on: an error split into
 * cause and body, a path shortened by its project directory, and a task call led to its session.
 * The session cases go from a call's input to an id, and from there to a route.
 */
import { expect, test } from "vitest";
import type { Session } from "../../../platform/agent-server/client";
import { readError } from "./error-text";
import { relativizeProjectPath } from "./paths";
import { sessionLink, taskOutputState, taskSession } from "./task";

// The first ": " parts cause from body, so "droits: lecture" stays whole. Without one there is no
// cause, and the body is the whole text. The tool's name, "read", isn't part of the cause.
test.each([
  [
    "Error: read File not found: /a.txt",
    ["read File not found: /a.txt", "File not found", "/a.txt"],
  ],
  ["boom", ["boom", undefined, "boom"]],
  [
    "accès refusé: droits: lecture",
    ["accès refusé: droits: lecture", "Accès refusé", "droits: lecture"],
  ],
  ["", ["", undefined, ""]],
])("the error %j is told as %j", (error, [text, cause, body]) => {
  expect(readError("read", error)).toEqual({ text, cause, body });
});

// A slash at the end of the directory goes with it, so "/p/" leaves "src/a.txt". "/pp" only begins
// with the same letters as "/p" and stays whole.
test.each([
  ["/p/src/a.txt", "/p", "/src/a.txt"],
  ["/p/src/a.txt", "/p/", "src/a.txt"],
  ["/pp/a.txt", "/p", "/pp/a.txt"],
  ["C:\\p\\a.txt", "C:\\p", "\\a.txt"],
  ["/p", "/p", ""],
  ["/a.txt", "/", "/a.txt"],
])("%s seen from %s is %j", (path, directory, seen) => {
  expect(relativizeProjectPath(path, directory)).toBe(seen);
});

test("a task is found in the report of its own session", () => {
  // The two tasks write their attributes in opposite order, so neither order may be relied on.
  const report = '<task id="a" state="running"></task> <task state="error" id="b"></task>';
  expect(taskOutputState(report, "b")).toBe("error");
  expect(taskOutputState(report)).toBe("running");
  expect(taskOutputState(report, "c")).toBeUndefined();
});

test("a call that doesn't name its session leads to the newest that fits", () => {
  const session = (id: string, created: number, more: Partial<Session> = {}) =>
    ({
      id,
      parentID: "parent",
      title: "Lecture (@Explore subagent)",
      time: { created, updated: 0 },
      ...more,
    }) as Session;
  // "archived" and "other" are younger than "new", at 3 and 5 against 2, but one is archived and
  // the other has another parent.
  const sessions = [
    session("old", 1),
    session("new", 2),
    session("archived", 3, { time: { created: 3, updated: 0, archived: 4 } }),
    session("other", 5, { parentID: "autre" }),
  ];
  const input = { description: "Lecture", subagent_type: "explore" };
  expect(taskSession(input, "/dossier/session/parent?x", sessions, [])).toBe("new");
  expect(taskSession(input, "/dossier", sessions, [])).toBeUndefined();
  expect(sessionLink("new", "/dossier/session/parent")).toBe("/dossier/session/new");
});
