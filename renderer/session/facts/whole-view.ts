/*
 * Loads a view by name and parameters and exposes its columns, kinds, rows and error as accessors.
 * The wanted view is reduced to a key, which both limits reloading and finds the stored answer.
 */
import { replaceEqualDeep } from "@tanstack/solid-query";
import { createEffect, createMemo } from "solid-js";
import { useDatabase } from "../../data/context";
import { viewKey } from "../../data/queries/views";
import type { Fields } from "../../foundation/values";

interface WantedView {
  readonly name: string;
  readonly params: Fields;
}

/** A view of the books with all its rows, read anew whenever they change. */
export function createWholeView(view: () => WantedView | undefined) {
  const database = useDatabase();
  // Compared by key, so a new object with the same name and parameters doesn't load again.
  const wanted = createMemo(view, undefined, {
    equals: (a, b) => keyOf(a) === keyOf(b),
  });
  createEffect(() => {
    const asked = wanted();
    if (asked) void database.loadView(asked.name, asked.params);
  });
  const data = () => {
    const key = keyOf(wanted());
    return key === undefined ? undefined : database.viewData(key);
  };
  const columns = () => data()?.columns ?? [];
  const rows = createMemo<readonly Fields[]>((before) => {
    const names = columns();
    const values = data()?.rows ?? [];
    // Pairs names with values by position: columns ["name", "debit"] and row ["A", 5] give { name:
    // "A", debit: 5 }.
    const records = values.map((row) => Object.fromEntries(names.map((name, i) => [name, row[i]])));
    // Keeps the former objects where the content is equal, so unchanged rows aren't redrawn.
    return replaceEqualDeep(before, records);
  }, []);
  return { columns, kinds: () => data()?.kinds ?? {}, rows, error: () => data()?.error };
}

const keyOf = (view: WantedView | undefined) => view && viewKey(view.name, view.params);
