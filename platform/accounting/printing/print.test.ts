import * as fontkit from "@cantoo/fontkit";
import { PDFDocument, PDFName, PDFRawStream } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { print } from "./print";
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

test("a paper says that it was made to last, under the title and author that it bears", async () => {
  const bytes = await print({
    title: "Liasse & Cie",
    company: { name: "Atelier <Lumen>", siren: "123456789" },
    period: "Exercice 2025",
    madeOn: "23/12/2026",
    parts: [[{ kind: "paragraph", text: "Łódź" }]],
  });
  const pdf = await PDFDocument.load(bytes, { updateMetadata: false });
  const stream = pdf.catalog.lookup(PDFName.of("Metadata"));
  const metadata = new TextDecoder().decode(
    stream instanceof PDFRawStream ? stream.contents : undefined,
  );
  expect(metadata).toContain("<pdfaid:part>3</pdfaid:part>");
  expect(metadata).toContain('"x-default">Liasse &amp; Cie<');
  expect(metadata).toContain("<rdf:li>Atelier &lt;Lumen&gt;<");
  expect(metadata).toContain(`${pdf.getCreationDate()?.toISOString().slice(0, 19)}Z<`);
  expect(pdf.catalog.has(PDFName.of("OutputIntents"))).toBe(true);
});
