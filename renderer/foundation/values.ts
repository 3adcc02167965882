export { groupBy } from "../../platform/accounting/records/group";
export { joined } from "../../platform/accounting/records/texts";
export { type Fields, isRecord, readJson, recordOf } from "../../platform/unknown";

/** What a field from outside holds, or the empty value of its kind. */
export const listOf = <Item = unknown>(value: unknown): readonly Item[] =>
  Array.isArray(value) ? value : [];
export const textOf = (value: unknown, fallback = "") => String(value ?? fallback);
export const numberOf = (value: unknown) => Number(value ?? 0);

/** For fields where an empty text says nothing. */
export const textOrNull = (value: unknown) => (value ? String(value) : null);

/** The fields that say something. */
export const filledFields = <Item extends object>(item: Item) =>
  Object.fromEntries(Object.entries(item).filter(([, value]) => value)) as Partial<Item>;

export const errorText = (error: unknown) =>
  error instanceof Error ? error.message : String(error);

/** A name with a capital letter; the rest stays as it was written. */
export const capitalise = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** Amounts keep the spaces that hold them together. */
export const onOneLine = (text: string) => text.replace(/[ \t\r\n]+/g, " ").trim();

/** For plain data whose fields come in one order. */
export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other);

type List<Item> = readonly Item[] | undefined;

/** Whether two lists hold equal items in one order; derived lists that do needn't be drawn again. */
export function sameList<Item>(
  a: List<Item>,
  b: List<Item>,
  isEqual: (a: Item, b: Item) => boolean = Object.is,
): boolean {
  if (!a || !b || a === b) return a === b;
  return a.length === b.length && a.every((item, index) => isEqual(item, b[index] as Item));
}
