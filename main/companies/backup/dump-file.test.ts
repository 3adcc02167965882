/*
 * Ages two dump folders by two hours, past the one-hour limit, and checks that the sweep spares
 * the one still lent out.
 */
import { existsSync } from "node:fs";
import { mkdtemp, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { withDumpFile } from "./dump-file";

test("a dump in use stays when the clock is put forward, one that was left behind goes", async () => {
  const hoursAgo = new Date(Date.now() - 2 * 3_600_000);
  const forgotten = await mkdtemp(join(tmpdir(), "tolvo-dump-"));
  await utimes(forgotten, hoursAgo, hoursAgo);
  await withDumpFile(async (dump) => {
    await writeFile(dump, "SELECT 1");
    await utimes(dirname(dump), hoursAgo, hoursAgo);
    // The outer loan swept before its folder was aged; this nested one sweeps again.
    await withDumpFile(async () => {});
    expect([existsSync(dump), existsSync(forgotten)]).toEqual([true, false]);
  });
});
