import { createSignal } from "solid-js";

/** Kept for the page: what one has opened stays so while the work changes, and when one comes back. */
const [openRows, setOpenRows] = createSignal<ReadonlySet<string>>(new Set());

export const isRowOpen = (key: string) => openRows().has(key);

export function toggleRow(key: string): void {
  setOpenRows((rows) => {
    const next = new Set(rows);
    if (!next.delete(key)) next.add(key);
    return next;
  });
}
