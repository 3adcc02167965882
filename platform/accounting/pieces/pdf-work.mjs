/**
 * What is done with the pages of a PDF. Plain JavaScript, so that a process of its own runs it
 * where nothing was built.
 * @typedef {{ readonly first: number, readonly last: number }} PageRange pages count from 1
 * @typedef {{ readonly pages: number, readonly parts?: Uint8Array[] }} PdfParts no parts when a range
 *   goes beyond the last page
 */

/**
 * Each range as a file of its own.
 * @param {Uint8Array} content @param {readonly PageRange[]} ranges @returns {Promise<PdfParts>}
 */
export async function cut(content, ranges) {
  // Only few calls need the library, so that it is loaded by them.
  const { PDFDocument } = await import("@cantoo/pdf-lib");
  // Statements and payslips are often protected against changes, and open without a password.
  const source = await PDFDocument.load(content, { updateMetadata: false, password: "" });
  const pages = source.getPageCount();
  if (ranges.some(({ last }) => last > pages)) return { pages };
  const parts = [];
  for (const { first, last } of ranges) {
    const part = await PDFDocument.create();
    const numbers = Array.from({ length: last - first + 1 }, (_, index) => first - 1 + index);
    for (const page of await part.copyPages(source, numbers)) part.addPage(page);
    parts.push(await part.save());
  }
  return { pages, parts };
}
