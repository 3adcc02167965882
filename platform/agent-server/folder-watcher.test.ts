import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { FolderWatcher } from "./folder-watcher";

test("a folder that was asked for too late is watched once it is there again", async () => {
  const folder = join(await mkdtemp(join(tmpdir(), "watched-")), "123456782");
  const published = vi.fn();
  const failure = vi.fn();
  const watcher = new FolderWatcher(published, { failure } as never);
  watcher.watch(folder);
  await expect.poll(() => failure.mock.calls.length).toBe(1);
  await mkdir(folder);
  watcher.watch(folder);
  await expect
    .poll(async () => {
      await writeFile(join(folder, "FA-1.pdf"), `${Math.random()}`);
      return published.mock.calls.length;
    })
    .toBeGreaterThan(0);
  await watcher.close();
});
