import { constants } from "node:fs";
import { copyFile, lstat, mkdir, readdir, rm, stat, utimes, writeFile } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import type { ChatDrop } from "../../../bridge/companies";
import { extractEntry, isFolder, localPath, requireRoom, withArchive } from "../archive";

const dropFolder = ".chat-drops";
const ageLimit = 86_400_000;
const longestName = 200;
/** The rest means something to systems, to command lines or to the conversation that names the file. */
const unsafeLetters = /[^\p{L}\p{M}\p{N} _.,+()°€’–-]+/gu;
const documents = new Set(
  ".pdf .txt .csv .png .jpg .jpeg .webp .gif .bmp .tif .tiff .heic .heif".split(" "),
);

/** The bytes of a file made in the page, or the path of one on disk. */
type DropContent = Uint8Array | string;

export async function saveDroppedFile(
  base: string,
  name: string,
  content: DropContent,
): Promise<ChatDrop> {
  const file = lastPart(name);
  const extension = extname(file);
  if (extension.toLowerCase() === ".zip") return saveDroppedArchive(base, file, content);
  if (!isDocument(file)) throw new Error(`Format non supporté: ${extension || file}`);
  return { path: await saveContent(base, file, content), kind: "file" };
}

export async function saveDroppedPath(base: string, source: string): Promise<ChatDrop> {
  const stats = await stat(source);
  if (stats.isFile()) return saveDroppedFile(base, basename(source), source);
  if (!stats.isDirectory()) throw new Error(`Chemin non supporté: ${source}`);
  const path = await takeEntry(base, basename(source), (path) => mkdir(path));
  try {
    if ((await copyAcceptedFiles(source, path)) === 0) {
      throw new Error("Aucun fichier accepté trouvé dans le dossier");
    }
  } catch (error) {
    await rm(path, { recursive: true, force: true });
    throw error;
  }
  return { path, kind: "directory" };
}

/** Removes the drops older than a day, of all companies; answers how many. */
export async function cleanupChatDrops(companiesFolder: string, now: number): Promise<number> {
  let removed = 0;
  const companies = await readdir(companiesFolder, { withFileTypes: true }).catch(() => []);
  for (const company of companies.filter((entry) => entry.isDirectory())) {
    const drops = join(companiesFolder, company.name, dropFolder);
    for (const name of await readdir(drops).catch(() => [])) {
      const path = join(drops, name);
      const stats = await lstat(path).catch(() => undefined);
      if (!stats || stats.isSymbolicLink() || stats.mtimeMs > now - ageLimit) continue;
      // A drop that a program holds open goes another day.
      const gone = rm(path, { recursive: true, force: true }).then(() => true);
      if (await gone.catch(() => false)) removed += 1;
    }
  }
  return removed;
}

async function saveDroppedArchive(
  base: string,
  name: string,
  content: DropContent,
): Promise<ChatDrop> {
  const path = await saveContent(base, name, content);
  let extractedPath: string | undefined;
  try {
    const folder = `${basename(name, extname(name)) || "archive"}-extrait`;
    const target = await takeEntry(base, folder, (path) => mkdir(path));
    extractedPath = target;
    const extracted = await withArchive(path, async (entries) => {
      const files = entries
        .filter((entry) => !isFolder(entry))
        .flatMap((entry) => {
          const parts = safeParts(entry.name);
          return parts && isDocument(parts.at(-1) ?? "") ? [{ entry, parts }] : [];
        });
      await requireRoom(
        files.map(({ entry }) => entry),
        target,
      );
      const taken = new Set<string>();
      for (const { entry, parts } of files) {
        const path = freePath(localPath(join(...parts)), taken);
        await extractEntry(entry, join(target, path));
      }
      return files.length;
    });
    if (extracted === 0) throw new Error("Aucun fichier accepté trouvé dans l'archive ZIP");
    return { path, kind: "archive", extractedPath: target };
  } catch (error) {
    if (extractedPath) await rm(extractedPath, { recursive: true, force: true });
    await rm(path, { force: true });
    throw error;
  }
}

/** An archive may hold a path twice, or in capitals too: both are documents of the user. */
function freePath(path: string, taken: Set<string>): string {
  const extension = extname(path);
  const start = path.slice(0, path.length - extension.length);
  let free = path;
  for (let count = 2; taken.has(free.toLowerCase()); count += 1) {
    free = `${start} (${count})${extension}`;
  }
  taken.add(free.toLowerCase());
  return free;
}

/** The parts of an archive's path, unless it could lead out of the folder it is extracted to. */
function safeParts(name: string): string[] | undefined {
  const path = name.replaceAll("\\", "/");
  if (path.startsWith("/") || path.startsWith("__MACOSX/")) return undefined;
  const parts = path.split("/").filter(Boolean);
  const unsafe = parts.some((part) => part === "." || part === ".." || part.endsWith(":"));
  return unsafe ? undefined : parts;
}

async function copyAcceptedFiles(source: string, target: string): Promise<number> {
  let copied = 0;
  for (const entry of await readdir(source, { withFileTypes: true })) {
    if (entry.name.startsWith(".")) continue;
    const [from, to] = [join(source, entry.name), join(target, entry.name)];
    if (entry.isDirectory()) copied += await copyAcceptedFiles(from, to);
    else if (entry.isFile() && isDocument(entry.name)) {
      await mkdir(dirname(to), { recursive: true });
      await copyFile(from, to);
      copied += 1;
    }
  }
  return copied;
}

function isDocument(name: string): boolean {
  return documents.has(extname(name).toLowerCase());
}

function lastPart(name: string): string {
  return name.split(/[\\/]/).filter(Boolean).at(-1) ?? "";
}

function saveContent(base: string, name: string, content: DropContent): Promise<string> {
  return takeEntry(base, name, async (path) => {
    if (typeof content !== "string") return writeFile(path, content, { flag: "wx" });
    await copyFile(content, path, constants.COPYFILE_EXCL);
    // Some systems copy the time too, and old files would be taken for old drops.
    await utimes(path, new Date(), new Date());
  });
}

/** The end of a name holds its extension. Systems count bytes, and a letter may have several. */
function shortened(name: string): string {
  const letters = [...name];
  while (Buffer.byteLength(letters.join("")) > longestName) letters.shift();
  return letters.join("");
}

/** Creates a drop under a name that no other has: the moment of the drop and its own. */
async function takeEntry(
  base: string,
  name: string,
  create: (path: string) => Promise<unknown>,
): Promise<string> {
  const folder = join(base, dropFolder);
  await mkdir(folder, { recursive: true });
  const readable = lastPart(name).normalize().replaceAll("'", "’").replace(unsafeLetters, "_");
  const moment = Date.now();
  for (let count = 0; count < 999; count += 1) {
    const path = join(folder, `${moment + count}-${shortened(readable) || "drop"}`);
    try {
      await create(path);
      return path;
    } catch (error) {
      if (!(error instanceof Error && "code" in error && error.code === "EEXIST")) throw error;
    }
  }
  throw new Error(`Impossible de créer un dépôt unique pour ${name}`);
}
