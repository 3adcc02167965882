import { batch, createSignal, onCleanup } from "solid-js";
import { listen } from "../../foundation/window-events";

/**
 * What the books say, now and after each of their changes. The last value stays while a new one is
 * read, and when reading fails; an answer that comes after a later one's request is dropped.
 */
export function createBooksReading<Value>(read: () => Promise<Value | undefined>) {
  const [value, setValue] = createSignal<Value>();
  const [isLoading, setLoading] = createSignal(false);
  const [hasFailed, setFailed] = createSignal(false);
  let turn = 0;

  async function refresh(): Promise<void> {
    const own = ++turn;
    setLoading(true);
    const outcome = await read().then(
      (next) => ({ next, failed: false }),
      () => ({ next: undefined, failed: true }),
    );
    if (own !== turn) return;
    batch(() => {
      if (outcome.next !== undefined) setValue(() => outcome.next);
      setFailed(outcome.failed);
      setLoading(false);
    });
  }
  void refresh();
  onCleanup(listen("tolvo-db-changed", () => void refresh()));
  onCleanup(() => {
    turn = -1;
  });

  return { value, isLoading, hasFailed, refresh };
}
