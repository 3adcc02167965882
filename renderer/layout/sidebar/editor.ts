import { createSignal } from "solid-js";
import type { TreeEditor } from "../../kit/tree/rows";

/** One name of the sidebar is changed at a time. */
export function createNameEditor() {
  const [edited, setEdited] = createSignal<{ id: string; text: string; former: string }>();
  const close = () => setEdited(undefined);

  return {
    edited: () => edited()?.id,
    open: (id: string, text = "") => setEdited({ id, text, former: text }),
    /** The row's field while the row is the edited one; neither an empty name nor the former one changes anything. */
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
        onInput: (text) => setEdited({ ...current, text }),
        onSave() {
          const { text = "", former } = edited() ?? {};
          close();
          if (text.trim() && text !== former) onSave(text.trim());
        },
        onCancel: close,
      };
    },
  };
}

export type NameEditor = ReturnType<typeof createNameEditor>;
