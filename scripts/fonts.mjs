import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { withPackages } from "./lib/packages.mjs";
import { root } from "./lib/project.mjs";

// Renews the typefaces of pages and printed papers, each with its licence beside it.

const target = join(root, "renderer/public/fonts");
const printed = join(root, "platform/accounting/printing/fonts");

/** The two weights of a monospaced typeface. @param {string} name @param {string} family */
const pair = (name, family) => ({
  [`${name}-Regular`]: `files/${family}-latin-400-normal.woff2`,
  [`${name}-Bold`]: `files/${family}-latin-700-normal.woff2`,
});

/**
 * Packages with their licence, and our name for each file taken from them.
 * @type {[specifier: string, licence: string, files: Record<string, string>][]}
 */
const packages = [
  ["inter-ui@4.1.1", "LICENSE.txt", { inter: "variable/InterVariable.woff2" }],
  [
    "@ibm/plex-mono@2.5.0",
    "LICENSE.txt",
    {
      "BlexMonoNerdFontMono-Regular": "fonts/complete/woff2/IBMPlexMono-Regular.woff2",
      "BlexMonoNerdFontMono-Medium": "fonts/complete/woff2/IBMPlexMono-Medium.woff2",
      "BlexMonoNerdFontMono-Bold": "fonts/complete/woff2/IBMPlexMono-Bold.woff2",
    },
  ],
  [
    "@fontsource/jetbrains-mono@5.3.1",
    "LICENSE",
    pair("JetBrainsMonoNerdFontMono", "jetbrains-mono"),
  ],
  ["@fontsource/fira-code@5.3.1", "LICENSE", pair("FiraCodeNerdFontMono", "fira-code")],
  [
    "@fontsource/cascadia-code@5.3.0",
    "LICENSE",
    pair("CaskaydiaCoveNerdFontMono", "cascadia-code"),
  ],
  [
    "hack-font@3.3.0",
    "LICENSE.md",
    {
      "HackNerdFontMono-Regular": "build/web/fonts/hack-regular.woff2",
      "HackNerdFontMono-Bold": "build/web/fonts/hack-bold.woff2",
    },
  ],
  [
    "@fontsource/source-code-pro@5.3.1",
    "LICENSE",
    pair("SauceCodeProNerdFontMono", "source-code-pro"),
  ],
  ["@fontsource/inconsolata@5.3.0", "LICENSE", pair("InconsolataNerdFontMono", "inconsolata")],
  ["@fontsource/roboto-mono@5.3.0", "LICENSE", pair("RobotoMonoNerdFontMono", "roboto-mono")],
  ["@fontsource/ubuntu-mono@5.3.0", "LICENSE", pair("UbuntuMonoNerdFontMono", "ubuntu-mono")],
  ["@fontsource/intel-one-mono@5.3.0", "LICENSE", pair("IntoneMonoNerdFontMono", "intel-one-mono")],
  // Meslo itself comes in no package; both it and this one descend from the same typeface.
  ["@fontsource/dejavu-mono@5.3.0", "LICENSE", pair("MesloLGSNerdFontMono", "dejavu-mono")],
  [
    "@fontsource/iosevka@5.3.0",
    "LICENSE",
    {
      "iosevka-nerd-font": "files/iosevka-latin-400-normal.woff2",
      "iosevka-nerd-font-bold": "files/iosevka-latin-700-normal.woff2",
    },
  ],
];

/** Names of clients come from all over Europe. */
const printedFont = "@expo-google-fonts/arimo@0.4.3";

const subsetter = "subset-font@2.9.0";

/** Files above this size hold scripts that nobody here reads. */
const TRIM_ABOVE = 500_000;

/** @param {[from: number, to: number][]} ranges */
const lettersIn = (...ranges) =>
  ranges
    .flatMap(([from, to]) =>
      Array.from({ length: to - from + 1 }, (_, index) => String.fromCodePoint(from + index)),
    )
    .join("");

/** Latin letters, punctuation, arrows, mathematical signs and the lines of text drawings. */
const kept = lettersIn(
  [0x20, 0x24f],
  [0x2000, 0x206f],
  [0x20a0, 0x20bf],
  [0x2190, 0x22ff],
  [0x2500, 0x25ff],
);
const greekAndCyrillic = lettersIn([0x370, 0x52f], [0x1e00, 0x1fff]);

const specifiers = [subsetter, printedFont, ...packages.map(([specifier]) => specifier)];
await withPackages(specifiers, async (modules) => {
  const { default: subset } = await import(
    pathToFileURL(join(modules, "subset-font/index.js")).href
  );

  rmSync(target, { recursive: true, force: true });
  mkdirSync(target, { recursive: true });
  for (const [specifier, licence, files] of packages) {
    const source = join(modules, specifier.slice(0, specifier.lastIndexOf("@")));
    for (const [name, file] of Object.entries(files)) {
      const font = readFileSync(join(source, file));
      const shipped =
        font.length > TRIM_ABOVE ? await subset(font, kept, { targetFormat: "woff2" }) : font;
      writeFileSync(join(target, `${name}.woff2`), shipped);
    }
    const [first = ""] = Object.keys(files);
    copyFileSync(
      join(source, licence),
      join(target, `${first.replace("-Regular", "")}.LICENSE.txt`),
    );
  }

  const arimo = join(modules, printedFont.slice(0, printedFont.lastIndexOf("@")));
  for (const weight of ["400Regular", "700Bold"]) {
    const font = readFileSync(join(arimo, weight, `Arimo_${weight}.ttf`));
    const shipped = await subset(font, kept + greekAndCyrillic, { targetFormat: "truetype" });
    writeFileSync(join(printed, `Arimo-${weight.slice(3)}.ttf`), shipped);
  }
  copyFileSync(join(arimo, "LICENSE_FONT"), join(printed, "LICENSE.txt"));
});
