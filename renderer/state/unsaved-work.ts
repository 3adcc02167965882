import { untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { persisted } from "../foundation/storage/persisted";
import { Persist } from "../foundation/storage/targets";
import { useSDK } from "../sync/bundles/contexts";

/** What was typed for a piece or a file and isn't kept yet, part by part; it survives the window. */
export function createUnsavedWork(id: string) {
  const { scope, directory } = useSDK();
  const [texts, setTexts, , ready] = persisted(
    Persist.serverWorkspace(scope, directory, "unsaved-pieces"),
    createStore<Record<string, string | undefined>>({}),
  );
  return {
    ready,
    read<Work>(part: string): Work | undefined {
      const text = untrack(() => texts[`${id}:${part}`]);
      return text === undefined ? undefined : JSON.parse(text);
    },
    has: (part: string) => texts[`${id}:${part}`] !== undefined,
    /** Nothing, once it was saved or dropped. */
    write: (part: string, work: object | undefined) =>
      setTexts(`${id}:${part}`, work && JSON.stringify(work)),
  };
}

export type UnsavedWork = ReturnType<typeof createUnsavedWork>;
