import { expect, test } from "vitest";
import { pieceSearchText } from "../../data/pieces/search-text";
import { filterItems } from "../../kit/list/filter";
import { limitByGroup, listRules, matches, type OpenEntry, uniqueEntries } from "./entries";

const entry = (id: string, group = "Pièces"): OpenEntry => ({
  kind: "piece",
  id,
  title: `Relevé ${id}`,
  group,
});

test("a file that is a piece too is listed once, and no group hides the others", () => {
  const pieces = Array.from({ length: 9 }, (_, index) => entry(`${index}.pdf`));
  const all = uniqueEntries([entry("3.pdf", "Fichiers"), ...pieces, entry("ses_1", "Sessions")]);
  const groups = limitByGroup(all).map(({ group }) => group);
  expect(groups).toEqual(["Fichiers", ...Array(5).fill("Pièces"), "Sessions"]);
});

test.each([
  ["RELEVE 2026", true],
  ["2026  relevé", true],
  ["relevé 2025", false],
])("%s: %s", (query, found) => {
  expect(matches(entry("2026/11.csv"), query)).toBe(found);
});

test.each([
  ["bellevue", true],
  ["mars hôtel", true],
  ["FA-2026-0133", true],
  ["8023,66", true],
  ["8 023.66", true],
  ["mars 2026 8 023", true],
  ["03/2026 bellevue", true],
  ["02/03/2026", true],
  ["éclairage factures", true],
  ["avril bellevue", false],
  ["8 024", false],
])("the invoice of a customer by %s: %s", (query, found) => {
  const path = "pieces/2026/03/FACTURE_CLIENT/scan.pdf";
  const known = { third_party: "Hôtel Bellevue", label: "Éclairage", number: "FA-2026-0133" };
  const told = { ...known, amount: 8023.66, day: "2026-03-02" };
  const searchText = pieceSearchText("scan.pdf", path, told);
  const piece = { name: "scan", day: "02/03/2026", amount: "8 023,66 €", searchText };
  expect(matches({ ...entry(path), piece }, query)).toBe(found);
});

test.each([
  ["mouvements", ["Transactions"]],
  ["véhic", ["Indemnités kilométriques", "Immobilisations"]],
  ["nouvelle facture", ["Factures clients"]],
  ["factures clients", ["Factures clients", "Balance âgée"]],
])(
  "a view is found by what owners call it, after those that are called so: %s",
  (query, titles) => {
    const view = (title: string, description: string) => ({
      kind: "analytics" as const,
      id: `views/${title}.mdx`,
      title,
      group: "Vues",
      description,
    });
    const views = [
      view("Balance âgée", "Factures des clients par échéance"),
      view("Transactions", "Mouvements des comptes"),
      view("Indemnités kilométriques", "Frais des véhicules"),
      view("Immobilisations", "Matériel, véhicules"),
      view("Factures clients", "Nouvelle facture"),
    ];
    const found = views.filter((one) => matches(one, query));
    expect(filterItems(found, query, listRules).map(({ title }) => title)).toEqual(titles);
  },
);
