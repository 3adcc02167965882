/*
 * Shows the files of a working folder to the pages: the contents of one, the entries of a folder,
 * and a search by name. Reading and listing first pass the path through a check that it stays
 * inside the folder, and file system errors become request errors that name the path as it was
 * asked for. Contents go out as text or as base64, decided by the bytes first and the file's name
 * second.
 */
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { fileTypeOf, workbookMime } from "../file-types";
import { isFolder } from "../files";
import { decode, isText } from "../texts";
import { unreadable } from "../unreadable.mjs";
import { locate } from "./agent/paths";
import type { FileContents, FileEntry } from "./client/records";
import { forScreens } from "./documents/pictures";
import { isWorkbook, typeOf, understand } from "./documents/read-document";
import { isRtf, readRtf } from "./documents/rtf";
import { RequestError } from "./request-error";

/** No page can show these as they are. */
const unusual = new Set(["image/tiff", "image/heic"]);

const largest = 100 * 1024 * 1024;
const mostFound = 100;
const skipped = ["**/node_modules/**", "**/.git/**"];

export async function readContents(directory: string, path: string): Promise<FileContents> {
  const file = await inside(directory, path);
  const stats = await found(path, () => stat(file));
  // Neither a folder nor a pipe, which would never come to its end.
  if (!stats.isFile()) {
    throw new RequestError("BadRequestError", `«\u00a0${path}\u00a0» n’est pas un fichier.`);
  }
  // Checked before reading, so that a huge file never gets into memory.
  if (stats.size > largest) {
    throw new RequestError(
      "BadRequestError",
      `«\u00a0${path}\u00a0» est trop grand pour être affiché.`,
    );
  }
  const bytes = await found(path, () => readFile(file));
  const { kind, mime } = fileTypeOf(path) ?? {};
  // Photos that came by cable or mail, and what they were turned into, often keep a former name.
  const held = typeOf(bytes) ?? (isWorkbook(bytes) ? workbookMime : undefined);
  // Kinds that may be shown as text: names of no known type, tables and SVG drawings. Even these
  // go out as text only if their bytes show no other type and look like text.
  const isWritten = kind === undefined || kind === "csv" || kind === "svg";
  if (!held && isWritten && isText(bytes)) {
    const content = isRtf(bytes) ? readRtf(bytes) : decode(bytes).text;
    return { type: "text", content, ...(kind && { mimeType: mime }) };
  }
  // What the bytes say wins over the name; a name that stands for text is no help here, so a .csv
  // full of binary data becomes application/octet-stream.
  const mimeType = held ?? (!isWritten && mime ? mime : "application/octet-stream");
  if (unusual.has(mimeType)) {
    // If the conversion fails, the original bytes are sent below under their own type.
    const picture = await forScreens({ data: bytes, mediaType: mimeType }).catch(() => undefined);
    if (picture) {
      const content = Buffer.from(picture.data).toString("base64");
      return { type: "binary", content, encoding: "base64", mimeType: picture.mediaType };
    }
  }
  const refusal = mimeType === workbookMime ? await refusalOf(bytes, path) : undefined;
  const content = bytes.toString("base64");
  return { type: "binary", content, encoding: "base64", mimeType, ...(refusal && { refusal }) };
}

/** Nobody sees from a workbook's place, which has no preview, whether the agent can read it. */
async function refusalOf(bytes: Buffer, path: string): Promise<string | undefined> {
  try {
    // Run only to see whether it throws; the result is dropped.
    await understand(bytes, path);
    return undefined;
  } catch (error) {
    return error instanceof Error ? error.message : unreadable.damaged;
  }
}

export async function listFolder(directory: string, path: string): Promise<FileEntry[]> {
  const folder = await inside(directory, path);
  const entries = await found(path, () => readdir(folder, { withFileTypes: true }));
  const listed = await Promise.all(
    entries.map(async (entry): Promise<FileEntry> => {
      // An entry that is a link doesn't tell what it points to, so its target is looked up; links
      // to folders are listed as folders.
      const leadsOn = entry.isSymbolicLink()
        ? await isFolder(join(folder, entry.name))
        : entry.isDirectory();
      // Paths are joined without doubled slashes: "/notes/2024/" becomes "notes/2024".
      const place = path.replace(/^\.?\/+|\/+$/g, "");
      return {
        name: entry.name,
        path: place ? `${place}/${entry.name}` : entry.name,
        type: leadsOn ? "directory" : "file",
      };
    }),
  );
  // With numeric order, "page 2" comes before "page 10".
  const { compare } = new Intl.Collator("fr", { numeric: true });
  return listed.sort(
    (a, b) =>
      Number(b.type === "directory") - Number(a.type === "directory") || compare(a.name, b.name),
  );
}

/** Names that fit what was typed, the best first; folders end in "/". */
export async function findFiles(
  directories: ReadonlySet<string>,
  query: string,
  withFolders: boolean,
): Promise<string[]> {
  const [{ glob }, { default: fuzzysort }] = await Promise.all([
    import("tinyglobby"),
    import("fuzzysort"),
  ]);
  // Paths are relative to their own directory, so one that occurs in several directories is listed
  // once. Links aren't followed, which also avoids endless loops.
  const found = await Promise.all(
    [...directories].map((cwd) =>
      glob("**", { cwd, ignore: skipped, onlyFiles: !withFolders, followSymbolicLinks: false }),
    ),
  );
  const named = [...new Set(found.flat())].filter((path) => path !== "." && path !== "./");
  // Nothing typed yet: the first hundred in plain alphabetical order.
  if (!query.trim()) return named.sort().slice(0, mostFound);
  return fuzzysort.go(query, named, { limit: mostFound }).map(({ target }) => target);
}

/**
 * Gives the resolved path, or refuses one that leads out of the directory. Callers use this result
 * for file access and keep the path as asked for messages.
 */
async function inside(directory: string, path: string): Promise<string> {
  const place = await found(path, () => locate(directory, [directory], path));
  if (place.inside) return place.path;
  throw new RequestError(
    "BadRequestError",
    `«\u00a0${path}\u00a0» n’est pas dans le dossier de travail.`,
  );
}

/**
 * Only errors with a code, as the file system throws them, are translated; others pass unchanged.
 * ENOTDIR means that the path runs through something that is no folder, so it counts as missing
 * too.
 */
async function found<Value>(path: string, read: () => Promise<Value>): Promise<Value> {
  try {
    return await read();
  } catch (error) {
    if (!(error instanceof Error && "code" in error)) throw error;
    if (error.code === "ENOENT" || error.code === "ENOTDIR") {
      throw new RequestError("NotFoundError", `«\u00a0${path}\u00a0» n’existe pas.`);
    }
    throw new RequestError("BadRequestError", `«\u00a0${path}\u00a0» n’a pas pu être lu.`);
  }
}
