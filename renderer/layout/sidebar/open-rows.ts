import { createSignal } from "solid-js";

/** Which sections and folders the user has opened; a search shows all of them open meanwhile. */
export function createOpenRows(query: () => string) {
  const [open, setOpen] = createSignal<ReadonlySet<string>>(new Set());
  return {
    isOpen: (key: string) => query() !== "" || open().has(key),
    toggle: (key: string) =>
      setOpen((keys) => {
        const next = new Set(keys);
        if (!next.delete(key)) next.add(key);
        return next;
      }),
    open: (key: string) => setOpen((keys) => new Set(keys).add(key)),
  };
}

export type OpenRows = ReturnType<typeof createOpenRows>;
