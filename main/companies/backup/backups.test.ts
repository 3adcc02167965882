/*
 * Writes and restores backups of a company with a real PostgreSQL server and real folders, then
 * reads the rows and files back. A new home with one opened company is made before each test, and
 * its services and address are kept in shared variables that the helpers use; a test that opens
 * the company again may replace them. Many tests write a backup, change the books or files,
 * restore and compare. Others make one step fail, or let readers, the agent or a closing window
 * act meanwhile. Automatic backups are tried by moving the clock.
 */
import { existsSync } from "node:fs";
import {
  link,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rm,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import pg from "pg";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { booksLock, Database } from "../../../platform/accounting/core/database";
import { openReadingRole } from "../../../platform/accounting/core/reading-role";
import { withArchive } from "../archive";
import { DatabaseLink } from "../postgres/database-link";
import type { CompanyServices } from "../services";
import { type CompanyHome, makeCompanyHome, query } from "../testing/company-home";
import { backupName } from "./auto-backup";

const siren = "123456789";

let home: CompanyHome;
let companies: CompanyServices;
let address: string;
let zip: string;

/**
 * The parameter hides the shared home, so that a test can open the same company in a second one.
 */
const open = async (home: CompanyHome) => {
  const companies = home.open();
  await home.addCluster(siren);
  await companies.registry.createCompanyEntry(siren, "Atelier");
  return { companies, address: await companies.startCompanyPostgres(siren) };
};

beforeEach(async () => {
  home = await makeCompanyHome();
  zip = join(home.folder, "sauvegarde.zip");
  ({ companies, address } = await open(home));
  await query(address, "INSERT INTO company (name) VALUES ('Atelier d’été')");
});
afterEach(() => home.remove());

/**
 * Leads to the working folder of the shared services, even in a test that has a second home.
 */
const write = async (path: string, content: string) => {
  const file = join(companies.folders.workdir(siren), path);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, content);
};
test("a backup restored into an empty data folder gives the same rows and files", async () => {
  // What COPY writes for this text begins as the dump's own restriction does.
  const names = ["a'b\\c\n\t€", "\restrict me", "\\."];
  // The second name begins with a carriage return, which COPY writes as a backslash and an r,
  // before "estrict me". The third is what marks the end of COPY data when it stands unescaped on
  // a line of its own.
  for (const name of names) {
    await query(address, "INSERT INTO source_file (id) VALUES ($1)", [name]);
  }
  await write("pieces/2026/01/Facture n° 1 – été.pdf", "%PDF-1.4 \u0000\u00ff");
  await write("docs/.git/kept", "nested");
  // These names are left out at the top of the working folder only: the .git inside docs is
  // expected in the archive.
  for (const own of ["backups", ".git", ".chat-drops"]) await write(`${own}/left-out`, "");
  // Neither an earlier backup kept among the files nor the link below may get into the archive;
  // the list of entries further down has no place for them.
  await write(`exports/${backupName(siren, new Date())}`, "an earlier backup");
  await symlink("/etc/hostname", join(companies.folders.workdir(siren), "link"));
  await companies.backups.writeCompanyBackup(siren, zip);

  const stored = await withArchive(zip, async (entries) => {
    const manifest = JSON.parse(await text(await (entries[0]?.read() as Promise<Readable>)));
    expect(manifest).toMatchObject({ siren, company_name: "Atelier d’été", app_version: "1.2.3" });
    return entries.map(({ name }) => name);
  });
  // The manifest and the dump must be the first two entries, in this order. The test leaves the
  // order of the files open and sorts them.
  expect(stored.slice(0, 2)).toEqual(["manifest.json", "database.sql"]);
  expect(stored.slice(2).sort()).toEqual([
    "files/docs/.git/kept",
    "files/pieces/2026/01/Facture n° 1 – été.pdf",
  ]);

  // It has a server and folders of its own, so the rows and files found there can only come from
  // the zip.
  const elsewhere = await makeCompanyHome();
  try {
    const { companies: restored, address } = await open(elsewhere);
    // Twice, since a restored database is dumped too.
    await restored.backups.restoreCompanyBackup(zip, false);
    await restored.backups.writeCompanyBackup(siren, zip);
    await restored.backups.restoreCompanyBackup(zip, false);
    expect(await query(address, "SELECT id FROM source_file")).toEqual(names.map((id) => ({ id })));
    // The planner's stored estimate, which inserting rows does not update by itself. The exact
    // number shows that the restore leaves it current, so that queries are planned well from the
    // start.
    const counted = "SELECT reltuples AS rows FROM pg_class WHERE relname = 'source_file'";
    expect(await query(address, counted)).toEqual([{ rows: names.length }]);
    const piece = "pieces/2026/01/Facture n° 1 – été.pdf";
    expect(await readFile(join(restored.folders.workdir(siren), piece))).toEqual(
      await readFile(join(companies.folders.workdir(siren), piece)),
    );
    expect(await readdir(restored.folders.workingFolders)).toEqual([siren]);
    // The entry was created as "Atelier", so the longer name must come from the restored books.
    expect(await restored.registry.listCompanies()).toMatchObject([{ name: "Atelier d’été" }]);
    // Other windows show the former books.
    const told = elsewhere.pushed.map(({ payload }) => payload);
    expect(told).toContainEqual({ status: "restored", siren });
  } finally {
    await elsewhere.remove();
  }
});

