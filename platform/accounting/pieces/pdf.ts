import { inflateSync } from "node:zlib";
import { codeOf } from "../core/files";
import { Refusal } from "../core/refusal";

/** Only few calls need the library, so that it is loaded by them. */
async function open(content: Uint8Array) {
  refuseSwollen(content);
  const { PDFDocument } = await import("@cantoo/pdf-lib");
  // Statements and payslips are often protected against changes, and open without a password.
  const source = await PDFDocument.load(content, { updateMetadata: false, password: "" });
  return { PDFDocument, source };
}

/** What the lists of objects in a file may hold unpacked: a small one can swell to gigabytes. */
const mostUnpacked = 16 * 2 ** 20;

function refuseSwollen(content: Uint8Array): void {
  const bytes = Buffer.from(content.buffer, content.byteOffset, content.byteLength);
  let left = mostUnpacked;
  for (let at = bytes.indexOf("/ObjStm"); at >= 0; at = bytes.indexOf("/ObjStm", at + 1)) {
    const start = bytes.indexOf("stream", at) + "stream".length;
    const data = bytes.subarray(bytes[start] === 13 ? start + 2 : start + 1);
    left -= unpackedSize(data, left);
  }
}

function unpackedSize(data: Uint8Array, most: number): number {
  try {
    return inflateSync(data, { maxOutputLength: Math.max(most, 1) }).length;
  } catch (error) {
    // What is packed in another way, or protected, is left to the library.
    if (codeOf(error) !== "ERR_BUFFER_TOO_LARGE") return 0;
    throw new Refusal(
      "Ce PDF demande trop de mémoire. Enregistrez-le à nouveau, puis recommencez.",
    );
  }
}

/** Undefined for a damaged or protected file: it is a piece all the same. */
export async function countPages(content: Uint8Array): Promise<number | undefined> {
  try {
    return (await open(content)).source.getPageCount();
  } catch {
    return undefined;
  }
}

/** Pages count from 1. */
export interface PageRange {
  readonly first: number;
  readonly last: number;
}

/** Each range as a file of its own. */
export async function cutPages(
  content: Uint8Array,
  ranges: readonly PageRange[],
): Promise<Uint8Array[]> {
  try {
    const { PDFDocument, source } = await open(content);
    const pages = source.getPageCount();
    if (ranges.some(({ last }) => last > pages)) {
      throw new Refusal(`Les pages doivent être comprises entre 1 et ${pages}.`);
    }
    const parts: Uint8Array[] = [];
    for (const { first, last } of ranges) {
      const part = await PDFDocument.create();
      const numbers = Array.from({ length: last - first + 1 }, (_, index) => first - 1 + index);
      for (const page of await part.copyPages(source, numbers)) part.addPage(page);
      parts.push(await part.save());
    }
    return parts;
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal("Ce PDF est endommagé ou protégé\u00a0: il ne peut pas être découpé.");
  }
}
