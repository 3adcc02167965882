/*
 * Checks the way from the bytes of an entries file to opening and closing balances. Small files
 * are built as text, read with `readEntries`, grouped into entries and compared as short strings
 * such as "411 120". Most variants of layout start from one sale, so a failure points to the
 * layout and not to the figures. Further tests cover refusals, encodings, journals that open a
 * year, and what a year leaves or begins with.
 */
import { describe, expect, test } from "vitest";
import { toEuros } from "../records/money";
import { groupEntries, isOpening } from "./group-entries";
import { closingBalances, openingBalances } from "./opening-balances";
import { readEntries } from "./read-entries";
import { readText } from "./read-text";

/**
 * The eighteen names in the legal order, which the reader also assumes when a file has no names.
 */
const head =
  "JournalCode\tJournalLib\tEcritureNum\tEcritureDate\tCompteNum\tCompteLib\tCompAuxNum\tCompAuxLib\t" +
  "PieceRef\tPieceDate\tEcritureLib\tDebit\tCredit\tEcritureLet\tDateLet\tValidDate\tMontantdevise\tIdevise";

/** "411 F-1 120,00 0,00" on one day, as lines of a file. */
function file(lines: readonly string[], { ends = "\r\n", journal = "VE", number = "1" } = {}) {
  const rows = lines.map((line) => {
    // Parted at spaces, so neither a label nor an amount may hold one here; what is left out
    // becomes empty, and the label "Vente".
    const [account = "", piece = "", debit = "", credit = "", label = "Vente"] = line.split(" ");
    return `${journal}\tVentes\t${number}\t20250131\t${account}\tCompte\t\t\t${piece}\t20250131\t${label}\t${debit}\t${credit}\t\t\t\t\t`;
  });
  return [head, ...rows, ""].join(ends);
}

/**
 * Goes through `groupEntries` as well, so that entries that don't balance are refused here too.
 * Credits show as negative: "706 -100".
 */
const told = (text: string) =>
  groupEntries(readEntries(text)).map(({ lines }) =>
    lines.map(({ account, party, amount }) => `${account} ${toEuros(amount)} ${party}`.trim()),
  );

const sale = ["411 F-1 120,00 0,00", "706 F-1 0,00 100,00", "44571 F-1 0,00 20,00"];
const saleRead = [["411 120", "706 -100", "44571 -20"]];

