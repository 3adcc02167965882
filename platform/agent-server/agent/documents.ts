import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";

/** A file as a model can take it in. */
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
  if (stats.size > largest) {
    const size = Math.round(stats.size / 1048576);
    throw new Error(`Ce fichier est trop lourd pour être lu (${size} Mo).`);
  }
  return understand(await readFile(path), basename(path));
}

export function understand(data: Buffer, filename: string): ReadableDocument {
  const mediaType = typeOf(data);
  if (mediaType) return { kind: "file", file: { data, mediaType, filename } };
  if (data.subarray(0, 8192).includes(0)) {
    throw new Error(
      "Ce format de fichier ne peut pas être lu. Il faut un PDF, une image JPEG ou PNG, ou un texte.",
    );
  }
  return { kind: "text", ...decode(data) };
}

function typeOf(data: Buffer): string | undefined {
  if (data.subarray(0, 1024).includes("%PDF-")) return "application/pdf";
  const start = data.subarray(0, 12).toString("latin1");
  if (start.startsWith("\x89PNG")) return "image/png";
  if (start.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (start.startsWith("GIF8")) return "image/gif";
  if (start.startsWith("RIFF") && start.endsWith("WEBP")) return "image/webp";
  return undefined;
}

/** Banks still export their statements in the old Windows encoding. */
export function decode(data: Buffer): { text: string; utf8: boolean } {
  try {
    return {
      text: new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(data),
      utf8: true,
    };
  } catch {
    return { text: new TextDecoder("windows-1252").decode(data), utf8: false };
  }
}

/** The lines from the first to the last one, both counted from 1. */
export function lines(text: string, first = 1, last = Number.POSITIVE_INFINITY): string {
  return text
    .split("\n")
    .slice(Math.max(first, 1) - 1, last)
    .join("\n");
}
