import { plainText } from "../../kit/plain-text";

const matches = (query: string, texts: readonly (string | undefined)[]) =>
  texts.some((text) => text && plainText(text).includes(query));

function search<Item>(
  items: readonly Item[],
  query: string,
  textsOf: (item: Item) => readonly (string | undefined)[],
): readonly Item[] {
  const wanted = plainText(query.trim());
  return wanted ? items.filter((item) => matches(wanted, textsOf(item))) : items;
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
