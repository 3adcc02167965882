/*
 * Checks the path from an address to a route, and from the route to the two things derived from
 * it: the key under which a session's state is filed and the screen that usage time counts for.
 * Addresses that can't be understood must lead home instead of throwing.
 */
import { expect, test } from "vitest";
import { base64Encode } from "../../foundation/base64";
import { currentRoute, tolvoSessionStateKeyFromRoute } from "./route";
import { tolvoUsageScreenFromRoute } from "./usage-screen";

/**
 * The accent is there on purpose: the folder has to survive encoding and decoding beyond plain
 * ASCII.
 */
const dir = "/w/société/123456789";
const dirBase64 = base64Encode(dir);

test.each([
  ["/", "", { type: "home" }],
  ["/new-session", "?draftId=d%201", { type: "draft", draftID: "d 1" }],
  ["/new-session", "", { type: "home" }],
  [`/${dirBase64}/session/ses_1`, "", { type: "session", dir, dirBase64, sessionId: "ses_1" }],
  [`/${dirBase64}/session`, "", { type: "dir-new-sesssion", dir, dirBase64 }],
  [`/${dirBase64}`, "", { type: "home" }],
  [`/${dirBase64}/other/ses_1`, "", { type: "home" }],
  ["/no%folder/session", "", { type: "home" }],
])("%s%s shows %o", (pathname, search, route) => {
  expect(currentRoute(pathname, search)).toEqual(route);
});

test("a session's state is filed under its server, folder and id", () => {
  const keyOf = (pathname: string) =>
    tolvoSessionStateKeyFromRoute(currentRoute(pathname, ""), "http://b");
  expect(keyOf(`/${dirBase64}/session/ses_1`)).toBe(`http://b\0${dirBase64}/ses_1`);
  expect(keyOf(`/${dirBase64}/session`)).toBe(`http://b\0${dirBase64}`);
  expect(keyOf("/")).toBeUndefined();
});

test.each([
  [undefined, "session"],
  ["review", "accounting"],
  ["table://bank_transaction", "bank"],
  ["table://fiscal_obligation", "declarations"],
  ["table://document", "documents"],
  ["table://journal_entry_line", "accounting"],
  ["declaration-artifact://1", "declarations"],
  ["file://notes/a.mdx", "analytics"],
  ["file://reports/a.pdf", "analytics"],
  ["file://pieces/A.PDF", "documents"],
  ["file://notes.md", "session"],
])("with the tab %s, time counts for %s", (tab, screen) => {
  // The route stays the same in each case, so the tab alone decides. Both the folder and the
  // extension matter: a PDF counts for analytics under reports and for documents under pieces, in
  // capitals too.
  const route = currentRoute(`/${dirBase64}/session/ses_1`, "");
  expect(tolvoUsageScreenFromRoute(route, tab)).toBe(screen);
});
