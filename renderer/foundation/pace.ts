/**
 * Does work again whenever it is asked to: once at a time, then it rests as long as the work took. So
 * large books are read half of the time at most while they change.
 */
export function createPace(work: () => Promise<unknown>) {
  let state: "idle" | "busy" | "stopped" = "idle";
  let waiting: (() => void)[] = [];

  async function run() {
    state = "busy";
    const served = waiting;
    waiting = [];
    const start = performance.now();
    await work().catch(() => {});
    for (const done of served) done();
    setTimeout(() => {
      if (state === "stopped") return;
      state = "idle";
      if (waiting.length > 0) void run();
    }, performance.now() - start);
  }
  return {
    /** Resolves when work has ended that began after this. */
    ask(): Promise<void> {
      const served = new Promise<void>((done) => waiting.push(done));
      if (state === "idle") void run();
      return served;
    },
    stop() {
      state = "stopped";
      for (const done of waiting) done();
    },
  };
}
