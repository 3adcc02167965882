/*
 * Builds PDFs in memory, whole, protected, damaged or packed with far too much, and checks what
 * counting and cutting make of them. Where a file can't be opened, counting gives undefined while
 * cutting throws a refusal in French, so that a damaged file can still be kept as a piece.
 */
import { deflateSync } from "node:zlib";
import { PDFDocument, PDFName, PDFString } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { countPages, cutPages } from "./pdf";

async function pdf(pages: number, userPassword?: string): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  for (let count = 0; count < pages; count += 1) document.addPage();
  if (userPassword !== undefined) document.encrypt({ userPassword, ownerPassword: "banque" });
  return document.save();
}

const first = [{ first: 1, last: 1 }];

test("a statement that is only protected against changes is counted and cut", async () => {
  const statement = await pdf(3, "");
  expect(await countPages(statement)).toBe(3);
  const [part] = await cutPages(statement, first);
  expect(await countPages(part ?? new Uint8Array())).toBe(1);
});

test("what can't be cut says so in French", async () => {
  const whole = await pdf(2);
  // In latin1 each byte is one character and turns back into the same byte, so that only the name
  // of the page tree changes and packed content survives.
  const damaged = Buffer.from(whole).toString("latin1").replaceAll("/Pages", "/Pazes");
  for (const content of [Buffer.from(damaged, "latin1"), await pdf(1, "secret")]) {
    await expect(cutPages(content, first)).rejects.toThrow("endommagé ou protégé");
  }
  await expect(cutPages(whole, [{ first: 2, last: 3 }])).rejects.toThrow("entre 1 et 2");
});

test("a small file that swells to gigabytes is not opened", async () => {
  // Zeros pack to a small fraction of their 300 MiB, whereas at most 16 MiB may come out of the
  // object streams of a file.
  const packed = deflateSync(Buffer.alloc(300 * 2 ** 20));
  const swollen = Buffer.concat([
    Buffer.from(
      `%PDF-1.7\n1 0 obj\n<< /Type /ObjStm /N 1 /First 4 /Filter /FlateDecode /Length ${packed.length} >>\nstream\n`,
    ),
    packed,
    Buffer.from("\nendstream\nendobj\ntrailer << /Root 1 0 R >>\n%%EOF"),
  ]);
  const before = process.memoryUsage().rss;
  expect(await countPages(swollen)).toBeUndefined();
  expect(process.memoryUsage().rss - before).toBeLessThan(200 * 2 ** 20);
  await expect(cutPages(swollen, first)).rejects.toThrow("trop de mémoire");
});

test("nor does a protected one that swells take the server's memory", async () => {
  const document = await PDFDocument.create({ updateMetadata: false });
  document.addPage();
  const text = PDFString.of("a".repeat(12_000_000));
  document.catalog.set(PDFName.of("Swollen"), document.context.register(text));
  // Once encrypted, the text can't be measured by unpacking it beforehand, so that the file goes
  // to the child process, whose memory limit ends the attempt.
  document.encrypt({ userPassword: "", ownerPassword: "banque" });
  const swollen = await document.save();
  expect(swollen.length).toBeLessThan(100_000);
  await expect(cutPages(swollen, first)).rejects.toThrow("trop de mémoire");
});
