/*
 * Feeds stored layouts of earlier shapes through the migration and then through the merge with the
 * defaults, and checks the record that comes out. Because the defaults fill the gaps, a case needs
 * to give just the fields it is about.
 */
import { expect, test } from "vitest";
import { mergeDefaults } from "../../foundation/storage/stored-value";
import { defaultLayout, migrateLayout } from "./record";

const read = (stored: unknown) => mergeDefaults(migrateLayout(stored), defaultLayout());

test.each([
  [
    "one switch for all workspaces",
    { sidebar: { workspaces: true } },
    { sidebar: { workspaces: {}, workspacesDefault: true } },
  ],
  [
    "the file tree without tabs",
    { fileTree: { width: 260 } },
    { fileTree: { opened: true, width: 200, tab: "changes" } },
  ],
  ["a file tree of the user's width", { fileTree: { width: 300 } }, { fileTree: { width: 300 } }],
  [
    "a review that showed with the file tree",
    { review: {}, fileTree: { opened: false } },
    { review: { panelOpened: false } },
  ],
  [
    "what was damaged",
    { sidebar: null, sessionView: { a: null }, sessionTabs: { a: {} } },
    { ...defaultLayout(), sessionTabs: {}, sessionView: {} },
  ],
])("a window of an older release opens with %s", (_what, stored, expected) => {
  // Compares the named fields alone. A width of 260 becomes 200, for example, while 300 is kept as
  // the user's own.
  expect(read(stored)).toMatchObject(expected);
});

test("sessions of the time before servers had a scope belong to the local one", () => {
  const [bare, scoped] = [{ all: ["doc://1"] }, { all: ["doc://2"] }];
  // ses_2 exists both without and with a scope. The entry that already has the scope must win,
  // whatever the order.
  const sessionTabs = { "YQ/ses_1": bare, "YQ/ses_2": bare, "local\0YQ/ses_2": scoped };
  expect(read({ sessionTabs })).toMatchObject({
    sessionTabs: { "local\0YQ/ses_1": bare, "local\0YQ/ses_2": scoped },
  });
});
