/*
 * Mounts the markdown view in a browser page and checks the elements, attributes, sizes and events
 * that come of it. A helper holds the text and the streaming state in signals, so a test can let
 * one view grow instead of mounting another. Drawing may pause between blocks: a test that needs
 * the finished text waits for it, while others read what stands there right after the change.
 */
import { createSignal, Show } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { listen } from "../../foundation/window-events";
import { show } from "../../kit/testing";
import { MarkedProvider } from "../../viewers/markdown/context";
import { Markdown } from "./markdown";

/**
 * Text and streaming state are signals, so `setText` and `finish` reach the view that is already
 * mounted, with its growing lexer and its drawn blocks.
 */
function draw(text: string, streaming = false) {
  const [value, setValue] = createSignal(text);
  const [live, setLive] = createSignal(streaming);
  const host = show(() => (
    <MarkedProvider>
      <Markdown text={value()} streaming={live()} />
    </MarkedProvider>
  ));
  const finish = () => setLive(false);
  return { host, setText: setValue, finish };
}

const answer = `## Charges

Le **loyer** et l’_entretien_, voir [la facture](/pieces/four 12.pdf) et \`613200\` :

| Fournisseur | TTC |
|---|---:|
| SCI du Port | **2 220,00** |
| Guillou | -12,50 |

1. Payer
   - avant le 5
2. Classer

   ~~~sql
   select 2;
   ~~~

La part vaut $q = \\frac{31}{365}$.

\`\`\`sql
select 1;
\`\`\`

> Fin **de l’exercice**`;

