import {
  loanOf,
  movements,
  type Paper,
  papersOf,
  statementOf,
} from "../../platform/accounting/testing/print-shop";
import type { Piece } from "../../scripts/company/pieces";

const asPiece = (name: string, paper: Paper): Piece => ({
  ...paper,
  name,
  paper: paper.nature === "RELEVE_BANCAIRE" ? "csv" : "pdf",
});

/** In the shop's second year a client begins by paying what he owed from the first. */
const moved = [["01-06", "VIR LIBRAIRIE ANCRE", 600, {}], ...movements.slice(1)] as const;
const vatPaid = ["07-21", "DGFIP TVA", -1828, {}] as const;

/**
 * What comes in through the year: quarters with their months, and the papers of each. The bank sends its
 * statement at the end of a quarter; a month may bring nothing.
 */
export function papersByQuarter(year: number, siren: string): readonly (readonly Piece[][])[] {
  const papers = Object.entries({ ...papersOf(year, siren), loan: loanOf(year) });
  const monthOf = (day: string) => Number(day.slice(-5, -3));
  const told = [...moved, vatPaid].toSorted(([one], [other]) => (one < other ? -1 : 1));
  return [3, 6, 9, 12].map((last) => {
    const inQuarter = ([day]: readonly [string, ...unknown[]]) =>
      Math.ceil(monthOf(day) / 3) * 3 === last;
    const statement = asPiece(`releve-${last}`, statementOf(year, told.filter(inQuarter)));
    return [last - 2, last - 1, last]
      .map((month) => [
        ...papers
          .filter(([, { day }]) => monthOf(day) === month)
          .map(([name, paper]) => asPiece(name, paper)),
        ...(month === last ? [statement] : []),
      ])
      .filter((came) => came.length > 0);
  });
}

/** The entries of the shop's first year, as its former program exports them. */
export function formerBooks(year: number, siren: string) {
  const entries: [day: string, label: string, ...lines: [string, number, string?][]][] = [
    ["1104", "Capital", ["512", 10_000], ["101", -10_000]],
    ["1120", "Enseigne", ["623", 500], ["44566", 100], ["512", -600]],
    ["1218", "Affiches", ["411", 600, "Librairie Ancre"], ["707", -500], ["44571", -100]],
    ["1231", "TVA du trimestre", ["44571", 100], ["44566", -100]],
  ];
  const head =
    "JournalCode|JournalLib|EcritureNum|EcritureDate|CompteNum|CompteLib|CompAuxNum|CompAuxLib|PieceRef|PieceDate|EcritureLib|Debit|Credit|EcritureLet|DateLet|ValidDate|Montantdevise|Idevise";
  const rows = entries.flatMap(([day, label, ...lines], index) =>
    lines.map(([account, amount, party = ""]) => {
      const date = `${year}${day}`;
      const number = String(index + 1);
      const sums = [Math.max(amount, 0), Math.max(-amount, 0)].map((sum) => sum.toFixed(2));
      return [
        ...["OD", "Opérations", number, date, account, label, party, party, number, date, label],
        ...[...sums, "", "", date, "", ""],
      ].join("|");
    }),
  );
  return { name: `${siren}FEC${year}1231.txt`, content: [head, ...rows].join("\r\n") };
}
