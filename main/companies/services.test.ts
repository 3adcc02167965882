/*
 * Runs the company services with real databases and files in a temporary home, and checks what is
 * left when a long operation stops halfway. `fill` prepares a company with books and a piece; the
 * tests then interrupt its deletion, or make restoring its backup fail, by replacing one method.
 * Opening the services a second time over the same home stands for a restart.
 */
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Database } from "../../platform/accounting/core/database";
import { openReadingRole } from "../../platform/accounting/core/reading-role";
import type { CompanyServices } from "./services";
import { type CompanyHome, makeCompanyHome, query } from "./testing/company-home";

const siren = "123456789";

let home: CompanyHome;
let companies: CompanyServices;
beforeEach(async () => {
  home = await makeCompanyHome();
  companies = home.open();
});
afterEach(() => home.remove());

/**
 * The order matters: the folder comes with the company, the cluster must be there before the
 * server starts, and the rows need its address. The row and the file both name `pieces/a.pdf`.
 */
async function fill(name: string): Promise<string> {
  const { workdir } = await companies.createCompany(siren, name);
  await home.addCluster(siren);
  const address = await companies.startCompanyPostgres(siren);
  await query(address, "INSERT INTO company (name) VALUES ($1)", [name]);
  await query(address, "INSERT INTO source_file VALUES ('a', 'pieces/a.pdf')");
  await writeFile(join(workdir, "pieces/a.pdf"), "piece");
  await readAsScreens(address);
  return workdir;
}

/**
 * Reads with the reading role instead of the address's own account. The last test calls it again
 * after a restore, so the role must work on restored books too.
 */
async function readAsScreens(address: string) {
  const database = new Database(address);
  const queries = await openReadingRole(database, address);
  await queries.select("SELECT id FROM source_file");
  await Promise.all([queries.close(), database.close()]);
}

const names = async () => (await companies.registry.listCompanies()).map(({ name }) => name);

test.each(["at the next start", "before the company is made anew"])(
  "a deletion that was cut short ends %s",
  async (moment) => {
    const workdir = await fill("Atelier");
    // As when the application is killed right then.
    vi.spyOn(companies.databases, "remove").mockReturnValue(new Promise(() => {}));
    // Not awaited, since the replaced `remove` never settles. The company is marked as deleted by
    // then, so it leaves the list while its files are still there.
    void companies.deleteCompany(siren);
    await expect.poll(names).toEqual([]);
    expect(existsSync(join(workdir, "pieces/a.pdf"))).toBe(true);
    // The first services still run the server, which has to stop before others open the same
    // cluster.
    await companies.databases.stop();

    // New services bring a new queue of deletions. In the old one, `createCompany` would wait
    // forever behind the deletion that hangs.
    companies = home.open();
    expect(await names()).toEqual([]);
    if (moment === "at the next start") await companies.finishDeletions();
    else await companies.createCompany(siren, "Autre");
    expect(existsSync(join(workdir, "pieces/a.pdf"))).toBe(false);
    expect(await readdir(companies.folders.clusters)).toEqual([]);
    // The file is read directly because `listCompanies` hides entries marked as deleted. None may
    // remain after a plain clean-up, and one, the new company's, after it is made anew.
    const { companies: kept } = JSON.parse(await readFile(companies.folders.registry, "utf8"));
    expect(kept).toHaveLength(moment === "at the next start" ? 0 : 1);
  },
);

test("a backup makes its company on a computer that doesn't have it, or nothing", async () => {
  const workdir = await fill("Atelier");
  const zip = join(home.folder, "sauvegarde.zip");
  await companies.backups.writeCompanyBackup(siren, zip);
  await expect(companies.openBackup(zip)).rejects.toThrow("est déjà sur cet ordinateur");
  // Its list is lost, and its books aren't: they must not give way to older ones.
  await rm(companies.folders.registry);
  await expect(companies.openBackup(zip)).rejects.toThrow("est déjà sur cet ordinateur");
  await companies.databases.stop();
  await rm(companies.folders.root, { recursive: true });

  // Fails once, after the company was entered and its database started, so both have to be undone.
  // Later calls reach the real method.
  vi.spyOn(companies.backups, "restoreCompanyBackup").mockRejectedValueOnce(new Error("damaged"));
  await expect(companies.openBackup(zip)).rejects.toThrow("damaged");
  expect([await names(), existsSync(workdir)]).toEqual([[], false]);
  // Files without books may be all that is left of a disk.
  await mkdir(join(workdir, "pieces"), { recursive: true });
  await writeFile(join(workdir, "pieces/b.pdf"), "newer");
  vi.spyOn(companies.backups, "restoreCompanyBackup").mockRejectedValueOnce(new Error("damaged"));
  // This time the folder was there before the attempt, so it must outlive the failure: `b.pdf`
  // turns up beside the restored `a.pdf` below.
  await expect(companies.openBackup(zip)).rejects.toThrow("damaged");

  expect(await companies.openBackup(zip)).toMatchObject({ siren, name: "Atelier", workdir });
  expect(await names()).toEqual(["Atelier"]);
  expect((await readdir(join(workdir, "pieces"))).sort()).toEqual(["a.pdf", "b.pdf"]);
  const address = await companies.startCompanyPostgres(siren);
  expect(await query(address, "SELECT id FROM source_file")).toEqual([{ id: "a" }]);
  await readAsScreens(address);
  // The company is entered as lost until its books are restored, and that mark must be gone before
  // the opening above. `Object` lets payloads without members be read too.
  expect(home.pushed.map(({ payload }) => Object(payload).status)).not.toContain("lost");
});