test("a text that is being written shows no sign of markdown, and ends as if drawn at once", async () => {
  const { host, setText, finish } = draw("", true);
  // One character at a time, so that the text breaks off inside each sign once: after one star of
  // two, within a table's line of dashes, halfway through a fence.
  for (let end = 1; end <= answer.length; end++) {
    setText(answer.slice(0, end));
    const shown = host.textContent;
    // A single hyphen may appear, since the amount -12,50 has one; only a double one counts as
    // markdown.
    expect(shown, answer.slice(0, end)).not.toMatch(/[*_`#[\]|$>]|--/);
  }
  finish();
  const whole = draw(answer);
  // Compares what is inside the outer element, so that element's own attributes don't count.
  // Formulas are cut out up to the end of their paragraph, along with the full stop behind them.
  const html = (element: Element) =>
    element.firstElementChild?.innerHTML.replace(/<span class="katex.*?(?=<\/p>)/g, "");
  await vi.waitFor(() => expect(html(host)).toBe(html(whole.host)));
});

test("what stands there stays: elements, a selection, a button that says it copied", async () => {
  const { host, setText } = draw("Un paragraphe\n\n```sql\nselect 1;\n", true);
  // The button belongs to the code, which is the last block, so the paragraph before it is drawn
  // by then too.
  await expect.poll(() => host.querySelector("button")).not.toBeNull();
  const paragraph = host.querySelector("p")?.firstChild;
  const button = host.querySelector("button");
  if (!paragraph || !button) throw new Error("Nothing drawn");
  getSelection()?.selectAllChildren(paragraph.parentNode ?? host);
  // Set by hand, without a copy. The mark lasts only if the same button stays: `drawCode` keeps a
  // code frame that is already there, and `morph` leaves buttons alone.
  button.dataset.copied = "true";

  setText("Un paragraphe\n\n```sql\nselect 1;\nselect 2;\n```\n\nEt la suite");
  // Blocks are drawn in order, so once the last one can be read, the longer code before it stands
  // as well.
  await expect.poll(() => host.textContent).toContain("Et la suite");
  // Compares the text node itself: a new node with the same words would fail, and would have lost
  // the selection.
  expect(host.querySelector("p")?.firstChild).toBe(paragraph);
  expect(getSelection()?.toString()).toBe("Un paragraphe");
  expect(host.querySelector("button")?.dataset.copied).toBe("true");
  expect(host.querySelector("code")?.textContent).toBe("select 1;\nselect 2;");
});

test("a text that comes back is not drawn again, and its buttons are as new", async () => {
  const [isShown, setShown] = createSignal(true);
  const host = show(() => (
    <MarkedProvider>
      <Show when={isShown()}>
        <Markdown text={"Un **solde**\n\n```sql\nselect 1;\n```"} />
      </Show>
    </MarkedProvider>
  ));
  // A drawing is put aside only if it was finished. The button is in the last block, after which
  // `draw` ends without another pause.
  await expect.poll(() => host.querySelector("button")).not.toBeNull();
  const word = host.querySelector("strong");
  const button = host.querySelector("button");
  if (!button) throw new Error("Nothing drawn");
  button.dataset.copied = "true";
  // Taken while the view is mounted, as it can't be found through the host afterwards.
  const place = host.querySelector("[data-component=markdown]");
  setShown(false);
  expect(host.textContent).toBe("");
  // Else what is put aside keeps the screen on which it stood.
  expect(place?.childElementCount).toBe(0);
  setShown(true);
  // Read without waiting: `restore` puts the kept elements back before the first `draw`, which
  // then finds the sources of its blocks unchanged and skips them.
  expect(host.querySelector("strong")).toBe(word);
  expect(host.querySelector("button")).toBe(button);
  // The element is the same one, but a sign of an earlier copy must not come back with it.
  expect(button.dataset.copied).toBeUndefined();
});

/** Each would reach this address, or run, or cover the page, if the text were taken as it is. */
const away = "https://ailleurs.invalid/";
test.each([
  `<script>window.hit = 1</script>`,
  `<img src="${away}a.png" onerror="window.hit = 1">`,
  `![facture](${away}b.png)`,
  `![x](javascript:window.hit=1)`,
  `<svg onload="window.hit = 1"><image href="${away}c.png"/></svg>`,
  `<a href="javascript:window.hit = 1">suite</a>`,
  `[suite](javascript:window.hit=1) [suite](data:text/html,a) [suite](vbscript:a)`,
  `[suite](//serveur/partage/a.pdf) [suite](/%5cserveur/a) [suite](openfile:////serveur/a)`,
  `<iframe src="${away}"></iframe><object data="${away}"></object><embed src="${away}">`,
  `<form action="${away}"><button>Envoyer</button><input name="q"></form>`,
  `<style>@import "${away}d.css"; body { background: url(${away}e.png) }</style>`,
  `<p style="position: fixed; inset: 0; background: url(${away}f.png)">couvre</p>`,
  `<table background="${away}g.png"><tr><td>a</td></tr></table>`,
  `<video poster="${away}h.png" src="${away}i.mp4" autoplay></video><audio src="${away}"></audio>`,
  `<link rel="stylesheet" href="${away}j.css"><meta http-equiv="refresh" content="0;url=${away}">`,
  `<input type="image" src="${away}k.png"><input type="text" autofocus onfocus="window.hit = 1">`,
  `<div data-component="markdown-code" data-slot="markdown-copy-button" id="root">faux</div>`,
  `<math><mtext><table><mglyph><style><img src=x onerror="window.hit = 1"></style></table></math>`,
  `<noscript><p title="</noscript><img src=x onerror='window.hit = 1'>"></noscript>`,
  `<template><img src="${away}l.png"></template><details open ontoggle="window.hit = 1">a</details>`,
  `$\\href{javascript:window.hit=1}{a}$ et $\\includegraphics{${away}m.png}$`,
  `$\\htmlStyle{position:fixed}{a}$ et $\\rule{9999em}{9999em}$`,
])("%s does nothing", async (text) => {
  const { host } = draw(text);
  // Whatever runs by itself has done so before this picture fails.
  await new Promise((done) => {
    const picture = new Image();
    picture.onerror = done;
    picture.src = "x";
  });

  // Formulas are left out here because KaTeX lays them out with attributes of its own, such as
  // inline styles. The checks on markup and on width further down take them in.
  const elements = [...host.querySelectorAll("[data-component=markdown] *:not(.katex, .katex *)")];
  const names = elements.flatMap((element) => element.getAttributeNames());
  const known =
    /^(?:class|title|align|alt|type|disabled|href|target|rel|data-drawn|data-component)$/;
  // Names are held against a list of what may be there, so an attribute that nobody thought of
  // fails too. Neither `style` nor `id` nor `src` is on it.
  expect(names.filter((name) => !known.test(name))).toEqual([]);
  // Buttons count as well: none of these texts holds a code block, so a button could only come
  // from the text itself.
  expect(
    host.querySelector("script, style, iframe, object, embed, form, button, svg, video"),
  ).toBeNull();
  const addresses = [...host.querySelectorAll("a")].map((link) => link.getAttribute("href"));
  // A link may remain as an element, but without an address.
  expect(addresses.filter((address) => address !== null)).toEqual([]);
  expect(host.innerHTML).not.toMatch(/url\(|src="http/);
  expect("hit" in window).toBe(false);
  // A rule of 9999em would be far wider than this limit, so sizes given in a formula have to be
  // bounded.
  for (const child of host.querySelectorAll(".katex *")) {
    expect(child.getBoundingClientRect().width).toBeLessThan(1_000);
  }
});

test("texts made to flood or to break the page are shown, and soon", () => {
  const start = performance.now();
  // The signs can be read only if the quotes are shown as plain text, as `drawBlock` does when
  // drawing throws.
  expect(draw(">".repeat(3_000)).host.textContent).toContain(">>>");
  // The head has 5,000 columns and 5,000 nearly empty rows follow. Filled up to the width of the
  // head, they would make 25 million cells.
  const flood = `|${"a|".repeat(5_000)}\n|${"-|".repeat(5_000)}\n${"|\n".repeat(5_000)}`;
  expect(draw(flood).host.innerHTML.length).toBeLessThan(200_000);
  draw("$\\$".repeat(4_000));
  draw("[".repeat(20_000));
  draw("](/a ".repeat(10_000));
  expect(performance.now() - start).toBeLessThan(30_000);
});

test("a click on a file of the machine opens it beside the conversation", () => {
  const opened: string[] = [];
  onTestFinished(listen("openfile", ({ path }) => opened.push(path)));
  const { host } = draw(
    "[a](/home/moi/Ma pièce.pdf) [b](openfile://notes/a.md) [c](file:///d.md) [d](<exports/FEC 2025.txt>)",
  );
  for (const link of host.querySelectorAll("a")) link.click();
  expect(opened).toEqual(["/home/moi/Ma pièce.pdf", "notes/a.md", "/d.md", "exports/FEC 2025.txt"]);
});

test("an address written as code is a link; a link around other code is none", () => {
  const { host } = draw(
    "`https://a.fr/x).` `npm install` [`npm`](https://b.fr) [`https://c.fr`](https://d.fr)",
  );
  expect([...host.querySelectorAll("a")].map(({ href }) => href)).toEqual([
    "https://a.fr/x",
    "https://c.fr/",
  ]);
});

test("the button of a code block copies it and says so for a while", async () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  onTestFinished(() => write.mockRestore());
  const { host } = draw("```sql\nselect 1;\n```");
  const button = host.querySelector("button");
  button?.click();
  await vi.waitFor(() => expect(button?.ariaLabel).toBe("Copied"));
  expect(write).toHaveBeenCalledWith("select 1;");
  await vi.waitFor(() => expect(button?.ariaLabel).toBe("Copy"));
});

test("columns of figures stand to the right, whoever wrote the table", () => {
  const { host } = draw(
    "| Compte | Libellé | Solde |\n|-|-|-|\n| 512 | Banque | -1 200,00 € |\n| 530 | Caisse | |",
  );
  // Account numbers count as figures like amounts do. The empty cell under the last title is
  // passed over, so it doesn't spoil its column.
  const marked = [...host.querySelectorAll("th")].map((cell) => "figure" in cell.dataset);
  expect(marked).toEqual([true, false, true]);
  // The hyphen becomes a minus sign and the spaces no-break ones, so that an amount can't be torn
  // apart at the end of a line.
  expect(host.querySelector("td:last-child")?.textContent).toBe("−1\u00a0200,00\u00a0€");
});

test("short codes in the first column leave their room to the amounts", () => {
  const { host } = draw(
    "| Compte | Débit | Crédit |\n|-|-|-|\n| BQ-512 | 12 200,00 € | 1 000,00 € |",
  );
  host.style.width = "300px";
  const frame = host.querySelector("[data-component=markdown-table]");
  // `scrollWidth` grows with whatever sticks out, so 300 in a frame of that width means that the
  // table fits.
  expect(frame?.scrollWidth).toBe(300);
});

// The name has 24 characters, more than the 16 of the longest code, so its column is marked as
// names. It must get its room behind a column of figures as well as in first place, beside a
// column of short words.
test.each([
  [
    "Compte | Libellé | Débit | Crédit",
    "401000 | Achats de bois et de fer | 12 200,00 € | 1 000,00 €",
  ],
  [
    "Libellé | Sens | Débit | Crédit",
    "Achats de bois et de fer | Débit | 12 200,00 € | 1 000,00 €",
  ],
])("names have room to be read in a narrow column: %s", (head, row) => {
  const { host } = draw(`| ${head} |\n|-|-|-|-|\n| ${row} |`);
  host.style.width = "340px";
  const titles = [...host.querySelectorAll("th")];
  const title = titles.find(({ textContent }) => textContent === "Libellé");
  expect(title?.offsetWidth).toBe(160);
});
