import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { link, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { copyWhole, makeNames, writeWhole } from "../../files";
import { tellMissingFolder } from "../records/refusals";
import { notFound, Refusal } from "./refusal";
import type { ChangeCall } from "./tool";

type FileCall = Pick<ChangeCall, "company" | "onFailure" | "onSuccess" | "leaving">;

interface StoredFile {
  readonly id: string;
  readonly storage_url: string;
}

/** What no address of the books may hold: they can come from anywhere. PostgreSQL reads it too. */
export const wayOut = String.raw`(^|[/\\])\.\.([/\\]|$)`;

/** An address as the tools write it. Restored books of early versions hold the whole path. */
export function addressIn(folder: string, address: string): string {
  if (!address.startsWith(folder + sep)) return address;
  return address.slice(folder.length + 1).replaceAll(sep, "/");
}

/** Where a file lies that the books name: always in the company's folder. */
export function placeOf(folder: string, address: string): string {
  if (!new RegExp(wayOut).test(address)) return join(folder, addressIn(folder, address));
  throw new Refusal("Ce fichier se trouve en dehors du dossier de la société.");
}

/** Where the file of a deleted piece waits for an undo; the next one of its name has its own place. */
export function trashPath({ id, storage_url }: StoredFile): string {
  return `.trash/${id}/${basename(storage_url)}`;
}

/** Stores the content, or a copy of the file at that path. It goes again when the change of its record fails. */
export async function addFile(
  { company, onFailure }: Pick<FileCall, "company" | "onFailure">,
  address: string,
  content: Uint8Array | string,
): Promise<void> {
  await checkFolder(company.folder);
  const place = placeOf(company.folder, address);
  onFailure(() => rm(place, { force: true }));
  await (typeof content === "string" ? copyWhole(content, place) : writeWhole(place, content));
}

/**
 * Moves a file inside the working folder. It has both names until the change of its record is
 * certain, so that nothing parts the two. A file that is not there any more is no reason to refuse.
 */
export async function moveFile(
  { company, onFailure, onSuccess, leaving }: FileCall,
  from: string,
  to: string,
): Promise<void> {
  const source = placeOf(company.folder, from);
  const target = placeOf(company.folder, to);
  if (from === to || !(await exists(source))) return;
  // Until then the file that leaves has the name.
  if (leaving.delete(to)) onSuccess(() => makeNames(target, () => rename(source, target)));
  else {
    const added = await makeNames(target, () => addName(source, target));
    if (added) onFailure(() => rm(target, { force: true }));
    onSuccess(() => rm(source, { force: true }));
  }
  leaving.add(from);
}

/** In bytes, of a file that the user or the agent names. */
export async function sizeOf(path: string): Promise<number> {
  const found = isAbsolute(path) ? await stat(path).catch(() => undefined) : undefined;
  if (!found?.isFile()) throw notFound("Ce fichier n’existe pas. Donnez son chemin complet.");
  return found.size;
}

/** Whether a file was dropped on the conversation and waits to be filed. */
export const isDropped = (path: string) => basename(dirname(path)) === ".chat-drops";

/** Whoever writes makes what is missing in the company's folder, never the folder itself. */
export async function checkFolder(folder: string): Promise<void> {
  if (!(await exists(folder))) throw new Refusal(tellMissingFolder(folder));
}

export async function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  );
}

/** False when another file stood there that is the same, and stays whatever happens. */
async function addName(source: string, target: string): Promise<boolean> {
  if (await exists(target)) return isSecondName(source, target);
  // Some disks know no second names, and the pieces folder may lie on another one.
  await link(source, target).catch(() => copyWhole(source, target));
  return true;
}

/** A second name may be left from a change that a crash cut off. */
async function isSecondName(source: string, target: string): Promise<boolean> {
  const [one, other] = await Promise.all([stat(source), stat(target)]);
  if (one.ino === other.ino && one.dev === other.dev) return true;
  if (one.size === other.size && (await digest(source)) === (await digest(target))) return false;
  throw new Refusal(
    `Un autre fichier porte déjà le nom «\u00a0${basename(target)}\u00a0» à cet endroit. Déplacez-le, puis recommencez.`,
  );
}

export async function digest(path: string): Promise<string> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}

export function codeOf(error: unknown): string {
  return error instanceof Error && "code" in error ? String(error.code) : "";
}
