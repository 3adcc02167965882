import type { VirtualItem } from "@tanstack/solid-virtual";

const REMEMBERED_SESSIONS = 16;

/** As measured when a session was left: it comes back without rows that grow under the reader. */
const sizes = new Map<string, VirtualItem[]>();

export const readRowSizes = (sessionKey: string) => sizes.get(sessionKey) ?? [];

export function writeRowSizes(sessionKey: string, measured: VirtualItem[]) {
  sizes.delete(sessionKey);
  sizes.set(sessionKey, measured);
  const [oldest] = sizes.keys();
  if (sizes.size > REMEMBERED_SESSIONS && oldest !== undefined) sizes.delete(oldest);
}
