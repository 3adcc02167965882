import { existsSync, readFileSync, statSync } from "node:fs";
import { join, resolve } from "node:path";

export const isUnderGit = (directory: string) => existsSync(join(directory, ".git"));

/** Read from the file in which git notes it: no program runs because a folder was opened. */
export function branchOf(directory: string): string | undefined {
  try {
    const place = join(directory, ".git");
    const [, elsewhere] = statSync(place).isFile()
      ? (/^gitdir: (.+)$/m.exec(readFileSync(place, "utf8")) ?? [])
      : [];
    const head = join(elsewhere ? resolve(directory, elsewhere) : place, "HEAD");
    return /^ref: refs\/heads\/(.+)$/m.exec(readFileSync(head, "utf8"))?.[1];
  } catch {
    return undefined;
  }
}
