import { untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { usePlatform } from "../foundation/platform/context";
import { persisted, readPersisted } from "../foundation/storage/persisted";
import { Persist } from "../foundation/storage/targets";
import { useSDK } from "../sync/bundles/contexts";

type Texts = Readonly<Record<string, string | undefined>>;

const target = ({ scope, directory }: ReturnType<typeof useSDK>) =>
  Persist.serverWorkspace(scope, directory, "unsaved-pieces");

/** Parts whose save would change the entries of a piece. */
const CORRECTIONS = ["data", "operations", "qualification-immobilisation"];

/** Finds pieces with corrections that wait to be saved, in whichever tab or window they were typed. */
export function useUnsavedCorrections() {
  const sdk = useSDK();
  const platform = usePlatform();
  return async (pieces: readonly string[]): Promise<ReadonlySet<string>> => {
    const texts = await readPersisted<Texts>(target(sdk), {}, platform);
    return new Set(pieces.filter((id) => CORRECTIONS.some((part) => texts[`${id}:${part}`])));
  };
}

/** What was typed for a piece or a file and isn't kept yet, part by part; it survives the window. */
export function createUnsavedWork(id: string) {
  const sdk = useSDK();
  const platform = usePlatform();
  const [texts, setTexts, , ready] = persisted(
    target(sdk),
    createStore<Record<string, string | undefined>>({}),
  );
  return {
    ready,
    read<Work>(part: string): Work | undefined {
      const text = untrack(() => texts[`${id}:${part}`]);
      return text === undefined ? undefined : JSON.parse(text);
    },
    /** As all windows have left it by now. */
    async readAgain<Work>(part: string): Promise<Work | undefined> {
      const text = (await readPersisted<Texts>(target(sdk), {}, platform))[`${id}:${part}`];
      return text === undefined ? undefined : JSON.parse(text);
    },
    has: (part: string) => texts[`${id}:${part}`] !== undefined,
    /** Nothing, once it was saved or dropped. */
    write: (part: string, work: object | undefined) =>
      setTexts(`${id}:${part}`, work && JSON.stringify(work)),
  };
}

export type UnsavedWork = ReturnType<typeof createUnsavedWork>;