test("an older backup comes to today's schema, and absolute addresses to this folder", async () => {
  const workdir = companies.folders.workdir(siren);
  // The second address begins with the same characters as the folder of the first, "l'an 1", but
  // lies in another folder, "l'an 10". Comparing beginnings without the slash would move it too.
  // The quote tries the escaping in SQL.
  const stored = ["/old/l'an 1/pieces/a.pdf", "/old/l'an 10/pieces/b.pdf", "internal://fec/1"];
  for (const [index, url] of stored.entries()) {
    await query(address, "INSERT INTO source_file VALUES ($1, $2)", [index, url]);
  }
  await companies.backups.writeCompanyBackup(siren, zip);
  // Shipped after the backup was written, so its books lack the column until the restore brings
  // them up to date.
  await home.ship("migrations/1_more.sql", "ALTER TABLE company ADD town text;");
  await companies.backups.restoreCompanyBackup(zip, false);
  expect(await query(address, "SELECT town FROM company")).toEqual([{ town: null }]);
  const urls = await query(address, "SELECT storage_url FROM source_file ORDER BY id");
  expect(urls.map(({ storage_url }) => storage_url)).toEqual([
    `${workdir}/pieces/a.pdf`,
    ...stored.slice(1),
  ]);
});

test("a backup whose books can't come to today's schema leaves those that are there", async () => {
  await companies.backups.writeCompanyBackup(siren, zip);
  await query(address, "UPDATE company SET name = 'Nouvelle'");
  // The present books pass this check while those of the backup, still named "Atelier d’été", fail
  // it. The restore must therefore find out before it replaces anything.
  await home.ship("migrations/1_new.sql", "ALTER TABLE company ADD CHECK (name = 'Nouvelle');");
  const restored = companies.backups.restoreCompanyBackup(zip, false);
  await expect(restored).rejects.toThrow("n’a pas été modifiée");
  expect(await query(address, "SELECT name FROM company")).toEqual([{ name: "Nouvelle" }]);
  // A restore that was given up leaves no folder of waiting files beside that of the company.
  expect(await readdir(companies.folders.workingFolders)).toEqual([siren]);
});

