import { type ChildProcess, spawn } from "node:child_process";
import { z } from "zod";
import { builtIn, type ToolScope } from "./tool";

const longest = 2 * 60_000;
/** The end of a long output says how the command ended. */
const kept = 30_000;

/** A command that the user typed themselves needs no permission. */
export function bash(environment: () => Record<string, string>, { ask = true } = {}) {
  return builtIn({
    name: "bash",
    description:
      "Exécute une commande dans le dossier de travail, deux minutes au plus. `description` dit en quelques mots à l’utilisateur ce qu’elle fait. Pour lire, chercher ou écrire des fichiers, les autres outils suffisent.",
    input: z.object({ command: z.string().min(1), description: z.string().default("") }),
    asksItself: true,
    async run({ command, description }, scope) {
      if (ask) await scope.require({ permission: "bash", patterns: [command] });
      return {
        title: description || command,
        ...(await runCommand(command, environment(), scope)),
      };
    },
  });
}

async function runCommand(
  command: string,
  env: Record<string, string>,
  scope: Pick<ToolScope, "session" | "signal" | "update">,
): Promise<{ output: string; metadata: { output: string } }> {
  scope.signal.throwIfAborted();
  const child = spawn(command, {
    cwd: scope.session.directory,
    env,
    shell: process.platform === "win32" ? true : "/bin/sh",
    // A group of its own, so that what the command started ends with it.
    detached: process.platform !== "win32",
    stdio: ["ignore", "pipe", "pipe"],
    windowsHide: true,
  });
  let output = "";
  let timer: NodeJS.Timeout | undefined;
  const show = () => {
    timer = undefined;
    scope.update({ metadata: { output } });
  };
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => {
      output = (output + text).slice(-kept);
      timer ??= setTimeout(show, 250);
    });
  }
  let late = false;
  const limit = setTimeout(() => {
    late = true;
    kill(child);
  }, longest);
  const stop = () => kill(child);
  scope.signal.addEventListener("abort", stop, { once: true });
  try {
    const code = await new Promise<number | null>((resolve, reject) => {
      child.on("error", reject);
      child.on("exit", (code) => {
        // What runs on in the background would hold the pipes, and the turn, open.
        kill(child);
        const closed = setTimeout(() => resolve(code), 500);
        child.on("close", () => {
          clearTimeout(closed);
          resolve(code);
        });
      });
    });
    scope.signal.throwIfAborted();
    if (late) output += "\n[Arrêtée après deux minutes.]";
    else if (code !== 0) output += `\n[Terminée avec le code ${code}.]`;
    return { output: output || "[Aucun texte.]", metadata: { output } };
  } finally {
    clearTimeout(timer);
    clearTimeout(limit);
    scope.signal.removeEventListener("abort", stop);
  }
}

function kill(child: ChildProcess): void {
  if (child.pid === undefined) return;
  if (process.platform === "win32") {
    spawn("taskkill", ["/pid", String(child.pid), "/t", "/f"], { windowsHide: true });
    return;
  }
  try {
    process.kill(-child.pid, "SIGKILL");
  } catch {
    // The whole group has ended.
  }
}
