import { inflateSync } from "node:zlib";
import { unreadable } from "../../unreadable.mjs";
import { readWorkbook } from "./workbook.mjs";

/**
 * @typedef {import("./heavy-work").PageRange} PageRange
 * @typedef {import("./heavy-work").Results} Results
 * @typedef {(data: Uint8Array<ArrayBuffer>, pages?: PageRange) => Promise<Results[keyof Results]>} Task
 */

/**
 * What takes whole seconds and would hold up every conversation on the server's own thread. Plain
 * JavaScript, so that it also runs where nothing was built.
 * @type {Readonly<Record<keyof Results, Task>>}
 */
const tasks = {
  pdf: readPdf,
  attached: readAttached,
  heic: readHeic,
  bmp: readBmp,
  workbook: readWorkbook,
};

/** Further pages come as text alone. */
const mostImages = 20;
const resolution = 150 / 72;
/** No model sees more than this of a page, and a plan would fill the memory. */
const longestSide = 2000;
/** Till receipts are seen piece by piece. */
const longestReceipt = 5 * longestSide;

process.on(
  "message",
  /** @param {{task: keyof Results, data: Uint8Array<ArrayBuffer>, pages?: PageRange}} request */
  async ({ task, data, pages }) => {
    try {
      process.send?.({ result: await tasks[task](data, pages) });
    } catch (error) {
      process.send?.({ error: error instanceof Error ? error.message : String(error) });
    }
  },
);

/** @param {Uint8Array} data */
async function readHeic(data) {
  const { default: decode } = await import("heic-decode");
  const { width, height, data: pixels } = await decode({ buffer: data });
  return { width, height, data: pixels };
}

/** @param {Uint8Array<ArrayBuffer>} data */
async function readBmp(data) {
  const { decode } = await import("bmp-ts");
  const file = Buffer.from(data.buffer, data.byteOffset, data.byteLength);
  const { width, height, data: pixels } = decode(file, { toRGBA: true });
  // What programs write as opacity means nothing.
  for (let at = 3; at < pixels.length; at += 4) pixels[at] = 255;
  return { width, height, data: pixels };
}

/**
 * @param {Uint8Array} data @param {PageRange} [range]
 * @returns {Promise<import("./heavy-work").PdfContent>}
 */
async function readPdf(data, { first, last } = { first: 1, last: Number.POSITIVE_INFINITY }) {
  const { PDFiumLibrary } = await import("@hyzyla/pdfium");
  const library = await PDFiumLibrary.init();
  try {
    const document = await library.loadDocument(data).catch((error) => {
      throw new Error(unreadable[/password/i.test(String(error)) ? "closed" : "damaged"]);
    });
    document.initializeFormFields();
    const total = document.getPageCount();
    const pages = [];
    for (let number = first; number <= Math.min(last, total); number += 1) {
      const page = document.getPage(number - 1);
      const text = page.getText().trim();
      if (pages.length >= mostImages) {
        pages.push({ text });
        continue;
      }
      const { originalWidth, originalHeight } = page.getOriginalSize();
      const [short = 0, long = 0] = [originalWidth, originalHeight].sort((a, b) => a - b);
      const most = long > 3 * short ? longestReceipt : longestSide;
      const scale = Math.min(resolution, most / long);
      const { width, height, data } = await page.render({
        scale,
        colorSpace: "Gray",
        renderFormFields: true,
      });
      pages.push({ text, image: { width, height, data } });
    }
    document.destroy();
    return { total, pages, fields: await readFields(data) };
  } finally {
    library.destroy();
  }
}

/**
 * What the pages don't tell; nothing for a file of which that can't be known.
 * @template Told
 * @param {Uint8Array} data
 * @param {(document: import("@cantoo/pdf-lib").PDFDocument) => Told[]} look
 */
async function lookInto(data, look) {
  if (isSwollen(Buffer.from(data.buffer, data.byteOffset, data.byteLength))) return [];
  const { PDFDocument } = await import("@cantoo/pdf-lib");
  try {
    return look(await PDFDocument.load(data, { ignoreEncryption: true }));
  } catch {
    return [];
  }
}

/** @param {Uint8Array} data */
function readAttached(data) {
  return lookInto(data, (document) => document.getAttachments().map(({ name }) => name));
}

/**
 * What was typed into a form is no text of its pages.
 * @param {Uint8Array} data
 */
async function readFields(data) {
  const { PDFCheckBox, PDFDropdown, PDFOptionList, PDFRadioGroup, PDFTextField } = await import(
    "@cantoo/pdf-lib"
  );
  return lookInto(data, (document) =>
    document
      .getForm()
      .getFields()
      .flatMap((field) => {
        const value =
          field instanceof PDFTextField
            ? field.getText()
            : field instanceof PDFCheckBox
              ? field.isChecked() && "coché"
              : field instanceof PDFDropdown || field instanceof PDFOptionList
                ? field.getSelected().join(", ")
                : field instanceof PDFRadioGroup && field.getSelected();
        return value ? [{ name: field.getName(), value }] : [];
      }),
  );
}

/**
 * Whether the lists of objects in a small file unpack to more than the memory should hold: the reader
 * of forms would unpack them all.
 * @param {Buffer} pdf
 */
function isSwollen(pdf) {
  let left = 16 * 2 ** 20;
  for (let at = pdf.indexOf("/ObjStm"); at >= 0; at = pdf.indexOf("/ObjStm", at + 1)) {
    const start = pdf.indexOf("stream", at) + "stream".length;
    const packed = pdf.subarray(pdf[start] === 13 ? start + 2 : start + 1);
    try {
      left -= inflateSync(packed, { maxOutputLength: Math.max(left, 1) }).length;
    } catch (error) {
      if (error instanceof RangeError) return true;
    }
  }
  return false;
}
