import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserCommand } from "vitest/node";
import { freePort } from "../../../scripts/lib/running.mjs";

interface Running {
  readonly home: string;
  readonly port: number;
  readonly origin: string;
  process: ChildProcess;
}

/** By test file: several of them run at once. */
const running = new Map<string | undefined, Running>();

async function start({ home, port, origin }: Omit<Running, "process">): Promise<ChildProcess> {
  const program = join(process.cwd(), "renderer/sync/testing/server-program.mjs");
  const server = join(process.cwd(), "out/resources/ferrolin-server/index.mjs");
  const child = spawn(process.execPath, [program, server, String(port), origin], {
    stdio: ["ignore", "pipe", "inherit"],
    env: {
      PATH: process.env.PATH,
      XDG_DATA_HOME: join(home, "data"),
      XDG_CONFIG_HOME: join(home, "config"),
      XDG_STATE_HOME: join(home, "state"),
      FERROLIN_CONFIG_DIR: join(process.cwd(), "resources/ferrolin-config"),
      FERROLIN_TEST_PROVIDER: join(home, "answers.json"),
      VOR_EVOVUZ_BIN: join(process.cwd(), "platform/agent-server/testing/tool-server.mjs"),
    },
  });
  await once(child.stdout, "data");
  return child;
}

async function kill(child: ChildProcess) {
  if (child.exitCode !== null) return;
  child.kill("SIGKILL");
  await once(child, "exit");
}

/** Starts the built agent server for a page under test. */
export const startAgentServer: BrowserCommand<[origin: string]> = async ({ testPath }, origin) => {
  const home = mkdtempSync(join(tmpdir(), "sync-test-"));
  const directory = join(home, "société");
  mkdirSync(directory);
  writeFileSync(join(home, "answers.json"), '{"answers":[]}');
  const place = { home, origin, port: await freePort() };
  running.set(testPath, { ...place, process: await start(place) });
  return { url: `http://127.0.0.1:${place.port}`, password: "secret", directory };
};

/** What the model will answer to the next prompts. */
export const answerPrompts: BrowserCommand<[answers: unknown[]]> = ({ testPath }, answers) => {
  const server = running.get(testPath);
  if (server) writeFileSync(join(server.home, "answers.json"), JSON.stringify({ answers }));
};

export const killAgentServer: BrowserCommand<[]> = async ({ testPath }) => {
  const server = running.get(testPath);
  if (server) await kill(server.process);
};

/** Starts a killed server again, on the same port and data. */
export const reviveAgentServer: BrowserCommand<[]> = async ({ testPath }) => {
  const server = running.get(testPath);
  if (server) server.process = await start(server);
};

export const stopAgentServer: BrowserCommand<[]> = async ({ testPath }) => {
  const server = running.get(testPath);
  if (!server) return;
  await kill(server.process);
  rmSync(server.home, { recursive: true, force: true });
  running.delete(testPath);
};
