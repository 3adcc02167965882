import type { ParentProps } from "solid-js";
import { expect, test } from "vitest";
import { madeSession } from "../../composer/testing/open-composer";
import { useDatabase } from "../../data/context";
import { recordOf, textOf } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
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

test("a piece that the agent brought in while the list was open is found with the next letter", async () => {
  const pieces = [{ storage_url: "pieces/loyer.pdf", filename: "loyer.pdf", nature: "ACHAT" }];
  let find: ReturnType<typeof createEntrySearch> = async () => [];
  const Search = (props: ParentProps) => {
    find = createEntrySearch(useSessionDesk().panelTabs, "all");
    return props.children;
  };
  await openDesk("ses_1", {
    screens: Search,
    // What can't be read is asked for again anyway.
    platform: { listDir: async () => [] },
    answers: {
      "session.list": () => [],
      "/database/mcp-call": ({ tool }) =>
        tool === "query" ? { rows: pieces.map((row) => ({ ...row, amount: null })) } : {},
    },
  });
  expect(await find("piro")).toEqual([]);
  pieces.push({ storage_url: "pieces/piron.pdf", filename: "piron.pdf", nature: "ACHAT" });
  announce("tolvo-db-changed", {});
  expect(await find("piron")).toMatchObject([{ id: "pieces/piron.pdf" }]);
});

test("a piece of another period is found behind those of the chosen one", async () => {
  const december = { storage_url: "pieces/loyer-12.pdf", filename: "loyer-12.pdf" };
  const march = { storage_url: "pieces/loyer-03.pdf", filename: "loyer-03.pdf" };
  let find: ReturnType<typeof createEntrySearch> = async () => [];
  let workIn: ReturnType<typeof useDatabase>["setCurrentWorkContext"] = () => {};
  const Search = (props: ParentProps) => {
    workIn = useDatabase().setCurrentWorkContext;
    find = createEntrySearch(useSessionDesk().panelTabs, "all");
    return props.children;
  };
  await openDesk("ses_1", {
    screens: Search,
    answers: {
      "/database/mcp-call": ({ tool, args }) => {
        if (tool !== "query") return { contexts: [] };
        const isPeriod = textOf(recordOf(args).sql).includes("2026-12-01");
        const rows = isPeriod ? [december] : [march, december];
        return { rows: rows.map((row) => ({ ...row, nature: "ACHAT", amount: null })) };
      },
    },
  });
  const days = { startDate: "2026-12-01", endDate: "2026-12-31" };
  workIn({ kind: "period", periodId: "december", ...days });
  expect((await find("")).map(({ title }) => title)).not.toContain("loyer-03.pdf");
  expect(await find("loyer")).toMatchObject([
    { id: "pieces/loyer-12.pdf", group: "Pièces" },
    { id: "pieces/loyer-03.pdf", group: "Pièces hors de la période" },
  ]);
});
