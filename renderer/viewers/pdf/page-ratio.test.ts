/*
 * Checks `singlePageRatio` against generated PDFs with pages of 200 by 300, upright and turned,
 * and against input that yields no ratio.
 */
import { degrees, PDFDocument } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { singlePageRatio } from "./page-ratio";

async function pdf(pages: number, angle = 0): Promise<Blob> {
  const document = await PDFDocument.create();
  for (let page = 0; page < pages; page++) document.addPage([200, 300]).setRotation(degrees(angle));
  return new Blob([new Uint8Array(await document.save())]);
}

test("the shape of a single page is known as it is shown", async () => {
  expect(await singlePageRatio(await pdf(1))).toBe(1.5);
  expect(await singlePageRatio(await pdf(1, 90))).toBeCloseTo(2 / 3);
  expect(await singlePageRatio(await pdf(2))).toBeUndefined();
  // These four characters are no document: loading fails, and the failure is turned into
  // undefined.
  expect(await singlePageRatio(new Blob(["%PDF"]))).toBeUndefined();
});
