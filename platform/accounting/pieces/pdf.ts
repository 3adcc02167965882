import { Refusal } from "../core/refusal";

/** Only few calls need the library, so that it is loaded by them. */
async function open(content: Uint8Array) {
  const { PDFDocument } = await import("@cantoo/pdf-lib");
  return { PDFDocument, source: await PDFDocument.load(content, { updateMetadata: false }) };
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
  const { PDFDocument, source } = await open(content).catch(() => {
    throw new Refusal("Ce PDF est endommagé ou protégé\u00a0: il ne peut pas être découpé.");
  });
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
}
