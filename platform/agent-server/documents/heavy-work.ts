import type { ChildProcess } from "node:child_process";
import { startConfined } from "../../confined";
import { unreadable } from "../../unreadable.mjs";

export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array | Uint8ClampedArray;
}

/** Pages from the first to the last one, both counted from 1. */
export interface PageRange {
  readonly first: number;
  readonly last: number;
}

export interface PdfContent {
  /** How many pages the whole document has. */
  readonly total: number;
  /** Pictures are grey, and only of the first pages. Those of long receipts are long too. */
  readonly pages: readonly { readonly text: string; readonly image?: Pixels }[];
  /** What was typed into its form. */
  readonly fields: readonly { readonly name: string; readonly value: string }[];
}

export interface Results {
  readonly pdf: PdfContent;
  /** Names of the files within a PDF. */
  readonly attached: readonly string[];
  readonly heic: Pixels;
  readonly bmp: Pixels;
  /** Nothing for an archive that isn't a workbook. */
  readonly workbook: string | undefined;
}

type Reply = { result: unknown } | { error: string };

/** A process that has had nothing to do for so long gives back its memory. */
const idleFor = 30_000;
/** Honest files take a few seconds, and a fraction of this memory in megabytes. */
const longest = 60_000;
const mostMemory = 512;

let worker: ChildProcess | undefined;
let idle: NodeJS.Timeout | undefined;
let last: Promise<unknown> = Promise.resolve();

/** Runs a task of the worker beside the conversations; one at a time, since each may fill the memory. */
export function heavyWork<Task extends keyof Results>(
  task: Task,
  data: Uint8Array,
  pages?: PageRange,
): Promise<Results[Task]> {
  const work = last.then(() => run({ task, data, pages })) as Promise<Results[Task]>;
  last = work.catch(() => {});
  return work;
}

function run(request: { task: keyof Results; data: Uint8Array; pages?: PageRange | undefined }) {
  clearTimeout(idle);
  const child = worker ?? start();
  worker = child;
  keepWaiting(child, true);
  return new Promise<unknown>((resolve, reject) => {
    const limit = setTimeout(() => child.kill("SIGKILL"), longest);
    const onExit = () => {
      worker = undefined;
      clearTimeout(limit);
      reject(new Error(unreadable.tooLarge));
    };
    child.once("exit", onExit);
    child.once("message", (reply) => {
      clearTimeout(limit);
      child.off("exit", onExit);
      keepWaiting(child, false);
      idle = setTimeout(() => {
        // It takes a moment to end, in which it must get no more work.
        worker = undefined;
        child.kill();
      }, idleFor).unref();
      const answer = reply as Reply;
      if ("error" in answer) reject(new Error(answer.error));
      else resolve(answer.result);
    });
    child.send(request);
  });
}

function start(): ChildProcess {
  const child = startConfined(new URL("./worker.mjs", import.meta.url), mostMemory);
  // What it was asked last fails by its end.
  child.on("error", () => {});
  return child;
}

/** Idle, it doesn't keep the server from ending. */
function keepWaiting(child: ChildProcess, waits: boolean): void {
  const change = waits ? "ref" : "unref";
  child[change]();
  child.channel?.[change]();
}
