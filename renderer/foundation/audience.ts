import { getListener, onCleanup } from "solid-js";

/** Who shows what. A read that its last screen has left needn't follow every change of the books. */
export function createAudience() {
  const screens = new Map<string, number>();
  const count = (key: string, step: number) => screens.set(key, (screens.get(key) ?? 0) + step);

  return {
    /** For the accessor that screens read: whoever follows it counts until it ends. */
    join(key: string) {
      if (!getListener()) return;
      count(key, 1);
      onCleanup(() => count(key, -1));
    },
    hasLeft: (key: string) => screens.get(key) === 0,
  };
}
