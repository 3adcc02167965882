import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { out } from "./lib/project.mjs";
import { ensureReady } from "./lib/setup.mjs";

await ensureReady();

// From here on this process is the application, which also starts itself again by this name.
process.env.FERROLIN_CHANNEL ??= "dev";
const program = join(out, "main/index.js");
process.argv[1] = program;
await import(pathToFileURL(program).href);
