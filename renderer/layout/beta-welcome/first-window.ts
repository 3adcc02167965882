/**
 * Whether the application has just started with this window. As long as any window is open, one of them holds
 * the lock: the first, or one that waited for it.
 */
export function isFirstWindow(locks = navigator.locks): Promise<boolean> {
  const name = "first window";
  const hold = () => new Promise<never>(() => {});
  return new Promise((tell) => {
    const claim = async (lock: Lock | null) => {
      tell(lock !== null);
      if (lock) await hold();
    };
    void locks.request(name, { ifAvailable: true }, claim).then(() => locks.request(name, hold));
  });
}
