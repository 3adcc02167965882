import { closeSync, fstatSync, mkdirSync, openSync, renameSync, writeSync } from "node:fs";
import { join } from "node:path";
import { inspect } from "node:util";
import { pruneOldLogs } from "./prune";

type LogLevel = "info" | "warn" | "error";
type LogData = Readonly<Record<string, unknown>>;

export interface Logger {
  info(message: string, data?: LogData): void;
  warn(message: string, data?: LogData): void;
  error(message: string, data?: LogData): void;
}

interface LogFolders {
  /** Holds one folder for each run. */
  readonly root: string;
  readonly currentRun: string;
}

const maxFileSize = 5 * 1024 * 1024;

let folders: LogFolders | undefined;
let consoleOpen = true;
const files = new Map<string, { descriptor: number; size: number }>();

/** The main log. What is written before `initLogger` is lost. */
export const log: Logger = scopedLogger("main");

/** Starts the log of this run in the per-user application folder. */
export function initLogger(userData: string): Logger {
  const root = join(userData, "logs");
  folders = { root, currentRun: join(root, runStamp(new Date())) };
  closeFiles();
  mkdirSync(folders.currentRun, { recursive: true });
  // The console's reader, or its terminal, may go away; the log files then go on alone. An error
  // raised while it still counts as open would be logged to it, and fail again without end.
  for (const stream of [process.stdout, process.stderr]) {
    stream.on("error", (error: NodeJS.ErrnoException) => {
      consoleOpen = false;
      if (error.code !== "EPIPE" && error.code !== "EIO") throw error;
    });
  }
  pruneOldLogs(root);
  return log;
}

export function logFolders(): LogFolders | undefined {
  return folders;
}

export function scopedLogger(scope: string): Logger {
  return {
    info: (message, data) => logScoped(scope, message, data, "info"),
    warn: (message, data) => logScoped(scope, message, data, "warn"),
    error: (message, data) => logScoped(scope, message, data, "error"),
  };
}

export function logScoped(
  scope: string,
  message: string,
  data?: LogData,
  level: LogLevel = "info",
): void {
  if (!folders) return;
  const details = data
    ? ` ${inspect(data, { depth: 6, breakLength: Number.POSITIVE_INFINITY })}`
    : "";
  const time = new Date().toISOString();
  writeLine(folders.currentRun, scope, `[${time}] [${level}] ${message}${details}\n`);
  if (!consoleOpen) return;
  const console = level === "info" ? process.stdout : process.stderr;
  console.write(`${time.slice(11, 19)} ${scope}: ${message}${details}\n`);
}

/** The time as `20261222T182544`, in UTC. */
export function runStamp(time: Date): string {
  return time
    .toISOString()
    .replace(/[-:]/g, "")
    .replace(/\.\d+Z$/, "");
}

/** Written at once, so that the last lines before a crash are there to read. */
function writeLine(folder: string, scope: string, line: string): void {
  const path = join(folder, `${scope.replace(/[^\w.-]/g, "_") || "main"}.log`);
  const bytes = Buffer.from(line);
  try {
    let file = files.get(path);
    if (file && file.size + bytes.length > maxFileSize) {
      closeSync(file.descriptor);
      renameSync(path, path.replace(/\.log$/, ".old.log"));
      file = undefined;
    }
    if (!file) {
      const descriptor = openSync(path, "a");
      file = { descriptor, size: fstatSync(descriptor).size };
      files.set(path, file);
    }
    file.size += writeSync(file.descriptor, bytes);
  } catch {
    // A full disk or a removed folder must not stop what was being logged.
    files.delete(path);
  }
}

function closeFiles(): void {
  for (const { descriptor } of files.values()) closeSync(descriptor);
  files.clear();
}
