import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * Gives the work packages that nothing else of the project needs, in a folder that goes with it.
 * @param {string[]} specifiers each a name and its version
 * @param {(modules: string) => void | Promise<void>} work
 */
export async function withPackages(specifiers, work) {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-packages-"));
  try {
    execFileSync(
      "npm",
      ["install", "--ignore-scripts", "--no-audit", "--prefix", folder, ...specifiers],
      { stdio: "inherit" },
    );
    await work(join(folder, "node_modules"));
  } finally {
    rmSync(folder, { recursive: true });
  }
}
