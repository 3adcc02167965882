import { untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { usePlatform } from "../foundation/platform/context";
import { persisted, readPersisted } from "../foundation/storage/persisted";
import { Persist, type PersistTarget } from "../foundation/storage/targets";
import { claim } from "../foundation/window-claim";
import { useSDK } from "../sync/bundles/contexts";
import { companyTarget, textKey } from "./company-storage";

type Texts = Readonly<Record<string, string | undefined>>;

type Folder = Pick<ReturnType<typeof useSDK>, "scope" | "directory">;

const ofFiles = ({ scope, directory }: Folder) =>
  Persist.serverWorkspace(scope, directory, "unsaved-pieces");
const ofBooks = (folder: Folder) => companyTarget(folder.scope, folder.directory, ofFiles(folder));

/** Parts whose save would change the entries of a piece. */
const CORRECTIONS = ["data", "operations", "qualification-immobilisation"];

/** Finds pieces with corrections that wait to be saved, in whichever tab or window they were typed. */
export function useUnsavedCorrections() {
  const sdk = useSDK();
  const platform = usePlatform();
  return async (pieces: readonly string[]): Promise<ReadonlySet<string>> => {
    const texts = await readPersisted<Texts>(ofBooks(sdk), {}, platform);
    return new Set(pieces.filter((id) => CORRECTIONS.some((part) => texts[`${id}:${part}`])));
  };
}

/** What was typed for a piece or a record and isn't kept yet. */
export const createUnsavedWork = (id: string, folder: Folder = useSDK()) =>
  createUnsaved(ofBooks(folder), id);

/** The same for a file, which each workspace has for itself. */
export const createUnsavedText = (path: string) => createUnsaved(ofFiles(useSDK()), path);

/** The same for a company that isn't there yet. */
export const createUnsavedCompany = () => createUnsaved(Persist.global("unsaved-company"), "new");

/** Part by part; it survives the window. */
function createUnsaved(target: PersistTarget, id: string) {
  const platform = usePlatform();
  const [texts, setTexts, , ready] = persisted(
    target,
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
      const text = (await readPersisted<Texts>(target, {}, platform))[`${id}:${part}`];
      return text === undefined ? undefined : JSON.parse(text);
    },
    has: (part: string) => texts[`${id}:${part}`] !== undefined,
    /** Other windows leave it alone until it is put back. */
    claim: (part: string) => claim(`${textKey(target)}\n${id}:${part}`),
    /** Nothing, once it was saved or dropped. */
    write: (part: string, work: object | undefined) =>
      setTexts(`${id}:${part}`, work && JSON.stringify(work)),
  };
}

export type UnsavedWork = ReturnType<typeof createUnsavedWork>;
