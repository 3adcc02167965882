import { createEffect, on, onCleanup } from "solid-js";
import type { Fields } from "../../foundation/values";
import { createUnsavedWork } from "../../state/unsaved-work";
import type { EntityEditor } from "./entity-editor";
import type { Entered } from "./held-values";

/** What was entered for a new record survives the window: the next form that begins alike goes on with it. */
export function keepNewRecord({ config, left, resume }: EntityEditor, proposed: Fields = {}) {
  const { ready, read, write } = createUnsavedWork(`new:${config.action ?? config.entityType}`);
  const beginning = JSON.stringify(proposed);
  createEffect(
    on(ready, (isReady) => {
      const before = isReady && read<Entered>(beginning);
      if (before) resume(before);
    }),
  );
  createEffect(() => ready() && write(beginning, left()));
  // Whoever closes the form, or has it saved, is done with it.
  onCleanup(() => write(beginning, undefined));
}
