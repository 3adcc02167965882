import { type ChildProcess, spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import type { UtilityOptions, UtilityProcess } from "./shell";
import "./parent-port";

/**
 * Runs in the new process before its script. Messages wait until the script listens, and a process
 * whose parent is gone ends too.
 */
const preparation = `
import { EventEmitter } from "node:events";
const port = new EventEmitter();
port.postMessage = (message) => process.send(message);
port.once("newListener", () => {
  process.on("message", (data) => port.emit("message", { data }));
});
process.on("disconnect", () => {
  process.once("exit", () => process.platform === "win32" || process.kill(-process.pid, "SIGKILL"));
  process.exit();
});
process.parentPort = port;
`;

interface Events {
  message: [unknown];
  output: ["stdout" | "stderr", string];
  error: [Error];
  exit: [number, string];
}

export function spawnUtilityProcess(script: string, options: UtilityOptions): UtilityProcess {
  const events = new EventEmitter<Events>();
  const child: ChildProcess = spawn(
    process.execPath,
    [
      `--title=${options.serviceName}`,
      "--import",
      `data:text/javascript,${encodeURIComponent(preparation)}`,
      script,
    ],
    {
      cwd: options.cwd,
      env: options.env,
      stdio: ["ignore", "pipe", "pipe", "ipc"],
      serialization: "advanced",
      // An interrupt typed into the terminal is for the application, which then stops its parts.
      detached: process.platform !== "win32",
      windowsHide: true,
    },
  );
  for (const name of ["stdout", "stderr"] as const) {
    child[name]?.setEncoding("utf8");
    child[name]?.on("data", (text: string) => events.emit("output", name, text));
  }
  /** With all that it started and that hangs: where it leads a group of its own, nothing else is in it. */
  const endGroup = () => {
    try {
      if (process.platform !== "win32" && child.pid) process.kill(-child.pid, "SIGKILL");
      else child.kill("SIGKILL");
    } catch {
      // All of it has ended.
    }
  };
  process.on("exit", endGroup);
  child.on("message", (message) => events.emit("message", message));
  child.on("error", (error) => {
    if (events.listenerCount("error") > 0) events.emit("error", error);
    // A program that never started sends no exit notice of its own.
    if (child.pid === undefined) events.emit("exit", 1, "launch-failed");
  });
  child.on("exit", (code, signal) => {
    process.off("exit", endGroup);
    endGroup();
    const reason = signal ? "killed" : code === 0 ? "clean-exit" : "abnormal-exit";
    events.emit("exit", code ?? 1, reason);
  });

  const subscribe =
    <Name extends keyof Events>(name: Name) =>
    (listener: (...args: Events[Name]) => void) => {
      events.on(name, listener as never);
      return () => {
        events.off(name, listener as never);
      };
    };
  return {
    post(message) {
      if (child.connected) child.send(message as object);
    },
    kill: endGroup,
    onMessage: subscribe("message"),
    onOutput: subscribe("output"),
    onError: subscribe("error"),
    onExit: subscribe("exit"),
  };
}
