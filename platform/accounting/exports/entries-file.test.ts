/*
 * Exports the entries of one set of books that all tests share, and checks the files that come
 * out. The setup books invoices and payments which strain the format: tabs, bars, line ends, a
 * foreign currency, a part payment, an entry not yet approved. Tests run in their order and build
 * on each other: the damaged copies start from the file that the first test wrote, and the last
 * test closes the year. Files land beside the folder of the books, except those of the agent,
 * which go into it.
 */
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { brokenRules } from "./testing/legal-rules";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
  // The tab and the bar would break the rows if they went through; the line end in the next
  // invoice's number does the same for PieceRef.
  const march = await desk.invoice({ description: "Loyer\tde mars | bureau" });
  await desk.invoice({ numero_facture: "Ü 12\n", devise: "USD", booking_rate: 0.9 });
  const paid = await desk.invoice({ numero_facture: "L-9", date_facture: `${desk.year}-04-02` });
  for (const [doc_id, month, amount] of [
    [paid, "05", 120],
    [march, "07", 50],
  ] as const) {
    // Money that leaves the bank is negative. 120 settles the invoice of April, 50 pays only a
    // part of the one of March.
    const { txn_id } = await desk.movement(month, -amount);
    const lignes = [{ type: "TXN", txn_id, amount }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  }
  await desk.approveAll();
  // Waits for approval: it must stay out.
  await desk.invoice({ numero_facture: "L-10", date_facture: `${desk.year}-06-02` });
});
afterAll(() => desk.books.close());

/**
 * Reads the year of `desk`, so it can be called only once the setup is through.
 */
const wish = (output: string, with_pieces = false) => ({
  start_date: `${desk.year}-01-01`,
  end_date: `${desk.year}-12-31`,
  with_pieces,
  output_path: join(desk.books.folder, "..", output),
});

test("the legal entries file keeps every rule", async () => {
  const name = `123456789FEC${desk.year}1231.txt`;
  const answer = await desk.done("fec_action", "EXPORT", wish(name));
  // The one that waits is L-10, booked after the approval.
  expect(answer).toMatchObject({ waiting: 1 });
  const content = await readFile(join(desk.books.folder, "..", name));
  const days = { start: `${desk.year}0101`, end: `${desk.year}1231` };
  expect(brokenRules(content, name, days)).toEqual([]);
  const text = content.toString();
  // The row of names and the empty text after the last CR LF are no entries: 10 rows would split
  // into 12 parts.
  expect(text.split("\r\n").length - 2).toBe(answer.rows);
  expect(text).not.toContain("L-10");
  // The payment and its invoice bear the same code; what was paid in part has none.
  expect(text.match(/\t[\d,]+\t[\d,]+\t[A-Z]+\t\d{8}\t/g)).toEqual([
    expect.stringMatching(/^\t0,00\t120,00\tA[A-Z]\t/),
    expect.stringMatching(/^\t120,00\t0,00\tA[A-Z]\t/),
  ]);
  const notes = join(desk.books.folder, "..", `Descriptif 123456789 ${desk.year}1231.txt`);
  expect(await readFile(notes, "utf8")).toContain("Journal AC : Achats");
  // Half a year leaves the description of the whole one alone.
  const half = { ...wish("juin.txt"), end_date: `${desk.year}-06-30` };
  // Its description is named after 30 June, so it can't take the place of the one named after 31
  // December.
  await desk.done("fec_action", "EXPORT", half);
  expect(await readFile(notes, "utf8")).toContain(name);
});

test.each([
  ["a point in an amount", (text: string) => text.replace(/(\d+),(\d\d)\t0,00/, "$1.$2\t0,00")],
  ["a missing line", (text: string) => text.replace(/\r\n.*?\r\n/, "\r\n")],
  ["a day that doesn't exist", (text: string) => text.replace(/\t\d{4}0312\t/, "\t20250231\t")],
  ["other line ends", (text: string) => text.replaceAll("\r\n", "\n")],
  ["a byte order mark", (text: string) => `\ufeff${text}`],
])("the check of the rules notices %s", async (_, damage) => {
  // This file is there only because the test above wrote it.
  const name = `123456789FEC${desk.year}1231.txt`;
  const text = await readFile(join(desk.books.folder, "..", name), "utf8");
  const days = { start: `${desk.year}0101`, end: `${desk.year}1231` };
  // Some broken rule is enough, whichever it is. Should a pattern no longer match the file, the
  // text stays whole and the case fails, so a damage can't go stale unnoticed.
  expect(brokenRules(Buffer.from(damage(text)), name, days)).not.toEqual([]);
});

