import { createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";
import type { UnsavedWork } from "../state/unsaved-work";

interface KeptForm<Entered extends object> {
  /** All that `resume` needs to go on with what was entered, if there is any. */
  readonly left: () => Entered | undefined;
  readonly resume: (left: Entered) => void;
  /** What the books hold of a record that is there: once others have changed it, nothing is resumed. */
  readonly stored?: () => unknown;
}

/** What was entered in a form survives the window: the next one that begins alike goes on with it. */
export function keepEntered<Entered extends object>(
  { ready, read, write, claim }: UnsavedWork,
  beginning: string,
  { left, resume, stored }: KeptForm<Entered>,
) {
  const known = () => stored && JSON.stringify(stored());
  const [putBack, setPutBack] = createSignal<() => void>();
  let isClosed = false;
  // A form that is still open elsewhere goes on by itself: two would make the same record twice.
  void claim(beginning).then((release) => (isClosed ? release?.() : setPutBack(() => release)));
  const isOwn = createMemo(() => ready() && putBack() !== undefined);
  createEffect(
    on(isOwn, (isOwn) => {
      const before = isOwn && read<Entered & { readonly stored?: string }>(beginning);
      if (before && before.stored === known()) resume(before);
    }),
  );
  createEffect(() => {
    const entered = left();
    if (isOwn()) write(beginning, entered && { ...entered, stored: known() });
  });
  // Whoever closes the form, or has it saved, is done with it.
  onCleanup(() => {
    isClosed = true;
    if (isOwn()) write(beginning, undefined);
    putBack()?.();
  });
}
