import { Worker } from "node:worker_threads";

export interface Pixels {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

/** Pages from the first to the last one, both counted from 1. */
export interface PageRange {
  readonly first: number;
  readonly last: number;
}

export interface PdfContent {
  /** How many pages the whole document has. */
  readonly total: number;
  /** Pictures are grey, and only of the first pages. */
  readonly pages: readonly { readonly text: string; readonly image?: Pixels }[];
  /** What was typed into its form. */
  readonly fields: readonly { readonly name: string; readonly value: string }[];
}

interface Results {
  readonly pdf: PdfContent;
  readonly heic: Pixels;
}

type Reply = { id: number } & ({ result: unknown } | { error: string });

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** A thread that has had nothing to do for so long gives back its memory. */
const idleFor = 30_000;

let worker: Worker | undefined;
let end: NodeJS.Timeout | undefined;
let calls = 0;
const waiting = new Map<number, Waiting>();

/** Runs a task of the worker beside the conversations. */
export function heavyWork<Task extends keyof Results>(
  task: Task,
  data: Uint8Array,
  pages?: PageRange,
): Promise<Results[Task]> {
  clearTimeout(end);
  worker ??= start();
  calls += 1;
  const id = calls;
  worker.ref();
  worker.postMessage({ id, task, data, pages });
  return new Promise<unknown>((resolve, reject) => {
    waiting.set(id, { resolve, reject });
  }) as Promise<Results[Task]>;
}

function start(): Worker {
  const started = new Worker(new URL("./worker.mjs", import.meta.url));
  started.on("message", ({ id, ...reply }: Reply) => {
    const call = waiting.get(id);
    waiting.delete(id);
    if ("error" in reply) call?.reject(new Error(reply.error));
    else call?.resolve(reply.result);
    if (waiting.size > 0) return;
    started.unref();
    end = setTimeout(() => {
      // It takes a moment to end, in which it must get no more work.
      worker = undefined;
      void started.terminate();
    }, idleFor).unref();
  });
  // A file that fills the memory ends the thread, and nothing else.
  started.on("error", () => {});
  started.on("exit", () => {
    if (worker !== started) return;
    worker = undefined;
    for (const { reject } of waiting.values()) reject(new Error("Ce fichier ne peut pas être lu."));
    waiting.clear();
  });
  return started;
}
