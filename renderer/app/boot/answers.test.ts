/*
 * Checks how a language is read out of stored text, and what a failed start leaves behind on the
 * platform.
 */
import { expect, test } from "vitest";
import { readBootAnswers, storedLocaleOf } from "./answers";

// In the second row `locale` stands first as a value, with no colon after it, so the match goes on
// to `de`, which normalizes to `en`.
test.each([
  ['{"locale":"fr"}', "fr"],
  ['{"theme":"locale", "locale" : "de"}', "en"],
  ['{"language":"fr"}', undefined],
  [null, undefined],
])("the stored text %s names the language %s", (text, locale) => {
  expect(storedLocaleOf(text)).toBe(locale);
});

test("a window without its server still knows its version", async () => {
  const platform = { version: "0.1.0", getDefaultServer: async () => null };
  const api = {
    getWindowConfig: async () => ({ updaterEnabled: true, version: "2.4.0" }),
    getWindowCount: () => Promise.reject(new Error("no window")),
    awaitInitialization: () => Promise.reject(new Error("port taken")),
  };
  await expect(readBootAnswers(api, platform, () => {})).rejects.toThrow("port taken");
  expect(platform.version).toBe("2.4.0");
});
