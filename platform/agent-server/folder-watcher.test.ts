/*
 * Runs a FolderWatcher against real temporary folders, with mocks in place of the publisher and
 * the log. Since `watch` returns before its subscription stands, the tests write again and again
 * while they poll, and go on once an event arrives. Before checking a later change they wait and
 * clear the mock, so that old events cannot pass for new ones.
 */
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
  // The call above found no folder, so it stored nothing, and this second one starts afresh.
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

test("a file is followed in folders that were made several at once", async () => {
  const folder = await mkdtemp(join(tmpdir(), "watched-"));
  const published = vi.fn();
  const watcher = new FolderWatcher(published, { info: vi.fn(), failure: vi.fn() });
  const told = () => published.mock.calls.map(([{ payload }]) => payload.properties.file);
  watcher.watch(folder);
  await expect
    .poll(async () => {
      await writeFile(join(folder, "first.txt"), "");
      return told();
    })
    .not.toEqual([]);
  // The first round makes four nested folders at once, the later ones add a month to known
  // parents.
  for (const month of ["10", "11", "12"]) {
    const file = `pieces/2026/${month}/FACTURE_CLIENT/FA-1.pdf`;
    await mkdir(join(folder, file, ".."), { recursive: true });
    await writeFile(join(folder, file), "1");
    await expect.poll(told).toContain(file);
    // What its making still tells is over.
    await wait(300);
    published.mockClear();
    // Only a followed folder reports this second write.
    await writeFile(join(folder, file), "2");
    await expect.poll(told).toContain(file);
  }
  await watcher.close();
});
