/*
 * Narrows lists to the items whose texts hold the words of a query; the exported filters differ
 * just in the texts they hand to the shared search.
 */
import { findsWords, wordsText } from "../../kit/plain-text";

function search<Item>(
  items: readonly Item[],
  query: string,
  textsOf: (item: Item) => readonly (string | undefined)[],
): readonly Item[] {
  // A blank query gives back the same array, not a copy.
  if (!query.trim()) return items;
  const isFound = findsWords(query);
  // `join` turns an absent title or folder into an empty text, so it adds no word.
  return items.filter((item) => isFound(wordsText(textsOf(item).join(" "))));
}

export const filterArchivedSessions = <
  Item extends { readonly id: string; readonly title?: string },
>(
  sessions: readonly Item[],
  query: string,
) => search(sessions, query, ({ id, title }) => [title, id]);

interface FactoryItem {
  readonly factory: { readonly name: string; readonly title: string; readonly folder?: string };
}

export const filterFactoryRestoreItems = <Item extends FactoryItem>(
  items: readonly Item[],
  query: string,
) => search(items, query, ({ factory }) => [factory.title, factory.name, factory.folder]);
