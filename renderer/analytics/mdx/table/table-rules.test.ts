/*
 * Checks the plain functions behind a table, without drawing one: how values are written and
 * summed, columns described, rows tinted and grouped, filters opened, and rows exported or linked.
 * Tests hand them small literal inputs and share no state that changes. Where a function remembers
 * its last result, as with value groups and table rows, the test calls the same one repeatedly and
 * compares the objects themselves.
 */
import { expect, test } from "vitest";
import type { DataTableColumn } from "../../../tables/data-table/columns";
import { columnShape, keptAmount } from "./columns";
import { tableCsv } from "./csv";
import { createPrefixGroups, createValueGroups, keysOf, type TableGroup } from "./groups";
import { buildInitialColumnFilters } from "./initial-filters";
import { linkOf } from "./link";
import { parseTableRules, toneOfRow } from "./row-rules";
import { createTableRows } from "./rows";
import { formatTableValue, sumOf } from "./values";

/**
 * French numbers are written with no-break spaces, which look like ordinary ones in a failed test;
 * they are made ordinary here.
 */
const plain = (text: string) => text.replace(/[\u00a0\u202f]/g, " ");

// An amount that rounds to nothing loses its minus, and other negatives carry the true minus sign,
// not a hyphen. Words in a typed column stay as they are. 23:30 UTC is already 6 March in Paris,
// yet the day written is the one in the text.
test.each([
  ["euro", 1234.567, "1 234,57 €"],
  ["euro", "-0.001", "0,00 €"],
  ["percent", 0.1234, "12,3 %"],
  ["days", 1234.567, "1 235 j"],
  ["integer", "3", "3"],
  ["number", 1234.567, "1 234,57"],
  [undefined, -12, "−12,00"],
  ["euro", "à voir", "à voir"],
  ["date", "2024-03-05T23:30:00Z", "05/03/2024"],
  ["date", "2024-03", "03/2024"],
  ["date", "bientôt", "bientôt"],
])("%s writes %s as %s", (type, value, text) => {
  expect(plain(formatTableValue(value, type))).toBe(text);
});

// toBe is exact, while 0.1 + 0.2 is 0.30000000000000004 in floating point, so the sum has to be
// rounded. Rounding each part to cents first would give 0.99 for the second case and 0 for the
// third.
test.each([
  [[0.1, "0.2", null, "à voir"], 0.3],
  // Shares of a whole are finer than cents.
  [[0.333, 0.333, 0.334], 1],
  [[0.004, 0.004, 0.002], 0.01],
])("%j add up to %d", (values, sum) => {
  expect(sumOf(values)).toBe(sum);
});

// An open balance goes before other amounts wherever it stands; else the last amount is kept. For
// debit beside credit neither is, as one alone would tell half.
test.each([
  ["amount open_balance paid", "open_balance"],
  ["bought sold date", "sold"],
  ["debit credit", undefined],
  ["date", undefined],
])("of the columns %s one stays in sight: %s", (keys, kept) => {
  const columns = keys.split(" ").map((key) => ({ key }));
  expect(keptAmount(columns, (key) => (key === "date" ? "date" : "euro"))).toBe(kept);
});

/**
 * Enough different names for a column to count as varied; two are not.
 */
const many = Array.from({ length: 21 }, (_, index) => `Client ${index}`);

// Digits are codes where the source says text, and amounts where it says nothing. One word among
// them makes the column text, and blanks have no say. toMatchObject compares just the fields
// named.
test.each([
  [["401", "44571"], "text", { type: "text", holdsCodes: true }],
  [["10.50", 3, null], undefined, { type: "amount" }],
  [[1, 2], "number", { type: "number" }],
  [["10", "dix"], undefined, { type: "text", holdsCodes: false, isVaried: false }],
  [["2024-01-02", ""], undefined, { type: "date" }],
  [many, undefined, { type: "text", isVaried: true }],
  [[null, ""], undefined, { type: "empty" }],
] as const)("a column of %j is read from its cells", (cells, kind, shape) => {
  expect(columnShape({ key: "a", label: "A" }, () => cells, { kind })).toMatchObject(shape);
});

