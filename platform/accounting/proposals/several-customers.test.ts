/*
 * Checks which open invoices are suggested when one incoming sum pays several customers' debts,
 * and how sure that suggestion is. The cases hand pieces and one bank movement to suggestionsFor
 * and read its first answer. The bank's label decides which way of grouping is tried, and the
 * amount which pieces are left in.
 */
import { expect, test } from "vitest";
import type { PayablePiece } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

const sale = (id: string, open: number, more: Partial<PayablePiece> = {}) =>
  piece(id, { nature: "FACTURE_CLIENT", party: `Maison ${id}`, sign: 1, open, ...more });
/**
 * Choices are sorted, so their order isn't tested; both values are undefined when nothing is
 * suggested.
 */
const firstFor = (pieces: readonly PayablePiece[], label: string, amount: number) => {
  const [first] = suggestionsFor({ pieces }, { ...movement, label, amount });
  return [first?.lines.map(({ choice }) => choice).toSorted(), first?.state];
};

const due = "2026-03-09";
/**
 * Sums overlap: a and other make 1195 like untold, b and c make 405.7 like later. Due dates, or
 * the count in the label, have to decide.
 */
const lot = [
  sale("a", 800, { due }),
  sale("b", 310.5, { due }),
  sale("c", 95.2, { due }),
  sale("later", 405.7, { due: "2026-04-09" }),
  sale("untold", 1195),
  sale("other", 395),
];
const credit = piece("credit", { nature: "AVOIR_CLIENT", party: "Maison a", open: 80 });

// 1205.7 is due in all: 895.2 lacks b's 310.5, and 1125.7 lacks the credit note's 80. At 1190 the
// missing 15.7 matches no invoice.
test.each<[string, string, number, readonly string[]]>([
  ["all that are due", "REMISE PRLV SEPA CORE 09 NB OPE 3", 1205.7, ["a", "b", "c"]],
  ["but for one", "REMISE LCR 2 EFFETS", 895.2, ["a", "c"]],
  ["several, though one invoice has their sum", "REMISE LCR 2 EFFETS", 1195, ["a", "other"]],
  ["less what one sent back", "ENCAISSEMENT EFFETS 5335", 1125.7, ["a", "b", "c", "credit"]],
  ["less a fee, which no bank keeps of them", "REMISE PRELEVEMENTS SEPA", 1190, []],
])("customers' debits and bills of exchange come for %s", (_, label, amount, expected) => {
  const [found, state] = firstFor([...lot, credit], label, amount);
  expect(found ?? []).toEqual(expected);
  expect(state).toBe(expected.length > 0 ? "likely" : undefined);
});

test("of many open invoices, which don't say when they are due, some come to any lot", () => {
  const some = [101.1, 202.3, 303.7, 404.9].map((open) => sale(`${open}`, open));
  // These make 26 invoices, above MOST_FOR_FEW (24), so the same four matches become doubtful.
  const others = Array.from({ length: 22 }, (_, index) => sale(`${index}`, 5000 + index * 7));
  const stateOf = (pieces: readonly PayablePiece[]) =>
    firstFor(pieces, "REMISE LCR 4 EFFETS", 1012)[1];
  expect([some, [...some, ...others]].map(stateOf)).toEqual(["likely", "doubtful"]);
});

test.each([
  ["VIR DDFIP 29 MANDAT 1204", ["a", "b"]],
  ["VIR DDFIP 29 REMB CRÉDIT TVA", []],
])("a public accountant pays for schools, and gives VAT back: %s", (label, expected) => {
  expect(firstFor(lot, label, 1110.5)[0] ?? []).toEqual(expected);
});

test("a cheque pays an invoice less its customer's credit note, and not less another one's", () => {
  const cheque = (party: string) =>
    firstFor([sale("a", 354.12), { ...credit, open: 28.32, party }], "REMISE CHEQUE 1", 325.8);
  expect(cheque("Maison a")).toEqual([["a", "credit"], "likely"]);
  expect(cheque("Maison b")[0]).not.toEqual(["a", "credit"]);
});

test.each(["", " c/o Régie du Rhône"])("a manager pays for his buildings%s", (care) => {
  const building = (id: string, open: number, date: string, name: string) =>
    sale(id, open, { date, party: `SDC ${name}${care}` });
  const pieces = [
    building("next", 534, "2026-02-28", "Les Tilleuls"),
    building("new", 420, "2026-02-28", "12 rue Pasteur"),
    building("old", 534, "2026-01-31", "Les Tilleuls"),
    sale("other", 954.3),
  ];
  // 954 lacks 534 of 1488, which both Tilleuls invoices have; ofWholeMonths seeks the missing one
  // among the youngest first, so next stays open.
  const paid = (amount: number) => firstFor(pieces, "VIR REGIE DU RHONE", amount);
  expect(paid(1488)).toEqual([["new", "next", "old"], "likely"]);
  // One of them is looked at again: the oldest are paid first.
  expect(paid(954)).toEqual([["new", "old"], "likely"]);
});
