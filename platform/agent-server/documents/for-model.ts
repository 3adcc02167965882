import { stat } from "node:fs/promises";
import { LRUCache } from "lru-cache";
import { readablePictures } from "./pictures";
import { type Attachment, type ReadableDocument, readDocument, understand } from "./read-document";

/** What a model gets of a file: its text, or one or more files that every provider takes. */
export type ModelDocument = { readonly text: string } | { readonly files: readonly Attachment[] };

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

async function forModel(document: ReadableDocument): Promise<ModelDocument> {
  if (document.kind === "text") return { text: document.text };
  const { file } = document;
  if (!file.mediaType.startsWith("image/")) return { files: [file] };
  const pictures = await readablePictures(file).catch(() => {
    throw new Error("Cette image est endommagée.");
  });
  return { files: pictures.map((picture) => ({ ...picture, filename: file.filename })) };
}
