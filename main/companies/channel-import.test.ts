/*
 * Runs imports and deletions of a company against real folders and databases, in a home made anew
 * for each test. Two sets of companies are opened over that home: one plays the installed channel,
 * `prod`, and the other imports from it. The refusals come first and must leave the registry
 * empty, so that the import that succeeds at the end also shows that they left nothing in its way.
 */
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type CompanyHome, makeCompanyHome, query } from "./testing/company-home";

const siren = "123456789";

let home: CompanyHome;
beforeEach(async () => {
  home = await makeCompanyHome();
});
afterEach(() => home.remove());

test("a company of another channel is copied with its books and files, and stays as it is", async () => {
  expect(await home.open().listChannelImportCandidates("prod")).toEqual([]);

  const installed = home.open("user/tolvo-agent");
  const { workdir } = await installed.registry.createCompanyEntry(siren, "Atelier");
  await home.addCluster(siren, "user/tolvo-agent");
  const address = await installed.startCompanyPostgres(siren);
  await query(address, "INSERT INTO company (name) VALUES ('Atelier')");
  // The address is absolute, under the source's working folder, so the copy has one to rewrite.
  await query(address, "INSERT INTO source_file VALUES ('a', $1)", [`${workdir}/pieces/a.pdf`]);
  await writeFile(join(workdir, "pieces/a.pdf"), "piece");
  await mkdir(join(workdir, ".git"));
  await writeFile(join(workdir, ".git/config"), "");

  const companies = home.open();
  const [candidate] = await companies.listChannelImportCandidates("prod");
  expect(candidate).toMatchObject({ siren, name: "Atelier", sourceChannel: "prod" });
  await expect(companies.importChannelCompany("prod", "987654321")).rejects.toThrow(
    "Société 987654321 introuvable dans prod",
  );
  // The source's server still runs here, and its books can't be visited until it stops.
  await expect(companies.importChannelCompany("prod", siren)).rejects.toThrow(
    "Fermez l'autre version de Tolvo avant d'importer ses données.",
  );
  expect(await companies.registry.listCompanies()).toEqual([]);

  await installed.databases.stop();
  const { folders } = companies;
  // Each round puts a folder where the import wants to write. The first blocks the cluster, before
  // any file is copied. The second has a folder named `pieces/a.pdf` where the file of that name
  // should go, so the copy itself fails and the error comes wrapped.
  for (const [place, inTheWay, reason] of [
    [folders.cluster(siren), "damaged", "incomplète"],
    [folders.workdir(siren), "pieces/a.pdf/other", "L’import s’est arrêté avant la fin"],
  ] as const) {
    await mkdir(join(place, inTheWay), { recursive: true });
    await expect(companies.importChannelCompany("prod", siren)).rejects.toThrow(reason);
    expect(await companies.registry.listCompanies()).toEqual([]);
    // What was there before the import is still there: a failed one clears away its own work, not
    // what it found.
    await expect(readdir(join(place, inTheWay))).resolves.toEqual([]);
    await rm(place, { recursive: true });
  }
  const entry = await companies.importChannelCompany("prod", siren);
  expect(await companies.registry.listCompanies()).toEqual([entry]);
  expect(await readFile(join(entry.workdir, "pieces/a.pdf"), "utf8")).toBe("piece");
  expect(await readdir(entry.workdir)).not.toContain(".git");
  const copy = await companies.startCompanyPostgres(siren);
  // The part before `/pieces/` now names the new working folder, and the rest of the address is
  // kept.
  expect(await query(copy, "SELECT name, storage_url FROM company, source_file")).toEqual([
    { name: "Atelier", storage_url: `${entry.workdir}/pieces/a.pdf` },
  ]);
  await expect(companies.importChannelCompany("prod", siren)).rejects.toThrow(
    "est déjà sur cet ordinateur",
  );
});

test("a deleted company leaves nothing but its automatic backups", async () => {
  const companies = home.open();
  await companies.registry.createCompanyEntry(siren);
  await home.addCluster(siren);
  await companies.startCompanyPostgres(siren);
  const backups = companies.folders.backups(siren);
  await mkdir(backups, { recursive: true });
  // Named as a restore that was cut short leaves its files; it must go with the company.
  await mkdir(join(companies.folders.workingFolders, `.restore-${siren}-cut-short`));
  await companies.deleteCompany(siren);
  expect(companies.databases.status()).toBeNull();
  expect(await readdir(companies.folders.workingFolders)).toEqual([]);
  expect(await readdir(companies.folders.clusters)).toEqual([]);
  expect(await readdir(companies.folders.root)).toEqual(
    expect.not.arrayContaining(["current-work-session.json"]),
  );
  expect(await readdir(backups)).toEqual([]);
  await expect(companies.deleteCompany(siren)).rejects.toThrow("Aucune entreprise trouvée");
});
