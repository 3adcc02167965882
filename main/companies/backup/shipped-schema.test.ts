/*
 * Backs up a small company, empties one of its tables, restores the backup and compares dumps of
 * the books as text. The same dump is taken before the backup, after the restore and after a
 * restart of the server, and each must equal the first.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { unmarkSchema } from "../../../platform/accounting/core/restored";
import { makeCompanyHome, query } from "../testing/company-home";

const siren = "123456789";

test("books of the shipped schema are the same after a backup and its restore", async () => {
  const home = await makeCompanyHome();
  const folder = await mkdtemp(join(tmpdir(), "tolvo-dumps-"));
  try {
    await home.shipSchema();
    await home.addCluster(siren);
    const companies = home.open();
    const { workdir } = await companies.registry.createCompanyEntry(siren);
    await mkdir(join(workdir, "pieces/2026/01"), { recursive: true });
    await writeFile(join(workdir, "pieces/2026/01/a.pdf"), "");
    const address = await companies.startCompanyPostgres(siren);
    await query(address, "INSERT INTO company (siren, name) VALUES ($1, 'Atelier')", [siren]);
    await query(
      address,
      `INSERT INTO source_file (storage_url, filename, type)
       VALUES ('pieces/2026/01/a.pdf', 'a.pdf', 'PDF'), ('internal://fec/1', '1', 'FEC')`,
    );
    await query(address, "INSERT INTO third_party (name, role) VALUES ('Élan & Cie', 'SUPPLIER')");
    const dump = async (name: string) => {
      const file = join(folder, name);
      await companies.databases.current().link.dump(file, 60_000);
      // The keys of the two restrictions are random, and the server words views anew.
      const text = await readFile(file, "utf8");
      return text.replace(/^\\(un)?restrict .*$|^CREATE VIEW [^;]*;$/gm, "");
    };
    const before = await dump("before.sql");
    const backup = await companies.backups.writeCompanyBackup(siren, join(folder, "backup.zip"));
    // Makes the books differ from the backup, so that a restore that changes nothing fails the
    // comparison below.
    await query(address, "DELETE FROM source_file");
    await companies.backups.restoreCompanyBackup(backup, false);
    // As the tools do that open the books.
    await query(address, unmarkSchema);
    expect(await dump("after.sql")).toBe(before);

    await companies.databases.stop();
    await companies.startCompanyPostgres(siren);
    // Starting the company anew must not alter restored books either.
    expect(await dump("restarted.sql")).toBe(before);
  } finally {
    await home.remove();
    await rm(folder, { recursive: true, force: true });
  }
});
