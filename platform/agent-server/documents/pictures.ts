import type { Sharp } from "sharp";
import { heavyWork } from "./heavy-work";

/** Some providers refuse heavier pictures, and larger ones when there are many. */
const heavy = 1.5 * 1024 * 1024;
const longestSide = 2000;
/** Of a scan with more pages the first ones are shown. */
const mostPages = 20;

interface Picture {
  readonly data: Uint8Array;
  readonly mediaType: string;
}

/** Pictures as every model takes them: upright, not too heavy, in a usual format. */
export async function readablePictures({ data, mediaType }: Picture): Promise<Picture[]> {
  const { default: sharp } = await import("sharp");
  if (mediaType === "image/heic") {
    const { width, height, data: pixels } = await heavyWork("heic", data);
    return [await lighter(sharp(pixels, { raw: { width, height, channels: 4 } }))];
  }
  if (mediaType === "image/bmp") {
    const { decode } = await import("fast-bmp");
    const { width, height, channels, data: pixels } = decode(data);
    const raw = { width, height, channels: channels as 1 | 3 | 4 };
    return [await lighter(sharp(new Uint8Array(pixels as Uint8Array), { raw }))];
  }
  const { width, height, orientation = 1, pages = 1 } = await sharp(data).metadata();
  if (mediaType === "image/tiff") {
    const shown = Array.from({ length: Math.min(pages, mostPages) }, (_, page) => page);
    return Promise.all(shown.map((page) => lighter(sharp(data, { page }))));
  }
  const isLight = data.length < heavy && Math.max(width, height) <= longestSide;
  return [isLight && orientation === 1 ? { data, mediaType } : await lighter(sharp(data))];
}

async function lighter(picture: Sharp): Promise<Picture> {
  const data = await picture
    .autoOrient()
    .resize(longestSide, longestSide, { fit: "inside", withoutEnlargement: true })
    .flatten({ background: "white" })
    .jpeg({ quality: 85 })
    .toBuffer();
  return { data, mediaType: "image/jpeg" };
}
