/** Reading more than this would be felt. */
const MOST_BYTES = 10_000_000;

/** Height by width of a document's only page, as it is shown; nothing for several pages. */
export async function singlePageRatio(pdf: Blob): Promise<number | undefined> {
  if (pdf.size > MOST_BYTES) return undefined;
  try {
    const { PDFDocument } = await import("@cantoo/pdf-lib");
    const document = await PDFDocument.load(await pdf.arrayBuffer(), { updateMetadata: false });
    if (document.getPageCount() !== 1) return undefined;
    const page = document.getPage(0);
    const { width, height } = page.getCropBox();
    return page.getRotation().angle % 180 === 0 ? height / width : width / height;
  } catch {
    // Protected or damaged: the display may still manage it.
    return undefined;
  }
}
