import { createDeferred, createEffect, on, onCleanup } from "solid-js";
import { createUnsavedText } from "../../state/unsaved-work";
import type { TypedText, ViewDesk } from "./view-desk";

/** What one typed in a view's code comes back with its tab, also in another window. */
export function keepUnsavedCode({ place: { path }, typed, takeUp }: ViewDesk) {
  const { ready, read, write } = createUnsavedText(path);
  const keep = () => ready() && write("code", typed());
  createEffect(on(ready, (isReady) => isReady && takeUp(read<TypedText>("code"))));
  // Reports may be large: they are written while nobody types.
  createEffect(on(createDeferred(typed, { timeoutMs: 300 }), keep, { defer: true }));
  onCleanup(keep);
}
