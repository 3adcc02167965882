/*
 * Each test runs a real `CompanyRegistry` over files in a temporary folder of its own, and many of
 * them check the text left on disk as well as the answers. Changes read the whole registry file,
 * alter it and write it back, so the tests cover what must survive that round: simultaneous
 * changes, unknown members, unreadable text and duplicates. The rest covers the work session,
 * which has its own file, and the rules of `CompanyFolders` on places, access rights and release
 * channels.
 */
import { existsSync, statSync } from "node:fs";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CompanyFolders, channelFolders, runningFolders } from "./folders";
import {
  CompanyRegistry,
  forgetWorkSession,
  getLastSessionSiren,
  writeWorkSession,
} from "./registry";

const siren = "123456789";

let folders: CompanyFolders;
let registry: CompanyRegistry;
beforeEach(async () => {
  // The `data` folder is named but not made, so a test can tell from its absence that nothing was
  // written. Its parent is the temporary folder, which is why the clean-up removes `..`.
  folders = new CompanyFolders(join(await mkdtemp(join(tmpdir(), "tolvo-registry-")), "data"));
  registry = new CompanyRegistry(folders);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(join(folders.root, ".."), { recursive: true, force: true });
});

// The text is compared in full: the entry's `state` is undefined here, and JSON leaves such
// members out, so the file holds the same five members as the returned entry.
test("a company is created once, with its folders, and listed", async () => {
  expect(await registry.listCompanies()).toEqual([]);
  const entry = await registry.createCompanyEntry(siren, "Atelier Œuvres");
  expect(existsSync(join(entry.workdir, "pieces"))).toBe(true);
  await expect(registry.createCompanyEntry(siren)).rejects.toThrow(
    `Une entreprise existe déjà pour le SIREN ${siren}`,
  );
  expect(await registry.listCompanies()).toEqual([entry]);
  expect(await readFile(folders.registry, "utf8")).toBe(
    JSON.stringify({ companies: [entry] }, null, 2),
  );
});

// Length alone doesn't decide: the fourth case has nine digits, but Arabic-Indic ones. The number
// becomes a folder name, so it must be refused before a folder is made, as the missing root shows.
test.each(["12345678", "1234567890", "12345678 ", "١٢٣٤٥٦٧٨٩", "../../etc", "", undefined])(
  "%j is no SIREN",
  async (text) => {
    await expect(registry.createCompanyEntry(text as string)).rejects.toThrow(
      "SIREN invalide\u00a0: doit contenir exactement 9 chiffres",
    );
    expect(existsSync(folders.root)).toBe(false);
  },
);

// Without the queue, calls that read the same old list would overwrite each other's entries.
// Twenty are made, 100000000 to 100000019, and one is removed, which leaves 19; the two changes to
// 100000003 must both be kept.
test("changes asked for at the same time all last", async () => {
  const sirens = Array.from({ length: 20 }, (_, index) => String(100_000_000 + index));
  await Promise.all(sirens.map((siren) => registry.createCompanyEntry(siren)));
  await Promise.all([
    registry.setPiecesFolder("100000003", "  /factures "),
    registry.removeEntry("100000004"),
    registry.setCompanyName("100000003", "Atelier"),
  ]);
  const companies = await registry.listCompanies();
  expect(companies).toHaveLength(19);
  expect(companies.find(({ siren }) => siren === "100000003")).toMatchObject({
    name: "Atelier",
    pieces_folder: "/factures",
  });
});

test("an unreadable registry fails and stays as it is", async () => {
  await mkdir(folders.root, { recursive: true });
  // The first and last texts are no JSON, while `{}` is JSON without the list. Reading fails
  // before the write in all three cases, so the user can still repair the file.
  for (const text of ['{"companies": [', "{}", ""]) {
    await writeFile(folders.registry, text);
    await expect(registry.createCompanyEntry(siren)).rejects.toThrow(folders.registry);
    expect(await readFile(folders.registry, "utf8")).toBe(text);
  }
});

