/*
 * Checks that a period keeps its month on both sides of UTC: in Martinique, midnight UTC on 1
 * March is still February.
 */
import { afterEach, expect, test, vi } from "vitest";
import { formatPeriodLabel } from "./deadlines";

afterEach(() => vi.unstubAllEnvs());

test.each(["Europe/Paris", "America/Martinique"])("March is March in %s", (zone) => {
  vi.stubEnv("TZ", zone);
  const march = { period_start: "2026-03-01", period_end: "2026-03-31" };
  expect(formatPeriodLabel(march)).toBe("mars 2026");
});
