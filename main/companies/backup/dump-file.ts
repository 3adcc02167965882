import { mkdtemp, readdir, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** For writing a dump, and for loading it. */
export const dumpLimit = 120_000;

const prefix = "tolvo-dump-";
const longestUse = 3_600_000;

/** Folders that this process uses: by a clock that was put forward, they look forgotten. */
const inUse = new Set<string>();

/** Lends a file for a dump, in a folder that nobody else on the machine can read. */
export async function withDumpFile<Result>(
  work: (dump: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), prefix));
  inUse.add(folder);
  try {
    await removeForgotten();
    return await work(join(folder, "database.sql"));
  } finally {
    inUse.delete(folder);
    await rm(folder, { recursive: true, force: true });
  }
}

/** A killed application leaves a copy of somebody's books behind. */
async function removeForgotten(): Promise<void> {
  const now = Date.now();
  const names = await readdir(tmpdir()).catch(() => []);
  for (const name of names.filter((name) => name.startsWith(prefix))) {
    const path = join(tmpdir(), name);
    if (inUse.has(path)) continue;
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: now }));
    if (mtimeMs > now - longestUse) continue;
    await rm(path, { recursive: true, force: true }).catch(() => undefined);
  }
}
