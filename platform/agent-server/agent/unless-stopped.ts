/** Gives what the work gives, or, once the turn is stopped, what there is instead: else it ends. */
export async function unlessStopped<Value>(
  work: PromiseLike<Value>,
  signal: AbortSignal,
  instead: () => Promise<Value> = () => Promise.reject(signal.reason),
): Promise<Value> {
  let stop = () => {};
  const stopped = new Promise<Value>((resolve) => {
    stop = () => resolve(instead());
  });
  if (signal.aborted) stop();
  else signal.addEventListener("abort", stop, { once: true });
  try {
    return await Promise.race([work, stopped]);
  } finally {
    signal.removeEventListener("abort", stop);
  }
}
