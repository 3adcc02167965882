import { mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { moveFile } from "./files";
import type { ChangeCall } from "./tool";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "tolvo-files-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, "a"));
  await writeFile(join(folder, "a/facture.pdf"), "facture");
});

async function move(to = "b/facture.pdf") {
  const ends: Record<string, () => Promise<void>> = {};
  const call = {
    company: { folder } as ChangeCall["company"],
    leaving: new Set<string>(),
    onFailure: (end: () => Promise<void>) => {
      ends.failure = end;
    },
    onSuccess: (end: () => Promise<void>) => {
      ends.success = end;
    },
  };
  await moveFile(call, "a/facture.pdf", to);
  return ends;
}

const names = async () =>
  (await readdir(folder, { recursive: true })).filter((name) => name.endsWith(".pdf")).sort();

test.each([
  ["success", ["b/facture.pdf"]],
  ["failure", ["a/facture.pdf"]],
])("a file has both names until the change of its record ends in %s", async (end, left) => {
  const ends = await move();
  expect(await names()).toEqual(["a/facture.pdf", "b/facture.pdf"]);
  // Cut off here by a crash, the same change can be made again.
  const again = await move();
  await again[end]?.();
  expect(await names()).toEqual(left);
  expect(ends).toHaveProperty(end);
});

test("another file of that name is never replaced", async () => {
  await mkdir(join(folder, "b"));
  await writeFile(join(folder, "b/facture.pdf"), "autre");
  await expect(move()).rejects.toThrow("Un autre fichier porte déjà le nom");
  expect(await names()).toEqual(["a/facture.pdf", "b/facture.pdf"]);
});

test.each(["../facture.pdf", ".trash/../../facture.pdf", "..\\facture.pdf"])(
  "no file moves to %s",
  async (to) => {
    await expect(move(to)).rejects.toThrow("en dehors du dossier");
    expect(await names()).toEqual(["a/facture.pdf"]);
  },
);
