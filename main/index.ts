import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { createShell } from "../platform/shell";
import { StartError } from "../platform/shell/start-error";
import { log } from "./logs/logger";
import { beginStart } from "./start/begin";

const programFolder = dirname(fileURLToPath(import.meta.url));
if (process.argv[2] === "--check") {
  const { checkVersion } = await import("./updates/check");
  await checkVersion(programFolder);
  process.exit(0);
}

const shell = createShell();
let ending = false;
shell.app.onQuit(async () => {
  ending = true;
});

try {
  const start = await beginStart(shell);
  if (!start) shell.app.exit(0);
  else {
    const { runDesktopMain } = await import("./start/run");
    await runDesktopMain(start, programFolder);
  }
} catch (error) {
  // Whoever ends the application while it starts finds its windows failing.
  if (!ending) {
    const lack = lackOf(error);
    if (lack === undefined) log.error("start failed", { error });
    const reason = error instanceof Error ? error.message : error;
    const message = lack ?? `Tolvo n’a pas pu démarrer\u00a0: ${reason}`;
    process.stderr.write(`${message}\n`);
    // A new version that fails at its first try gives way to the one before it.
    const givesWay = lack === undefined && process.env.TOLVO_TRIED;
    if (!givesWay) void shell.dialogs.message({ message, buttons: ["OK"] });
    shell.app.exit(lack === undefined ? 1 : 3);
  }
}

/** What no other version would find on this machine either. */
function lackOf(error: unknown): string | undefined {
  if (error instanceof StartError) return error.message;
  const code = error instanceof Error && "code" in error ? error.code : undefined;
  if (code !== "ENOSPC" && code !== "EDQUOT") return undefined;
  return "Tolvo n’a pas pu démarrer\u00a0: il n’y a plus de place sur le disque.";
}
