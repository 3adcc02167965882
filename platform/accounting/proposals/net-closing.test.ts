/*
 * Checks when money that goes back to a customer is proposed as already deducted from a closing,
 * where a credit note would deduct it twice. Each test sends pieces and a bank movement through
 * suggestionsFor and looks at what the first line chooses and how certain the state is. The first
 * test depends on netClosing and its customers' texts, the other two on card sums: payouts above
 * what the closing tells have to match what the terminal took back.
 */
import { expect, test } from "vitest";
import type { PayablePiece } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, own, piece } from "./testing/rent";

test("what a wallet gave back is taken off in the report of its sales: a credit note would do so once more", () => {
  const report = piece("report", { party: "Clients", open: 900, paid: 210, sign: 1 });
  const note = piece("note", { nature: "AVOIR_CLIENT", party: "Julie Marchal", open: 35 });
  const back = { ...movement, amount: -35, label: "Remboursement à Julie Marchal" };
  // Gives a pair for each suggestion: the choice of its first line and whether it is doubtful, so
  // "sure" and "likely" both read as false.
  const found = (pieces: readonly PayablePiece[], customer = "Paiement de Julie Marchal") => {
    const netClosing = { id: "report", name: "Ventes 10", customers: [customer] };
    return suggestionsFor({ pieces, netClosing }, back).map(({ lines, state }) => [
      lines[0]?.choice,
      state === "doubtful",
    ]);
  };
  expect(found([report])).toEqual([["report", false]]);
  expect(found([report], "REMISE CB 0012")).toEqual([["report", true]]);
  // With nothing paid on the closing yet, there is no payment that the refund could come out of.
  expect(found([{ ...report, paid: 0 }])).toEqual([]);
  // A till that was just paid has deducted nothing.
  expect(found([{ ...report, paid: 900, open: 0 }])).toEqual([]);
  // Paid before less was sold.
  const overpaid = { ...report, paid: 0, open: 35, sign: -1, is_overpaid: true };
  // Nothing is paid here either, but is_overpaid is enough for the closing to count as paid.
  expect(found([overpaid])).toEqual([["report", false]]);
  // Which one it is asks the credit note then.
  expect(found([report, note]).map(([choice]) => choice)).toEqual(["report", "note"]);
});

test.each(["REMISE CB DU 07/03", "REMBOURSEMENT CB 07/03"])(
  "%s: what the terminal takes back a day after its payout is taken off in the closing of the day that it names",
  (label) => {
    const till = { party: "Clients de passage", sign: 1 } as const;
    const closing = (date: string, card: number) => {
      const means = { card, vouchers: null, cheque: null, payouts: [] };
      return piece(date, { ...till, date, open: card, means });
    };
    // The payout of 327 is 109 above these 218, just what goes back later. The closing of 14 March
    // tells 327 itself, so the sum alone would lead the payout there.
    const day = closing("2026-03-07", 218);
    const pieces = [day, closing("2026-03-14", 327)];
    const payout = { ...movement, id: "in", amount: 327, label: "REMISE CB DU 07/03" };
    const back = { ...movement, operation_date: "2026-03-11", amount: -109, label };
    const movements = [payout, back].map((one) => ({ ...own, ...one, date: one.operation_date }));
    const firstFor = (one: typeof movement, all: readonly PayablePiece[]) => {
      const [found] = suggestionsFor({ pieces: all, movements }, one);
      return [found?.lines.map(({ choice, amount }) => `${choice} ${amount}`).join(), found?.state];
    };
    expect(firstFor(payout, pieces)[0]).toBe("2026-03-07 327,00");
    expect(firstFor(back, pieces)).toEqual(["2026-03-07 109,00", "likely"]);
    const payouts = [{ label: payout.label, amount: 327 }];
    const means = { card: 218, vouchers: null, cheque: null, payouts };
    // 218 less the payout of 327 leaves 109 owed the other way, hence the turned sign.
    const paid = { ...day, means, open: 109, paid: 0, is_overpaid: true, sign: -1 };
    // As the agent's list has it, once it proposed the payout for it.
    const listed = { ...day, means, open: 0, paid: 327 };
    for (const closing of [paid, listed]) {
      // The next day's terminal took back as much.
      const pieces = [{ ...closing, id: "next", date: "2026-03-08" }, closing];
      // The payout is dropped from the movements because means.payouts tells it now. Both closings
      // are 109 over and "next" stands first, so only the day in the label leads to 7 March.
      const told = suggestionsFor({ pieces, movements: movements.slice(1) }, back);
      expect(told[0]).toMatchObject({ state: "sure", lines: [{ choice: "2026-03-07" }] });
    }
  },
);

test.each([
  // The closing has taken off 690 of 1,200.
  [510, ["500,00", "690,00", "700,00"]],
  // It hasn't: a credit note does.
  [1200, ["500,00", undefined, "700,00"]],
  // Its last payout is on the next statement: until then the first one isn't the whole week less a fee, and who got money
  // back may have a credit note.
  [510, ["500,00", "690,00 ?"]],
  // Two customers got money back.
  [450, ["500,00", "690,00", "700,00", "60,00"]],
])(
  "of a week whose closing tells %d €, a terminal pays out two days and takes back a sale: %j",
  (card, told) => {
    // All payouts come to 1,200. Less 510 that leaves 690, the first refund; less 450 it leaves
    // 750, which is neither refund alone but 690 and 60 together.
    const means = { card, vouchers: null, cheque: null, payouts: [] };
    const till = { party: "Clients de passage", sign: 1, means } as const;
    const pieces = [
      piece("week", { ...till, date: "2026-03-28", open: card }),
      piece("next", { ...till, date: "2026-04-04", open: 1400 }),
    ];
    const moved = [
      ["2026-03-25", "REMISE CB DU 24/03", 500],
      ["2026-03-27", "REMBOURSEMENT CB CLIENT DU 26/03", -690],
      ["2026-03-30", "REMISE CB DU 28/03", 700],
      ["2026-03-31", "REMBOURSEMENT CB CLIENT DU 27/03", -60],
    ] as const;
    // The number of expected results also sets how much the bank has shown so far. With two
    // movements, 500 less 510 is below zero, which leaves the refund doubtful.
    const all = moved
      .slice(0, told.length)
      .map(([date, label, amount]) => ({ ...own, id: label, date, label, amount }));
    const found = all.map((one) => {
      const [first] = suggestionsFor(
        { pieces, movements: all },
        { ...one, operation_date: one.date },
      );
      const lines = first?.lines.map(({ choice, amount }) => `${choice} ${amount}`).join();
      return first?.state === "doubtful" ? `${lines} ?` : lines;
    });
    expect(found).toEqual(told.map((amount) => amount && `week ${amount}`));
  },
);