describe("files of other programs", () => {
  // Each case changes one habit of writing and has to give the same entry. The case without names
  // also fills ValidDate, because the reader knows such a file by its days in three places.
  test.each([
    ["as the law wants them", file(sale)],
    ["with doubled line ends", file(sale, { ends: "\r\r\n" })],
    ["parted by other signs", file(sale).replaceAll("\t", "|")],
    [
      "parted by commas",
      file(sale)
        .replace(/\d+,\d+/g, '"$&"')
        .replaceAll("\t", ","),
    ],
    [
      "parted by commas, with inches",
      file(sale).replaceAll(",", ".").replace("Vente", 'Écran 24"').replaceAll("\t", ","),
    ],
    [
      "in capitals, with a separator too many",
      file(sale).toUpperCase().replaceAll("\r\n", "\t\r\n"),
    ],
    [
      "without names",
      file(sale.map((line) => line))
        .split("\r\n")
        .slice(1)
        .join("\r\n")
        .replaceAll("Vente\t", "Vente\t")
        .replaceAll("\t\t\t\t\t\r\n", "\t\t\t20250201\t\t\r\n"),
    ],
    ["with points and zeros", file(sale).replaceAll("120,00", "0000120.00").replaceAll(",", ".")],
    ["with four decimals", file(sale).replaceAll(",00", ".0000")],
    ["with three decimals", file(sale).replaceAll(",00", ",000")],
    ["with a text that breaks its line", file(sale).replace("Vente", "Ven\r\nte")],
    ["with a separator in a text", file(sale).replace("Vente", "Ven\tte")],
    ["with a number for each line", file(sale).replace("\t1\t", "\t7\t")],
    [
      "with amounts below zero",
      file(["411 F-1 120,00 0,00", "706 F-1 -100,00 0,00", "44571 F-1 20,00- 0,00"]),
    ],
  ])("are read %s", (_, text) => {
    expect(told(text)).toEqual(saleRead);
  });

  // Only the first match is replaced, which is the entry's day on the first line. 99991231 is in
  // the calendar and refused all the same: a day must also be of our time.
  test.each(["00000000", "20260231", "99991231"])("of the day %s are refused", (day) => {
    expect(() => readEntries(file(sale).replace("20250131", day))).toThrow(`«\u00a0${day}\u00a0»`);
  });

  test("come out of a spreadsheet with one number for all, and third parties in their accounts", () => {
    // Has MONTANT and SENS in place of debit and credit, and COMPTEAUXNUM for the usual
    // CompAuxNum.
    const names =
      '"JOURNALCODE";"JOURNALLIB";"ECRITURENUM";"ECRITUREDATE";"COMPTENUM";"COMPTELIB";"COMPTEAUXNUM";"COMPTEAUXLIB";"PIECEREF";"PIECEDATE";"ECRITURELIB";"MONTANT";"SENS";"ECRITURELET";"DATELET";"VALIDDATE";"MONTANTDEVISE";"IDEVISE"';
    const row = (
      day: string,
      account: string,
      label: string,
      piece: string,
      sum: string,
      side: string,
    ) =>
      `"VE";"Ventes";"0";"${day}";"${account}";"${label}";"";"";"${piece}";"${day}";"Facture; ${piece}";"${sum}";"${side}";"";"";"";"";""`;
    // Both entries carry the number "0", so something else has to part them. The labels hold a
    // separator and doubled quotation marks, which only a reader that minds the quotes gets right.
    const text = [
      names,
      row("31/01/2025", "411DUPONT", "DUPONT SARL", "F-12", "1 200.00", "D"),
      row("31/01/2025", "706000", "Prestations", "F-12", "1 000.00", "C"),
      row("31/01/2025", "445710", "TVA collectée", "F-12", "200.00", "C"),
      row("14/02/2025", "411DUPONT", 'SARL ""LE PORT"" PARIS', "A-3", "-120.00", "D"),
      row("14/02/2025", "706000", "Prestations", "A-3", "-100.00", "C"),
      row("14/02/2025", "445710", "TVA collectée", "A-3", "-20.00", "C"),
    ].join("\r\n");
    // A negative amount changes sides: -120.00 on D is read as -120, and -100.00 on C as 100. The
    // party comes from the account's label, since "411DUPONT" is cut to 411.
    expect(told(text)).toEqual([
      ["411 1200 DUPONT SARL", "706000 -1000", "445710 -200"],
      ['411 -120 SARL "LE PORT" PARIS', "706000 100", "445710 20"],
    ]);
  });

  // The first case fails on the balance of the entry, the next three on reading a single line, the
  // last on its column names.
  test.each([
    ["an amount off by a cent", file(["411 F-1 120,01 0,00", "706 F-1 0,00 120,00"]), "0,01"],
    ["a day that doesn't exist", file(sale).replace("20250131\t411", "20250231\t411"), "Ligne 2"],
    ["an account of no class", file(["9 F-1 1,00 0,00"]), "Ligne 2"],
    ["an amount of forty digits", file([`411 F-1 ${"9".repeat(40)},00 0,00`]), "Ligne 2"],
    ["another file", "nom;prix\r\nLampe;12", "colonnes"],
  ])("are refused for %s, with the place", (_, text, reason) => {
    expect(() => told(text)).toThrow(reason);
  });

  // One word in several encodings: é is 0xe9 in Windows and 0x82 in DOS. Zero bytes and the end
  // mark 0x1a have to vanish, and so does the half letter left when the last byte is cut off.
  test.each([
    ["UTF-8", Buffer.from("\ufeffpréparé")],
    ["Windows", Buffer.from([0x70, 0x72, 0xe9, 0x70, 0x61, 0x72, 0xe9])],
    ["DOS", Buffer.from([0x70, 0x72, 0x82, 0x70, 0x61, 0x72, 0x82])],
    ["a spreadsheet's", Buffer.from("\ufeffpréparé", "utf16le")],
    ["DOS with its marks", Buffer.from("p\0r\x82par\x82\x1a", "latin1")],
    ["twice read", Buffer.from("prÃ©parÃ©")],
    ["UTF-8 with half a letter", Buffer.from("préparéé").subarray(0, -1)],
  ])("keep their accents: %s", (_, content) => {
    expect(readText(content)).toBe("préparé");
  });
});

