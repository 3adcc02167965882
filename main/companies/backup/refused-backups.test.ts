/*
 * Forges backups from a genuine one and checks what a restore into the running company does with
 * each. The setup backs up a company named Ancienne whose piece reads "old", then changes the live
 * name to Actuelle and the piece to "current", so that books and files both show whether a restore
 * took effect. The tests share this company and run in order: where a restore goes through, the
 * test must put the present state back for the later ones.
 */
import { existsSync } from "node:fs";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { buffer, text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ZipFile } from "yazl";
import { withArchive } from "../archive";
import type { CompanyServices } from "../services";
import { type CompanyHome, makeCompanyHome, query } from "../testing/company-home";

const siren = "123456789";

let home: CompanyHome;
let companies: CompanyServices;
let address: string;
let entries: Map<string, string>;

beforeAll(async () => {
  home = await makeCompanyHome();
  await home.addCluster(siren);
  companies = home.open();
  const { workdir } = await companies.registry.createCompanyEntry(siren);
  address = await companies.startCompanyPostgres(siren);
  await query(address, "INSERT INTO company (name) VALUES ('Ancienne')");
  await writeFile(join(workdir, "pieces/a.pdf"), "old");
  const backup = await companies.backups.writeCompanyBackup(siren, join(home.folder, "backup.zip"));
  entries = await withArchive(backup, async (entries) => {
    const contents = entries.map(async (entry) => {
      return [entry.name, await text(await entry.read())] as const;
    });
    return new Map(await Promise.all(contents));
  });
  await query(address, "UPDATE company SET name = 'Actuelle'");
  await writeFile(join(workdir, "pieces/a.pdf"), "current");
});
afterAll(() => home.remove());

/** The backup with one entry replaced or added. */
async function forge(name: string, content: string): Promise<string> {
  const zip = new ZipFile();
  // The copy takes the change, so the shared entries stay genuine for the next test.
  for (const [entry, text] of new Map(entries).set(name, content)) {
    // The library refuses a climbing name: it is written over afterwards.
    zip.addBuffer(Buffer.from(text), entry.replaceAll("..", "__"));
  }
  zip.end();
  const bytes = await buffer(zip.outputStream);
  // Both spellings have two characters, so no offset or length in the archive shifts:
  // "files/../../x" goes in as "files/__/__/x" and is turned back here. A ZIP holds each name
  // twice, beside the content and in the central directory, hence the search through all bytes.
  for (let at = bytes.indexOf("__/"); at >= 0; at = bytes.indexOf("__/", at)) bytes.write("..", at);
  const path = join(home.folder, "forged.zip");
  await writeFile(path, bytes);
  return path;
}

test("a backup brings no repository, whose settings could start programs", async () => {
  // A plain path, one that climbs and differs in letter case, and .git as a file itself. These
  // restores go through without the entry.
  for (const name of ["files/.git/config", "files/x/../.GIT/config", "files/.git"]) {
    await companies.backups.restoreCompanyBackup(await forge(name, "[core]"), false);
  }
  const workdir = companies.folders.workdir(siren);
  expect((await readdir(workdir)).sort()).toEqual(["exports", "pieces"]);
  await query(address, "UPDATE company SET name = 'Actuelle'");
  await writeFile(join(workdir, "pieces/a.pdf"), "current");
});

test("settings and roles of a foreign backup neither lock the books nor let anybody in", async () => {
  const traps = `ALTER DATABASE tolvo CONNECTION LIMIT 0;
    ALTER DATABASE tolvo SET statement_timeout = 1;
    ALTER ROLE postgres SET default_transaction_read_only = on;
    ALTER ROLE postgres IN DATABASE tolvo SET search_path = nowhere;
    REVOKE CONNECT ON DATABASE tolvo FROM PUBLIC, postgres;
    CREATE ROLE spy LOGIN PASSWORD 'known'; GRANT pg_read_all_data TO spy;`;
  const trapped = await forge("database.sql", `${entries.get("database.sql")}\n${traps}`);
  await companies.backups.restoreCompanyBackup(trapped, false);
  // A second restore has to write again, which the one-millisecond timeout or the read-only
  // default would hinder had it stuck.
  await companies.backups.restoreCompanyBackup(join(home.folder, "backup.zip"), false);
  await query(address, "UPDATE company SET name = 'Actuelle'");
  const spy = Object.assign(new URL(address), { username: "spy", password: "known" });
  // The server matches its access rules before it asks for a password, so knowing one doesn't
  // help.
  await expect(query(spy.href, "SELECT 1")).rejects.toThrow("no pg_hba.conf entry");
  await writeFile(join(companies.folders.workdir(siren), "pieces/a.pdf"), "current");
});

