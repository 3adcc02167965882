/** Reading more than this would be felt. */
const MOST_BYTES = 10_000_000;

/** What has to be known of a PDF before the browser may display it. */
export interface FirstLook {
  /** Why the display would ask for a password, or tell that it can't read the file. */
  readonly fault?: "closed" | "damaged";
  /** Height by width of its only page, as it is shown; nothing for several pages. */
  readonly ratio?: number;
}

/** A file that was cut off has lost the table of its parts, without which the display gives up. */
const isWhole = (bytes: ArrayBuffer) =>
  new TextDecoder("latin1").decode(bytes).includes("startxref");

export async function lookInto(pdf: Blob): Promise<FirstLook> {
  if (pdf.size > MOST_BYTES) return {};
  const bytes = await pdf.arrayBuffer();
  if (!isWhole(bytes)) return { fault: "damaged" };
  try {
    const { PDFDocument } = await import("@cantoo/pdf-lib");
    // Protected documents mostly open without a password.
    const options = { password: "", updateMetadata: false };
    const document = await PDFDocument.load(bytes, options);
    if (document.getPageCount() !== 1) return {};
    const page = document.getPage(0);
    const { width, height } = page.getCropBox();
    const isUpright = page.getRotation().angle % 180 === 0;
    return { ratio: isUpright ? height / width : width / height };
  } catch (error) {
    return { fault: /password|encrypt/i.test(String(error)) ? "closed" : "damaged" };
  }
}
