import { createStore } from "solid-js/store";
import { keepEntered } from "../../../forms/keep-entered";
import { isSame } from "../../../foundation/values";
import { createUnsavedWork } from "../../../state/unsaved-work";
import { useServerSDK } from "../../../sync/bundles/contexts";
import type { CompanyReading } from "../../company-reads";

/** The settings lie beside the company's session, which has this for its own screens. */
export const createUnsavedSettings = ({ books }: CompanyReading, id: string) =>
  createUnsavedWork(id, {
    scope: useServerSDK().scope,
    directory: books()?.directory ?? "",
  });

/** What is typed for a new record. */
export function createNewFields<Fields extends object>(
  reading: CompanyReading,
  kind: string,
  empty: Fields,
) {
  const [fields, setFields] = createStore<Fields>({ ...empty });
  const isEntered = () => !isSame(fields, empty);
  keepEntered<Fields>(createUnsavedSettings(reading, `new:${kind}`), "settings", {
    left: () => (isEntered() ? { ...fields } : undefined),
    resume: setFields,
  });
  return [fields, setFields, isEntered] as const;
}
