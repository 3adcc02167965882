/*
 * Mounts the icon components in a real browser and checks what markup alone can't show: sprites
 * shared between icons, measured sizes, ids that don't clash and references that follow their
 * props. The two sets with a sprite in the page are looked up by id, while file and provider icons
 * are matched by the end of an address, whose beginning depends on the base.
 */
import { createSignal } from "solid-js";
import { expect, test } from "vitest";
import { show } from "../testing";
import { FileIcon } from "./file-icon";
import { Icon, type IconName } from "./icon";
import { IconV2, type IconV2Name } from "./icon-v2";
import { ProviderIcon } from "./provider-icon";
import { TolvoProviderRowLead } from "./provider-row-lead";

/**
 * The first reference in the host; for a mono file icon that is the one inside its mask.
 */
const reference = (host: Element) => host.querySelector("use")?.getAttribute("href");
const box = (host: Element) => host.querySelector("svg")?.getAttribute("viewBox");

test("icons mounted together place one sprite for each set, first in the page", () => {
  show(() => [<Icon name="close" />, <Icon name="check" />, <IconV2 name="plus" />]);
  // Both sprite ids end alike, so one selector finds the two.
  const sprites = document.querySelectorAll("svg[id$='icon-sprite']");

  // Two icons of the first set still make one sprite. That of the second set stands before it,
  // though its icon comes last. The numbers are those of the drawings in each set and change with
  // them.
  expect([...sprites].map(({ id, children }) => [id, children.length])).toEqual([
    ["ferrolin-v2-icon-sprite", 16],
    ["ferrolin-icon-sprite", 104],
  ]);
  expect(document.body.firstElementChild).toBe(sprites[0]);
  // A fixed colour in a drawing would not follow the text around the icon.
  for (const sprite of sprites) expect(sprite.innerHTML).not.toMatch(/#[0-9a-f]{3}|rgb/i);
});

test("an icon follows its name, and its box is that of its drawing", () => {
  const [name, setName] = createSignal<IconName>("close");
  const host = show(() => <Icon name={name()} />);
  expect([reference(host), box(host)]).toEqual(["#ferrolin-icon-close", "0 0 20 20"]);

  setName("magnifying-glass");
  expect([reference(host), box(host)]).toEqual(["#ferrolin-icon-magnifying-glass", "0 0 16 16"]);
  // The symbol needs the same box as the icon that refers to it.
  expect(document.getElementById("ferrolin-icon-magnifying-glass")?.getAttribute("viewBox")).toBe(
    "0 0 16 16",
  );
});

// Leaving the size out means normal, and medium and large come out equal. The square is measured,
// so this also covers the style sheet.
test.each([
  [undefined, 20],
  ["small", 16],
  ["medium", 24],
  ["large", 24],
] as const)("an icon of size %s is %i pixels square", (size, pixels) => {
  // The style goes on to the svg and must not disturb its size.
  const host = show(() => <Icon name="close" size={size} style={{ "stroke-width": "1" }} />);
  const { width, height } = host.querySelector("svg")?.getBoundingClientRect() ?? {};
  expect([width, height]).toEqual([pixels, pixels]);
});

test("the second set draws a plus for a name that it lacks", () => {
  // The cast gets a name past the type that the set doesn't have, as data at run time could. The
  // attribute shows that callers may replace the default aria-hidden.
  const host = show(() => <IconV2 name={"trash" as IconV2Name} size="large" aria-hidden="false" />);
  expect(reference(host)).toBe("#ferrolin-v2-icon-plus");
  expect(host.querySelector("svg")?.getAttribute("aria-hidden")).toBe("false");
  expect(host.querySelector("svg")?.getAttribute("width")).toBe("20");
});

// The same file twice is the hard case: equal icons must still not share an id.
test("mono file icons have masks of their own", () => {
  const node = { path: "a.pdf", type: "file" };
  const host = show(() => [<FileIcon node={node} mono />, <FileIcon node={node} mono />]);
  const masks = Array.from(host.querySelectorAll("mask"), ({ id }) => `url(#${id})`);
  const used = Array.from(host.querySelectorAll("rect"), (rect) => rect.getAttribute("mask"));

  expect(new Set(masks).size).toBe(2);
  // Both lists are in page order, so each rectangle is matched with the mask of its own icon.
  expect(used).toEqual(masks);
  expect(reference(host)).toMatch(/file-icons\.svg#Pdf$/);
});

// An unknown id and an empty one both lead to the neutral sign.
test.each([
  ["anthropic", "anthropic"],
  ["my-own-server", "synthetic"],
  ["", "synthetic"],
])("the provider %j has the logo %s", (id, symbol) => {
  const host = show(() => <ProviderIcon id={id} />);
  expect(reference(host)).toMatch(new RegExp(`provider-icons\\.svg#${symbol}$`));
});

// The first row's description is empty and must leave no empty element behind, so that row has one
// child and the second has two.
test("a provider's row begins with its icon and name, and a description if there is one", () => {
  const host = show(() => [
    <TolvoProviderRowLead id="openai" name="OpenAI" description="" />,
    <TolvoProviderRowLead id="openai" name="OpenAI" description="Clé API" />,
  ]);
  const texts = [...host.querySelectorAll(".tolvo-canon-fieldrow-text")];
  expect(texts.map((text) => [...text.children].map(({ textContent }) => textContent))).toEqual([
    ["OpenAI"],
    ["OpenAI", "Clé API"],
  ]);
});
