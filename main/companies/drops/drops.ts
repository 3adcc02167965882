import { existsSync } from "node:fs";
import { lstat, mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import type { ChatDrop } from "../../../bridge/companies";
import { tellMissingFolder } from "../../../platform/accounting/records/refusals";
import { isArchive, isPaper } from "../../../platform/file-types";
import { contentOf, copyWhole, keepAllNames, keepNames, makeFolder } from "../../../platform/files";
import { unreadable } from "../../../platform/unreadable.mjs";
import {
  type ArchiveEntry,
  DamagedArchive,
  extractEntry,
  isFolder,
  localPath,
  requireRoom,
  withArchive,
} from "../archive";

const dropFolder = ".chat-drops";
const ageLimit = 30 * 86_400_000;
const largestArchive = { size: 2e9, files: 10_000 };
const tooLarge = "Cette archive est trop grande\u00a0: 2\u00a0Go et 10\u00a0000 fichiers au plus.";
const longestName = 200;
/** The rest means something to systems, to command lines or to the conversation that names the file. */
const unsafeLetters = /[^\p{L}\p{M}\p{N} _.,+()°€’–-]+/gu;

/** The bytes of a file made in the page, or the path of one on disk. */
type DropContent = Uint8Array | string;

export async function saveDroppedFile(
  base: string,
  name: string,
  content: DropContent,
): Promise<ChatDrop> {
  const file = lastPart(name);
  if (isArchive(file)) return saveDroppedArchive(base, file, content);
  if (!isPaper(file)) throw new Error(`Format non supporté: ${extname(file) || file}`);
  return { path: await saveContent(base, file, content), kind: "file" };
}

export async function saveDroppedPath(base: string, source: string): Promise<ChatDrop> {
  const stats = await stat(source);
  if (stats.isFile()) return saveDroppedFile(base, basename(source), source);
  if (!stats.isDirectory()) throw new Error(`Chemin non supporté: ${source}`);
  const path = await takeEntry(base, basename(source), (path) => mkdir(path));
  try {
    const refused: string[] = [];
    if ((await copyAcceptedFiles(source, path, refused)) === 0) {
      throw new Error("Aucun fichier accepté trouvé dans le dossier");
    }
    return { path, kind: "directory", refused };
  } catch (error) {
    await rm(path, { recursive: true, force: true });
    throw error;
  }
}

/**
 * Removes the drops older than a month, of all companies; answers how many. Those that a stored text
 * names stay: a draft may wait longer, and sent prompts can be taken up again.
 */
export async function cleanupChatDrops(
  companiesFolder: string,
  settingsFolder: string,
  now: number,
): Promise<number> {
  const old: string[] = [];
  const companies = await readdir(companiesFolder, { withFileTypes: true }).catch(() => []);
  for (const company of companies.filter((entry) => entry.isDirectory())) {
    const drops = join(companiesFolder, company.name, dropFolder);
    for (const name of await readdir(drops).catch(() => [])) {
      const stats = await lstat(join(drops, name)).catch(() => undefined);
      if (!stats || stats.isSymbolicLink() || stats.mtimeMs > now - ageLimit) continue;
      old.push(join(drops, name));
    }
  }
  if (old.length === 0) return 0;
  const named = await namedMoments(settingsFolder);
  let removed = 0;
  for (const path of old.filter((path) => !named.has(momentOf(path)))) {
    // A drop that a program holds open goes another day.
    const gone = rm(path, { recursive: true, force: true }).then(() => true);
    if (await gone.catch(() => false)) removed += 1;
  }
  return removed;
}

const momentOf = (path: string) => Number.parseInt(basename(path), 10);

/** The moments of all drops that the settings stores name, in whatever way they write their paths. */
async function namedMoments(settingsFolder: string): Promise<Set<number>> {
  const moments = new Set<number>();
  for (const entry of await readdir(settingsFolder, { withFileTypes: true })) {
    if (!entry.isFile() || !entry.name.endsWith(".dat")) continue;
    const text = await readFile(join(settingsFolder, entry.name), "utf8");
    for (const [moment] of text.matchAll(/\d{13}(?=-)/g)) moments.add(Number(moment));
  }
  return moments;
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
    const refused: string[] = [];
    const extract = async (entries: readonly ArchiveEntry[]) => {
      const files = entries
        .filter((entry) => !isFolder(entry))
        .flatMap((entry) => {
          const parts = safeParts(entry.name);
          const name = parts?.at(-1) ?? "";
          if (parts && isPaper(name)) return [{ entry, parts: parts.map(readable) }];
          if (isOfUser(name)) refused.push(name);
          return [];
        });
      const wanted = files.map(({ entry }) => entry);
      if (wanted.some((entry) => entry.isClosed)) throw new Error(unreadable.closed);
      const size = wanted.reduce((sum, entry) => sum + entry.size, 0);
      if (size > largestArchive.size) throw new Error(tooLarge);
      await requireRoom(wanted, target);
      const taken = new Set<string>();
      for (const { entry, parts } of files) {
        const path = freePath(localPath(join(...parts)), taken);
        await extractEntry(entry, join(target, path));
      }
      await keepAllNames(target);
      return files.length;
    };
    const extracted = await withArchive(path, extract, (entryCount) => {
      if (entryCount > largestArchive.files) throw new Error(tooLarge);
    });
    if (extracted === 0) throw new Error("Aucun fichier accepté trouvé dans l'archive ZIP");
    return { path, kind: "archive", extractedPath: target, refused };
  } catch (error) {
    if (extractedPath) await rm(extractedPath, { recursive: true, force: true });
    await rm(path, { force: true });
    if (error instanceof DamagedArchive) throw new Error(unreadable.damaged, { cause: error });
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

async function copyAcceptedFiles(
  source: string,
  target: string,
  refused: string[],
): Promise<number> {
  let copied = 0;
  for (const entry of await readdir(source, { withFileTypes: true })) {
    if (entry.name.startsWith(".")) continue;
    const [from, to] = [join(source, entry.name), join(target, entry.name)];
    if (entry.isDirectory()) copied += await copyAcceptedFiles(from, to, refused);
    else if (entry.isFile() && isPaper(entry.name)) {
      await copyWhole(from, to);
      copied += 1;
    } else if (isOfUser(entry.name)) refused.push(entry.name);
  }
  return copied;
}

/** Systems leave files of their own in folders. */
function isOfUser(name: string): boolean {
  return name !== "" && !/^(\.|thumbs\.db$|desktop\.ini$)/i.test(name);
}

function lastPart(name: string): string {
  return name.split(/[\\/]/).filter(Boolean).at(-1) ?? "";
}

function saveContent(base: string, name: string, content: DropContent): Promise<string> {
  const bytes = typeof content === "string" ? contentOf(content) : content;
  return takeEntry(base, name, (path) => writeFile(path, bytes, { flag: "wx", flush: true }));
}

/** People know a name by its beginning, programs by its extension. Systems count bytes, and a letter may have several. */
function shortened(name: string): string {
  const ending = isPaper(name) || isArchive(name) ? extname(name) : "";
  const letters = [...name.slice(0, name.length - ending.length)];
  const whole = () => letters.join("") + ending;
  while (Buffer.byteLength(whole()) > longestName) letters.pop();
  return whole();
}

const readable = (name: string) =>
  shortened(name.normalize().replaceAll("'", "’").replace(unsafeLetters, "_"));

/** Creates a drop under a name that no other has: the moment of the drop and its own. */
async function takeEntry(
  base: string,
  name: string,
  create: (path: string) => Promise<unknown>,
): Promise<string> {
  if (!existsSync(base)) throw new Error(tellMissingFolder(base));
  const folder = join(base, dropFolder);
  await makeFolder(folder);
  const own = readable(lastPart(name)) || "drop";
  const moment = Date.now();
  for (let count = 0; count < 999; count += 1) {
    const path = join(folder, `${moment + count}-${own}`);
    try {
      await create(path);
      await keepNames(folder);
      return path;
    } catch (error) {
      if (!(error instanceof Error && "code" in error && error.code === "EEXIST")) throw error;
    }
  }
  throw new Error(`Impossible de créer un dépôt unique pour ${name}`);
}
