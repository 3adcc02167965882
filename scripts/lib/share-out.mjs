import { fork } from "node:child_process";
import { join } from "node:path";
import { makeMemoryFolder } from "./memory-folder.mjs";
import { remove, root } from "./project.mjs";

/**
 * Does work in several processes: each task goes to the first one that has nothing to do.
 * @param {string} script relative to the project; it says with `takeTasks` what it does with them
 * @param {readonly unknown[]} tasks
 * @param {number} workers
 * @returns {Promise<{ results: any[], failures: string[] }>}
 */
export async function shareOut(script, tasks, workers) {
  const waiting = [...tasks];
  const folder = process.env.TMPDIR ? undefined : makeMemoryFolder();
  const env = { ...process.env, ...(folder && { TMPDIR: folder }) };
  /** @type {{ results: any[], failures: string[] }} */
  const found = { results: [], failures: [] };
  /** @type {unknown[]} */
  const lost = [];
  const work = () =>
    new Promise((resolve) => {
      const worker = fork(join(root, script), { env });
      /** @type {unknown} */
      let task;
      worker.on("message", (/** @type {any} */ { result, failure }) => {
        if (result !== undefined) found.results.push(result);
        if (failure) found.failures.push(failure);
        task = waiting.shift();
        if (task === undefined) worker.kill();
        else worker.send({ task });
      });
      worker.once("close", () => {
        if (task !== undefined) lost.push(task);
        resolve(undefined);
      });
    });
  await Promise.all(Array.from({ length: Math.min(workers, waiting.length) }, work));
  if (folder) remove(folder);
  // Its process ended, and with it those that it would have taken next.
  const notDone = [...lost, ...waiting].map((task) => `${JSON.stringify(task)}: its process ended`);
  return { ...found, failures: [...found.failures, ...notDone] };
}

/** @param {(task: any) => Promise<unknown>} perform */
export function takeTasks(perform) {
  // Whoever stops the work doesn't tell its processes.
  process.once("disconnect", () => process.exit());
  const tell = (/** @type {object} */ told) => process.send?.(told);
  process.on("message", async (/** @type {{ task: unknown }} */ { task }) => {
    try {
      tell({ result: await perform(task) });
    } catch (error) {
      tell({ failure: `${JSON.stringify(task)}: ${error}` });
    }
  });
  tell({});
}
