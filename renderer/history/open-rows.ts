import { createSignal } from "solid-js";

/** Kept for the page: what one has opened stays so while the work changes, and when one comes back. */
const [openRows, setOpenRows] = createSignal<ReadonlySet<string>>(new Set());

/** Under any of its names: what is left of an opened group is open too. */
export const isRowOpen = (...names: readonly string[]) =>
  names.some((name) => openRows().has(name));

export function toggleRow(...names: readonly [string, ...string[]]): void {
  const wasOpen = isRowOpen(...names);
  setOpenRows((rows) => {
    const next = new Set(rows);
    for (const name of names) next.delete(name);
    if (!wasOpen) next.add(names[0]);
    return next;
  });
}
