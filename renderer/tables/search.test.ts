/*
 * Checks the row search on raw records, then on texts that the caller describes. It covers
 * amounts, days, plurals and accents as people type them.
 */
import { expect, test } from "vitest";
import { formatAmount } from "./amount";
import { createRowSearch } from "./search";

test("a search compares raw values, whatever the case", () => {
  const rows = [
    { date: "2024-03-31", label: "Loyer Mars", amount: 1234.5, note: null },
    { date: "2024-04-30", label: "Loyer avril", amount: 7, note: undefined },
  ];
  const find = createRowSearch();
  // Gives positions in `rows`, which works because the search returns the same row objects.
  const found = (text: string) => find(rows, text).map((row) => rows.indexOf(row as never));
  expect(found(" LOYER ")).toEqual([0, 1]);
  for (const words of ["1234.5", "mars 2024", "mar loyer"]) expect(found(words)).toEqual([0]);
  // The number 7 is searched as "7.00", hence a match for "7,00".
  for (const amount of ["1234,50", "1 234,5", "7,00"]) expect(found(amount)).toHaveLength(1);
  for (const day of ["2024-03", "31/03/2024", "31/03"]) expect(found(day)).toEqual([0]);
  expect(found("null")).toEqual([]);
  expect(found("")).toEqual([0, 1]);
});

// "iris" without its s would be "iri", which lies inside "mairie": that row must not be found.
test("a plural finds what is told once, and no other word that holds its letters", () => {
  const [grant, workshop] = [{ label: "Aide de la mairie" }, { label: "Atelier Iris" }];
  const find = createRowSearch<{ label: string }>(({ label }) => label);
  expect(find([grant, workshop], "aides")).toEqual([grant]);
  expect(find([grant, workshop], "iris")).toEqual([workshop]);
});

test.each(["1234,5", "1 234", "cafe"])("%s is found however it is written", (text) => {
  const find = createRowSearch<{ amount: number }>(({ amount }) => `Café ${formatAmount(amount)}`);
  expect(find([{ amount: 1234.5 }], text)).toHaveLength(1);
});