test("a restore whose server goes away says which books are there, and these are renewed", async () => {
  await companies.backups.writeCompanyBackup(siren, zip);
  await query(address, "UPDATE company SET name = 'Nouvelle'");
  await home.ship("migrations/1_more.sql", "ALTER TABLE company ADD town text;");
  // Replaced for one call only, so that the server goes down in the middle of the restore; later
  // calls reach the real method.
  vi.spyOn(companies.databases, "renew").mockImplementationOnce(async () => {
    const { link } = companies.databases.current(siren);
    // After one of its processes was killed, the server begins anew.
    const { pid } = (await link.query<{ pid: number }>("SELECT pg_backend_pid() AS pid")) ?? {};
    if (pid) process.kill(pid, "SIGKILL");
    throw new Error("terminated");
  });
  const told = await companies.backups.restoreCompanyBackup(zip, false).catch(String);
  // It depends on how quickly the server is back.
  const isFormer = String(told).includes("n’a pas été modifiée");
  address = await companies.startCompanyPostgres(siren);
  const rows = await query(address, "SELECT name, town FROM company");
  // Either name is right as long as it agrees with the message. The column must be there in both
  // cases, since opening the company brings the former books up to date as well.
  expect(rows).toEqual([{ name: isFormer ? "Nouvelle" : "Atelier d’été", town: null }]);
});

test("a folder in the place of a restored file is kept beside it", async () => {
  await write("pieces/a", "file");
  await write("pieces/b/c", "file in a folder");
  await companies.backups.writeCompanyBackup(siren, zip);
  const pieces = join(companies.folders.workdir(siren), "pieces");
  await rm(pieces, { recursive: true });
  // Now "a" is a folder where the backup has a file, and "b" a file where it has a folder.
  await write("pieces/a/new", "");
  await write("pieces/b", "");
  await companies.backups.restoreCompanyBackup(zip, false);
  expect(await readFile(join(pieces, "a"), "utf8")).toBe("file");
  expect(await readdir(join(pieces, "b"))).toEqual(["c"]);
  // The restored "a" and "b", and the two that stood in their places, under other names.
  expect(await readdir(pieces)).toHaveLength(4);
});

test("files of a restore that was cut short follow their books at the next start", async () => {
  // The name of a folder in which a restore keeps its files until they can take their places.
  const waiting = (name: string) =>
    join(companies.folders.workingFolders, `.restore-${siren}-${name}`);
  for (const name of ["kept", "given-up"]) {
    await mkdir(join(waiting(name), "pieces"), { recursive: true });
    await writeFile(join(waiting(name), "pieces", name), "");
  }
  // The comment is stored with the books and names the folder that belongs to them. The next start
  // puts the files of that folder in place and removes the other, whose books never came to be
  // used.
  await query(address, `COMMENT ON SCHEMA public IS '.restore-${siren}-kept'`);
  // New services on the same folders, as after a restart of the application.
  await home.open().startCompanyPostgres(siren);
  expect(await readdir(companies.folders.workingFolders)).toEqual([siren]);
  expect(await readdir(join(companies.folders.workdir(siren), "pieces"))).toEqual(["kept"]);
});

test.skipIf(!existsSync("/proc"))(
  "restored books whose files can't be placed are told as such, and get them at the next opening",
  async () => {
    await write("pieces/a.txt", "saved");
    await companies.backups.writeCompanyBackup(siren, zip);
    await query(address, "UPDATE company SET name = 'Autre'");
    const pieces = join(companies.folders.workdir(siren), "pieces");
    await rm(pieces, { recursive: true });
    // Nobody can make a file there.
    await symlink("/proc", pieces);
    const restored = companies.backups.restoreCompanyBackup(zip, false);
    await expect(restored).rejects.toThrow("La comptabilité est restaurée");
    // The rows are replaced before the files are placed, so they are those of the backup although
    // the call failed. That is why its message differs from that of a restore that changed
    // nothing.
    expect(await query(address, "SELECT name FROM company")).toEqual([{ name: "Atelier d’été" }]);
    const told = home.pushed.map(({ payload }) => payload);
    expect(told).toContainEqual({ status: "restored", siren });
    await rm(pieces);
    // With the link gone, the files that were kept waiting can take their places.
    await companies.startCompanyPostgres(siren);
    expect(await readFile(join(pieces, "a.txt"), "utf8")).toBe("saved");
  },
);

