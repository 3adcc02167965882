/*
 * Turns the JSON text of a report into a PDF in the company's exports/ folder. The payload is
 * parsed and checked against pdfPayload, then its sections are converted page by page into what
 * the printer takes. The printed bytes go to a free place, whose path relative to the folder is
 * returned.
 */
import { z } from "zod";
import { writeWhole } from "../../files";
import { readJson } from "../../unknown";
import { parse, verbatim } from "../core/fields";
import { Refusal } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";
import { freePlace, relativePath } from "../core/working-folder";
import { print } from "../printing/print";
import { formatDay, localDay } from "../records/days";
import { fileNameOf } from "../records/names";
import { pdfPayload } from "./pdf-payload";
import { printedSection } from "./printed-report";

export const reportExportPdf = {
  name: "report_export_pdf",
  description: "Lays a report out as a PDF in exports/; pages send what it holds.",
  domain: "workflow",
  operation: plain({
    label: "Rapport exporté en PDF",
    params: z.object({ payload: verbatim, filename: verbatim.min(1) }),
    run: async ({ payload, filename }, { company: { folder } }) => {
      const report = readJson(payload);
      if (report === undefined) {
        throw new Refusal("Ce rapport ne peut pas être lu. Rouvrez-le, puis recommencez.");
      }
      const { title, company, period, generated_date, pages } = parse(pdfPayload, report);
      const parts = pages
        .map(({ sections }) => sections.flatMap(printedSection))
        // A break at the end of a document is no page of its own.
        .filter((sections, index) => sections.length > 0 || index === 0);
      // generated_date defaults to "" and is not checked as a date, so it may give an invalid
      // Date, whose time is NaN; the present moment is then used.
      const moment = new Date(generated_date);
      const madeOn = formatDay(localDay(Number.isNaN(moment.getTime()) ? new Date() : moment));
      const pdf = await print({ title, company, period, madeOn, parts });
      // An ending already given is dropped first: "bilan.PDF" becomes "bilan.pdf", not
      // "bilan.PDF.pdf". If nothing is left of the name, it is "rapport".
      const name = fileNameOf(filename.replace(/\.pdf$/i, ""));
      const place = await freePlace(folder, `exports/${name || "rapport"}.pdf`);
      await writeWhole(place, pdf);
      return { path: await relativePath(folder, place) };
    },
  }),
} as const satisfies SimpleTool;
