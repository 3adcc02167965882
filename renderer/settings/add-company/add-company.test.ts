/*
 * Tests the making of a company's books without a server, and the grouping of its periods. The
 * first test runs createCompany twice with one registration object, against a stubbed fetch that
 * records each call and a platform that records what reaches the registry. The second feeds
 * periodGroups periods out of order.
 */
import { expect, test, vi } from "vitest";
import type { Platform } from "../../foundation/platform/platform";
import { identityOf } from "../company/identity/books";
import type { OnboardingPeriod } from "../company-sql";
import { createCompany, type NewCompany } from "./create-company";
import { periodGroups } from "./period-groups";

const company: NewCompany = {
  identity: identityOf("123456789", undefined, "Aubry"),
  facts: { siret: "12345678900011" },
  tvaIntra: undefined,
  fiscal: {
    regimeImposition: "IS",
    regimeFiscal: "RSI",
    categorieActivite: "BIC",
    caisseRetraite: "SSI",
    regimeTva: "FRANCHISE",
    closingMonth: 6,
  },
};

test("an attempt that failed halfway goes on where it was, with what was put right since", async () => {
  const calls: { tool: string; args: Record<string, unknown> }[] = [];
  // Handed out one per call, whatever the tool: init_company succeeds, then init_fiscal_config is
  // refused.
  let answers: object[] = [{ status: "OK" }, { status: "ERROR", message: "Régime inconnu." }];
  vi.stubGlobal("window", { __TOLVO__: { serverUrl: "http://127.0.0.1:1" } });
  vi.stubGlobal("fetch", async (_url: string, init: RequestInit) => {
    calls.push(JSON.parse(String(init.body)));
    return Response.json(answers.shift());
  });
  const registry: string[] = [];
  const platform = {
    createCompany: async (_siren: string, name: string) => registry.push(`made ${name}`),
    setCompanyName: async (_siren: string, name: string) => registry.push(`named ${name}`),
    startPostgresServer: async () => "postgres://x",
    setMcpDatabase: async () => {},
    getCompanyWorkingDir: async () => "/books/123456789",
  } as unknown as Platform;
  // Shared by both attempts. The first writes the SIREN into it, which makes the second rename the
  // company instead of registering it again.
  const registration = {};

  // Differs from the second attempt in a misspelt name and in a manager that is later emptied.
  const first = {
    ...company,
    identity: { ...company.identity, name: "Aubri", manager: "A. Aubry" },
  };
  await expect(createCompany(platform, first, registration)).rejects.toThrow("Régime inconnu.");
  answers = [{ status: "OK" }, { status: "OK" }];
  expect(await createCompany(platform, company, registration)).toBe("/books/123456789");
  expect(registry).toEqual(["made Aubri", "named Aubry"]);
  // Calls 0 and 1 belong to the first attempt, 2 and 3 to the second, each time identity before
  // taxes.
  expect(calls[0]?.args).toMatchObject({ siren: "123456789", siret: "12345678900011" });
  // What was emptied is told too: the books keep what is left out.
  expect(calls[2]?.args).toMatchObject({ name: "Aubry", dirigeant: "" });
  // The FRANCHISE regime is told as not being subject to TVA.
  expect(calls[1]?.args).toMatchObject({ assujetti_tva: false, closing_month: 6, closing_day: 31 });
  vi.unstubAllGlobals();
});

const january: OnboardingPeriod = {
  id: "p",
  type: "TVA",
  label: "TVA janvier 2025",
  start_date: "2025-01-01",
  end_date: "2025-01-31",
  stage: "open",
  managed_externally: false,
  is_undecided: false,
};

test("periods stand in the order in which they are declared", () => {
  // The EXERCICE stands between two TVA periods, yet its group comes first. Both TVA entries count
  // although they share an id.
  const groups = periodGroups([january, { ...january, type: "EXERCICE" }, january]);
  expect(groups.map(({ label, periods }) => [label, periods.length])).toEqual([
    ["Exercices", 1],
    ["TVA", 2],
  ]);
});
