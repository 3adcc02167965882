import { inflateSync } from "node:zlib";
import { startConfined } from "../../confined";
import { codeOf } from "../core/files";
import { Refusal } from "../core/refusal";
import { cut, type PageRange, type PdfParts } from "./pdf-work.mjs";

export type { PageRange };

async function open(content: Uint8Array, ranges: readonly PageRange[]): Promise<PdfParts> {
  const bytes = Buffer.from(content.buffer, content.byteOffset, content.byteLength);
  refuseSwollen(bytes);
  return bytes.includes("/Encrypt") ? cutApart(content, ranges) : cut(content, ranges);
}

/** What the lists of objects in a file may hold unpacked: a small one can swell to gigabytes. */
const mostUnpacked = 16 * 2 ** 20;

function refuseSwollen(bytes: Buffer): void {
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
    throw new Refusal(tooLarge);
  }
}

const tooLarge = "Ce PDF demande trop de mémoire. Enregistrez-le à nouveau, puis recommencez.";

/** Milliseconds that a protected file may take: a busy machine needs many even for a small one. */
const mostTime = 60_000;

/** Megabytes, more than honest ones need. */
const mostMemory = 256;

/** Nobody sees how far a protected file swells before it is opened. */
function cutApart(content: Uint8Array, ranges: readonly PageRange[]): Promise<PdfParts> {
  return new Promise((resolve, reject) => {
    const child = startConfined(new URL("./pdf-process.mjs", import.meta.url), mostMemory);
    const end = setTimeout(() => child.kill("SIGKILL"), mostTime);
    child.once("message", (parts) => resolve(parts as PdfParts));
    child.once("error", reject);
    child.once("exit", (code) => {
      clearTimeout(end);
      // By itself it ends only for a file that it can't read.
      reject(code === 1 ? new Error("unreadable") : new Refusal(tooLarge));
    });
    child.send([content, ranges]);
  });
}

/** Undefined for a damaged or protected file: it is a piece all the same. */
export async function countPages(content: Uint8Array): Promise<number | undefined> {
  try {
    return (await open(content, [])).pages;
  } catch {
    return undefined;
  }
}

/** Each range as a file of its own. */
export async function cutPages(
  content: Uint8Array,
  ranges: readonly PageRange[],
): Promise<Uint8Array[]> {
  try {
    const { pages, parts } = await open(content, ranges);
    if (parts) return parts;
    throw new Refusal(`Les pages doivent être comprises entre 1 et ${pages}.`);
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal("Ce PDF est endommagé ou protégé\u00a0: il ne peut pas être découpé.");
  }
}
