import { createSignal } from "solid-js";
import type { TreeEditor } from "../../kit/tree/rows";

/** One name of the sidebar is changed at a time. */
export function createNameEditor() {
  const [edited, setEdited] = createSignal<{ id: string; text: string }>();
  const close = () => setEdited(undefined);

  return {
    edited: () => edited()?.id,
    open: (id: string, text = "") => setEdited({ id, text }),
    /** The row's field while the row is the edited one; an empty name changes nothing. */
    fieldOf(
      id: string,
      onSave: (text: string) => void,
      placeholder?: string,
    ): TreeEditor | undefined {
      const current = edited();
      if (current?.id !== id) return undefined;
      return {
        value: current.text,
        placeholder,
        onInput: (text) => setEdited({ id, text }),
        onSave() {
          const text = edited()?.text.trim();
          close();
          if (text) onSave(text);
        },
        onCancel: close,
      };
    },
  };
}

export type NameEditor = ReturnType<typeof createNameEditor>;
