import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Entry, openPromise } from "yauzl";
import type { Shell } from "../../platform/shell/shell";
import { writeDebugLogArchive } from "./archive";
import { initLogger, logFolders, logScoped } from "./logger";

const hour = 60 * 60 * 1000;

let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "tolvo-logs-"));
  vi.stubEnv("XDG_DATA_HOME", join(home, "data"));
  vi.spyOn(process.stdout, "write").mockReturnValue(true);
  vi.spyOn(process.stderr, "write").mockReturnValue(true);
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function writeAged(path: string, age: number, text = "x") {
  mkdirSync(join(path, ".."), { recursive: true });
  writeFileSync(path, text);
  const time = new Date(Date.now() - age);
  utimesSync(path, time, time);
}

const runLog = (name: string) => readFileSync(join(logFolders()?.currentRun ?? "", name), "utf8");

test("each run has a folder with a file for each scope; runs of last week go", () => {
  for (const [name, days] of [
    ["old", 9],
    ["recent", 6],
  ] as const) {
    const run = join(home, "logs", name);
    writeAged(join(run, "main.log"), 0);
    const time = new Date(Date.now() - days * 24 * hour);
    utimesSync(run, time, time);
  }
  const log = initLogger(home);
  log.info("app starting", { version: "1.0" });
  logScoped("page / one", "bonjour", undefined, "warn");

  expect(runLog("main.log")).toMatch(/^\[.+Z\] \[info\] app starting \{ version: '1.0' \}\n$/);
  expect(runLog("page___one.log")).toContain("[warn] bonjour\n");
  const runs = readdirSync(join(home, "logs"));
  expect(runs).toContain("recent");
  expect(runs).not.toContain("old");
});

test("a full log file makes room for a new one", () => {
  const log = initLogger(home);
  const line = "a".repeat(1024 * 1024);
  for (let count = 0; count < 6; count += 1) log.info(line);
  expect(runLog("main.log").length).toBeLessThan(3 * line.length);
  expect(runLog("main.old.log").length).toBeGreaterThan(3 * line.length);
});

test("the archive for support holds what happened in the last day", async () => {
  initLogger(home).info("bonjour");
  writeAged(join(home, "logs/old.log"), 25 * hour);
  writeAged(join(home, "data/ferrolin/log/server.log"), hour);
  writeAged(join(home, "crashes/pending/a.dmp"), hour);
  writeAged(join(home, "crashes/a.heapsnapshot"), hour);
  const showInFolder = vi.fn(async () => {});
  const shell = {
    app: {
      version: "1.0",
      packaged: false,
      folders: { downloads: join(home, "Downloads"), crashDumps: join(home, "crashes") },
    },
    system: { showInFolder },
  } as unknown as Shell;

  const path = await writeDebugLogArchive(shell, { name: "Tolvo", userData: home });
  const names: string[] = [];
  const zip = await openPromise(path);
  for await (const entry of zip.eachEntry()) names.push((entry as Entry).fileName);
  const run = readdirSync(join(home, "logs")).find((name) => name !== "old.log");
  expect(names).toEqual([
    "manifest.json",
    `desktop/${run}/main.log`,
    "server-1/server.log",
    "crashpad/pending/a.dmp",
  ]);
  expect(showInFolder).toHaveBeenCalledWith(path);
});

test("a terminal that was closed is written to no more", () => {
  const log = initLogger(home);
  process.stdout.emit("error", Object.assign(new Error("write EIO"), { code: "EIO" }));
  log.info("alone");
  expect(runLog("main.log")).toContain("alone");
  expect(process.stdout.write).not.toHaveBeenCalled();
});
