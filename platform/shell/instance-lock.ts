import { createHash } from "node:crypto";
import { closeSync, openSync, rmSync, statSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { join, relative } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { readJson } from "../unknown";

export interface InstanceLock {
  /** From now on a second start waits for this one's end, then takes its place. */
  retire(): void;
}

/** Longer than the longest orderly end of a running instance. */
const HANDOVER_LIMIT = 60_000;
const TAKEOVER_LIMIT = 5_000;

/**
 * Makes this process the only instance for a folder. Null when another one runs: that one has then
 * received `args`.
 */
export async function takeInstanceLock(
  folder: string,
  args: string[],
  onSecondStart: (args: string[]) => void,
): Promise<InstanceLock | null> {
  const address = lockAddress(folder);
  const deadline = Date.now() + HANDOVER_LIMIT;
  while (Date.now() < deadline) {
    const lock = await listen(address, onSecondStart);
    if (lock) return lock;
    const outcome = await handOver(address, args, deadline - Date.now());
    if (outcome === "taken") return null;
    if (outcome === "nobody") await removeStaleSocket(address);
  }
  return null;
}

function lockAddress(folder: string): string {
  if (process.platform === "win32") {
    const name = createHash("sha256").update(folder.toLowerCase()).digest("hex").slice(0, 32);
    return `\\\\.\\pipe\\tolvo-${name}`;
  }
  // Socket addresses are short: in a deep folder only the relative path may fit.
  const full = join(folder, "instance.sock");
  const near = relative(process.cwd(), full);
  return near.length < full.length ? near : full;
}

function listen(
  address: string,
  onSecondStart: (args: string[]) => void,
): Promise<InstanceLock | null> {
  let retired = false;
  const server: Server = createServer({ allowHalfOpen: true }, (socket) => {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("data", (chunk) => {
      text += chunk;
    });
    // Without an answer the other side waits until this process has ended.
    socket.on("end", () => {
      const args = retired ? null : parseArgs(text);
      if (!args) return;
      onSecondStart(args);
      socket.end("taken");
    });
    socket.on("error", () => {});
  });
  server.unref();
  return new Promise((resolve, reject) => {
    server.on("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(null);
      else reject(error);
    });
    server.listen(address, () => {
      process.on("exit", () => server.close());
      resolve({
        retire: () => {
          retired = true;
        },
      });
    });
  });
}

function parseArgs(text: string): string[] | null {
  const args = readJson(text);
  return Array.isArray(args) ? args.filter((arg) => typeof arg === "string") : null;
}

function handOver(
  address: string,
  args: string[],
  limit: number,
): Promise<"taken" | "ended" | "nobody"> {
  return new Promise((resolve) => {
    let connected = false;
    const socket = connect(address, () => {
      connected = true;
      socket.end(JSON.stringify(args));
    });
    socket.setTimeout(limit, () => socket.destroy());
    socket.on("data", () => resolve("taken"));
    socket.on("error", () => {});
    socket.on("close", () => resolve(connected ? "ended" : "nobody"));
  });
}

/** Two starts may find the same stale socket: only one may remove it, and only if it still is stale. */
async function removeStaleSocket(address: string): Promise<void> {
  if (process.platform === "win32") return;
  const turn = `${address}.takeover`;
  try {
    closeSync(openSync(turn, "wx"));
  } catch {
    const age = Date.now() - (statSync(turn, { throwIfNoEntry: false })?.mtimeMs ?? Date.now());
    if (age > TAKEOVER_LIMIT) rmSync(turn, { force: true });
    await pause(50);
    return;
  }
  try {
    if (await isStale(address)) rmSync(address, { force: true });
  } finally {
    rmSync(turn, { force: true });
  }
}

function isStale(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      socket.destroy();
      resolve(false);
    });
    socket.on("error", () => resolve(true));
  });
}
