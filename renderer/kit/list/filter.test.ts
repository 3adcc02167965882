/*
 * Checks how items are narrowed by a typed text and then put into groups, on plain texts as well
 * as on objects with nested fields. The calls are pure enough to need no page: each test passes
 * items and rules and compares names, order or counts.
 */
import { expect, test } from "vitest";
import { filterItems, groupItems } from "./filter";

const models = [
  { name: "Aquila", provider: { name: "Nord" } },
  { name: "Borealis", provider: { name: "Sud" } },
  { name: "Autre modèle…", provider: { name: "" }, always: true },
  { name: "Aquila mini", provider: { name: "Sud" } },
];
const names = (items: { name: string }[]) => items.map(({ name }) => name);
const rules = {
  filterKeys: ["name", "provider.name"],
  // The provider of this item is an empty text, so without the rule a search for "sud" would drop
  // it.
  skipFilter: (item: (typeof models)[number]) => item.always === true,
};

test("without a text every item stays in place, with one the unfiltered come last", () => {
  expect(filterItems(models, "", rules)).toEqual(models);
  // Capitals do not matter, as the text is lowercased before matching. The unfiltered item stands
  // third in the input too, but here because it is appended after the matches.
  expect(names(filterItems(models, "AQU", rules))).toEqual([
    "Aquila",
    "Aquila mini",
    "Autre modèle…",
  ]);
  // Sorted because only membership matters here: two items match by provider.name, the third is
  // never filtered.
  expect(names(filterItems(models, "sud", rules)).sort()).toEqual([
    "Aquila mini",
    "Autre modèle…",
    "Borealis",
  ]);
  expect(names(filterItems(models, "zzz", rules))).toEqual(["Autre modèle…"]);
});

test("texts match as people type them, and all that match are kept", () => {
  const companies = Array.from({ length: 40 }, (_, index) => `Société ${index}`);
  expect(filterItems(companies, "societe", {})).toEqual(companies);
  const costs = ["Main-d’œuvre", "Œuvres d’art", "Loyers"];
  expect(filterItems(costs, "oeuvre", {})).toHaveLength(2);
  // A straight apostrophe finds the typographic one.
  expect(filterItems(costs, "d'art", {})).toEqual(["Œuvres d’art"]);
  // The letters f, r, n, s occur in this order in both kept words; "Clients" has no f.
  expect(filterItems(["Fournitures", "Fournisseurs", "Clients"], "frns", {})).toHaveLength(2);
});

test("typed words are found in the singular too, before what only has their letters", () => {
  const commands = ["Sens des options", "Nouvelle session", "Modèles"];
  const found = ["Nouvelle session", "Sens des options"];
  // "Sens des options" stands first in the input but has only the letters, so the item with the
  // word overtakes it.
  expect(filterItems(commands, "sessions", {})).toEqual(found);
  const rows = commands.map((title) => ({ row: { title } }));
  const titles = filterItems(rows, "sessions", { filterKeys: ["row.title"] });
  expect(titles.map(({ row }) => row.title)).toEqual(found);
});

test("groups follow their first items and can be sorted", () => {
  const groupBy = (item: (typeof models)[number]) => item.provider.name;
  const categories = (order: typeof models, sorted = {}) =>
    groupItems(order, { groupBy, ...sorted }).map(({ category, items }) => [
      category,
      items.length,
    ]);

  expect(categories(models)).toEqual([
    ["Nord", 1],
    ["Sud", 2],
    ["", 1],
  ]);
  const sortGroupsBy = (a: { category: string }, b: { category: string }) =>
    b.category.localeCompare(a.category);
  // The comparison is reversed, so the order becomes Sud, Nord and the empty category.
  expect(categories(models, { sortGroupsBy })[0]).toEqual(["Sud", 2]);
  const sortBy = (a: { name: string }, b: { name: string }) => a.name.localeCompare(b.name);
  // Index 1 is Sud, whose items arrive as Borealis, Aquila mini and are sorted within the group.
  expect(names(groupItems(models, { groupBy, sortBy })[1]?.items ?? [])).toEqual([
    "Aquila mini",
    "Borealis",
  ]);
});