test("files stay for restored books that can't be opened at once", async () => {
  await write("pieces/a.txt", "saved");
  await companies.backups.writeCompanyBackup(siren, zip);
  await write("pieces/a.txt", "changed");
  const { link } = companies.databases.current(siren);
  // The change method is made to fail only once openAccess is called, so that the steps of the
  // restore before it still work.
  vi.spyOn(link, "openAccess").mockImplementation(() => {
    // As when another window closes the company right then.
    vi.spyOn(link, "change").mockRejectedValue(new Error("closed"));
    return Promise.reject(new Error("closed"));
  });
  await expect(companies.backups.restoreCompanyBackup(zip, false)).rejects.toThrow(
    "La société a été fermée avant la fin",
  );
  await companies.databases.stop();
  await companies.startCompanyPostgres(siren);
  const piece = join(companies.folders.workdir(siren), "pieces/a.txt");
  // The text of the backup, not "changed": the files were kept until the company could be opened
  // again.
  expect(await readFile(piece, "utf8")).toBe("saved");
});

/**
 * Automatic backups need books with something in them: in the test of lost books below, none is
 * written before this row is there.
 */
const bringPiece = (id: string) => query(address, "INSERT INTO document VALUES ($1)", [id]);

/**
 * Counts from the clock as it already stands, so calls add up: three of seven days make 21. Only
 * Date is replaced, since the database and the files need real timers.
 */
const waitDays = (days: number) => {
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + days * 86_400_000 });
};
afterEach(() => {
  vi.useRealTimers();
});

test("automatic backups are written when due, and the newest three stay", async () => {
  const folder = companies.folders.backups(siren);
  // Two checks at once, as from two windows: one writes the backup and the other must find it no
  // longer due.
  const checks = () =>
    Promise.all([siren, siren].map((siren) => companies.backups.checkAutoBackup(siren)));
  // Another window may just have closed the company that asks.
  expect(await companies.backups.checkAutoBackup("987654321")).toBe(false);
  await bringPiece("a");
  expect(await checks()).toEqual([true, false]);
  await writeFile(join(folder, "my-own.zip"), "");
  await writeFile(join(folder, "killed.zip.partial"), "");
  // Dated decades ahead in its name and its time of change. Taken at its word, it would stay the
  // newest for good and hold one of the three places.
  const wrongClock = join(folder, `tolvo-backup-${siren}-20990101.zip`);
  await writeFile(wrongClock, "");
  await utimes(wrongClock, 4e9, 4e9);
  const names: string[] = [];
  for (let week = 0; week < 3; week += 1) {
    waitDays(7);
    names.push(backupName(siren, new Date()));
    expect(await checks()).toEqual([true, false]);
  }
  // The file from 2099 counts as the oldest and goes first, then the backup written before the
  // loop. The partial one is gone as well, while the user's own zip stays.
  expect(await readdir(folder)).toEqual(["my-own.zip", ...names]);

  companies.backups.setAutoBackupSettings(siren, { enabled: false, frequency: "daily" });
  waitDays(7);
  // Disabled settings win, although seven days are more than the daily period.
  expect(await companies.backups.checkAutoBackup(siren)).toBe(false);
});

test("the last backup of lost books stays, however long nobody restores it", async () => {
  const folder = companies.folders.backups(siren);
  await mkdir(join(companies.folders.workdir(siren), "views"));
  await bringPiece("kept");
  await companies.backups.checkAutoBackup(siren);
  await companies.databases.stop();
  // Only the database is lost; the working folder and its backups stay.
  await rm(companies.folders.cluster(siren), { recursive: true });
  const told = () => home.pushed.filter(({ payload }) => Object(payload).status === "lost").length;
  for (const start of [1, 2]) {
    waitDays(7);
    companies = home.open();
    address = await companies.startCompanyPostgres(siren);
    // Due by the calendar, but a backup of the empty books could in time push out the last one
    // that holds the lost ones.
    expect(await companies.backups.checkAutoBackup(siren)).toBe(false);
    expect(told()).toBe(start);
    await companies.databases.stop();
  }

  address = await companies.startCompanyPostgres(siren);
  await bringPiece("new");
  for (let week = 0; week < 4; week += 1) {
    expect(await companies.backups.checkAutoBackup(siren)).toBe(true);
    waitDays(7);
  }
  // The backup of the lost books bears the earliest date and so comes first. Under its new name it
  // is not counted among the automatic ones, so the four written since lose only one of their own.
  const [former = "", ...others] = await readdir(folder);
  expect(former).toContain("-anciens-livres.zip");
  expect(others).toHaveLength(3);
  await companies.startCompanyPostgres(siren);
  // The two starts in the loop and the one after it told of the loss. The last start did not,
  // since the books hold a document again.
  expect(told()).toBe(3);

  vi.useRealTimers();
  await companies.backups.restoreCompanyBackup(join(folder, former), true);
  expect(await query(address, "SELECT id FROM document")).toEqual([{ id: "kept" }]);
  expect(await companies.backups.checkAutoBackup(siren)).toBe(true);
  // The name up to its date has 31 characters, so 32 also skips the hyphen that follows, and -4
  // takes off ".zip". A plain automatic backup gives an empty text.
  const kinds = (await readdir(folder)).map((name) => name.slice(32, -4)).sort();
  // One new automatic backup, the one set apart earlier with three more that this restore set
  // apart, and the copy of the books that it replaced.
  expect(kinds).toEqual(["", ...Array(4).fill("anciens-livres"), "avant-import"]);
});

