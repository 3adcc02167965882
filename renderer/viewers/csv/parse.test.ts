/*
 * Checks the steps from raw text to a table, first the guess of the delimiter and the cutting into
 * records on their own, then the whole of parseCsv, which feeds one into the other. The later
 * tests fix which line gives the names of the columns and what counts as text above them.
 */
import { expect, test } from "vitest";
import { detectCsvDelimiter } from "./delimiter";
import { parseCsv } from "./parse";
import { parseRecords } from "./records";

test.each([
  ["a;b;c\n1;2;3", ";"],
  ["a,b;c", ";"],
  ['"a;b",c\n"d;e",f', ","],
  ["a\tb\r\n1,5\t2,5", "\t"],
  ['Écran 24" Dell;199,00\nTélé 55" Samsung;450,00', ";"],
  ["rien", ","],
  [
    `Compte;FR76\nPériode;janvier\nSolde;11 950,10\nDate;Libellé;Montant;Solde;Valeur;Type;Frais\n${"1/2;Loyer, mars;-19,90;11950,10;2/2;Bail;0,50\n".repeat(2)}`,
    ";",
  ],
])("%j is cut at %j", (text, delimiter) => {
  expect(detectCsvDelimiter(text)).toBe(delimiter);
});

// Pins the edge cases of quotes and line ends: a lone carriage return ends a line, blank records
// vanish, text after a closing quote stays in the field, and a quote that nothing closes is kept
// as a letter.
test.each<[string, string[][]]>([
  [
    'a;"b;c"\r\nd;e',
    [
      ["a", "b;c"],
      ["d", "e"],
    ],
  ],
  ['"dit ""oui""";x', [['dit "oui"', "x"]]],
  [
    '"deux\nlignes";x\ry;z',
    [
      ["deux\nlignes", "x"],
      ["y", "z"],
    ],
  ],
  [' ;;\n;\n"";\na', [["a"]]],
  [
    'Écran 24" Dell;199\nCâble;5\n"Télé 55"" ""plate""" ; 450\n"ouvert;b',
    [
      ['Écran 24" Dell', "199"],
      ["Câble", "5"],
      ['Télé 55" "plate" ', " 450"],
      ['"ouvert', "b"],
    ],
  ],
  ["", []],
])("%j has its records", (text, records) => {
  expect(parseRecords(text, ";")).toEqual(records);
});

// The third text holds "sens" inside "ESSENCE", yet its date and amount make it a row. The last
// has names only, but without a second line nothing is taken for a header.
test.each([
  ["Date;Libellé;Montant\n2024-01-01;Achat;12,50", true],
  ["2024-01-01;Achat;12,50\n2024-01-02;Vente;3", false],
  ["03/11/2026;CARTE TOTAL ESSENCE;-50,00\n04/11/2026;EDF;-12,30", false],
  ["Nom;Ville;Pays\na;b;c", true],
  ["Nom;Ville;42\na;b;c", false],
  ["Nom;Ville;Pays", false],
])("whether the first line of %j names the columns: %s", (text, hasHeader) => {
  expect(parseCsv(text).hasHeader).toBe(hasHeader);
});

test("columns without a name get one, names that come again a number, short rows empty fields", () => {
  const csv = parseCsv("\ufeffMontant;;Montant;Montant\n1;2\n");
  expect(csv.headers).toEqual(["Montant", "Colonne 2", "Montant 2", "Montant 3"]);
  expect(csv.rows).toEqual([["1", "2", "", ""]]);
});

const names = ["Date", "Libellé", "Débit", "Crédit"];
// Fields with figures don't count as names, so the first case starts at its third non-blank
// record, where four names exceed half of four columns.
test.each([
  [
    "Téléchargement du 12/11/2026;;;\n;;;\nCompte courant n° 123;;;\nDate;Libellé;Débit;Crédit\n",
    ["Téléchargement du 12/11/2026", "Compte courant n° 123"],
  ],
  [
    "Banque : 13825;Agence : 00200;Du : 01/10/2026;Au : 12/11/2026\nDate;Libellé;Débit;Crédit\n",
    ["Banque : 13825 Agence : 00200 Du : 01/10/2026 Au : 12/11/2026"],
  ],
  ["Date;Libellé;Débit;Crédit\n", []],
])("what a bank writes above the columns is no header: %j", (start, preamble) => {
  const csv = parseCsv(`${start}10/11/2026;"PRELEVEMENT\nEDF";45,00;\n`);
  expect(csv).toMatchObject({ headers: names, preamble });
  expect(csv.rows).toEqual([["10/11/2026", "PRELEVEMENT\nEDF", "45,00", ""]]);
});

test("a list whose columns have names of their own begins with them, whatever its lines hold", () => {
  const list =
    "Numéro;Intitulé;Nature\n401;Fournisseurs;Tiers\n471;Compte d'attente;Compte de tiers\n";
  expect(parseCsv(`${list}512;Banques;Trésorerie`)).toMatchObject({
    headers: ["Numéro", "Intitulé", "Nature"],
    preamble: [],
    rows: { length: 3 },
  });
});
