import { createStore } from "solid-js/store";
import { usePlatform } from "../../foundation/platform/context";
import type { Platform } from "../../foundation/platform/platform";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";

const open = () =>
  persisted(
    Persist.global("tolvo.document-view", ["tolvo.document-view.v1"]),
    createStore({ pdfVisible: true, listVisible: false }),
  );
const choices = new WeakMap<Platform, ReturnType<typeof open>>();

/**
 * Whether pieces show their source beside their steps: one choice for all that are open, and one for lists
 * that the steps repeat line by line.
 */
export function useSourceChoice(isRepeated: () => boolean) {
  const platform = usePlatform();
  const known = choices.get(platform) ?? open();
  choices.set(platform, known);
  const [choice, choose] = known;
  const field = () => (isRepeated() ? "listVisible" : "pdfVisible");
  return {
    isShown: () => choice[field()],
    show: (isShown: boolean) => choose(field(), isShown),
  };
}
