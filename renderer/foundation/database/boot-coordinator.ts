/**
 * Boots one company at a time: a request for the company being booted joins that boot,
 * any other waits for it to end.
 */
export function createTolvoBootCoordinator<Rest extends unknown[]>(
  run: (siren: string, ...rest: Rest) => Promise<void>,
) {
  let running: { siren: string; boot: Promise<void> } | undefined;

  return async function boot(siren: string, ...rest: Rest): Promise<void> {
    while (running && running.siren !== siren) {
      await running.boot.catch(() => {});
    }
    if (running) return running.boot;
    const current = { siren, boot: run(siren, ...rest) };
    running = current;
    try {
      await current.boot;
    } finally {
      if (running === current) running = undefined;
    }
  };
}
