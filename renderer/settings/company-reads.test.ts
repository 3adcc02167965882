import { beforeEach, expect, test, vi } from "vitest";
import { forgetCompany, readCompany, warmCompany } from "./company-reads";
import { invalidateTolvoSettingsQueries } from "./query-cache";
import type { SettingsMcp } from "./tool-caller";

const mcpCall = vi.fn<(tool: string) => Promise<object>>();
const caller = (folder: string | undefined): SettingsMcp => ({
  mcpCall: mcpCall as unknown as SettingsMcp["mcpCall"],
  currentWorkdir: () => folder,
  currentSiren: () => folder?.slice(-9),
});
const company = caller("/books/123456789");

beforeEach(() => {
  invalidateTolvoSettingsQueries();
  const lists = { contexts: [], vehicles: [], fields: [], rules: [] };
  mcpCall.mockReset().mockResolvedValue({ status: "OK", rows: [{ id: "1" }], ...lists });
});

test("the dialog reads the company once for all its tabs, and nothing without one", async () => {
  warmCompany(caller(undefined));
  expect(mcpCall).not.toHaveBeenCalled();
  warmCompany(company);
  warmCompany(company);
  expect(await readCompany(company, "banks")).toEqual([{ id: "1" }]);
  const calls = mcpCall.mock.calls.length;
  expect(new Set(mcpCall.mock.calls.map((call) => JSON.stringify(call))).size).toBe(calls);
  forgetCompany(company, "banks");
  await readCompany(company, "vehicles");
  expect(mcpCall).toHaveBeenCalledTimes(calls);
  await readCompany(company, "banks");
  expect(mcpCall).toHaveBeenCalledTimes(calls + 1);
});

test("a refusal is no empty list, and is asked again", async () => {
  mcpCall.mockResolvedValueOnce({ status: "ERROR", error: "Base fermée" });
  await expect(readCompany(company, "banks")).rejects.toThrow("Base fermée");
  expect(await readCompany(company, "banks")).toHaveLength(1);
});

test("a period says whether it can be closed", async () => {
  mcpCall.mockImplementation(async (tool) =>
    tool === "query"
      ? { rows: [{ id: "1" }, { id: "2" }] }
      : { contexts: [{ period_id: "2", closable: true }] },
  );
  expect(await readCompany(company, "periods")).toEqual([
    { id: "1", closable: false },
    { id: "2", closable: true },
  ]);
});