test("with its pieces it is an archive, which tells of those it lacks; dates without entries write nothing", async () => {
  const pack = () => desk.done("fec_action", "EXPORT", wish("archive.zip", true));
  expect(await pack()).toMatchObject({ pieces_included: 5, pieces_missing: [] });
  const [piece] = await desk.books.rows<{ path: string }>(
    "SELECT storage_url AS path FROM source_file WHERE filename = '1.pdf'",
  );
  const place = join(desk.books.folder, piece?.path ?? "");
  // Moved aside rather than deleted, as later tests need the piece again.
  await rename(place, `${place}.away`);
  expect(await pack()).toMatchObject({ pieces_included: 4, pieces_missing: ["1.pdf"] });
  await rename(`${place}.away`, place);
  const nothing = { ...wish("rien.txt"), start_date: "2001-01-01", end_date: "2001-12-31" };
  // The export answers before it writes anything, so rien.txt never comes into being.
  expect(await desk.done("fec_action", "EXPORT", nothing)).toMatchObject({ rows: 0 });
  expect(await desk.call("fec_action", "EXPORT", wish("."))).toMatchObject({
    message: "Donnez un nom de fichier, pas un dossier.",
  });
});

test("the agent's export takes no file's place, and a piece whose file was replaced gets it back", async () => {
  const { folder } = desk.books;
  const [piece] = await desk.books.rows<{ storage_url: string; filename: string }>(
    "SELECT storage_url, filename FROM source_file WHERE storage_url LIKE 'pieces/%' LIMIT 1",
  );
  const { storage_url = "", filename = "" } = piece ?? {};
  const place = join(folder, storage_url);
  const original = await readFile(place, "utf8");
  for (const relative_path of [
    `exports/${filename}`,
    `exports/${filename.replace(".", " (2).")}`,
  ]) {
    // The full path of a stored piece is the worst name an agent could give. Only its last part
    // counts: the first export goes to exports/ under that name, the second finds it taken and
    // gets " (2)".
    const asked = { ...wish(""), output_path: place };
    expect(await desk.done("fec_action", "EXPORT", asked, "LLM")).toMatchObject({ relative_path });
  }
  expect(await readFile(place, "utf8")).toBe(original);

  // Someone wrote over the stored piece. Importing the same original again puts it back in its
  // place and keeps the changed one beside it as " (2)". Once it is back, a further import is an
  // error.
  await writeFile(place, "Annoté");
  const path = join(folder, "..", filename);
  await desk.done("document_action", "IMPORT", { path });
  expect(await readFile(place, "utf8")).toBe(original);
  expect(await readFile(place.replace(/(\.\w+)$/, " (2)$1"), "utf8")).toBe("Annoté");
  expect(await desk.call("document_action", "IMPORT", { path })).toMatchObject({ status: "ERROR" });
});

test("a closed year's file stays as it was, whatever its third parties and banks are called since", async () => {
  // Set straight in the database, without the steps of a real closing. It stays so for these
  // books, so a test that needs an open year belongs above.
  await desk.books.prepare(
    "UPDATE period SET stage = 'closed', closed_at = now() WHERE end_date = $1 AND type = 'EXERCICE'",
    [`${desk.year}-12-31`],
  );
  const exported = async () => {
    await desk.done("fec_action", "EXPORT", wish("clos.txt"));
    return readFile(join(desk.books.folder, "..", "clos.txt"), "utf8");
  };
  const handedOver = await exported();
  for (const [entity, patch] of [
    ["third_party", { name: "SCI du Port" }],
    ["bank_account", { fec_account: "51277" }],
  ] as const) {
    // Takes a record that some line refers to: renaming one that no entry uses would prove
    // nothing.
    const [record] = await desk.books.rows<{ id: string }>(
      `SELECT ${entity}_id AS id FROM journal_entry_line WHERE ${entity}_id IS NOT NULL LIMIT 1`,
    );
    const params = { id: record?.id, patch };
    await desk.books.done("entity_action", { entity, action: "PATCH", params });
  }
  expect(await exported()).toBe(handedOver);
});
