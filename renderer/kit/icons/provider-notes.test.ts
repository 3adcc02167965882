/*
 * Checks which note a provider gets, and that the sprite holds exactly the symbols in the list of
 * names.
 */
import { expect, test } from "vitest";
import sprite from "../../public/icons/provider-icons.svg?raw";
import names from "./provider-names.json";
import { providerNoteKey } from "./provider-notes";

// Copilot's rule goes by the beginning of the id, so its enterprise variant matches and
// "github-models" doesn't; capitals count.
test.each([
  ["ferrolin", "dialog.provider.ferrolin.note"],
  ["ferrolin-quarn", "dialog.provider.ferrolinQuarn.tagline"],
  ["github-copilot-enterprise", "dialog.provider.copilot.note"],
  ["github-models", undefined],
  ["Anthropic", undefined],
  ["azure", undefined],
])("provider %s has the note %s", (id, key) => {
  expect(providerNoteKey(id)).toBe(key);
});

test("every provider that has an icon is drawn", () => {
  const drawn = Array.from(sprite.matchAll(/<symbol id="([^"]+)"/g), ([, id]) => id);
  // Shows up a symbol drawn twice, which the set would swallow.
  expect(drawn).toHaveLength(99);
  expect(new Set(drawn)).toEqual(new Set(names));
});
