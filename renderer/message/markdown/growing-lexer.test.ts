/*
 * Checks that a text read as it grows gives the same blocks as one read whole. One growing lexer
 * gets ever longer beginnings of a sample, the plain lexer reads each from its start, and both are
 * compared by type and source.
 */
import { expect, test } from "vitest";
import { createParser } from "../../viewers/markdown/parser";
import { createGrowingLexer } from "./growing-lexer";

const parser = createParser();
const lex = (markdown: string) => new parser.Lexer(parser.defaults).blockTokens(markdown);
const outline = (tokens: ReturnType<typeof lex>) => tokens.map(({ type, raw }) => [type, raw]);

const texts = {
  lists:
    "1. Loyer\n\n2\n2. Four\n\n   - pièces\n\n3) Autre\n\n- a\n\n- b\n\n  suite\n\n\n    code\n\n*\n* c",
  tables: "Voici :\n| a | b |\n|---|--:|\n| 1 | 2 |\n\n| c |\n|---|\n\nfin | non\n\n---\n\n| d",
  code: "Avant\n\n```sql\nselect 1;\n\n-- suite\n```\n\n~~~\nouvert\n\n    retrait\n\n```\n",
  headings: "Titre\n=====\n\n# Un\n## Deux\ntexte\n---\n\nfin\n-\n\n***\n",
  quotes:
    "> cité\nsuite\n\n> > deux\n\n> - a\n\n<div>\n\nhtml\n\n</div>\n\n<!-- caché\n\nlong -->\n\nfin",
  formulas: "$$\na\n+ b\n\n$$\n\n$$x$$ et $y$\n\n$$\n\\frac{a}{b}\n$$\n\n12 $\n\n13 $",
  definitions: "Voir [a] et [b].\n\n[a]: https://a.fr\n[b]: /b.md\n\nfin [a]\n\nfin",
};

test.each(Object.entries(texts))("%s have the same blocks however they arrive", (_, text) => {
  for (const step of [1, 7, 23]) {
    const grown = createGrowingLexer(lex);
    // The bound lies past the end so that the whole text comes last: 10 characters in steps of 7
    // end at 7 and 14, and `slice` cuts 14 to 10.
    for (let end = step; end < text.length + step; end += step) {
      const part = text.slice(0, end);
      expect(outline(grown(part))).toEqual(outline(lex(part)));
    }
  }
});

test("another text is read from its beginning", () => {
  const grown = createGrowingLexer(lex);
  // Four paragraphs, so that the first two have settled and would show up in the next result if
  // they were kept.
  grown("Un\n\nDeux\n\nTrois\n\nQuatre");
  expect(outline(grown("Un autre"))).toEqual([["paragraph", "Un autre"]]);
});
