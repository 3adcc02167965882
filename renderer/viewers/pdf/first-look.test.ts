/*
 * Builds small PDFs in memory and checks what `lookInto` tells of them: the ratio of a lone page,
 * an empty result for two, or the fault that stands in the way.
 */
import { degrees, PDFDocument } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { lookInto } from "./first-look";

/**
 * Pages are 200 wide and 300 high, so an upright one gives 300 / 200 = 1.5 and one turned by 90
 * degrees 2 / 3. Encryption has to be set before `save` writes the bytes.
 */
async function pdf(pages: number, { angle = 0, passwords = {} } = {}): Promise<Blob> {
  const document = await PDFDocument.create();
  for (let page = 0; page < pages; page++) document.addPage([200, 300]).setRotation(degrees(angle));
  if (Object.keys(passwords).length > 0) document.encrypt(passwords);
  return new Blob([new Uint8Array(await document.save())]);
}

test("the shape of a single page is known as it is shown, also of a protected one", async () => {
  expect(await lookInto(await pdf(1))).toEqual({ ratio: 1.5 });
  expect((await lookInto(await pdf(1, { angle: 90 }))).ratio).toBeCloseTo(2 / 3);
  expect(await lookInto(await pdf(2))).toEqual({});
  const open = await pdf(1, { passwords: { ownerPassword: "x" } });
  expect(await lookInto(open)).toEqual({ ratio: 1.5 });
});

test("a PDF that wants a password, or lost its end, is told as such", async () => {
  const closed = await pdf(1, { passwords: { userPassword: "x", ownerPassword: "y" } });
  expect(await lookInto(closed)).toEqual({ fault: "closed" });
  const whole = await pdf(3);
  // The first half lacks the closing `startxref`, so the answer comes before the parser is loaded.
  expect(await lookInto(whole.slice(0, Math.floor(whole.size / 2)))).toEqual({ fault: "damaged" });
});
