import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import { fileTypeOf } from "../../file-types";
import { decode, isText } from "../../texts";
import { unreadable } from "../../unreadable.mjs";
import { heavyWork } from "./heavy-work";
import { isRtf, readRtf } from "./rtf";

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
/** Of larger files, parts can still be read. */
const largestInParts = 200 * 1024 * 1024;

/** Looks at the content: names and types given by others are often wrong. */
export async function readDocument(path: string, isForParts = false): Promise<ReadableDocument> {
  const stats = await stat(path);
  // A pipe or a device would never come to its end.
  if (!stats.isFile()) throw new Error("Ce n’est pas un fichier.");
  const name = basename(path);
  // Pictures get lighter before they are sent.
  const isPicture = fileTypeOf(name)?.kind === "image";
  if (stats.size > (isForParts ? largestInParts : largest) && !isPicture) {
    const size = `${Math.round(stats.size / 1048576)} Mo`;
    throw new Error(
      stats.size > largestInParts
        ? `Ce fichier est trop lourd pour être lu (${size}).`
        : `Ce fichier est trop lourd pour être lu d’un coup (${size}). Lisez-le par parties, avec \`offset\` et \`limit\`.`,
    );
  }
  return understand(await readFile(path), name);
}

export async function understand(data: Buffer, filename: string): Promise<ReadableDocument> {
  if (data.length === 0) throw new Error(unreadable.empty);
  const mediaType = typeOf(data);
  if (mediaType) return { kind: "file", file: { data, mediaType, filename } };
  const workbook = isArchive(data) ? await heavyWork("workbook", data) : undefined;
  if (workbook !== undefined) return { kind: "text", text: workbook, utf8: false };
  if (isClosedWorkbook(data)) throw new Error(unreadable.closed);
  if (isRtf(data)) {
    const words = readRtf(data);
    if (words) return { kind: "text", text: words, utf8: false };
    throw new Error("Ce document RTF n’a pas de texte. Il en faut une copie en PDF.");
  }
  if (!isText(data)) throw new Error(unreadable.format);
  const { text, utf8 } = decode(data);
  if (isEncodedMail(text)) {
    throw new Error(
      "Ce courriel ne peut pas être lu tel quel. Il faut sa pièce jointe, ou une copie en PDF.",
    );
  }
  return { kind: "text", text, utf8 };
}

export function typeOf(data: Buffer): string | undefined {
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

/** Office programs put what they encrypt into a container of its own. */
function isClosedWorkbook(data: Buffer): boolean {
  const container = Buffer.from("d0cf11e0a1b11ae1", "hex");
  return (
    data.subarray(0, 8).equals(container) &&
    data.includes(Buffer.from("EncryptedPackage", "utf16le"))
  );
}

/** An attached invoice would be sent as thousands of meaningless letters. */
function isEncodedMail(text: string): boolean {
  return (
    /^MIME-Version:/im.test(text.slice(0, 20_000)) &&
    /^Content-Transfer-Encoding:\s*base64/im.test(text)
  );
}

/** Names of what is packed stand in an archive as they are. */
export const isWorkbook = (data: Buffer) => isArchive(data) && data.includes("workbook.xml");

function isArchive(data: Buffer): boolean {
  return data.subarray(0, 4).equals(Buffer.from("PK\x03\x04"));
}

/** Files of banks often have one line alone: it is broken, where possible between two words or tags. */
export function readableLines(text: string): string[] {
  return withoutEnclosed(text)
    .split("\n")
    .flatMap((line) =>
      line.length > 2000 ? (line.match(/.{1,1999}[\s>;,]|.{1,2000}/g) ?? []) : line,
    );
}

/** Electronic invoices hold their own PDF as letters, often before the amounts. */
function withoutEnclosed(text: string): string {
  const [start, ...tags] = text.split("<");
  const shown = tags.map((tag) => {
    const content = tag.slice(tag.indexOf(">") + 1);
    const isFile = content.length > 4000 && !/[^A-Za-z0-9+/=\s]/.test(content);
    return isFile ? `${tag.slice(0, -content.length)}[fichier joint, omis ici]` : tag;
  });
  return [start, ...shown].join("<");
}
