import { type ChildProcess, fork } from "node:child_process";

/**
 * Runs a script that takes files from anywhere in a process of its own: one that fills its memory ends alone.
 * A thread would take the whole program with it on newer runtimes, whatever limit it has.
 */
export function startConfined(script: URL, megabytes: number): ChildProcess {
  return fork(script, {
    execArgv: [`--max-old-space-size=${megabytes}`],
    serialization: "advanced",
    // Its last words would be pages about the memory.
    stdio: ["ignore", "ignore", "ignore", "ipc"],
  });
}
