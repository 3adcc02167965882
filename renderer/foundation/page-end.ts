/** A busy browser loses what a page says in its last moment; not every end has a moment before it. */
export function atPageEnd(listener: () => void) {
  for (const end of ["beforeunload", "pagehide"])
    globalThis.window?.addEventListener(end, listener);
}
