import { type Accessor, createContext, createEffect, createSignal, on, useContext } from "solid-js";
import type { CompanyBooks } from "../../company-books";

type Shown = { readonly kind: "list" | "new" } | { readonly kind: "record"; readonly id: string };

/** Grows with each press on a tab of the settings, also on the one that is open. */
export const TabPresses = createContext<Accessor<number>>(() => 0);

/** Whether the settings were opened for a new record, until another tab is chosen. */
export const BeginsNew = createContext<() => boolean>(() => false);

/** The day for which the settings were opened, until another tab is chosen: a piece couldn't be booked on it. */
export const ClosedDay = createContext<() => string | undefined>(() => undefined);

export type Part = ReturnType<typeof createPart>;

/** What a tab shows of its list: all of it, the form of a new record, or one of the records. */
export function createPart(books: CompanyBooks) {
  const [shown, setShown] = createSignal<Shown>({ kind: useContext(BeginsNew)() ? "new" : "list" });
  const showList = () => setShown({ kind: "list" });
  // What was begun for one company isn't for the next.
  createEffect(on([books, useContext(TabPresses)], showList, { defer: true }));
  return {
    isNew: () => shown().kind === "new",
    /** The id of the record on show. */
    id() {
      const now = shown();
      return now.kind === "record" ? now.id : undefined;
    },
    showList,
    showNew: () => setShown({ kind: "new" }),
    show: (id: string) => setShown({ kind: "record", id }),
  };
}
