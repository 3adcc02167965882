/*
 * Checks against a folder and a database what repairFiles may move and what it has to leave. All
 * tests share one set of books, which the desk changes while a second Company on the same folder
 * and address does the repairs. Files and rows that a test leaves behind are still there for the
 * next one.
 */
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import pg from "pg";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Company } from "../core/company";
import { exists } from "../core/files";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { repairFiles } from "./stored-files";

let desk: Bookkeeping;
/** The same company in another program, as after a reload. */
let reopened: Company;
const place = (path: string) => join(desk.books.folder, path);
beforeAll(async () => {
  desk = await openBookkeeping();
  reopened = new Company(desk.books.folder);
  await reopened.connect(desk.books.address);
});
afterAll(async () => {
  await reopened.disconnect();
  await desk.books.close();
});

test("a company that opens while a piece is being filed leaves its file alone", async () => {
  const { books, invoice, year } = desk;
  // A change that has moved a file waits before it notes the new place.
  await books.prepare(`CREATE FUNCTION wait() RETURNS trigger LANGUAGE plpgsql AS
    'BEGIN PERFORM pg_advisory_xact_lock(1); RETURN NEW; END'`);
  await books.prepare(`CREATE TRIGGER wait BEFORE UPDATE OF storage_url ON source_file
    FOR EACH ROW EXECUTE FUNCTION wait()`);
  const other = new pg.Client(books.address);
  await other.connect();
  // This session holds lock 1, so the trigger stops the filing between the move of the file and
  // the commit of its new place.
  await other.query("SELECT pg_advisory_lock(1)");
  const filing = invoice();
  const filed = place(`pieces/${year}/03/FACTURE_FOURNISSEUR/1.pdf`);
  await vi.waitUntil(() => exists(filed));

  let opened = false;
  const opening = repairFiles(reopened).then(() => {
    opened = true;
  });
  // Two locks are waited for: lock 1 by the trigger, the books' own by the repair, which has seen
  // a stray and wants to look again alone. A repair that waits for nobody sets `opened` and ends
  // the wait too.
  await vi.waitUntil(async () => {
    const waiting = "SELECT FROM pg_locks WHERE locktype = 'advisory' AND NOT granted";
    return opened || (await other.query(waiting)).rowCount === 2;
  });
  // The end of the session frees lock 1: the change commits, then the repair looks again and finds
  // the file where the books have it.
  await other.end();
  await Promise.all([filing, opening]);
  expect(await readFile(filed, "utf8")).toBe("1");
  await books.prepare("DROP FUNCTION wait CASCADE");
});

test("a company's folder that was moved away isn't made anew for the next piece", async () => {
  const { books } = desk;
  const { folder } = books;
  // Beside the folder, so that the rename doesn't take the file along.
  const path = place("../facture.pdf");
  await writeFile(path, "moved");
  await rename(folder, `${folder}-2026`);
  const told = `Dossier de la société introuvable\u00a0: ${folder}.`;
  expect(await desk.call("document_action", "IMPORT", { path })).toMatchObject({
    message: expect.stringContaining(told),
  });
  expect(await books.done("database_health")).toMatchObject({ healthy: false });
  // The name is free for the one that comes back.
  await rename(`${folder}-2026`, folder);
  await desk.done("document_action", "IMPORT", { path });
});

test("no file goes where foreign books want it, outside of the folder", async () => {
  await writeFile(place("pieces/bon.pdf"), "foreign");
  // Size and hash are those of "foreign", so only the address speaks against the move: from
  // `pieces`, two steps up lead out of the folder.
  await desk.books.prepare(
    `INSERT INTO source_file (storage_url, filename, type, sha256, size)
     VALUES ('pieces/../../fuite', 'a', 'PDF', encode(sha256('foreign'), 'hex'), 7)`,
  );
  await repairFiles(reopened);
  expect([await exists(place("pieces/bon.pdf")), await exists(place("../fuite"))]).toEqual([
    true,
    false,
  ]);
});

test("files of restored books that hold whole paths stay where they lie", async () => {
  await writeFile(place("pieces/ancien.pdf"), "early");
  await desk.books.prepare(
    `INSERT INTO source_file (storage_url, filename, type, sha256, size)
     VALUES ($1, 'ancien.pdf', 'PDF', encode(sha256('early'), 'hex'), 5)`,
    [place("pieces/ancien.pdf")],
  );
  // The listing says `pieces/ancien.pdf`, the row has the whole path: unless both count as one
  // address, the file is unknown and its row missing.
  await repairFiles(reopened);
  expect(await readFile(place("pieces/ancien.pdf"), "utf8")).toBe("early");
});
