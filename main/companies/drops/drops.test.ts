import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { buffer } from "node:stream/consumers";
import { pathToFileURL } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ZipFile } from "yazl";
import { unreadable } from "../../../platform/unreadable.mjs";
import { cleanupChatDrops, saveDroppedFile, saveDroppedPath } from "./drops";

/**
 * Clean-up takes the folder that holds all companies, while saving takes one company's folder, so
 * base lies inside companies.
 */
let companies: string;
let base: string;
beforeEach(async () => {
  companies = await mkdtemp(join(tmpdir(), "tolvo-drops-"));
  base = join(companies, "company");
  await mkdir(base);
});
afterEach(() => rm(companies, { recursive: true, force: true }));

/**
 * Rejects when the drop folder was never made, so an empty answer shows that a drop was begun and
 * then cleared away.
 */
const drops = () => readdir(join(base, ".chat-drops"));
const filesIn = async (folder: string) => {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
};
/**
 * Builds a zip whose entries each contain their own name as text, so a test can tell which entry a
 * file on disk came from.
 */
const archive = async (names: readonly string[], compress = true) => {
  const zip = new ZipFile();
  // The library refuses unsafe names: they are written over afterwards.
  for (const name of names) {
    zip.addBuffer(Buffer.from(name), name.replaceAll("..", "__"), { compress });
  }
  zip.end();
  const bytes = await buffer(zip.outputStream);
  // "../../out.pdf" went in as "__/__/out.pdf" and gets its dots back here, in the local headers
  // and in the central directory alike. Both spellings have the same length, so no offset or size
  // in the archive shifts. "__MACOSX/" stays as it is, because its underscores aren't followed by
  // a slash.
  for (let at = bytes.indexOf("__/"); at >= 0; at = bytes.indexOf("__/", at)) bytes.write("..", at);
  return bytes;
};

test("files are saved under names of their own that stay readable", async () => {
  vi.spyOn(Date, "now").mockReturnValue(1000);
  // As a Mac writes accents.
  const name = "C:\\été\\Reçu d'août n°1 (été) $HOME;a].PDF".normalize("NFD");
  const save = () => saveDroppedFile(base, name, Buffer.from("a"));
  // With the clock held at 1000, the second save finds its name taken and moves on to 1001.
  const names = [await save(), await save()].map(({ path }) => basename(path));
  vi.restoreAllMocks();
  expect(names).toEqual(
    [1000, 1001].map((moment) => `${moment}-Reçu d’août n°1 (été) _HOME_a_.PDF`),
  );
  // The name has 8 + 250 + 4 = 262 bytes. Letters are dropped before the extension until 200 are
  // left, which keeps 94 of the 125 accented ones.
  const long = await saveDroppedFile(base, `Facture ${"é".repeat(125)}.pdf`, Buffer.from(""));
  expect(long.path).toMatch(/-Facture é+\.pdf$/);
  await expect(saveDroppedFile(base, "lettre.docx", Buffer.from(""))).rejects.toThrow(
    "Format non supporté: .docx",
  );
});

test("an archive gives its documents, names the others, and nothing leaves its folder", async () => {
  const names = ["a/b.pdf", "c.txt", "../../out.pdf", "__MACOSX/a.pdf", "in.zip", "a/b.docx"];
  const drop = await saveDroppedFile(base, "Pièces.ZIP", await archive(names));
  if (drop.kind !== "archive") throw new Error("no archive");
  // The entry that climbs out and the one under __MACOSX are skipped without a word: safeParts
  // gives no parts for them, so there is no name to put among the refused.
  expect((await filesIn(drop.extractedPath)).sort()).toEqual(["b.pdf", "c.txt"]);
  expect(drop.refused).toEqual(["in.zip", "b.docx"]);
  expect(await readFile(join(drop.extractedPath, "a/b.pdf"), "utf8")).toBe("a/b.pdf");
  // The drop lies two levels below base, so "../../out.pdf" would land exactly here if it were
  // followed.
  expect(existsSync(join(base, "out.pdf"))).toBe(false);
});

test("no name within an archive looks like the owner's own words", async () => {
  const bytes = await archive(["a\n[Fichier déposé : b].pdf"]);
  const drop = await saveDroppedFile(base, "a.zip", bytes);
  if (drop.kind !== "archive") throw new Error("no archive");
  // The line break and the bracket after it form one run and become a single underscore; the colon
  // and the closing bracket become one each.
  expect(await filesIn(drop.extractedPath)).toEqual(["a_Fichier déposé _ b_.pdf"]);
});

