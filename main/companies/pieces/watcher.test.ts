/*
 * Runs the folder scan and the watcher on a temporary folder with real file notifications. The
 * watcher publishes into events, and the tests read the latest list from there. Lists caused by a
 * notification come after a delay, so tests poll for them, while start and rescan have published
 * by the time they resolve.
 */
import { writeFileSync } from "node:fs";
import { mkdir, mkdtemp, rename, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PiecesDetectedEvent } from "../../../bridge/companies";
import { digest } from "../../../platform/accounting/core/files";
import { scanPiecesFolder } from "./scan";
import { PiecesWatcher } from "./watcher";

// The real digest still runs; the spy only records which files were read.
vi.mock("../../../platform/accounting/core/files", { spy: true });

let folder: string;
let events: PiecesDetectedEvent[];
let watcher: PiecesWatcher;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "tolvo-pieces-"));
  events = [];
  watcher = new PiecesWatcher((event) => events.push(event));
});
afterEach(async () => {
  await watcher.stop();
  await rm(folder, { recursive: true, force: true });
});

const names = (event?: PiecesDetectedEvent) => event?.files.map(({ filename }) => filename);

test("pieces are found five folders deep, without hidden files and links", async () => {
  await mkdir(join(folder, "1/2/3/4/5/6"), { recursive: true });
  await mkdir(join(folder, ".git"));
  for (const name of ["a.PDF", "b.txt", "b.zip", ".c.pdf", ".git/d.pdf", "1/2/3/4/5/e.heic"]) {
    await writeFile(join(folder, name), "abc");
  }
  await writeFile(join(folder, "1/2/3/4/5/6/f.pdf"), "");
  // A directory entry for a link is neither a file nor a folder, so both links are passed over,
  // and the pieces behind "h" aren't listed twice.
  await symlink(join(folder, "a.PDF"), join(folder, "g.pdf"));
  await symlink(join(folder, "1"), join(folder, "h"));
  const files = await scanPiecesFolder(folder);
  // Level 5 is the last one read, so f.pdf in "6" is left out. Order follows the whole path, which
  // puts "1/2/3/4/5/e.heic" before "a.PDF".
  expect(files.map(({ filename }) => filename)).toEqual(["e.heic", "a.PDF"]);
  expect(files[0]).toMatchObject({
    size: 3,
    sha256: "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad",
  });
});

test("a burst of new files gives one more list, until the watcher stops", async () => {
  await watcher.start("123456789", folder);
  expect(events).toEqual([{ siren: "123456789", folder, files: [] }]);
  await mkdir(join(folder, "new"));
  for (let index = 0; index < 50; index += 1) {
    // Written synchronously, so that the burst is likely to fit within the 300 ms that each
    // notification starts anew.
    writeFileSync(join(folder, "new", `${index}.pdf`), String(index));
  }
  await expect.poll(() => names(events.at(-1))).toHaveLength(50);
  // One list from start and one for the whole burst.
  expect(events).toHaveLength(2);
  await writeFile(join(folder, "new/0.pdf"), "changed");
  await watcher.rescan();
  // "changed" has 7 bytes, and 0.pdf comes first by path.
  expect(events.at(-1)?.files[0]?.size).toBe(7);

  // A null folder ends the current watch and begins none, so the rescan below has nothing to
  // publish.
  await watcher.start("123456789", null);
  expect(watcher.status()).toBeNull();
  const told = events.length;
  await watcher.rescan();
  expect(events).toHaveLength(told);
  await expect(watcher.start("123456789", join(folder, "none"))).rejects.toThrow(
    "Dossier introuvable\u00a0:",
  );
});

test("a folder watched again is read again only where it changed", async () => {
  for (const name of ["a.pdf", "b.pdf"]) await writeFile(join(folder, name), name);
  await watcher.start("123456789", folder);
  await watcher.stop();
  await writeFile(join(folder, "b.pdf"), "changed");
  // Forgets the reads of the first start. The digests outlast stop, so a.pdf, whose size, times
  // and inode are the same, isn't read again.
  vi.mocked(digest).mockClear();
  await watcher.start("123456789", folder);
  expect(vi.mocked(digest).mock.calls).toEqual([[join(folder, "b.pdf")]]);
  expect(names(events.at(-1))).toEqual(["a.pdf", "b.pdf"]);
});

test("a piece that comes right after the first list is found too", async () => {
  watcher = new PiecesWatcher((event) => {
    // Writes the piece while the first list is being published, when its scan is already over.
    // Only a subscription made before that scan can tell of it.
    if (events.push(event) === 1) writeFileSync(join(folder, "late.pdf"), "");
  });
  await watcher.start("123456789", folder);
  await expect.poll(() => names(events.at(-1))).toEqual(["late.pdf"]);
});

test("a folder that was moved away and deleted doesn't keep the next one from being watched", async () => {
  const [former, next] = [join(folder, "former"), join(folder, "next")];
  await mkdir(join(former, "2026"), { recursive: true });
  await mkdir(next);
  await watcher.start("123456789", former);
  await rename(former, join(folder, "moved"));
  await rm(join(folder, "moved"), { recursive: true });
  // Waits for a list after the first, which shows that notice of the move or deletion has arrived
  // before the next start.
  await expect.poll(() => events.length).toBeGreaterThan(1);
  // Starting closes the former watch first, and an error from that must not make this call fail.
  await watcher.start("987654321", next);
  expect(watcher.status()).toMatchObject({ siren: "987654321", folder: next });
});
