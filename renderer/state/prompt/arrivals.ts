import { createSignal } from "solid-js";

/** What is still on its way into a prompt; sending waits for it. */
export function createArrivals() {
  const [underway, setUnderway] = createSignal<readonly Promise<void>[]>([]);
  return {
    any: () => underway().length > 0,
    add(arrival: Promise<void>) {
      setUnderway((all) => [...all, arrival]);
      return arrival.finally(() => setUnderway((all) => all.filter((other) => other !== arrival)));
    },
    async done() {
      while (underway().length > 0) await Promise.allSettled(underway());
    },
  };
}