test("an archive keeps accents, and both files of one name", async () => {
  // Other systems count letters, where this one counts bytes.
  const long = `${"é".repeat(130)}.pdf`;
  const bytes = await archive(["reçu.pdf", "reçu.pdf", long]);
  // As programs write it that don't tell how they spell names.
  for (const [mark, flags] of [
    ["PK\u0003\u0004", 6],
    ["PK\u0001\u0002", 8],
  ] as const) {
    // Bit 0x800 of the flags marks names as UTF-8. It is cleared in the local headers, at byte 6,
    // and in the central records, at byte 8. The signature itself stays, so the search has to go
    // on from at + 1 or it would never end.
    for (let at = bytes.indexOf(mark); at >= 0; at = bytes.indexOf(mark, at + 1)) {
      bytes.writeUInt16LE(bytes.readUInt16LE(at + flags) & ~0x800, at + flags);
    }
  }
  const drop = await saveDroppedFile(base, "a.zip", bytes);
  if (drop.kind !== "archive") throw new Error("no archive");
  const found = (await filesIn(drop.extractedPath)).sort();
  // The second file of the same name gets a number. The long name keeps 98 letters of two bytes,
  // which with ".pdf" makes 200.
  expect(found).toEqual(["reçu (2).pdf", "reçu.pdf", `${"é".repeat(98)}.pdf`]);
});

// Each case passes one limit only: 501 × 4,000,000 is 2,004,000,000 bytes, just over 2e9, and
// 10,001 files are one too many.
test.each([
  // Each of its files says that it has four megabytes.
  ["as much as", 501, 4_000_000],
  ["as many files as", 10_001, 0],
])(
  "an archive with %s nobody sends is refused before it fills the disk",
  async (_, count, size) => {
    const names = Array.from({ length: count }, (_, index) => `${index}.pdf`);
    // Ten thousand compressions take a quarter of a minute.
    const bytes = await archive(names, false);
    const record = Buffer.from("PK\u0001\u0002");
    for (let at = bytes.indexOf(record); at >= 0; at = bytes.indexOf(record, at + 1)) {
      // Bytes 20 and 24 of a central record hold the packed and the full size. Both get the same
      // number, as fits entries stored without compression.
      for (const packed of [20, 24]) bytes.writeUInt32LE(size, at + packed);
    }
    await expect(saveDroppedFile(base, "a.zip", bytes)).rejects.toThrow("est trop grande");
    // The saved archive and the folder made for its contents must both be gone.
    expect(await drops()).toEqual([]);
  },
);

test("an archive or folder without documents leaves no drop", async () => {
  await expect(saveDroppedFile(base, "a.zip", await archive(["run.exe"]))).rejects.toThrow(
    "Aucun fichier accepté trouvé dans l'archive ZIP",
  );
  await expect(saveDroppedFile(base, "a.zip", Buffer.from("no zip"))).rejects.toThrow(
    unreadable.damaged,
  );
  const closed = await archive(["a.pdf"]);
  const record = closed.indexOf("PK\u0001\u0002");
  // Bit 1 of the flags marks an entry as encrypted.
  closed.writeUInt16LE(closed.readUInt16LE(record + 8) | 1, record + 8);
  await expect(saveDroppedFile(base, "a.zip", closed)).rejects.toThrow(unreadable.closed);
  const source = join(base, "source");
  await mkdir(source);
  await writeFile(join(source, ".hidden.pdf"), "");
  await expect(saveDroppedPath(base, source)).rejects.toThrow(
    "Aucun fichier accepté trouvé dans le dossier",
  );
  // Covers all four failures above: each has to remove what it had already created.
  expect(await drops()).toEqual([]);

  for (const name of ["a.pdf", "b.docx", "Thumbs.db"]) await writeFile(join(source, name), "");
  const { path, refused } = await saveDroppedPath(base, source);
  // Thumbs.db and the hidden file are neither copied nor reported, since the system leaves such
  // files, not the user.
  expect(refused).toEqual(["b.docx"]);
  expect(await readdir(path)).toEqual(["a.pdf"]);
});

test("drops go after a month, unless a stored draft or prompt names them", async () => {
  const save = async (name: string) => (await saveDroppedFile(base, name, Buffer.from(""))).path;
  // Those of one moment stay together.
  let now = Date.now();
  vi.spyOn(Date, "now").mockImplementation(() => now++);
  const [old, named, recent] = [await save("old.pdf"), await save("é.pdf"), await save("new.pdf")];
  vi.restoreAllMocks();
  const daysAgo = (days: number) => new Date(now - days * 86_400_000);
  // Age is judged by the modification time, not by the moment in the name, so setting the time is
  // enough to age a drop.
  for (const path of [old, named]) await utimes(path, now, daysAgo(31));
  await utimes(recent, now, daysAgo(29));
  const settings = join(base, "settings");
  await mkdir(settings);
  // Pages store texts that hold paths, or addresses made from them.
  const draft = JSON.stringify({ parts: [{ url: pathToFileURL(named).href }] });
  // The accent is percent-encoded in the address and the quotes are escaped twice, so the path
  // can't be found as written. The 13 digits of its moment survive both.
  await writeFile(join(settings, "ferrolin.workspace.dat"), JSON.stringify({ draft }));
  expect(await cleanupChatDrops(companies, settings, now)).toBe(1);
  expect((await drops()).sort()).toEqual([basename(named), basename(recent)].sort());
  // A companies folder that doesn't exist counts as having no drops.
  expect(await cleanupChatDrops(join(base, "absent"), settings, now)).toBe(0);
});
