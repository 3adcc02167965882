import { spawn } from "node:child_process";
import { join } from "node:path";
import { out } from "./lib/project.mjs";
import { ensureReady } from "./lib/setup.mjs";

await ensureReady();

const child = spawn(process.execPath, [join(out, "main/index.js"), ...process.argv.slice(2)], {
  stdio: "inherit",
  env: { FERROLIN_CHANNEL: "dev", ...process.env },
});
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"])) {
  process.on(signal, () => child.kill(signal));
}
child.on("exit", (code) => process.exit(code ?? 1));
