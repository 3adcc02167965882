import { realpath } from "node:fs/promises";
import { dirname, isAbsolute, join, parse, relative, resolve, sep } from "node:path";
import { isOfGit } from "../../files";
import { checkFolder, exists } from "./files";
import { Refusal } from "./refusal";

/** The place of a file that must lie in the working folder, links followed. */
export async function placeInFolder(folder: string, path: string): Promise<string> {
  await checkFolder(folder);
  const root = await realpath(folder);
  const target = resolve(root, path);
  let parent = dirname(target);
  while (!(await exists(parent))) parent = dirname(parent);
  const real = join(await realpath(parent), relative(parent, target));
  if (!isInside(root, target) || !isInside(root, real)) {
    throw new Refusal("Ce fichier se trouve en dehors du dossier de la société.");
  }
  if (isOfGit(relative(root, real))) {
    throw new Refusal(
      "Le dossier «\u00a0.git\u00a0» appartient à git\u00a0: aucun fichier ne s’y écrit.",
    );
  }
  return target;
}

function isInside(root: string, path: string): boolean {
  const way = relative(root, path);
  return way !== "" && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** The place of a new file: where another has its name already, a number comes behind it. */
export async function freePlace(folder: string, path: string): Promise<string> {
  const { dir, name, ext } = parse(path);
  for (let number = 1; ; number += 1) {
    const file = `${name}${number > 1 ? ` (${number})` : ""}${ext}`;
    const place = await placeInFolder(folder, join(dir, file));
    if (!(await exists(place))) return place;
  }
}

/** Path as records and answers hold it: relative, with slashes on every system. */
export async function relativePath(folder: string, path: string): Promise<string> {
  return relative(await realpath(folder), path)
    .split(sep)
    .join("/");
}
