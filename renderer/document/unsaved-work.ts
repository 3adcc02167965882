import { untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { persisted } from "../foundation/storage/persisted";
import { Persist } from "../foundation/storage/targets";
import { useSDK } from "../sync/bundles/contexts";

/** What was typed for a piece and isn't in the books yet, part by part; it survives the window. */
export function createUnsavedWork(docId: string) {
  const { scope, directory } = useSDK();
  const [texts, setTexts, , ready] = persisted(
    Persist.serverWorkspace(scope, directory, "unsaved-pieces"),
    createStore<Record<string, string | undefined>>({}),
  );
  return {
    ready,
    read<Work>(part: string): Work | undefined {
      const text = untrack(() => texts[`${docId}:${part}`]);
      return text === undefined ? undefined : JSON.parse(text);
    },
    /** Nothing, once it was saved or dropped. */
    write: (part: string, work: object | undefined) =>
      setTexts(`${docId}:${part}`, work && JSON.stringify(work)),
  };
}

export type UnsavedWork = ReturnType<typeof createUnsavedWork>;
