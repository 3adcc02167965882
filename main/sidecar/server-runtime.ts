/*
 * Finds the server's bundle among a few folders, imports it at run time and hands back its Server
 * export. The caller then starts it with listen and keeps the result to stop it.
 */
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

interface ServerRuntime {
  listen(options: {
    port: number;
    hostname: string;
    username: string;
    password: string;
    cors: string[];
  }): Promise<{ stop(): Promise<void> }>;
}

/** Loads the agent server that ships with the application. */
export async function loadServerRuntime(resources: string): Promise<ServerRuntime> {
  const here = dirname(fileURLToPath(import.meta.url));
  // The order is the preference: the given folder, then this module's own, then its parent. The
  // first that holds the file wins.
  const candidates = [resources, here, dirname(here)].map((folder) =>
    join(folder, "ferrolin-server", "index.mjs"),
  );
  const entry = candidates.find((path) => existsSync(path));
  if (!entry) {
    throw new Error(`Bundle ferrolin-server introuvable. Candidats: ${candidates.join(" | ")}`);
  }
  // import takes a URL: an absolute Windows path would have its drive letter read as a scheme.
  const module: { Server: ServerRuntime } = await import(pathToFileURL(entry).href);
  return module.Server;
}
