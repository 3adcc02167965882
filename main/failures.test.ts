import { writeFile } from "node:fs/promises";
import { expect, test } from "vitest";
import { explainFailure } from "./failures";

test("failures of the system say what to do, and others keep their words", async () => {
  const full = await writeFile("/dev/full", "a").catch((error: unknown) => error);
  expect(String(explainFailure(full))).toMatch(/Le disque est plein.*\n.*ENOSPC/);
  for (const told of [
    "FATAL:  could not write to file: No space left on device",
    'could not extend file "base/16385/18060": wrote only 4096 of 8192 bytes at block 0',
  ])
    expect(String(explainFailure(new Error(told)))).toContain("Le disque est plein");
  const cut = new Error("too many bytes in the stream. expected 1651787, got at least 1652000");
  expect(String(explainFailure(cut))).toMatch(/endommagé\. Essayez avec une autre copie\.$/);
  const own = new Error("Chemin vide");
  expect(explainFailure(own)).toBe(own);
});
