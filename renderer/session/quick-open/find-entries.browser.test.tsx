import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { madeSession } from "../../composer/testing/open-composer";
import { useSessionDesk } from "../desk";
import { openDesk } from "../testing/open-desk";
import { createEntrySearch } from "./find-entries";

const sessions = Array.from({ length: 200 }, (_, age) =>
  madeSession({
    id: `ses_${1000 - age}`,
    title: age === 180 ? "Facture Guillou" : `Relevé ${age}`,
    time: { created: 1000 - age, updated: 1000 - age },
  }),
);

test("any conversation is found, also those that the page hasn't listed", async () => {
  let find: ReturnType<typeof createEntrySearch> = async () => [];
  const Search = (props: ParentProps) => {
    find = createEntrySearch(useSessionDesk().panelTabs, "all");
    return props.children;
  };
  await openDesk("ses_1000", {
    screens: Search,
    answers: {
      "session.list": ({ limit }) => sessions.slice(0, Number(limit ?? sessions.length)),
      "session.get": ({ sessionID }) => sessions.find(({ id }) => id === sessionID),
    },
  });
  expect(await find("guillou")).toMatchObject([{ kind: "session", id: "ses_820" }]);
  // Before anything is typed, the latest.
  expect((await find("")).map(({ title }) => title)).toContain("Relevé 0");
});
