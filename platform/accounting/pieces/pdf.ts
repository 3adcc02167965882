import { Worker } from "node:worker_threads";
import { inflateSync } from "node:zlib";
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

/**
 * Nobody sees how far a protected file swells before it is opened: it gets a thread of its own, with
 * as much memory and time as honest ones need.
 */
function cutApart(content: Uint8Array, ranges: readonly PageRange[]): Promise<PdfParts> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(new URL("./pdf-work.mjs", import.meta.url), {
      workerData: { pdf: { content, ranges } },
      resourceLimits: { maxOldGenerationSizeMb: 256 },
    });
    const end = setTimeout(() => {
      reject(new Refusal(tooLarge));
      void thread.terminate();
    }, mostTime);
    thread.once("message", resolve);
    thread.once("error", (error) =>
      reject(codeOf(error) === "ERR_WORKER_OUT_OF_MEMORY" ? new Refusal(tooLarge) : error),
    );
    thread.once("exit", () => clearTimeout(end));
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
