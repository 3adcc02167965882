/*
 * Pins down the arithmetic of settlement lines: what counts for or against the expected amount,
 * when a line is complete, and which amounts are proposed or adjusted as others change. Amounts in
 * lines are text as typed in French, such as "1 281,08", while choices and expected amounts are
 * numbers. Cases that imitate typing feed the lines returned by one call into the next.
 */
import { expect, test } from "vitest";
import {
  choicesFor,
  isLineComplete,
  managersBalance,
  newLine,
  refundsIn,
  restOf,
  type SettlementLine,
  saySame,
  withChanged,
  withChosen,
  withoutLine,
  withSuggested,
} from "./settlement-lines";

/**
 * `isAgainst` makes "b" count the other way beside "a": 120.10 − 20.20 = 99.90.
 */
const piece = {
  value: "PIECE",
  label: "Pièce",
  choices: [
    { value: "a", label: "Facture", amount: 120.1 },
    { value: "b", label: "Avoir", amount: 20.2, isAgainst: true },
  ],
};
/**
 * Has no choices, so an amount alone completes it, and that amount may be negative.
 */
const fee = { value: "FEE", label: "Frais", isAdjustment: true };
const kinds = [piece, fee];
const line = (kind: string, amount: string, choice = ""): SettlementLine => ({
  kind,
  choice,
  amount,
});

