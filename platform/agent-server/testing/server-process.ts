/*
 * Bundles the server into a temporary folder and runs it as a separate Node process, which a test
 * can kill at any moment. `buildServer` is called once, its `start` as often as needed, and
 * `remove` when no process needs the files any more.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { rolldown } from "rolldown";

interface Listening {
  readonly port: number;
  readonly username: string;
  readonly password: string;
  readonly cors: readonly string[];
}

const root = join(import.meta.dirname, "../../..");

/** The server as a program, for tests that end it without a warning. */
export async function buildServer() {
  // Inside the project, where the native packages are found.
  const cache = join(root, "node_modules/.cache");
  mkdirSync(cache, { recursive: true });
  const folder = mkdtempSync(join(cache, "agent-server-"));
  const bundle = await rolldown({
    input: join(root, "platform/agent-server/index.ts"),
    platform: "node",
    external: ["libsql", "sharp", "@parcel/watcher"],
  });
  await bundle.write({ dir: folder, entryFileNames: "index.mjs", chunkFileNames: "[name].mjs" });
  await bundle.close();
  const entry = pathToFileURL(join(folder, "index.mjs")).href;
  return {
    start: (env: Record<string, string>, options?: Listening) => start(entry, env, options),
    remove: () => rmSync(folder, { recursive: true }),
  };
}

async function start(entry: string, env: Record<string, string>, options?: Listening) {
  // Without options the system picks a free port, as 0 asks; given ones replace it, while the host
  // stays the local one.
  const listening = JSON.stringify({ port: 0, hostname: "127.0.0.1", ...options });
  const script = `
    const { Server } = await import(${JSON.stringify(entry)});
    const { port } = await Server.listen(${listening});
    console.log(port);`;
  const child = spawn(process.execPath, ["--input-type=module", "-e", script], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The script prints the port only after `listen` has finished, so the address returned already
  // answers. A process that ends earlier rejects instead of leaving the test to wait; once the
  // port is known, a later exit changes nothing here.
  const port = await new Promise<string>((resolve, reject) => {
    child.stdout.once("data", (chunk) => resolve(String(chunk).trim()));
    child.once("exit", (code) => reject(new Error(`The server ended with ${code}`)));
  });
  return { baseUrl: `http://127.0.0.1:${port}`, kill: () => kill(child) };
}

async function kill(child: ChildProcess): Promise<void> {
  // A process that has ended sends no second "exit", and waiting for one would never finish.
  if (child.exitCode !== null || child.signalCode !== null) return;
  const gone = new Promise((resolve) => child.once("exit", resolve));
  // SIGKILL can't be caught, so the server gets no chance to store or close anything.
  child.kill("SIGKILL");
  await gone;
}
