import {
  createReadStream,
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  statSync,
} from "node:fs";
import { join, relative, sep } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";
import type { Shell } from "../../platform/shell/shell";
import { agentDataHome } from "../agent-server/data-home";
import type { Application } from "../application";
import { log, logFolders, runStamp } from "./logger";

const day = 24 * 60 * 60 * 1000;
const largestFile = 50 * 1024 * 1024;

interface LogFile {
  readonly name: string;
  readonly path: string;
}

type LogOwner = Pick<Application, "name" | "userData">;

/** Gathers the recent logs in one archive that the user can hand to support; answers its path. */
export async function writeDebugLogArchive(
  { app, system }: Pick<Shell, "app" | "system">,
  owner: LogOwner,
): Promise<string> {
  const { downloads, crashDumps } = app.folders;
  const output = join(downloads, `ferrolin-debug-${runStamp(new Date())}.zip`);
  log.info("exporting debug logs", { output });

  const files = [
    ...collectLogFiles(logFolders()?.root ?? join(owner.userData, "logs"), "desktop"),
    ...serverLogFolders(owner.userData).flatMap((folder, index) =>
      collectLogFiles(folder, `server-${index + 1}`),
    ),
    ...collectLogFiles(crashDumps, "crashpad"),
  ];
  const zip = new ZipFile();
  zip.on("error", (error) => (zip.outputStream as Readable).destroy(error));
  const manifest = JSON.stringify(debugManifest(app, owner), null, 2);
  zip.addBuffer(Buffer.from(manifest), "manifest.json");
  for (const { name, path } of files) {
    // As a stream: a log may grow while it is being read.
    zip.addReadStreamLazy(name, {}, (open) => open(null, createReadStream(path)));
  }
  zip.end();

  mkdirSync(downloads, { recursive: true });
  await pipeline(zip.outputStream, createWriteStream(output));
  system.showInFolder(output).catch(() => {});
  return output;
}

/** The recent files below a folder; the prefix names their place in the archive. */
function collectLogFiles(root: string, prefix: string): LogFile[] {
  const now = Date.now();
  if (!existsSync(root)) return [];
  return readdirSync(root, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !entry.name.endsWith(".heapsnapshot"))
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => {
      const stat = statSync(path, { throwIfNoEntry: false });
      return stat && now - stat.mtimeMs <= day && stat.size <= largestFile;
    })
    .map((path) => ({ name: [prefix, ...relative(root, path).split(sep)].join("/"), path }));
}

function serverLogFolders(userData: string): string[] {
  return [...new Set([agentDataHome(), userData].map((home) => join(home, "ferrolin", "log")))];
}

function debugManifest(app: Shell["app"], { name, userData }: LogOwner) {
  const folders = logFolders();
  return {
    generated: new Date().toISOString(),
    version: app.version,
    name,
    packaged: app.packaged,
    platform: process.platform,
    arch: process.arch,
    versions: process.versions,
    uptime: process.uptime(),
    userData,
    logs: folders?.root,
    currentRun: folders?.currentRun,
    crashDumps: app.folders.crashDumps,
    serverLogs: serverLogFolders(userData),
  };
}
