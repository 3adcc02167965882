import { type Fields, isSame } from "../../foundation/values";

/** What a save has to send: changed fields whole, those that are gone as null; nothing when all is as it was. */
export function buildChangedTopLevelPatch(current: Fields, initial: Fields): Fields | undefined {
  const patch = Object.fromEntries([
    ...Object.entries(current).filter(([key, value]) => !isSame(value, initial[key])),
    ...Object.keys(initial)
      .filter((key) => !Object.hasOwn(current, key))
      .map((key) => [key, null]),
  ]);
  return Object.keys(patch).length > 0 ? patch : undefined;
}
