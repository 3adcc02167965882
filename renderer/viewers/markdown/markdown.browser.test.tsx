/*
 * Runs markdown through the real parser and cleaner in a browser and looks at the elements that
 * come out: links, formulas and French typography. `parse` does this for most cases; typesetting
 * is tried on a bare element.
 */
import { expect, test, vi } from "vitest";
import { show } from "../../kit/testing";
import { MarkedProvider } from "./context";
import { useMarked } from "./reader";
import { showFormula } from "./show-formula";

/**
 * `useMarked` needs the provider's context, so the parsing happens while a component below it is
 * set up. The host itself stays outside the page.
 */
function parse(markdown: string): HTMLElement {
  const host = document.createElement("div");
  show(() => (
    <MarkedProvider>
      {(() => {
        host.append(useMarked().parse(markdown));
        return null;
      })()}
    </MarkedProvider>
  ));
  return host;
}

const hrefs = (host: Element) =>
  [...host.querySelectorAll("a")].map((link) => link.getAttribute("href"));

// Blanks are encoded in local paths only. The web address with a blank makes no markdown link; its
// bare part up to the blank is linked by itself. In the last case the label closes before `b`, so
// the path is left as it is and no link arises.
test.each([
  ["[note](/tmp/Mes documents/note.md)", "/tmp/Mes%20documents/note.md"],
  ["[note](openfile://Mes documents/note.md)", "openfile://Mes%20documents/note.md"],
  ["[site](https://exemple.fr/a b)", "https://exemple.fr/a"],
  ["[a]b](/tmp/a b.md)", undefined],
])("%s is a link to %s", (markdown, href) => {
  expect(hrefs(parse(markdown))[0]).toBe(href);
});

test("only links that leave the application are marked so", () => {
  const [local, web, file] = parse(
    "[a](/a.md) [b](https://b.fr) [c](file:///c.md)",
  ).querySelectorAll("a");
  expect(local?.outerHTML).toBe('<a href="/a.md">a</a>');
  for (const link of [web, file]) {
    expect(link).toMatchObject({
      className: "external-link",
      target: "_blank",
      rel: "noopener noreferrer",
    });
  }
});

// A dollar before a blank opens nothing, and one before a digit closes nothing: `$5 et $10` stays
// money. Code and escaped dollars are left alone.
test.each([
  ["Il coûte 12 $ et 15 $", []],
  ["Entre 100$ et 200$, ou $5 et $10", []],
  ["`$a$` et \\$a$", []],
  ["La base $x^2$ et $$y$$", ["x^2", "y"]],
  ["$$\na\n+ b\n$$", ["\na\n+ b\n"]],
])("%j holds the formulas %j", (markdown, formulas) => {
  const found = parse(markdown).querySelectorAll(".formula, .formula-display");
  expect([...found].map(({ textContent }) => textContent)).toEqual(formulas);
});

test("a formula is typeset in its place; one that can't be read stays as written", async () => {
  const host = show(() => <span />);
  const place = host.querySelector("span");
  if (!place) throw new Error("No place");
  showFormula(place, "\\frac{a}{b}");
  await vi.waitFor(() => expect(place.querySelector(".mfrac")).not.toBeNull());
  // The typesetter is loaded by now, so this call works at once and the check needs no waiting.
  showFormula(place, "\\frac{a");
  expect(place.textContent).toBe("\\frac{a");
});

// Code is a token of another type than text, so the typography passes it by.
test("French signs, units and thousands stay with their words; code keeps its blanks", () => {
  expect(parse("Total : « 1 172 € », soit -3 %").textContent.trim()).toBe(
    "Total\u00a0: «\u00a01\u00a0172\u00a0€\u00a0», soit −3\u00a0%",
  );
  expect(parse("`a : 1 000 €`").textContent.trim()).toBe("a : 1 000 €");
});
