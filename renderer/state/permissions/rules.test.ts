/*
 * Runs the permission rules on plain objects: the search for the switch that answers a session's
 * request, the test for rules that can prompt, and the takeover of stored switches.
 */
import { expect, test } from "vitest";
import {
  acceptKey,
  autoRespondsPermission,
  directoryAcceptKey,
  hasPermissionPromptRules,
  migratePermissions,
} from "./rules";

const [folder, child, parent] = [
  directoryAcceptKey("/w"),
  acceptKey("child", "/w"),
  acceptKey("root", "/w"),
];
const sessions = [{ id: "root" }, { id: "child", parentID: "root" }];

test.each([
  ["no switch", {}, false],
  ["the folder's", { [folder]: true }, true],
  ["the parent's", { [parent]: true }, true],
  ["the parent's in a folder that is off", { [parent]: true, [folder]: false }, false],
  ["its own against all others", { [child]: false, [parent]: true, [folder]: true }, false],
  ["its own in a folder that is off", { [child]: true, [folder]: false }, true],
  ["that of an older release", { child: true }, true],
])("a session's requests follow %s", (_what, autoAccept, answered) => {
  // For each session the search tries its own key, then its bare id, then the folder's key, and
  // only then moves to the parent. With the parent on and the folder off, the folder's false is
  // found at the child, so root isn't reached.
  expect(autoRespondsPermission(autoAccept, sessions, { sessionID: "child" }, "/w")).toBe(answered);
});

test("sessions that are each other's parents end the search", () => {
  const circle = [
    { id: "a", parentID: "b" },
    { id: "b", parentID: "a" },
  ];
  // The walk collects a, then b, and stops when a comes again; without that check it would never
  // end.
  expect(autoRespondsPermission({}, circle, { sessionID: "a" }, "/w")).toBe(false);
});

test.each([
  [undefined, false],
  ["allow", false],
  ["ask", true],
  [{ bash: "allow", edit: { "*": "allow" } }, false],
  [{ bash: { "*": "allow", "rm *": "deny" } }, true],
  [["ask"], false],
])("with the rules %o the agent asks: %s", (rules, asks) => {
  // Deny counts as well as ask: whatever differs from "allow" gives true.
  expect(hasPermissionPromptRules(rules)).toBe(asks);
});

test("switches of an older release are taken over", () => {
  const autoAccept = { ses_1: true };
  // A partial match, since the old autoAcceptEdits stays beside the new field.
  expect(migratePermissions({ autoAcceptEdits: autoAccept })).toMatchObject({ autoAccept });
  expect(migratePermissions({ autoAccept })).toEqual({ autoAccept });
  expect(migratePermissions({})).toEqual({ autoAccept: {} });
});
