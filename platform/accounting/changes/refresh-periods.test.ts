import { afterEach, expect, test, vi } from "vitest";
import type { Company } from "../core/company";
import { refreshDaily } from "./refresh-periods";

afterEach(() => {
  vi.useRealTimers();
});

test("a computer that slept over midnight learns of the new day when it wakes", () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 18) });
  const write = vi.fn(async () => undefined);
  refreshDaily({ connected: true, database: { write } } as unknown as Company);
  vi.advanceTimersByTime(3_600_000);
  expect(write).not.toHaveBeenCalled();
  vi.setSystemTime(new Date(2027, 0, 1, 9));
  vi.advanceTimersByTime(60_000);
  expect(write).toHaveBeenCalledOnce();
});
