import { WorkerPoolManager } from "@pierre/diffs/worker";
import HighlightWorker from "@pierre/diffs/worker/worker.js?worker";
import { HIGHLIGHTER } from "../highlighting/highlighter";
import { CODE_THEME } from "../highlighting/theme";

/** Where changed words are marked inside of lines: only side by side. */
export type DiffStyle = "unified" | "split";

const MAX_LINE_LENGTH = 1000;
/** A busy machine may take its time: without workers the page would have to colour code itself. */
const START_MS = 60_000;

const pools = new Map<DiffStyle, WorkerPoolManager>();

function createPool(style: DiffStyle): WorkerPoolManager {
  const pool = new WorkerPoolManager(
    {
      workerFactory: () => new HighlightWorker(),
      poolSize: 2,
      workerInitializationTimeout: START_MS,
    },
    {
      theme: CODE_THEME,
      preferredHighlighter: HIGHLIGHTER,
      lineDiffType: style === "split" ? "word-alt" : "none",
      preferredDiffLib: "@pierre/patches",
      maxLineDiffLength: MAX_LINE_LENGTH,
      tokenizeMaxLineLength: MAX_LINE_LENGTH,
    },
  );
  // Until it is ready, lines stand there without colours; if it fails, the page colours them.
  pool.initialize().catch((error) => console.warn("Code is coloured without workers", error));
  return pool;
}

/** The workers that colour code: two for diffs side by side, two for everything else. */
export function getWorkerPool(style: DiffStyle): WorkerPoolManager {
  const pool = pools.get(style) ?? createPool(style);
  pools.set(style, pool);
  return pool;
}
