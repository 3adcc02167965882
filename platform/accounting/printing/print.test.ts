/*
 * Prints tables of different lengths with the real printer and reads the text of the last page
 * back through PDFium, to show that a closing total takes the line before it along.
 */
import { PDFiumLibrary } from "@hyzyla/pdfium";
import { expect, onTestFinished, test } from "vitest";
import { print } from "./print";

test("a total shares its page with the line before it", async () => {
  const library = await PDFiumLibrary.init();
  onTestFinished(() => library.destroy());
  const lastPageOf = async (lines: number) => {
    // A row takes 14.05 points: the names and 49 lines fill 702.5 of the 713.89 on a page, too
    // much for a total to follow.
    const rows = Array.from({ length: lines }, (_, index) => ({ cells: [`Ligne ${index + 1}`] }));
    const data = await print({
      title: "Bilan",
      company: { name: "Lampes Corvaisier", siren: "123456782" },
      period: "Exercice 2026",
      madeOn: "26/12/2026",
      parts: [
        [
          {
            kind: "table",
            columns: [{ label: "Libellé", align: "left" }],
            rows: [...rows, { cells: ["Total"], style: "total" }],
          },
        ],
      ],
    });
    const pdf = await library.loadDocument(data);
    return pdf.getPage(pdf.getPageCount() - 1).getText();
  };
  // One of these lengths ends just where the page does.
  for (const lines of [48, 49, 50, 51, 52]) {
    expect(await lastPageOf(lines)).toMatch(new RegExp(`Ligne ${lines}\\s+Total`));
  }
});
