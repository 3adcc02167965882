import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { PostgresTools, platformKey, postgresVersion } from "../companies/postgres/tools";

/**
 * Loads what a machine may refuse, such as programs made for a newer system. A version that was downloaded
 * shows so that it can run here before it gets its try.
 */
export async function checkVersion(programFolder: string): Promise<void> {
  const resources = join(programFolder, "../resources");
  const postgres = new PostgresTools([join(resources, "postgres", platformKey(), postgresVersion)]);
  await Promise.all([
    import(pathToFileURL(join(resources, "ferrolin-server/index.mjs")).href),
    import("sharp"),
    import("@parcel/watcher"),
    postgres.run("initdb", ["--version"]),
    postgres.run("pg_dump", ["--version"]),
  ]);
}