test("what a backup replaces is copied first, and nothing is replaced when it can't be", async () => {
  await companies.backups.writeCompanyBackup(siren, zip);
  await query(address, "INSERT INTO source_file VALUES ('sent since', 'pieces/a.pdf')");
  // With true, the present books are copied first. They name a file that does not exist, so the
  // copy fails, and the call resolves with the reason instead of rejecting.
  const outcome = await companies.backups.restoreCompanyBackup(zip, true);
  expect(outcome).toMatchObject({ reason: expect.stringContaining("pieces/a.pdf") });
  expect(await query(address, "SELECT id FROM source_file")).toEqual([{ id: "sent since" }]);

  await write("pieces/a.pdf", "sent since");
  await companies.backups.restoreCompanyBackup(zip, true);
  expect(await query(address, "SELECT id FROM source_file")).toEqual([]);
  const folder = companies.folders.backups(siren);
  const [copy = ""] = await readdir(folder);
  // The copy is a full backup: restoring it brings back the row that the restore before had
  // removed.
  await companies.backups.restoreCompanyBackup(join(folder, copy), false);
  expect(await query(address, "SELECT id FROM source_file")).toEqual([{ id: "sent since" }]);
});

test("a backup asked for during a restore holds what was restored", async () => {
  await write("pieces/a.txt", "saved");
  await companies.backups.writeCompanyBackup(siren, zip);
  await query(address, "UPDATE company SET name = 'Autre'");
  await write("pieces/a.txt", "changed");
  const next = join(home.folder, "next.zip");
  // Started together, the backup must wait for the restore. Otherwise it could hold the name
  // "Autre", or rows of one state with files of the other.
  await Promise.all([
    companies.backups.restoreCompanyBackup(zip, false),
    companies.backups.writeCompanyBackup(siren, next),
  ]);
  const contents = await withArchive(next, (entries) =>
    Promise.all(entries.map(async (entry) => text(await entry.read()))),
  );
  expect(contents[0]).toContain("Atelier d’été");
  expect(contents.at(-1)).toBe("saved");
});

test("changes wait until restored pieces have their files", async () => {
  const names = Array.from({ length: 300 }, (_, index) => `pieces/${index}.pdf`);
  for (const name of names) await write(name, name);
  await query(
    address,
    "INSERT INTO source_file SELECT name, name FROM unnest($1::text[]) AS name",
    [names],
  );
  await companies.backups.writeCompanyBackup(siren, zip);
  const workdir = companies.folders.workdir(siren);
  await query(address, "DELETE FROM source_file");
  await rm(join(workdir, "pieces"), { recursive: true });

  let restored = false;
  const lost = new Set<unknown>();
  // Plays a program that changes the books: it takes their lock, as such programs do, and notes
  // each row whose file is not there yet.
  const change = async () => {
    while (!restored) {
      const books = new pg.Client(address);
      books.on("error", () => undefined);
      await books.connect();
      // Held by the session until end() closes the connection, so rows and files are compared
      // under the lock. A restore that let go of it before its files were placed would be caught
      // here.
      await books.query(`SELECT pg_advisory_lock(${booksLock})`);
      const { rows } = await books.query("SELECT storage_url FROM source_file");
      for (const { storage_url } of rows) {
        if (!existsSync(join(workdir, storage_url))) lost.add(storage_url);
      }
      await books.end();
    }
  };
  const changing = change();
  await companies.backups.restoreCompanyBackup(zip, false);
  restored = true;
  await changing;
  expect(await query(address, "SELECT count(*)::int FROM source_file")).toEqual([{ count: 300 }]);
  expect(lost.size).toBe(0);
});

