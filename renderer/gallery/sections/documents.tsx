/*
 * Shows the document viewers with content made on the spot: a long bank-style CSV, a two-page PDF
 * and two files with no text to show. The CSV is built once when the module loads, while the PDF
 * is generated each time the section is created and appears when it is ready.
 */
import { PDFDocument } from "@cantoo/pdf-lib";
import { createResource, Show } from "solid-js";
import { CsvViewer } from "../../viewers/csv/csv-viewer";
import { FileMedia } from "../../viewers/media/file-media";
import { PdfViewer } from "../../viewers/pdf/pdf-viewer";
import type { Section } from "../section";
import "./files.css";

const families = ["Pain", "Pâtisserie", "Viennoiserie", "Épicerie", "Boisson"];
/**
 * Days cycle through 01 to 30 and counts stay between 5 and 194. Index 7 gives 08/11/2026,
 * Viennoiserie, a count of 74 and an amount of 74,50. The closing semicolon leaves the Note column
 * empty.
 */
const sales = Array.from({ length: 640 }, (_, index) => {
  const day = String(1 + (index % 30)).padStart(2, "0");
  const count = 5 + ((index * 37) % 190);
  return `${day}/11/2026;${families[index % 5]};"Baguette de tradition, 250 g";${count};${count},50;`;
});
/**
 * The real header is the fourth line. The three lines above it are padded with semicolons to the
 * same six fields as the rows.
 */
const statement = [
  "Compte courant professionnel n° 00012345678;;;;;",
  "Solde au 30/11/2026;4 341,88 EUR;;;;",
  ";;;;;",
  "Date;Famille;Désignation;Qté;Montant TTC;Note",
  ...sales,
].join("\r\n");

async function makePdf(): Promise<string> {
  const pdf = await PDFDocument.create();
  for (const title of ["Facture FA-2026-11872", "Conditions de vente"]) {
    // Sizes are in points, A4 here. PDF measures y from the bottom, so 740 puts the title near the
    // top.
    pdf.addPage([595, 842]).drawText(title, { x: 60, y: 740, size: 22 });
  }
  return pdf.saveAsBase64({ dataUri: true });
}

function Documents() {
  // Undefined until makePdf resolves, which is why the viewer sits in a Show.
  const [pdf] = createResource(makePdf);
  return (
    <>
      <h2>CSV, with what a bank writes above it</h2>
      <div class="files-pane">
        <CsvViewer source={statement} path="ventes.csv" />
      </div>
      <h2>PDF</h2>
      <div class="files-pane">
        <Show when={pdf()}>{(src) => <PdfViewer src={src()} />}</Show>
      </div>
      <h2>What can't be read as text</h2>
      <FileMedia
        media={{
          mode: "auto",
          path: "exports/archive.bin",
          current: { type: "binary", content: "AA==", encoding: "base64", mimeType: "" },
        }}
        fallback={() => null}
      />
      <FileMedia media={{ mode: "auto", path: "scan.tiff" }} fallback={() => null} />
    </>
  );
}

export default { title: "Documents", component: Documents } satisfies Section;
