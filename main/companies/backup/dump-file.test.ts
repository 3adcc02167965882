import { existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { withDumpFile } from "./dump-file";

test("a dump in use stays when the clock is put forward", async () => {
  onTestFinished(() => void vi.useRealTimers());
  await withDumpFile(async (dump) => {
    await writeFile(dump, "SELECT 1");
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10 * 86_400_000 });
    await withDumpFile(async () => {});
    expect(existsSync(dump)).toBe(true);
  });
});
