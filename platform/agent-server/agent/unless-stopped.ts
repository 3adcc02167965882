/** Gives what the work gives, or, once the turn is stopped, what there is instead. */
export async function unlessStopped<Value>(
  work: Promise<Value>,
  signal: AbortSignal,
  instead: () => Promise<Value>,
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
