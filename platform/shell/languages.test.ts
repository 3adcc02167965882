/*
 * Checks on Linux that LANGUAGE comes first, LC_ALL beats LANG, encodings are cut off and C names
 * no language.
 */
import { expect, test } from "vitest";
import { systemLanguages } from "./languages";

test.skipIf(process.platform !== "linux").each([
  [{ LANG: "fr_FR.UTF-8" }, ["fr-FR"]],
  [{ LANGUAGE: "de:fr", LC_ALL: "fr_FR@euro", LANG: "en_US" }, ["de", "fr", "fr-FR"]],
  [{ LANG: "C.UTF-8" }, []],
])("a system set to %o speaks %o", (env, languages) => {
  expect(systemLanguages(env)).toEqual(languages);
});
