import type { Region, Sharp } from "sharp";
import { heavyWork, type PageRange } from "./heavy-work";

/** Some providers refuse heavier pictures, and larger ones when there are many. */
const heavy = 1.5 * 1024 * 1024;
const longestSide = 2000;
/** What every provider takes. */
const usual = new Set(["image/jpeg", "image/png", "image/gif", "image/webp"]);
/** Of a scan with more pages so many are shown at a time. */
const mostPages = 20;
/** Pieces of a long picture share so many lines: none is cut through in both. */
const overlap = 100;
/** Where a TIFF tells how many dots it has to the inch, across and down. */
const acrossTag = 282;
const downTag = 283;

interface Picture {
  readonly data: Uint8Array;
  readonly mediaType: string;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

interface Pictures {
  readonly pictures: readonly Picture[];
  /** How many pages the file has, and the first one that isn't among the pictures. */
  readonly total: number;
  readonly next: number;
}

/** Pictures as every model takes them: upright, not too heavy, in a usual format. */
export async function readablePictures(
  file: Picture,
  { first, last }: PageRange = { first: 1, last: mostPages },
): Promise<Pictures> {
  if (file.mediaType === "image/tiff") {
    const total = await countPages(file);
    const next = Math.max(first, Math.min(last, total, first + mostPages - 1) + 1);
    const pictures: Picture[] = [];
    // One after the other: each page in colour takes a hundred megabytes while it is open.
    for (let page = first; page < next; page += 1) {
      pictures.push(...(await pieces(await open(file, page))));
    }
    return { pictures, total, next };
  }
  const page = await open(file);
  const { width, height } = page.size;
  const isFine = page.isUsual && file.data.length < heavy && Math.max(width, height) <= longestSide;
  return { pictures: isFine ? [file] : await pieces(page), total: 1, next: 2 };
}

/** For screens that can't show it as it is; a scan of several pages becomes a PDF. */
export async function forScreens(file: Picture): Promise<Picture> {
  const total = await countPages(file);
  const pictures: Picture[] = [];
  for (let page = 1; page <= total; page += 1) {
    const { picture } = await open(file, page);
    pictures.push(await lighter(picture.autoOrient()));
  }
  const [first] = pictures;
  if (first && pictures.length === 1) return first;
  return { data: await bind(pictures), mediaType: "application/pdf" };
}

/** Each picture fills a page as long as a sheet of A4. */
async function bind(pictures: readonly Picture[]): Promise<Uint8Array> {
  const { PageSizes, PDFDocument } = await import("@cantoo/pdf-lib");
  const pdf = await PDFDocument.create();
  for (const { data } of pictures) {
    const image = await pdf.embedJpg(data);
    const size = image.scaleToFit(PageSizes.A4[1], PageSizes.A4[1]);
    pdf.addPage([size.width, size.height]).drawImage(image, size);
  }
  return pdf.save();
}

async function countPages({ data, mediaType }: Picture): Promise<number> {
  if (mediaType !== "image/tiff") return 1;
  const { default: sharp } = await import("sharp");
  const { pages = 1 } = await sharp(data).metadata();
  return pages;
}

interface OpenPicture {
  readonly picture: Sharp;
  /** Of the upright picture. */
  readonly size: Size;
  /** Upright, and in a format that everybody reads. */
  readonly isUsual: boolean;
}

async function open({ data, mediaType }: Picture, page = 1): Promise<OpenPicture> {
  const { default: sharp } = await import("sharp");
  if (mediaType === "image/heic" || mediaType === "image/bmp") {
    const task = mediaType === "image/heic" ? "heic" : "bmp";
    const { data: pixels, ...size } = await heavyWork(task, data);
    return { picture: sharp(pixels, { raw: { ...size, channels: 4 } }), size, isUsual: false };
  }
  // One bad line must not cost a whole fax, and telephones write marks that no standard knows.
  const picture = sharp(data, { page: page - 1, failOn: "none" });
  const { autoOrient: size, orientation = 1 } = await picture.metadata();
  const lineHeight = mediaType === "image/tiff" && orientation === 1 ? lineHeightOf(data) : 1;
  if (lineHeight > 1.5 && lineHeight < 5) {
    const { data: pixels, info } = await picture
      .resize(size.width, Math.round(size.height * lineHeight), { fit: "fill" })
      .raw()
      .toBuffer({ resolveWithObject: true });
    return { picture: sharp(pixels, { raw: info }), size: info, isUsual: false };
  }
  return { picture, size, isUsual: orientation === 1 && usual.has(mediaType) };
}

/** Faxes have half as many lines as dots to the inch: drawn dot by dot their letters would be flat. */
function lineHeightOf(tiff: Uint8Array): number {
  const view = new DataView(tiff.buffer, tiff.byteOffset, tiff.byteLength);
  const isLittle = tiff[0] === 0x49;
  if (view.getUint16(2, isLittle) !== 42) return 1;
  const fields = view.getUint32(4, isLittle);
  const dots = new Map<number, number>();
  for (let index = 0; index < view.getUint16(fields, isLittle); index += 1) {
    const field = fields + 2 + 12 * index;
    const value = view.getUint32(field + 8, isLittle);
    const tag = view.getUint16(field, isLittle);
    if ((tag !== acrossTag && tag !== downTag) || value + 8 > tiff.length) continue;
    dots.set(tag, view.getUint32(value, isLittle) / view.getUint32(value + 4, isLittle));
  }
  return (dots.get(acrossTag) ?? 1) / (dots.get(downTag) ?? 1);
}

function pieces({ picture, size }: OpenPicture): Promise<Picture[]> {
  return Promise.all(
    piecesOf(size).map((piece) => lighter(picture.clone().autoOrient().extract(piece))),
  );
}

async function lighter(picture: Sharp): Promise<Picture> {
  const data = await picture
    .resize(longestSide, longestSide, { fit: "inside", withoutEnlargement: true })
    .flatten({ background: "white" })
    .jpeg({ quality: 85 })
    .toBuffer();
  return { data, mediaType: "image/jpeg" };
}

/** Made smaller as a whole, a till receipt would arrive as a thread, also one that lies on its side. */
export function piecesOf({ width, height }: Size): Region[] {
  const [short, long] = [Math.min(width, height), Math.max(width, height)];
  const longest = Math.max(short, longestSide);
  if (long <= 3 * short || long <= longest) return [{ left: 0, top: 0, width, height }];
  const step = longest - overlap;
  return Array.from({ length: Math.ceil((long - overlap) / step) }, (_, index) => {
    const start = index * step;
    const length = Math.min(longest, long - start);
    return height === long
      ? { left: 0, top: start, width, height: length }
      : { left: start, top: 0, width: length, height };
  });
}
