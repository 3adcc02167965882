import type { MarkedExtension, Tokens } from "marked";

/** Classes of what the parser leaves in a formula's place: its source, typeset once the page is safe. */
export const FORMULA = "formula";
export const DISPLAY_FORMULA = "formula-display";

const MAX_LENGTH = 1_000;
const display = new RegExp(String.raw`^\$\$((?:\\[^]|[^\\$]){1,${MAX_LENGTH}})\$\$`);
const inline = new RegExp(String.raw`^\$((?:\\.|[^\\$\n]){1,${MAX_LENGTH}})\$(?!\d)`);

function readDisplay(source: string): string | undefined {
  const text = display.exec(source)?.[1];
  return text?.trim() && !/\n[ \t]*\n/.test(text) ? text : undefined;
}

/** "12 $ et 15 $" and "100$ ou 200$" are money: no dollar before a blank or after a digit opens a formula. */
function readInline(source: string, before: string): string | undefined {
  const text = inline.exec(source)?.[1];
  return text && text.trim() === text && !/\d$/.test(before) ? text : undefined;
}

const token = (text: string, sign: "$" | "$$", type: string): Tokens.Generic => ({
  type,
  raw: sign + text + sign,
  text,
});

const placeOf = ({ type, text }: Tokens.Generic) =>
  `<span class="${type}">${String(text).replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)}</span>`;

export const formulas: MarkedExtension = {
  extensions: [
    {
      name: DISPLAY_FORMULA,
      level: "block",
      tokenizer(source) {
        const text = readDisplay(source);
        return text ? token(text, "$$", DISPLAY_FORMULA) : undefined;
      },
      renderer: placeOf,
    },
    {
      name: FORMULA,
      level: "inline",
      start: (source) => source.indexOf("$"),
      tokenizer(source, tokens) {
        const text = readDisplay(source);
        if (text) return token(text, "$$", DISPLAY_FORMULA);
        const content = readInline(source, tokens.at(-1)?.raw ?? "");
        return content ? token(content, "$", FORMULA) : undefined;
      },
      renderer: placeOf,
    },
  ],
};