test("the first rule that holds tints a row", () => {
  // The order of rules matters: "60" meets the first one and is red, 31 fails it and meets the
  // second. A null delay meets neither. The last rule names no colour, and the others must still
  // be read.
  const rules = parseTableRules(
    "retard>=60:red; retard>30:amber;Résultat<0:amber;statut=LATE:red;x>1",
  );
  const rows = [{ retard: "60" }, { retard: 31 }, { retard: null }, { Résultat: -1 }];
  const tones = [...rows, { statut: "LATE" }].map((row) => toneOfRow(row, rules));
  expect(tones).toEqual(["critical", "warning", undefined, "warning", "critical"]);
});

test("groups sum their rows, and stay the same while their rows do", () => {
  const rows = [
    { compte: "401", debit: "1.1", note: "" },
    { compte: null, debit: 5, note: "a" },
    { compte: "401", debit: 2.2, note: "b" },
  ];
  const toGroups = createValueGroups({
    column: "compte",
    summed: ["debit"],
    isChild: ({ note }) => note !== "",
  });
  const groups = toGroups(rows);
  // 1.1 + 2.2 is 3.3000000000000003 unless rounded. The first row of 401 has an empty note, so it
  // counts in the sum but is no child. A null account gets the key "".
  expect(groups.map(({ key, parent, children }) => [key, parent.debit, children.length])).toEqual([
    ["401", 3.3, 1],
    ["", 5, 1],
  ]);
  // The new row's empty account falls in with the null one, so that group's parent is made anew,
  // while 401 keeps the very same object.
  const after = toGroups([...rows, { compte: "", debit: 1, note: "c" }]);
  expect(after.map(({ parent }, index) => parent === groups[index]?.parent)).toEqual([true, false]);
});

test("accounts stand below what their numbers begin with", () => {
  // Writes a group as its name, followed by the list of its subgroups where it has some.
  const tree = (groups: readonly TableGroup[]): unknown[] =>
    groups.flatMap(({ key, parent, subgroups }) => {
      const name = parent.label ? `${key} ${parent.label}` : key;
      return subgroups ? [name, tree(subgroups)] : [name];
    });
  const toTree = createPrefixGroups("code");
  const rows = [{ code: "411" }, { code: "402" }, { code: "401" }, { code: "40", label: "Tiers" }];
  // 41 has no row of its own but is made for 411. The row 40 lends its label to the level above
  // 401 and 402 instead of standing below it.
  expect(tree(toTree(rows))).toEqual(["4", ["40 Tiers", ["401", "402"], "41", ["411"]]]);
  // Keys come from top to bottom, each level before what stands below it, as they are read on
  // screen.
  expect(keysOf(toTree(rows))).toEqual(["4", "40", "401", "402", "41", "411"]);
  // Two rows with the same code stand below one group of that code, and rows without a code come
  // first under "".
  expect(tree(toTree([{ code: "7" }, { code: "7" }, { code: null }]))).toEqual(["", "7", ["7"]]);
});