test.each([
  ["455", 120, /CCA.* 120,00\u00a0€ dus à l'associé$/],
  ["455", -120, /CCA.* 120,00\u00a0€ dus par l'associé$/],
  ["108", -120, /exploitant.* −120,00\u00a0€$/],
] as const)("a balance of %s on %d says who owes it", (account, manager, text) => {
  // The patterns hold a no-break space before the euro sign and, for 108, a true minus sign rather
  // than a hyphen.
  expect(managersBalance({ account, manager })).toMatch(text);
});

test.each<[string, readonly SettlementLine[], number, number]>([
  [
    "a credit note is taken off",
    [line("PIECE", "120,1", "a"), line("PIECE", "20,2", "b")],
    99.9,
    0,
  ],
  ["alone it is money that came back", [line("PIECE", "20,2", "b")], 20.2, 0],
  ["a fee runs both ways", [line("PIECE", "1 281,08", "a"), line("FEE", "-12,68")], 1268.4, 0],
  ["too much is below zero", [line("PIECE", "0,3", "a")], 0.1, -0.2],
])("%s", (_, lines, expected, rest) => {
  // `toBe` wants the exact number: 0.1 − 0.3 in plain floating point is −0.19999999999999998, not
  // −0.2.
  expect(restOf(kinds, lines, expected)).toBe(rest);
});

test.each([
  [[line("PIECE", "1 200,5", "a")], true],
  [[line("PIECE", "1200,50", "b")], false],
  [[line("PIECE", "1200,50", "a"), line("FEE", "1")], false],
])("lines say the same however their amounts are written: %#", (lines, same) => {
  expect(saySame(lines, [line("PIECE", "1200,50", "a")])).toBe(same);
});

test("a line is complete once it says what and how much", () => {
  const isComplete = (one: SettlementLine) => isLineComplete(kinds, [one], one);
  const right = [line("PIECE", "5", "a"), line("FEE", "-5")];
  const wrong = [line("PIECE", "5"), line("PIECE", "-5", "a"), line("FEE", "x")];
  // Two amounts run together don't pass as one number.
  const twice = line("PIECE", "1120,00120", "a");
  const noLongerOffered = line("PIECE", "5", "settled by others");
  expect(right.every(isComplete)).toBe(true);
  expect([...wrong, twice, noLongerOffered].some(isComplete)).toBe(false);
  const paidOn = (date: string) => isComplete({ ...line("FEE", "5"), date });
  // The fee has no `day`, so an empty date doesn't hold it back.
  expect(["", "2026-11-15"].every(paidOn)).toBe(true);
  expect(["15/11", "31/11/2026", "9999-01-01"].some(paidOn)).toBe(false);
});

test("what runs against a movement is taken off other pieces, or was paid and comes back", () => {
  const [bill, credit] = [line("PIECE", "120,1", "a"), line("PIECE", "20,2", "b")];
  // Nothing stands beside the credit note for it to be taken off, and it isn't refundable.
  expect(isLineComplete(kinds, [credit], credit)).toBe(false);
  expect(isLineComplete(kinds, [bill, credit], credit)).toBe(true);
  const choices = [
    { value: "a", label: "Facture payée", isAgainst: true, isRefundable: true },
    { value: "b", label: "Autre", isAgainst: true, isRefundable: true },
  ];
  const paid = [{ ...piece, choices }];
  expect(isLineComplete(paid, [credit], credit)).toBe(true);
  expect(refundsIn(paid, [bill, credit])).toEqual([bill, credit]);
  // Where both lines run against the movement they add up: 120.10 + 20.20 = 140.30.
  expect(restOf(paid, [bill, credit], 140.3)).toBe(0);
  expect(refundsIn(kinds, [bill, credit])).toEqual([]);
});

test("what is missing is proposed, and never over what was typed", () => {
  // A fee takes the rest at once, sign included; a piece waits for its choice.
  expect(newLine(fee, -1.5).amount).toBe("-1,50");
  const blank = newLine(piece, 50);
  expect(blank.amount).toBe("");
  const category = { value: "urssaf", label: "URSSAF" };
  expect(withChosen(blank, category, 50).amount).toBe("50,00");
  expect(withChosen(line("PIECE", "7"), category, 50).amount).toBe("7");
  const [bill, credit] = piece.choices;
  const second = (choice = bill) => choice && withChosen(blank, choice, 10, true).amount;
  // With 10 left, the bill of 120.10 is cut to 10, but the credit note keeps its 20.20.
  expect([second(), second(credit)]).toEqual(["10,00", "20,20"]);
  // Of 585 € a closing of 600 € was paid, less fees, and gives way to another one.
  const closing = { value: "c", label: "Z", amount: 585, figure: 960 };
  // The line being replaced frees its 600, which the new closing's `figure` of 960 can hold, so it
  // isn't lowered to 585.
  expect(withChosen(line("PIECE", "600", "a"), closing, 0, true).amount).toBe("600,00");
});

test("the interest of an instalment comes off its capital, and nothing else gives way", () => {
  const capital = line("DIRECT", "512,50", "emprunt_versement");
  // Each keystroke has to give back what the one before took off. Otherwise 3 + 32 + 32 + 32.50
  // would leave 413.00 instead of 480.00.
  const typed = ["3", "32", "32,", "32,5"].reduce<readonly SettlementLine[]>(
    (lines, amount) => withChanged(kinds, lines, 1, line("DIRECT", amount, "interets"), 512.5),
    [capital, line("DIRECT", "")],
  );
  expect(typed.map(({ amount }) => amount)).toEqual(["480,00", "32,5"]);
  const fees = line("FEE", "1");
  expect(withChanged(kinds, [capital, line("FEE", "")], 1, fees, 512.5)).toEqual([capital, fees]);
});

test("a credit note leaves more of its bill to the payment that it was taken off", () => {
  const [bill, credit] = [{ value: "a", label: "Facture", figure: 1032 }, piece.choices[1]];
  const bills = [{ ...piece, choices: credit ? [bill, credit] : [] }];
  const lines = [line("PIECE", "957,60", "a"), line("PIECE", "")];
  const told = withChanged(bills, lines, 1, line("PIECE", "74,40", "b"), 957.6);
  // The bill grows to its full `figure`: 957.60 + 74.40 = 1032.00.
  expect(told.map(({ amount }) => amount)).toEqual(["1032,00", "74,40"]);
  expect(restOf(bills, told, 957.6)).toBe(0);
});

test("a credit note makes room for the bill that the form had shortened, as long as it is there", () => {
  const credit = { value: "d", label: "Avoir", amount: 144, isAgainst: true };
  const bills = [2208, 283.8, 598.2].map((figure, place) => ({
    value: `${place}`,
    label: "Facture",
    figure,
  }));
  const choices = [{ ...piece, choices: [...bills, credit] }];
  // The last bill was cut by 144, from 598.20 to 454.20, so that the three make 2946.
  const paid = ["2208,00", "283,80", "454,20"].map((amount, place) =>
    line("PIECE", amount, `${place}`),
  );
  const told = withChanged(
    choices,
    [...paid, line("PIECE", "")],
    3,
    line("PIECE", "144", "d"),
    2946,
  );
  expect(told.map(({ amount }) => amount)).toEqual(["2208,00", "283,80", "598,20", "144"]);
  // Removing the credit note takes the 144 off the same bill again.
  expect(withoutLine(choices, told, 3, 2946)).toEqual(paid);
});

test("a bill that was taken off one payout in part comes off the next with what is left of it", () => {
  const report = { value: "a", label: "Ventes", figure: 6000, amount: 815.64 };
  const fees = { value: "b", label: "Commissions", figure: 88.74, amount: 815.64 };
  const choices = [report, { ...fees, isAgainst: true, isRefundable: true }];
  const payout = [{ ...piece, choices }];
  const lines = [line("PIECE", "815,64", "a"), line("PIECE", "")];
  // Asked for with the report already in the lines, the fees are offered at the 88.74 left of
  // them; alone, at 815.64.
  const chosen = choicesFor(payout, lines, lines[1] ?? line("PIECE", ""))?.at(1);
  const next = withChosen(line("PIECE", ""), chosen ?? fees, 0, true);
  const told = withChanged(payout, lines, 1, next, 815.64);
  // 815.64 + 88.74 = 904.38, still within the report's 6000.
  expect(told.map(({ amount }) => amount)).toEqual(["904,38", "88,74"]);
  // Alone it is money that came back.
  const [, alone] = choicesFor(payout, [line("PIECE", "")], line("PIECE", "")) ?? [];
  expect(alone?.amount).toBe(815.64);
});

test("a fee on card takings was paid with them, and never adds to money that came in", () => {
  const sheet = { value: "a", label: "Caisse du 24/11", figure: 335.2 };
  const taken = { ...fee, feeOf: 250.43 };
  const till = [{ ...piece, choices: [sheet] }, taken];
  const type = (lines: readonly SettlementLine[], ...amounts: readonly string[]) =>
    amounts.reduce((all, amount) => withChanged(till, all, 1, line("FEE", amount), 250.43), lines);
  const lines = type([line("PIECE", "250,43", "a"), newLine(taken)], "2", "2,", "2,2", "2,27");
  expect(lines.map(({ amount }) => amount)).toEqual(["252,70", "2,27"]);
  expect(restOf(till, lines, 250.43)).toBe(0);
  // With `feeOf` the sign typed makes no difference: "2,27" and "-2,27" both come off 252.70.
  expect(restOf(till, [line("PIECE", "252,70", "a"), line("FEE", "-2,27")], 250.43)).toBe(0);
  // No more than its piece asks for.
  expect(type([line("PIECE", "250,43", "a"), newLine(taken)], "99")[0]?.amount).toBe("250,43");
  // Unlike the plain fee above, this one doesn't take the rest as its amount.
  expect(newLine(taken, 1.5).amount).toBe("");
});

test("another suggestion takes the place of what told all of a movement, and stands beside a part of it", () => {
  const invoice = (value: string, amount: number) => ({
    value,
    label: value,
    amount,
    figure: amount,
  });
  const choices = [invoice("F-1", 600), invoice("F-2", 720), invoice("F-3", 1200)];
  const offered = [{ value: "PIECE", label: "Pièce", choices }];
  // Together 1200, all of the movement, though F-2 is paid only in part.
  const told = [line("PIECE", "600,00", "F-1"), line("PIECE", "600,00", "F-2")];
  const other = line("PIECE", "1200,00", "F-3");
  const after = (lines: readonly SettlementLine[], isLimited: boolean) =>
    withSuggested(offered, lines, [other], 1200, isLimited).map(({ choice }) => choice);
  expect(after(told, true)).toEqual(["F-3"]);
  // F-2 alone tells 600 of 1200, so it stays and F-3 joins it.
  expect(after(told.slice(1), true)).toEqual(["F-2", "F-3"]);
  // A customer may pay an invoice twice.
  expect(after(told, false)).toEqual(["F-1", "F-2", "F-3"]);
});