test("books are restored while screens read them", async () => {
  await companies.backups.writeCompanyBackup(siren, zip);
  let restored = false;
  const read = async (...tables: string[]) => {
    while (!restored) {
      const reads = tables.map((table) => `SELECT count(*) FROM ${table}; SELECT pg_sleep(0.2);`);
      // The restore may end the tables under a reader's hands.
      await query(address, `BEGIN; ${reads.join(" ")} COMMIT`).catch(() => undefined);
    }
  };
  // Each reader keeps its locks until its COMMIT, and the two take the tables in opposite order. A
  // restore that waits for one table while it holds the other could end in a deadlock with them.
  const readers = [read("company", "source_file"), read("source_file", "company")];
  await companies.backups.restoreCompanyBackup(zip, false);
  restored = true;
  await Promise.all(readers);
});

test("screens read the restored books on the connection that they had", async () => {
  const database = new Database(address);
  // Opened before the restore and used after it: this connection must find the new tables and
  // still be allowed to read them.
  const queries = await openReadingRole(database, address);
  await companies.backups.writeCompanyBackup(siren, zip);
  await companies.backups.restoreCompanyBackup(zip, false);
  await expect(queries.select("SELECT name FROM company")).resolves.toBeDefined();
  await Promise.all([queries.close(), database.close()]);
});

test("a company closed during a restore keeps its books", async () => {
  // So many rows make the restore last long enough for the stop to fall into it.
  await query(address, "INSERT INTO source_file SELECT generate_series(1, 50000)");
  await companies.backups.writeCompanyBackup(siren, zip);
  await query(address, "UPDATE company SET name = 'Actuelle'");
  const restore = companies.backups.restoreCompanyBackup(zip, false);
  // The restore is expected to reject, which Promise.all would pass on without waiting for the
  // stop.
  const [outcome] = await Promise.allSettled([restore, companies.databases.stop()]);
  expect(outcome).toMatchObject({ reason: { message: expect.stringContaining("a été fermée") } });
  const reopened = await companies.startCompanyPostgres(siren);
  expect(await query(reopened, "SELECT name FROM company")).toEqual([{ name: "Actuelle" }]);
  expect(await readdir(companies.folders.workingFolders)).toEqual([siren]);
});

test("a backup holds every file that its books name, whatever the agent does meanwhile", async () => {
  const workdir = companies.folders.workdir(siren);
  const names = Array.from({ length: 60 }, (_, index) => `pieces/${index}.pdf`);
  for (const name of names) await write(name, name);
  await query(
    address,
    "INSERT INTO source_file SELECT name, name FROM unnest($1::text[]) AS name",
    [names],
  );
  let written = false;
  // As pieces are filed: a second name, the record, then the first name goes.
  const file = async (books: pg.Client) => {
    // Goes round the 60 files until the backup is written: round 61 moves the second one to
    // pieces/61/pieces/1.pdf. A path read from the books may thus be out of date a moment later.
    for (let round = 0; !written; round += 1) {
      const name = names[round % names.length] ?? "";
      const { rows } = await books.query("SELECT storage_url FROM source_file WHERE id = $1", [
        name,
      ]);
      const from = join(workdir, rows[0].storage_url);
      const to = `pieces/${round}/${name}`;
      await mkdir(dirname(join(workdir, to)), { recursive: true });
      await link(from, join(workdir, to));
      await books.query("UPDATE source_file SET storage_url = $1 WHERE id = $2", [to, name]);
      await rm(from);
    }
  };
  const agent = new pg.Client(address);
  await agent.connect();
  // Not awaited here, so that files move while the backup reads rows and files. It ends after the
  // round in which written becomes true.
  const filing = file(agent);
  await companies.backups.writeCompanyBackup(siren, zip);
  written = true;
  await filing;
  await agent.end();

  // Without the folder, whatever is read below must come from the backup.
  await rm(join(workdir, "pieces"), { recursive: true });
  await companies.backups.restoreCompanyBackup(zip, false);
  const restored = await query(address, "SELECT id, storage_url FROM source_file");
  expect(restored).toHaveLength(names.length);
  for (const { id, storage_url } of restored) {
    // Every file was given its first name as content, which is also the id of its row. This holds
    // whichever path the backup caught.
    expect(await readFile(join(workdir, String(storage_url)), "utf8")).toBe(id);
  }
});

