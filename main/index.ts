import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { createShell } from "../platform/shell";
import { StartError } from "../platform/shell/start-error";
import { log } from "./logs/logger";
import { runDesktopMain } from "./start/run";

const shell = createShell();
let ending = false;
shell.app.onQuit(async () => {
  ending = true;
});

try {
  await runDesktopMain(shell, dirname(fileURLToPath(import.meta.url)));
} catch (error) {
  // Whoever ends the application while it starts finds its windows failing.
  if (!ending) {
    const message = sentenceFor(error);
    process.stderr.write(`${message}\n`);
    void shell.dialogs.message({ message, buttons: ["OK"] });
    shell.app.exit(1);
  }
}

function sentenceFor(error: unknown): string {
  if (error instanceof StartError) return error.message;
  const code = error instanceof Error && "code" in error ? error.code : undefined;
  if (code === "ENOSPC" || code === "EDQUOT") {
    return "Tolvo n’a pas pu démarrer\u00a0: il n’y a plus de place sur le disque.";
  }
  log.error("start failed", { error });
  return `Tolvo n’a pas pu démarrer\u00a0: ${error instanceof Error ? error.message : error}`;
}
