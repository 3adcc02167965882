/*
 * Embeds the regular font and checks that printable keeps European letters, turns a tab into a
 * blank and puts one "?" for each letter the font lacks.
 */
import * as fontkit from "@cantoo/fontkit";
import { PDFDocument } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { Typeface } from "./typeface";

test("names keep the letters of their country", async () => {
  const pdf = await PDFDocument.create();
  pdf.registerFontkit(fontkit);
  const face = await Typeface.embedIn(pdf, "Regular");
  expect(face.printable("Łódź, Čapek & Şişli\tΑθήνα – 1\u202f234 €")).toBe(
    "Łódź, Čapek & Şişli Αθήνα – 1\u202f234 €",
  );
  expect(face.printable("株式 7")).toBe("?? 7");
});
