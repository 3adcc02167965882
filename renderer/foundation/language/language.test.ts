/*
 * Checks how a language is chosen and whether its texts are complete. The screens and the
 * desktop's pickers detect separately, because the pickers know more languages, so both are asked
 * about the same systems. The dictionaries are then compared with English and German to find
 * sentences left untranslated.
 */
import { expect, test } from "vitest";
import { build, detectLocale, parseStored, pickLocale } from "./desktop";
import { englishBase, loadDict } from "./dictionaries";
import { detectAppLocale, FURTHER_LOCALES } from "./locales";

// Columns: the system's languages, the screens' locale, the pickers' locale. In the first row the
// screens have no German and go on to French, while the pickers stop at "de".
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

// A bare "fr" isn't JSON and is taken as it stands; "th" has no desktop texts and so names
// nothing.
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
  // The same object, not merely equal texts.
  expect(first).toBe(second);
  expect(first["ui.common.cancel"]).toBe("Annuler");
  expect(first["common.cancel"]).toBe("Annuler");
  expect(first["home.title"]).toBe("Home");
  expect(build("de")["desktop.dialog.chooseFolder"]).toBe("Ordner auswählen");
});

/** Where a language keeps an English sentence on purpose. */
const keptInEnglish: Partial<Record<(typeof FURTHER_LOCALES)[number], readonly string[]>> = {
  no: ["command.workspace.toggle.description"],
  pl: ["error.chain.mcpFailed", "settings.desktop.wsl.description"],
  uk: ["settings.permissions.tool.codesearch.description"],
};

/**
 * Five words or more; shorter texts may rightly be alike in two languages.
 */
const isSentence = (text = "") => text.split(" ").length > 4;
const lines = (text = "") => text.split("\n").length;

test.each(FURTHER_LOCALES)("%s says in its own words what German does", async (code) => {
  const [german, dict] = await Promise.all([loadDict("de"), loadDict(code)]);
  // Missing texts are filled with English, so they show up here as equal to it; German differing
  // proves that the sentence can be translated.
  const untold = Object.keys(englishBase).filter(
    (key) =>
      isSentence(englishBase[key]) &&
      german[key] !== englishBase[key] &&
      dict[key] === englishBase[key],
  );
  expect(untold).toEqual(keptInEnglish[code] ?? []);
  // A translation must keep the number of line breaks.
  const broken = Object.keys(dict).filter((key) => lines(dict[key]) !== lines(englishBase[key]));
  expect(broken).toEqual([]);
  expect(dict["ui.common.cancel"]).toBe(dict["common.cancel"]);
});
