/*
 * Runs placeFor against a real ledger and a temporary folder, since a free name depends on both.
 * The steps build on each other: each expected number follows from the names stored before it.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { Company } from "../core/company";
import { openLedger } from "../database/testing/ledger";
import { placeFor } from "./storage";

test("files of one name are numbered past those in the books and in the folder", async () => {
  const folder = await mkdtemp(join(tmpdir(), "tolvo-storage-"));
  const ledger = await openLedger();
  const month = "pieces/2026/03/FRAIS";
  const place = (name: string) =>
    ledger.write((tx) =>
      placeFor({ tx, company: new Company(folder) }, "2026-03-10", "FRAIS", name),
    );
  const store = (name: string) =>
    ledger.run(
      `INSERT INTO source_file (storage_url, filename, type) VALUES ('${month}/${name}', 'a', 'PDF')`,
    );
  try {
    expect(await place("scan.pdf")).toBe(`${month}/scan.pdf`);
    // As text "(9)" sorts after "(10)", so the highest has to be found by number; scanner.pdf
    // merely begins alike.
    for (const name of ["scan.pdf", "scan (9).pdf", "scan (10).pdf", "scanner.pdf"]) {
      await store(name);
    }
    await mkdir(join(folder, month), { recursive: true });
    // Known to the folder alone: the books lead to 11, and the file found there pushes it to 12.
    await writeFile(join(folder, month, "scan (11).pdf"), "");
    expect(await place("scan.pdf")).toBe(`${month}/scan (12).pdf`);
    // A number already in the given name belongs to its stem, so counting starts afresh at 2.
    expect(await place("scan (9).pdf")).toBe(`${month}/scan (9) (2).pdf`);
  } finally {
    await ledger.close();
    await rm(folder, { recursive: true });
  }
});
