import { expect, test } from "vitest";
import { build, detectLocale, parseStored, pickLocale } from "./desktop";
import { loadDict } from "./dictionaries";
import { detectAppLocale } from "./locales";

test.each([
  [["de-de", "fr-fr", "en-us"], "fr", "de"],
  [["de-de"], "en", "de"],
  [["fr-ca"], "fr", "fr"],
  [["zh-tw"], "en", "zh"],
  [["zh-hant-tw"], "en", "zht"],
  [["pt-pt"], "en", "br"],
  [["nn-no"], "en", "no"],
  [["br-fr", "fr-fr"], "fr", "fr"],
  [["sr-rs"], "en", "en"],
] as const)("a system that speaks %o", (languages, screens, pickers) => {
  expect(detectAppLocale(languages)).toBe(screens);
  expect(detectLocale(languages)).toBe(pickers);
});

test.each([
  ['{"locale":"fr"}', "fr"],
  ["fr", "fr"],
  ['{"locale":"th"}', undefined],
  [null, undefined],
])("the stored language %s", (stored, locale) => {
  expect(pickLocale(parseStored(stored))).toBe(locale);
});

test("French lies over English, and is assembled once", async () => {
  const [first, second] = await Promise.all([loadDict("fr"), loadDict("fr")]);
  expect(first).toBe(second);
  expect(first["ui.common.cancel"]).toBe("Annuler");
  expect(first["common.cancel"]).toBe("Annuler");
  expect(first["home.title"]).toBe("Home");
  expect(build("de")["desktop.dialog.chooseFolder"]).toBe("Ordner auswählen");
});