// `colour` passes through the loose schema, and `pieces_folder` is absent at first but written as
// null, its default. The entry has no `workdir` either, so the listed one has to be worked out
// from the SIREN.
test("entries of other versions keep what this one does not know", async () => {
  const stored = { siren, name: null, created_at: "2025-01-01T00:00:00.000Z", colour: "blue" };
  await mkdir(folders.root, { recursive: true });
  await writeFile(folders.registry, JSON.stringify({ companies: [stored] }));
  expect(await registry.listCompanies()).toMatchObject([{ workdir: folders.workdir(siren) }]);
  await expect(registry.setPiecesFolder(siren, " ")).rejects.toThrow("Chemin vide");
  await registry.setPiecesFolder(siren, "/a");
  await registry.clearPiecesFolder(siren);
  const { companies } = JSON.parse(await readFile(folders.registry, "utf8"));
  expect(companies).toEqual([{ ...stored, pieces_folder: null }]);
});

test("data that came from another computer are looked for where they are", async () => {
  const { workdir } = await registry.createCompanyEntry(siren);
  const moved = await readFile(folders.registry, "utf8");
  await writeFile(folders.registry, moved.replace(workdir, "/home/former/companies/123456789"));
  expect(await registry.listCompanies()).toMatchObject([{ workdir }]);
});

test("a view is saved in a company's folder that is there, and anywhere else", async () => {
  const view = join(folders.workdir(siren), "views/caisse.mdx");
  // It returns a function because `toThrow` has to make the call itself to catch the error.
  const save = (path: string) => () => folders.checkPlace(path);
  expect(save(view)).toThrow("Dossier de la société introuvable");
  expect(save(join(folders.root, "..", "caisse.mdx"))).not.toThrow();
  await registry.createCompanyEntry(siren);
  expect(save(view)).not.toThrow();
});

// Removal filters by SIREN, so both entries go at once; taking out just the first match would
// leave the company listed. The mark before the text must be dropped, or `JSON.parse` would fail.
test("a registry edited by hand is read, and a company listed twice goes as a whole", async () => {
  const stored = { siren, name: null, created_at: "2025-01-01T00:00:00.000Z" };
  await mkdir(folders.root, { recursive: true });
  await writeFile(folders.registry, `\uFEFF${JSON.stringify({ companies: [stored, stored] })}`);
  await registry.removeEntry(siren);
  expect(await registry.listCompanies()).toEqual([]);
});

test("the last work session is known until it is forgotten", async () => {
  expect(await getLastSessionSiren(folders)).toBeNull();
  await writeWorkSession(folders, siren, 5433);
  expect(await getLastSessionSiren(folders)).toBe(siren);
  await forgetWorkSession(folders);
  expect(await getLastSessionSiren(folders)).toBeNull();
});

test.skipIf(process.platform === "win32")(
  "no other account reads what companies keep",
  async () => {
    await mkdir(folders.workdir(siren), { recursive: true });
    await folders.closeToOthers();
    const { workingFolders, clusters, allBackups } = folders;
    // The mask drops the file type bits and keeps the permissions. `statSync` throws for a missing
    // path, so the three folders must exist by now, though the test made just the first.
    const modes = [workingFolders, clusters, allBackups].map((path) => statSync(path).mode & 0o777);
    expect(modes).toEqual([0o700, 0o700, 0o700]);
  },
);

// An empty `LOCALAPPDATA` counts as unset, so Windows falls back to `appData`. `TOLVO_DATA_DIR` is
// set throughout, yet it decides only for `runningFolders` in an unpackaged application.
test("each release channel has its own data folder", () => {
  const host = (platform: "linux" | "windows" | "macos", packaged = false) => ({
    platform,
    packaged,
    folders: { appData: "/app-data" },
  });
  vi.stubEnv("XDG_DATA_HOME", "/xdg");
  vi.stubEnv("LOCALAPPDATA", "");
  vi.stubEnv("TOLVO_DATA_DIR", "/chosen");
  expect(channelFolders(host("linux"), "prod").root).toBe("/xdg/tolvo-agent");
  expect(channelFolders(host("windows"), "beta").root).toBe("/app-data/tolvo-agent-beta");
  expect(runningFolders(host("macos"), "dev").root).toBe("/chosen");
  expect(runningFolders(host("macos", true), "dev").root).toBe("/app-data/tolvo-agent-dev");
});
