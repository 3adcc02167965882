import { readFile, stat } from "node:fs/promises";
import { LRUCache } from "lru-cache";
import { asUnreadable } from "../../unreadable.mjs";
import type { PageRange } from "./heavy-work";
import { filesWithin, type PagePart, readPdfPages, unread } from "./pdf-pages";
import { readablePictures } from "./pictures";
import {
  type Attachment,
  type ReadableDocument,
  readDocument,
  typeOf,
  understand,
} from "./read-document";

/** What a model gets of a file: its text, or files that every provider takes. */
export type ModelDocument =
  | { readonly text: string }
  | {
      readonly files: readonly Attachment[];
      /** What is left out, and how to read it. */
      readonly rest?: string | undefined;
    };

/** Files stand in every later call of a conversation, and in those of the next questions. */
const known = new LRUCache<string, ModelDocument, () => Promise<ReadableDocument>>({
  maxSize: 96 * 1024 * 1024,
  sizeCalculation: (document) =>
    "text" in document
      ? 1 + 2 * document.text.length
      : 1 + document.files.reduce((sum, { data }) => sum + data.length, 0),
  fetchMethod: async (_key, _stale, { context: read }) => forModel(await read()),
});

export async function documentForModel(path: string): Promise<ModelDocument> {
  const { mtimeMs, size } = await stat(path);
  return known.forceFetch(`${path} ${mtimeMs} ${size}`, { context: () => readDocument(path) });
}

/** A file that came with a message; `id` is that of its part. */
export function enclosedForModel(
  id: string,
  filename: string,
  data: () => Buffer,
): Promise<ModelDocument> {
  return known.forceFetch(id, { context: async () => understand(data(), filename) });
}

/** Some pages of a PDF or of a scan. */
export async function pagesForModel(path: string, range: PageRange): Promise<PagePart[]> {
  const data = await readFile(path);
  const mediaType = typeOf(data);
  const told = (text?: string): PagePart[] => (text ? [{ type: "text", text }] : []);
  if (mediaType !== "image/tiff") {
    return [...told(await filesWithin(data, path)), ...(await readPdfPages(data, path, range))];
  }
  const { pictures, ...pages } = await readablePictures({ data, mediaType }, range);
  const files = pictures.map((picture) => ({ type: "file", ...picture }) as const);
  return [...files, ...told(unread(path, { ...pages, first: range.first }))];
}

async function forModel(document: ReadableDocument): Promise<ModelDocument> {
  if (document.kind === "text") return { text: document.text };
  const { file } = document;
  const { filename } = file;
  if (!file.mediaType.startsWith("image/")) {
    return { files: [file], rest: await filesWithin(file.data, filename) };
  }
  const { pictures, ...pages } = await readablePictures(file).catch((error) => {
    throw asUnreadable(error);
  });
  const files = pictures.map((picture) => ({ ...picture, filename }));
  return { files, rest: unread(filename, { ...pages, first: 1 }) };
}