test("a file that is no backup is told as such", async () => {
  const path = join(home.folder, "photo.jpg");
  await writeFile(path, "no zip");
  await expect(companies.backups.restoreCompanyBackup(path, false)).rejects.toThrow(
    "pas une archive ZIP",
  );
});

test("a damaged backup is refused and changes nothing", async () => {
  const bytes = await readFile(join(home.folder, "backup.zip"));
  // Three bytes replace three, so nothing else in the archive moves.
  bytes.write("odd", bytes.indexOf("old"));
  const damaged = join(home.folder, "damaged.zip");
  await writeFile(damaged, bytes);
  await expect(companies.backups.restoreCompanyBackup(damaged, false)).rejects.toThrow(
    "est endommagée",
  );
  expect(await query(address, "SELECT name FROM company")).toEqual([{ name: "Actuelle" }]);
  expect(await readdir(companies.folders.workingFolders)).toEqual([siren]);
});

// The messages tell which check refused. Owners are told apart by name, Garage against Actuelle,
// or by number where both are called Actuelle; this needs the live name that earlier tests put
// back. Broken SQL gets the general message, and its closing "$" also proves that no advice was
// appended.
test.each([
  [
    "another company",
    "manifest.json",
    '{"siren": "987654321", "company_name": "Garage"}',
    /est pour Garage, mais la société active est Actuelle$/,
  ],
  [
    "another company of the same name",
    "manifest.json",
    '{"siren": "987654321", "company_name": "Actuelle"}',
    /est pour 987654321, mais la société active est 123456789$/,
  ],
  ["a file outside its folder", "files/../../x", "", /^Archive invalide\u00a0: chemin de fichier/],
  ["a shell command of the client", "database.sql", "\\! touch TOUCHED", /est refusée/],
  [
    "a shell command of the server",
    "database.sql",
    "COPY company TO PROGRAM 'touch TOUCHED';",
    /est refusée/,
  ],
  [
    "an address outside its folder",
    "database.sql",
    "INSERT INTO public.source_file VALUES ('x', 'pieces/../../../.bashrc');",
    /hors du dossier de la société/,
  ],
  ["a lifted restriction", "database.sql", "\\unrestrict x\n\\! touch TOUCHED", /est refusée/],
  ["broken SQL", "database.sql", "SELECT nothing;", /n’a pas été modifiée\.$/],
])("a backup with %s is refused and changes nothing", async (_case, name, content, message) => {
  const touched = join(home.folder, "touched");
  const added = content.replace("TOUCHED", touched);
  // SQL is added after the genuine dump, so that it meets complete tables such as source_file;
  // other entries consist of the forged content alone.
  const before = name === "database.sql" ? `${entries.get(name)}\n` : "";
  const forged = await forge(name, `${before}${added}\n`);
  await expect(companies.backups.restoreCompanyBackup(forged, false)).rejects.toThrow(message);

  expect(await query(address, "SELECT name FROM company")).toEqual([{ name: "Actuelle" }]);
  const workdir = companies.folders.workdir(siren);
  // The three are exports, pieces and pieces/a.pdf; a file slipped in by the archive would make
  // four.
  expect(await readdir(workdir, { recursive: true })).toHaveLength(3);
  expect(await readFile(join(workdir, "pieces/a.pdf"), "utf8")).toBe("current");
  expect(await readdir(companies.folders.workingFolders)).toEqual([siren]);
  expect(existsSync(touched)).toBe(false);
});