// AD occurs twice with opposite answers, so the name of the journal counts beside its code, and
// "nouveau" alone isn't enough.
test.each([
  ["AN", "À-nouveaux", true],
  ["R1", "REPORT A NOUVEAU 2025", true],
  ["AD", "Définitifs", true],
  ["AD", "Achats divers", false],
  ["B2", "Banque, nouveau compte", false],
])("the journal %s %s opens the year: %s", (journal, name, expected) => {
  const lines = readEntries(file(sale, { journal }).replaceAll("\tVentes\t", `\t${name}\t`));
  expect(lines.map(isOpening)).toEqual(lines.map(() => expected));
});

test("a year may have more lines than a call has arguments", () => {
  const [line] = readEntries(file(["706 F-1 0,00 1,00"]));
  // 200,000 credits of 100 cents make -20,000,000. Spreading that many values into one call can
  // overflow the stack, so sums have to be made step by step.
  const year = Array.from({ length: 200_000 }, () => line ?? expect.fail());
  expect(closingBalances(year)).toMatchObject([{ account: "120", amount: -20_000_000 }]);
});

test("a year leaves its open invoices one by one, and its result", () => {
  const lines = readEntries(
    file([
      ...["411 F-1 120,00 0,00", "706 F-1 0,00 120,00", "411 F-2 60,00 0,00", "706 F-2 0,00 60,00"],
      ...["512 R 50,00 0,00", "411 F-1 0,00 50,00"],
    ]),
  );
  // F-1 keeps 120 - 50 = 70. Sales of 180 become the result on 120, in credit, and the four
  // balances add up to zero.
  expect(
    closingBalances(lines).map(({ account, amount }) => `${account} ${toEuros(amount)}`),
  ).toEqual([...["411 70", "411 60", "512 50", "120 -180"]]);
});

test("VAT that waits for payments names its invoices, unless some of it is of others", () => {
  const year = [
    ...["411 F-1 120,00 0,00", "706 F-1 0,00 100,00", "4458 F-1 0,00 20,00"],
    ...["411 F-2 60,00 0,00", "707 F-2 0,00 50,00", "44571 F-2 0,00 10,00"],
  ];
  // Gives the lines on 4458 alone, after adding more lines to the same year.
  const waiting = (more: string[]) =>
    closingBalances(readEntries(file([...year, ...more])))
      .filter(({ account }) => account === "4458")
      .map(({ label, amount }) => [label, toEuros(amount)]);
  const named = closingBalances(readEntries(file(year))).find(({ account }) => account === "411");
  expect(waiting([])).toEqual([[named?.label, -20]]);
  // The further 5 belong to no open invoice: the named parts make -20 and the whole -25, so the
  // balance stays in one piece under its account's label.
  const [[label] = []] = waiting(["512 R 5,00 0,00", "4458 R 0,00 5,00"]);
  expect(label).not.toBe(named?.label);
});

test("a year that runs began with the VAT of clients and that of suppliers, each on its side", () => {
  const lines = ["4458 AN 0,00 400,00", "4458 AN 200,00 0,00", "101 AN 200,00 0,00"];
  const found = openingBalances(readEntries(file(lines)));
  // Added up, the two would leave a single -200 and hide both sides.
  expect(found.map(({ account, amount }) => `${account} ${toEuros(amount)}`)).toEqual([
    ...["4458 -400", "4458 200", "101 200"],
  ]);
});
