import { copyFile, mkdir, rename, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { ChangeCall } from "./tool";

/** Where the file of a deleted piece waits for an undo. */
export function trashPath(storageUrl: string): string {
  return `.trash/${storageUrl}`;
}

/**
 * Moves a file inside the working folder, and back when the call fails. A file that is not there
 * any more is no reason to refuse the change of its record.
 */
export async function moveFile(
  { company, onFailure }: Pick<ChangeCall, "company" | "onFailure">,
  from: string,
  to: string,
): Promise<void> {
  const source = join(company.folder, from);
  const target = join(company.folder, to);
  if (from === to || !(await exists(source))) return;
  await place(source, target);
  onFailure(() => place(target, source));
}

export async function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  );
}

async function place(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  try {
    await rename(source, target);
  } catch (error) {
    // The pieces folder may lie on another disk.
    if (!(error instanceof Error && "code" in error && error.code === "EXDEV")) throw error;
    await copyFile(source, target);
    await rm(source);
  }
}
