import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import { heavyWork } from "./heavy-work";
import { decode, isText } from "./text";

export type ReadableDocument =
  | { readonly kind: "text"; readonly text: string; readonly utf8: boolean }
  | { readonly kind: "file"; readonly file: Attachment };

export interface Attachment {
  readonly data: Uint8Array;
  readonly mediaType: string;
  readonly filename: string;
}

/** Above this size every provider refuses the request. */
const largest = 24 * 1024 * 1024;

/** Looks at the content: names and types given by others are often wrong. */
export async function readDocument(path: string): Promise<ReadableDocument> {
  const stats = await stat(path);
  // A pipe or a device would never come to its end.
  if (!stats.isFile()) throw new Error("Ce n’est pas un fichier.");
  const name = basename(path);
  if (stats.size > largest && !isPicture(name)) {
    const size = Math.round(stats.size / 1048576);
    throw new Error(`Ce fichier est trop lourd pour être lu (${size} Mo).`);
  }
  return understand(await readFile(path), name);
}

export async function understand(data: Buffer, filename: string): Promise<ReadableDocument> {
  const mediaType = typeOf(data);
  if (mediaType) return { kind: "file", file: { data, mediaType, filename } };
  const workbook = isArchive(data) ? await heavyWork("workbook", data) : undefined;
  if (workbook !== undefined) return { kind: "text", text: workbook, utf8: false };
  if (!isText(data)) {
    throw new Error(
      "Ce format de fichier ne peut pas être lu. Il faut un PDF, une image, un classeur XLSX ou un texte.",
    );
  }
  return { kind: "text", ...decode(data) };
}

function typeOf(data: Buffer): string | undefined {
  // An archive may hold a PDF as it is.
  if (!isArchive(data) && data.subarray(0, 1024).includes("%PDF-")) return "application/pdf";
  const start = data.subarray(0, 12).toString("latin1");
  if (start.startsWith("\x89PNG")) return "image/png";
  if (start.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (start.startsWith("GIF8")) return "image/gif";
  if (start.startsWith("RIFF") && start.endsWith("WEBP")) return "image/webp";
  if (/^(II[*+]\0|MM\0[*+])/.test(start)) return "image/tiff";
  if (/^BM.{4}\0{4}/s.test(start)) return "image/bmp";
  if (/ftypavi[fs]$/.test(start)) return "image/avif";
  return /ftyp(hei[cxms]|hev[cx]|mif1|msf1)$/.test(start) ? "image/heic" : undefined;
}

function isArchive(data: Buffer): boolean {
  return data.subarray(0, 4).equals(Buffer.from("PK\x03\x04"));
}

/** Pictures get lighter before they are sent. */
function isPicture(name: string): boolean {
  return /\.(jpe?g|png|webp|tiff?|bmp|hei[cf])$/i.test(name);
}

/** The lines from the first to the last one, both counted from 1. */
export function lines(text: string, first = 1, last = Number.POSITIVE_INFINITY): string {
  return text
    .split("\n")
    .slice(Math.max(first, 1) - 1, last)
    .join("\n");
}
