import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { FolderWatcher } from "./folder-watcher";

test("a company that is made anew in the folder of a deleted one is watched again", async () => {
  const folder = join(await mkdtemp(join(tmpdir(), "watched-")), "123456782");
  const published = vi.fn();
  const watcher = new FolderWatcher(published, { info: vi.fn(), failure: vi.fn() });
  const isTold = () =>
    expect
      .poll(async () => {
        await writeFile(join(folder, "FA-1.pdf"), `${Math.random()}`);
        return published.mock.calls.length;
      })
      .toBeGreaterThan(0);
  // A late call may come while the folder is gone.
  watcher.watch(folder);
  await mkdir(folder);
  watcher.watch(folder);
  await isTold();
  await rm(folder, { recursive: true });
  await mkdir(folder);
  watcher.watch(folder);
  // What the deletion still tells is over.
  await wait(300);
  published.mockClear();
  await isTold();
  await watcher.close();
});
