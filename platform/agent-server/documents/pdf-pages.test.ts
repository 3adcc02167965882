/*
 * Builds PDFs in memory and passes them through `readPdfPages`, and so through the worker of
 * `heavyWork`. The order of the parts matters as much as their words. Hints in French name the
 * `offset` to go on from.
 */
import { randomBytes } from "node:crypto";
import { PDFDocument } from "@cantoo/pdf-lib";
import sharp from "sharp";
import { expect, test } from "vitest";
import { readPdfPages } from "./pdf-pages";

const texts = (parts: Awaited<ReturnType<typeof readPdfPages>>) =>
  parts.flatMap((part) => (part.type === "text" ? [part.text] : []));

test("of a scan with many pages the first ones come as light pictures, and the rest isn't passed over", async () => {
  const size = { width: 300, height: 400, channels: 3 } as const;
  // Noise hardly shrinks as PNG, so each page exceeds the limit in `encoded` and becomes a JPEG.
  const noise = await sharp(randomBytes(300 * 400 * 3), { raw: size })
    .jpeg()
    .toBuffer();
  const document = await PDFDocument.create();
  const picture = await document.embedJpg(noise);
  for (let page = 0; page < 22; page += 1) document.addPage([300, 400]).drawImage(picture);

  const pdf = await document.save();
  const parts = await readPdfPages(pdf, "scan.pdf");
  // Page 21 has neither picture nor text: the loop stops there, and `next` stays 21.
  expect(texts(parts).at(-1)).toMatch(/compte 22 pages.*offset` 21/);
  const pictures = parts.flatMap((part) => (part.type === "file" ? [part.mediaType] : []));
  expect(pictures).toEqual(Array(20).fill("image/jpeg"));

  // No page is read, so `next` stays at 30, equal to `first` and above the total of 22.
  const beyond = await readPdfPages(pdf, "scan.pdf", { first: 30, last: 40 });
  expect(texts(beyond).at(-1)).toBe("[scan.pdf ne compte que 22 pages.]");
});

test("a long statement says from where on its columns are lost, and how to see them", async () => {
  const document = await PDFDocument.create();
  for (let page = 1; page <= 30; page += 1) document.addPage().drawText(`VIR ${page}`);
  const parts = await readPdfPages(await document.save(), "relevé.pdf");
  const hint = texts(parts).findIndex((text) => /colonnes.*`offset` 21/.test(text));
  expect(texts(parts).slice(hint - 1, hint + 2)).toEqual([
    "relevé.pdf, page 20 :\nVIR 20",
    expect.any(String),
    "relevé.pdf, page 21 :\nVIR 21",
  ]);
  // Thirty pages and one hint: `next` ends at 31, so `unread` adds nothing.
  expect(texts(parts)).toHaveLength(31);
});

test("a closed PDF says so", async () => {
  const document = await PDFDocument.create();
  document.addPage();
  document.encrypt({ userPassword: "secret", ownerPassword: "secret" });
  await expect(readPdfPages(await document.save(), "a.pdf")).rejects.toThrow(/mot de passe/);
});
