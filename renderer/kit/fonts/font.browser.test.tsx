/*
 * Mounts Font in a real browser and reads back the rules that the browser parsed, so a syntax
 * error in the generated text shows up as a missing face. The files that the rules name are
 * compared with those in the public folder, in both directions.
 */
import { MetaProvider } from "@solidjs/meta";
import { render } from "solid-js/web";
import { expect, test } from "vitest";
import { Font } from "./font";

/**
 * Only the keys of the glob are used, so no font file is loaded for this list.
 */
const shippedFiles = Object.keys(import.meta.glob("../../public/fonts/*.woff2")).map((path) =>
  path.slice(path.lastIndexOf("/") + 1),
);

test("the page registers its faces while Font is mounted, and every file they name ships", () => {
  // The head may hold elements of the test page already; what Font adds is told apart by this set.
  const before = new Set(document.head.children);
  const unmount = render(
    () => (
      <MetaProvider>
        <Font />
      </MetaProvider>
    ),
    document.createElement("div"),
  );
  const added = [...document.head.children].filter((element) => !before.has(element));
  const style = added.find((element) => element instanceof HTMLStyleElement);
  const faces = [...(style?.sheet?.cssRules ?? [])].filter(
    (rule) => rule instanceof CSSFontFaceRule,
  );
  const property = (name: string) => faces.map(({ style }) => style.getPropertyValue(name));

  // 7 rules for the page's own typefaces and 22 for the 11 others; a new typeface changes this
  // number.
  expect(faces).toHaveLength(29);
  expect(property("font-family").slice(0, 8)).toEqual([
    "Inter",
    "Inter",
    '"Inter Fallback"',
    '"IBM Plex Mono"',
    '"IBM Plex Mono"',
    '"IBM Plex Mono"',
    '"IBM Plex Mono Fallback"',
    '"JetBrains Mono Nerd Font"',
  ]);
  // Fallback faces name a local typeface and no file, so they drop out here. Inter's file is named
  // twice, hence the set below.
  const named = property("src").flatMap((src) => /([\w-]+\.woff2)/.exec(src)?.[1] ?? []);
  expect([...new Set(named)].toSorted()).toEqual(shippedFiles.toSorted());
  expect(added.filter((element) => element instanceof HTMLLinkElement)).toHaveLength(2);

  unmount();
  expect(document.head.contains(style ?? null)).toBe(false);
});
