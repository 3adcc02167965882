/** In milliseconds. News of a series of changes come every 300. */
const QUICK = 200;
const CALM = 400;
const LONGEST_WAIT = 3_000;

/**
 * Does work again whenever it is asked to: once at a time, then it rests as long as the work took, but not
 * for hours where the computer slept meanwhile. What takes long waits until it isn't asked again for a
 * moment: of large books a series of changes is read once, at its end.
 */
export function createPace(work: () => Promise<unknown>) {
  let state: "idle" | "busy" | "stopped" = "idle";
  let waiting: (() => void)[] = [];
  let firstAsked = 0;
  let lastTook = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function run() {
    state = "busy";
    const served = waiting;
    waiting = [];
    const start = performance.now();
    await work().catch(() => {});
    for (const done of served) done();
    lastTook = performance.now() - start;
    setTimeout(
      () => {
        if (state === "stopped") return;
        state = "idle";
        if (waiting.length > 0) begin();
      },
      Math.min(lastTook, LONGEST_WAIT),
    );
  }

  function begin() {
    clearTimeout(timer);
    if (lastTook < QUICK) void run();
    else timer = setTimeout(run, Math.min(CALM, firstAsked + LONGEST_WAIT - performance.now()));
  }

  return {
    /** Resolves when work has ended that began after this. */
    ask(): Promise<void> {
      const served = new Promise<void>((done) => waiting.push(done));
      if (waiting.length === 1) firstAsked = performance.now();
      if (state === "idle") begin();
      return served;
    },
    stop() {
      state = "stopped";
      clearTimeout(timer);
      for (const done of waiting) done();
    },
  };
}
