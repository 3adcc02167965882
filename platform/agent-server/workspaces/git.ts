import { execFile } from "node:child_process";
import { devNull, homedir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { RequestError } from "../request-error";

const run = promisify(execFile);

/** A repository can name programs to be started by the way: none of these. */
const settings = [
  ["core.fsmonitor", "false"],
  ["core.hooksPath", devNull],
  ["commit.gpgSign", "false"],
  ["user.name", "Tolvo"],
  ["user.email", "tolvo@localhost"],
].flatMap(([name, value]) => ["-c", `${name}=${value}`]);

export type Git = (directory: string, ...args: readonly string[]) => Promise<string>;

/** Runs git in a folder that is under it, and answers what it prints. */
export function openGit(environment: () => Record<string, string>): Git {
  return async (directory, ...args) => {
    const own = Object.entries(environment()).filter(([name]) => !name.startsWith("GIT_"));
    const env = {
      ...Object.fromEntries(own),
      LC_ALL: "C",
      GIT_TERMINAL_PROMPT: "0",
      // A look at a folder is in nobody's way.
      GIT_OPTIONAL_LOCKS: "0",
      // Found by itself, it could be that of a home folder, or the company's folder with files like git's.
      GIT_DIR: join(directory, ".git"),
    };
    try {
      const { stdout } = await run("git", [...settings, "-C", directory, ...args], {
        // Windows looks for programs in the current folder first.
        cwd: homedir(),
        env,
        maxBuffer: 64 * 1024 * 1024,
        windowsHide: true,
      });
      return stdout;
    } catch (error) {
      throw refused(error);
    }
  };
}

function refused(error: unknown): RequestError {
  const { code, stderr } = error as { code?: unknown; stderr?: unknown };
  if (code === "ENOENT") {
    return new RequestError(
      "BadRequestError",
      "Les espaces de travail ont besoin du programme git. Installez-le, puis réessayez.",
    );
  }
  const reason = String(stderr ?? "")
    .trim()
    .split("\n")
    .at(-1);
  return new RequestError(
    "BadRequestError",
    `git a refusé\u00a0: ${reason || "sans raison donnée"}`,
  );
}