test("a view opens on what was asked for", () => {
  const columns: DataTableColumn[] = [
    { key: "jour", label: "", filter: { type: "date" } },
    { key: "montant", label: "", filter: { type: "number" } },
    { key: "nom", label: "", filter: { type: "text" } },
    { key: "tiers", label: "", filter: { type: "select-auto" } },
    {
      key: "statut",
      label: "",
      filter: { type: "select-auto", format: (code) => (code === "LATE" ? "En retard" : null) },
    },
  ];
  // The one row supplies the values that the select filters can offer.
  const open = (wanted: Record<string, string>) =>
    buildInitialColumnFilters(wanted, columns, [{ statut: "LATE", tiers: "Roux, Fils" }]);
  // Two keys, _from and _to, make one range; a bare number becomes a range that begins and ends
  // with it.
  expect(open({ jour_from: "2024-01-01", jour_to: "2024-03-31", montant: "120" })).toEqual({
    jour: { type: "date", from: "2024-01-01", to: "2024-03-31" },
    montant: { type: "number", min: 120, max: 120 },
  });
  // A list is split at commas, trimmed and matched whatever its case, and LATE is replaced by the
  // label the filter shows. PAID has no label and stays as it is. A text asked for with _like
  // keeps its comma.
  expect(open({ statut: " late, PAID", nom_like: "a,b" })).toEqual({
    statut: { type: "select", selected: new Set(["En retard", "PAID"]) },
    nom: { type: "text", value: "a,b" },
  });
  expect(open({ statut_like: "retard" })).toEqual({
    statut: { type: "select", selected: new Set(["En retard"]) },
  });
  // A value that exists whole is not split at its comma.
  expect(open({ tiers: "Roux, Fils" })).toEqual({
    tiers: { type: "select", selected: new Set(["Roux, Fils"]) },
  });
  // A number that can't be read, an unknown column and an empty value leave no filter at all,
  // rather than one that hides every row.
  expect(open({ nom: "a,b", montant: "beaucoup", autre: "1", jour: "" })).toEqual({});
});

test("rows go to other programs as plain values", () => {
  const columns = [
    { key: "nom", label: "Nom, prénom" },
    { key: "montant", label: "Montant" },
  ];
  const rows = [
    { nom: 'Le "Grand" Café', montant: 1234.5 },
    { nom: null, montant: false },
  ];
  // The byte order mark lets spreadsheets read the accents as UTF-8. A quote is doubled inside
  // quotes, null leaves an empty field, and false is written out.
  expect(tableCsv(columns, rows)).toBe(
    '\ufeff"Nom, prénom",Montant\n"Le ""Grand"" Café",1234.5\n,false',
  );
  expect(tableCsv(columns, [])).toBe('\ufeff"Nom, prénom",Montant\n');
  // Spreadsheets take a text that begins with = or - for a formula; an apostrophe before it keeps
  // it text. That holds after a semicolon too, where some of them begin a new cell. A phone number
  // and a true negative number stay as they are.
  const labels = ["=WEBSERVICE(A1)", "-2+cmd|x!A0", "+33 1 40 00 00 00", -12.5, "VIR X;=cmd|A0"];
  const texts = tableCsv(
    columns.slice(1),
    labels.map((montant) => ({ montant })),
  ).split("\n");
  expect(texts.slice(1)).toEqual([
    "'=WEBSERVICE(A1)",
    "'-2+cmd|x!A0",
    "+33 1 40 00 00 00",
    "-12.5",
    "VIR X;'=cmd|A0",
  ]);
});

test.each([
  ["file://{url}", "file://a.pdf"],
  ["file://{autre}", undefined],
  ["view://tiers", undefined],
  ["declaration://{id}::{url}", "declaration://7::a.pdf"],
  ["view://tiers?nom={nom}", "view://tiers?nom=Bric%20%26%20Co"],
])("the link %s of a row is %s", (template, link) => {
  expect(linkOf(template, { url: "a.pdf", id: 7, nom: "Bric & Co", autre: null })).toBe(link);
});

test("rows that a change left as they were are the same objects", () => {
  const toRows = createTableRows();
  const read = (...values: string[]) => toRows(["nom"], [{ values }]);
  const before = read("a", "b", "c", "d");
  const after = read("a", "x", "y", "c", "d");
  expect(after.map(({ nom }) => nom)).toEqual(["a", "x", "y", "c", "d"]);
  // c and d each moved down one place and are still the old objects; x and y are new, hence -1.
  expect(after.map((row) => before.indexOf(row))).toEqual([0, -1, -1, 2, 3]);
  expect(read("d")).toEqual([{ nom: "d" }]);
});
