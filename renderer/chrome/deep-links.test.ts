/*
 * Checks which links the two collectors accept and what they read from them, and that draining
 * hands over waiting links a single time.
 */
import { expect, test } from "vitest";
import {
  collectNewSessionDeepLinks,
  collectOpenProjectDeepLinks,
  drainPendingDeepLinks,
} from "./deep-links";

test("only whole links of a known kind lead anywhere", () => {
  // The port in the second link doesn't matter, because only the hostname is compared. Capitals in
  // the scheme or host do, and the last text can't be parsed at all.
  const links = [
    "tolvo://open-project?directory=%2Fhome%2Fu%2FSoci%C3%A9t%C3%A9%20A",
    "tolvo://open-project:80?directory=/d",
    "tolvo://new-session?directory=/a&prompt=Que+faire+%26+quand%20%3F",
    "tolvo://new-session?directory=/b&prompt=",
    "tolvo://new-session?prompt=sans+dossier",
    "TOLVO://open-project?directory=/c",
    "tolvo:open-project?directory=/c",
    "tolvo://Open-project?directory=/c",
    "https://open-project?directory=/c",
    "tolvo://[",
  ];
  expect(collectOpenProjectDeepLinks(links)).toEqual(["/home/u/Société A", "/d"]);
  expect(collectNewSessionDeepLinks(links)).toEqual([
    { directory: "/a", prompt: "Que faire & quand ?" },
    { directory: "/b" },
  ]);
});

test("waiting links are followed once", () => {
  const page = { __TOLVO__: { deepLinks: ["tolvo://x"] } };
  // The calls run left to right, so the second one finds the list emptied.
  expect([drainPendingDeepLinks(page), drainPendingDeepLinks(page)]).toEqual([["tolvo://x"], []]);
  expect(drainPendingDeepLinks({})).toEqual([]);
});
