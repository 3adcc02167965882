const LONGEST_WAIT_MS = 100;

/** Once the page had the chance to draw; a hidden page draws nothing and goes on all the same. */
export function afterPaint(): Promise<void> {
  return new Promise((done) => {
    const timer = setTimeout(done, LONGEST_WAIT_MS);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      setTimeout(done);
    });
  });
}
