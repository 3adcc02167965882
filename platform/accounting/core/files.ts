import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { constants, copyFile, link, mkdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { Refusal } from "./refusal";
import type { ChangeCall } from "./tool";

interface StoredFile {
  readonly id: string;
  readonly storage_url: string;
}

/** Where the file of a deleted piece waits for an undo; the next one of its name has its own place. */
export function trashPath({ id, storage_url }: StoredFile): string {
  return `.trash/${id}/${basename(storage_url)}`;
}

/**
 * Moves a file inside the working folder. It has both names until the change of its record is
 * certain, so that nothing parts the two. A file that is not there any more is no reason to refuse.
 */
export async function moveFile(
  { company, onFailure, onSuccess }: Pick<ChangeCall, "company" | "onFailure" | "onSuccess">,
  from: string,
  to: string,
): Promise<void> {
  const source = join(company.folder, from);
  const target = join(company.folder, to);
  if (from === to || !(await exists(source))) return;
  await addName(source, target);
  onFailure(() => rm(target, { force: true }));
  onSuccess(() => rm(source, { force: true }));
}

export async function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  );
}

async function addName(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  try {
    await link(source, target);
  } catch (error) {
    if (codeOf(error) === "EEXIST") return refuseOther(source, target);
    await copyWhole(source, target);
  }
}

/** Some disks know no second names, and the pieces folder may lie on another one. */
async function copyWhole(source: string, target: string): Promise<void> {
  const draft = `${target}.${process.pid}.tmp`;
  try {
    await copyFile(source, draft, constants.COPYFILE_EXCL);
    await rename(draft, target);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
}

/** The second name may be left from a change that a crash cut off. */
async function refuseOther(source: string, target: string): Promise<void> {
  const [one, other] = await Promise.all([stat(source), stat(target)]);
  if (one.ino === other.ino && one.dev === other.dev) return;
  if (one.size === other.size && (await digest(source)) === (await digest(target))) return;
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