test("a backup without a file that its books name is none", async () => {
  await query(address, "INSERT INTO source_file VALUES ('a', 'pieces/a.pdf')");
  await expect(companies.backups.writeCompanyBackup(siren, zip)).rejects.toThrow("pieces/a.pdf");
  // A failed backup leaves neither a zip that could pass for a whole one nor a working folder of
  // its own.
  expect(existsSync(zip)).toBe(false);
  expect(await readdir(companies.folders.workingFolders)).toEqual([siren]);
});

test("a file whose name cannot be read is told, since its backup would miss it", async () => {
  const pieces = join(companies.folders.workdir(siren), "pieces");
  // A backslash is an ordinary character in a name here, so this file is no reason to refuse the
  // backup.
  await writeFile(join(pieces, "..\\a.pdf"), "");
  await companies.backups.writeCompanyBackup(siren, zip);
  // In Latin-1 the é is a single byte that is not valid UTF-8. Read as text, the name no longer
  // leads to the file.
  await writeFile(Buffer.from(`${pieces}/\u00e9.pdf`, "latin1"), "");
  await expect(companies.backups.writeCompanyBackup(siren, zip)).rejects.toThrow("Renommez-le");
});

test.skipIf(!existsSync("/dev/shm"))(
  "files are restored through links to other disks",
  async () => {
    await write("pieces/a.txt", "saved");
    await write("exports/b.txt", "saved");
    await companies.backups.writeCompanyBackup(siren, zip);
    const workdir = companies.folders.workdir(siren);
    // A file system in memory: files can't be renamed into it from the disk, so they have to be
    // copied.
    const disk = await mkdtemp("/dev/shm/tolvo-");
    try {
      // The first link leads to a folder on the other disk, the second to nothing. Files must
      // arrive through the one and in spite of the other.
      for (const [name, target] of [["pieces", disk] as const, ["exports", "/nowhere"] as const]) {
        await rm(join(workdir, name), { recursive: true });
        await symlink(target, join(workdir, name));
      }
      await companies.backups.restoreCompanyBackup(zip, false);
      expect(await readFile(join(disk, "a.txt"), "utf8")).toBe("saved");
      expect(await readFile(join(workdir, "exports/b.txt"), "utf8")).toBe("saved");
    } finally {
      await rm(disk, { recursive: true });
    }
  },
);

test("a failed backup leaves the one that it would have replaced", async () => {
  await writeFile(zip, "earlier");
  // Without the working folder the backup fails, and the file already at its destination must
  // still be whole.
  await rm(companies.folders.workdir(siren), { recursive: true });
  await expect(companies.backups.writeCompanyBackup(siren, zip)).rejects.toThrow(
    "Dossier de la société introuvable\u00a0:",
  );
  expect(await readFile(zip, "utf8")).toBe("earlier");
});

test("a backup whose dump can't be read fails, instead of waiting for good", async () => {
  // It writes nothing: the file is gone before it is packed.
  vi.spyOn(DatabaseLink.prototype, "dump").mockResolvedValueOnce();
  // The missing file shows only while the archive is being packed. The error must reach the caller
  // from there, or the archive would wait for content that never comes.
  await expect(companies.backups.writeCompanyBackup(siren, zip)).rejects.toThrow("ENOENT");
});
