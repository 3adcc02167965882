declare global {
  interface Window {
    waitAsUsual(): void;
  }
}

/** Runs in a page that waits in vain: from now on it gives up ten times as soon. */
export function waitLess() {
  const { setTimeout } = window;
  const quick = (act: TimerHandler, time = 0, ...values: unknown[]) =>
    setTimeout(act, time / 10, ...values);
  const waitAsUsual = () => void Object.assign(window, { setTimeout });
  Object.assign(window, { setTimeout: quick, waitAsUsual });
}
