/*
 * Gives browser tests commands that run in Node and control a real agent server process. Starting
 * one creates a temporary home, picks a port and builds the program, then keeps them in a map
 * under the path of the test file, where the other commands look them up. Killing leaves that
 * entry in place so that reviving can use it, while stopping deletes it. Starting comes first:
 * without an entry the others do nothing.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserCommand } from "vitest/node";
import { buildServer } from "../../../platform/agent-server/testing/server-process.ts";
import { freePort } from "../../../scripts/lib/running.mjs";

interface Running {
  readonly home: string;
  readonly port: number;
  readonly program: Awaited<ReturnType<typeof buildServer>>;
  readonly origin: string;
  process: Awaited<ReturnType<typeof start>>;
}

/** By test file: several of them run at once. */
const running = new Map<string | undefined, Running>();

/**
 * The XDG directories derive from `home`, so a second start with the same record finds the same
 * data. The config and tool paths hang on the working directory, which must hold `resources` and
 * `platform`.
 */
const start = ({ home, port, program, origin }: Omit<Running, "process">) =>
  program.start(
    {
      PATH: process.env.PATH ?? "",
      XDG_DATA_HOME: join(home, "data"),
      XDG_CONFIG_HOME: join(home, "config"),
      XDG_STATE_HOME: join(home, "state"),
      FERROLIN_CONFIG_DIR: join(process.cwd(), "resources/ferrolin-config"),
      FERROLIN_TEST_PROVIDER: join(home, "answers.json"),
      VOR_EVOVUZ_BIN: join(process.cwd(), "platform/agent-server/testing/tool-server.mjs"),
    },
    { port, username: "ferrolin", password: "secret", cors: [origin] },
  );

/** Starts an agent server for a page under test. */
export const startAgentServer: BrowserCommand<[origin: string]> = async ({ testPath }, origin) => {
  const home = mkdtempSync(join(tmpdir(), "sync-test-"));
  // The accent puts a path beyond ASCII through the whole chain.
  const directory = join(home, "société");
  mkdirSync(directory);
  writeFileSync(join(home, "answers.json"), '{"answers":[]}');
  const place = { home, origin, port: await freePort(), program: await buildServer() };
  const server = await start(place);
  running.set(testPath, { ...place, process: server });
  return { url: server.baseUrl, password: "secret", directory };
};

/** What the model will answer to the next prompts. */
export const answerPrompts: BrowserCommand<[answers: unknown[]]> = ({ testPath }, answers) => {
  const server = running.get(testPath);
  if (server) writeFileSync(join(server.home, "answers.json"), JSON.stringify({ answers }));
};

export const killAgentServer: BrowserCommand<[]> = async ({ testPath }) => {
  // The entry keeps the dead process until a revival replaces it.
  await running.get(testPath)?.process.kill();
};

/** Starts a killed server again, on the same port and data. */
export const reviveAgentServer: BrowserCommand<[]> = async ({ testPath }) => {
  const server = running.get(testPath);
  if (server) server.process = await start(server);
};

export const stopAgentServer: BrowserCommand<[]> = async ({ testPath }) => {
  const server = running.get(testPath);
  if (!server) return;
  // The process goes first, since it runs from the program and the home that are deleted next.
  await server.process.kill();
  server.program.remove();
  rmSync(server.home, { recursive: true, force: true });
  running.delete(testPath);
};
