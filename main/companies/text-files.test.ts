import { lstat, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { listDir, readTextFile, writeTextFile } from "./text-files";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "tolvo-texts-"));
});
afterEach(() => rm(folder, { recursive: true }));

test("texts are written under any name and through links", async () => {
  const long = join(folder, "vues", "a".repeat(255));
  expect(await readTextFile(long)).toBeNull();
  await writeTextFile(long, "été");
  expect(await readTextFile(long)).toBe("été");

  const link = join(folder, "lien");
  await symlink(long, link);
  await writeTextFile(link, "hiver");
  expect((await lstat(link)).isSymbolicLink()).toBe(true);
  expect(await readFile(long, "utf8")).toBe("hiver");
  expect(await listDir(folder)).toMatchObject([
    { name: "lien", is_dir: false },
    { name: "vues", is_dir: true },
  ]);
});

test("a text that cannot be written leaves the one that was there", async () => {
  const path = join(folder, "vue");
  await writeFile(path, "avant");
  const fullDisk = function* () {
    yield "apr";
    throw new Error("ENOSPC");
  };
  await expect(writeTextFile(path, fullDisk() as unknown as string)).rejects.toThrow("ENOSPC");
  expect(await readFile(path, "utf8")).toBe("avant");
  expect(await readdir(folder)).toEqual(["vue"]);
});
