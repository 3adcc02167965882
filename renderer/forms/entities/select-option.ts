/*
 * Finds the option that a stored value stands for: by exact value, then exact label, then a key
 * that ignores spacing and punctuation.
 */
import { plainText } from "../../kit/plain-text";
import type { SelectOption } from "./entity-config";

const looseKey = (text: string) =>
  plainText(text)
    .replaceAll("œ", "oe")
    .replaceAll("æ", "ae")
    .replaceAll("&", " et ")
    .replace(/['’]/g, "")
    .replace(/[^a-z0-9]+/g, "");

/** The option that a stored value means, however it was spelt. */
export function findSelectOption<Option extends SelectOption>(
  options: readonly Option[],
  value: unknown,
): Option | undefined {
  const text = String(value ?? "").trim();
  if (!text) return undefined;
  const key = looseKey(text);
  // An exact match later in the list wins over a loose one before it.
  return (
    options.find((option) => option.value === text) ??
    options.find((option) => option.label === text) ??
    options.find((option) => looseKey(option.value) === key || looseKey(option.label) === key)
  );
}
