/*
 * Checks how the periods of the settings are read, through real books over a `fetch` that answers
 * from a table. The reads are started ahead by `warmCompany`, and the reading under test must
 * share them.
 */
import { createRoot } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { openBooks } from "../data/open-books";
import { createCompanyRead, warmCompany } from "./company-reads";

/**
 * Gives each test a directory of its own, because reads are remembered by directory and a test
 * would otherwise find the answers of the one before.
 */
let companies = 0;

/** The periods of a new company, whose tools answer as told. */
function readPeriods(answers: Record<string, object>) {
  const asked: string[] = [];
  const fetch = async (_: unknown, init?: RequestInit) => {
    const { tool } = JSON.parse(String(init?.body));
    asked.push(tool);
    // `warmCompany` calls other tools too; one without an answer in the table gets a bare "OK".
    return Response.json({ status: "OK", ...answers[tool] });
  };
  const platform = { dbReady: () => true, reconnectMCP: async () => {} };
  const sdk = { directory: `/books/${++companies}`, url: "http://server" };
  const books = openBooks({ fetch, platform, sdk });
  warmCompany(books);
  // The reading lives in a root that is closed when the test ends.
  return createRoot((close) => {
    onTestFinished(close);
    const reading = createCompanyRead(() => books, "periods");
    return { reading, asked };
  });
}

const periods = { rows: [{ id: "1" }, { id: "2" }] };

test("a period says whether it can be closed, as it was read with the dialog", async () => {
  // Period 1 has no context and must come out as not closable.
  const contexts = [{ period_id: "2", closable: true }];
  const { reading, asked } = readPeriods({ query: periods, work_contexts: { contexts } });
  await reading.arrived();
  expect(reading.value()).toEqual([
    { id: "1", closable: false },
    { id: "2", closable: true },
  ]);
  // Warming and reading together ask only once.
  expect(asked.filter((tool) => tool === "work_contexts")).toHaveLength(1);
});

test("a refusal is no empty list", async () => {
  const refusal = { status: "ERROR", message: "Base fermée" };
  const { reading } = readPeriods({ query: periods, work_contexts: refusal });
  await reading.arrived();
  expect([reading.value(), reading.failure()]).toEqual([undefined, "Base fermée"]);
});
