import { createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";
import type { Fields } from "../../foundation/values";
import { createUnsavedWork } from "../../state/unsaved-work";
import type { EntityEditor } from "./entity-editor";
import type { Entered } from "./held-values";

/** What was entered for a new record survives the window: the next form that begins alike goes on with it. */
export function keepNewRecord({ config, left, resume }: EntityEditor, proposed: Fields = {}) {
  const { ready, read, write, claim } = createUnsavedWork(
    `new:${config.action ?? config.entityType}`,
  );
  const beginning = JSON.stringify(proposed);
  const [putBack, setPutBack] = createSignal<() => void>();
  let isClosed = false;
  // A form that is still open elsewhere goes on by itself: two would make the same record twice.
  void claim(beginning).then((release) => (isClosed ? release?.() : setPutBack(() => release)));
  const isOwn = createMemo(() => ready() && putBack() !== undefined);
  createEffect(
    on(isOwn, (isOwn) => {
      const before = isOwn && read<Entered>(beginning);
      if (before) resume(before);
    }),
  );
  createEffect(() => isOwn() && write(beginning, left()));
  // Whoever closes the form, or has it saved, is done with it.
  onCleanup(() => {
    isClosed = true;
    if (isOwn()) write(beginning, undefined);
    putBack()?.();
  });
}
