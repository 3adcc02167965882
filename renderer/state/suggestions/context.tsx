/*
 * Collects suggestions by source and offers the few most urgent of them. A source registers its
 * whole list under an id; the memo merges the lists again whenever one changes. The fiscal
 * component is such a source, fed by a window event.
 */
import { createMemo, onCleanup } from "solid-js";
import { createStore } from "solid-js/store";
import { todayIso } from "../../../platform/accounting/records/days";
import { listen } from "../../foundation/window-events";
import { createSimpleContext } from "../../kit/context";
import { deadlineToSuggestion, type Suggestion } from "./deadlines";

const OFFERED = 3;

/** Prompts that the company's situation suggests, from any number of sources. */
export const { provider: SuggestionsProvider, use: useSuggestions } = createSimpleContext({
  name: "TolvoSuggestions",
  gate: false,
  init: () => {
    const [sources, setSources] = createStore<Record<string, readonly Suggestion[] | undefined>>(
      {},
    );
    // `flatMap` makes a new array, so sorting leaves the store alone. Equal priorities keep the
    // order in which they were registered.
    const all = createMemo(() =>
      Object.values(sources)
        .flatMap((suggestions) => suggestions ?? [])
        .sort((a, b) => a.priority - b.priority)
        .slice(0, OFFERED),
    );
    return {
      all,
      // Replaces the list of this source and leaves the others as they are.
      register: (sourceId: string, suggestions: readonly Suggestion[]) =>
        setSources({ [sourceId]: suggestions }),
      unregister: (sourceId: string) => setSources({ [sourceId]: undefined }),
    };
  },
});

/** Draws nothing: offers to prepare the declarations whose time has come. */
export function TolvoFiscalSuggestions() {
  const { register, unregister } = useSuggestions();
  onCleanup(
    listen("tolvo-fiscal-deadlines", (rows) => {
      // Read at every event, so a window left open overnight goes by the new day.
      const today = todayIso();
      register(
        "fiscal",
        rows.flatMap((row) => deadlineToSuggestion(row, today) ?? []),
      );
    }),
  );
  // The provider can outlive this component, and its suggestions would stay on offer.
  onCleanup(() => unregister("fiscal"));
  return null;
}
