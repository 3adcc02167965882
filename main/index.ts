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
    log.error("start failed", { error });
    const reason = error instanceof Error ? error.message : String(error);
    const message = error instanceof StartError ? reason : `Tolvo n’a pas pu démarrer : ${reason}`;
    process.stderr.write(`${message}\n`);
    void shell.dialogs.message({ message, buttons: ["OK"] });
    shell.app.exit(1);
  }
}
