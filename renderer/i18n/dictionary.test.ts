/*
 * Guards the dictionaries on two sides. The compiler checks keys and placeholders through
 * `translation` and `Translate`, where an expected error that doesn't occur is itself an error;
 * the last test compares the real texts at run time.
 */
import { expect, test } from "vitest";
import { translation } from "./dictionary";
import { appDictEn } from "./en";
import { appDictFr } from "./fr";
import { resolveTemplate, type Translate } from "./template";
import { uiDictEn } from "./ui-en";
import { dict as uiDictFr } from "./ui-fr";

/**
 * `as const` keeps the literal text in the type; as a plain `string` it would have no placeholders
 * to compare.
 */
const english = { greeting: "Hello {{name}}" } as const;

test("a translation that strays from the English texts doesn't compile", () => {
  translation<typeof english>()({ greeting: "Bonjour {{name}}" });
  // @ts-expect-error the placeholder is missing
  translation<typeof english>()({ greeting: "Bonjour" });
  // @ts-expect-error English has no such placeholder
  translation<typeof english>()({ greeting: "Bonjour {{name}} {{nom}}" });
  // @ts-expect-error English has no such key
  translation<typeof english>()({ farewell: "Au revoir" });
});

test("a misspelt placeholder doesn't compile", () => {
  const t: Translate = (_key, values) =>
    resolveTemplate(appDictEn["app.server.unreachable"], values);
  expect(t("app.server.unreachable", { server: "Bureau" })).toBe("Could not reach Bureau");
  // @ts-expect-error the text names its server
  t("app.server.unreachable", { name: "Bureau" });
});

test("no text is left blank in French that English words", () => {
  const texts: Record<string, string> = { ...appDictEn, ...uiDictEn };
  const french: Record<string, string> = { ...appDictFr, ...uiDictFr };
  // Only texts with words in English count, so a French key that English leaves blank or lacks
  // passes.
  const blank = Object.keys(french).filter((key) => texts[key]?.trim() && !french[key]?.trim());
  expect(blank).toEqual([]);
});
