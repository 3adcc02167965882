/*
 * Checks that a view file with a mistake is still read around it: a single fault, with its place
 * in the file, stands in for what can't be read, and the text behind it survives.
 */
import { expect, test } from "vitest";
import { readView } from "./view-faults";

const source = '<Source sql="SELECT 1\n\nFROM t">\n\n  <Table columns="a" />\n\n</Source>';

test.each([
  ["Marge <500 €", "Ligne 6, colonne 8\u00a0: «\u00a0<\u00a0» ouvre"],
  [`${source}\n\nUn {reste`, "Ligne 14, colonne 10\u00a0: une accolade"],
  ['<Source sql="x">\n\n<Table columns="a" />', "Ligne 6, colonne 1\u00a0: la balise <Source>"],
])("a fault stands in its own place, and the rest goes on: %s", (body, reason) => {
  const text = `---\ntitle: Ventes\n---\n## Un\n\n${body}\n\n## Deux\n\nFin\n`;
  const { ast, frontmatter } = readView(text);
  const kinds = ast.children.map(({ type }) => type);
  const faults = ast.children.filter((node) => node.type === "fault");
  expect(faults).toEqual([{ type: "fault", reason: expect.stringContaining(reason) }]);
  expect(kinds.slice(-2)).toEqual(["heading", "paragraph"]);
  expect(frontmatter.title).toBe("Ventes");
  if (body.startsWith(source)) expect(kinds).toContain("mdxJsxFlowElement");
});

test("a broken header hides no text", () => {
  const { ast } = readView("---\ntitle: a: b\n---\nTexte");
  expect(ast.children).toMatchObject([
    { type: "fault", reason: expect.stringContaining("Ligne 2") },
    { type: "paragraph" },
  ]);
});

test("lines of code that agents add out of habit aren't text", () => {
  // The last line stays: neither a quote nor a "from" follows its "import", so it is prose.
  const lines = ['import { Table } from "./tags"', "export default x", "import d'un fichier"];
  const { ast } = readView(lines.join("\n\n"));
  expect(ast.children).toMatchObject([{ children: [{ value: "import d'un fichier" }] }]);
});
