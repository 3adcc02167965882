/*
 * Simulates twelve weeks of a shop whose card reader pays out its takings less a fee, and accepts
 * the first proposal for each payout. quarterOf makes the closings, taken feeds the payouts one by
 * one to proposalsFor and books each answer on its closing, so an early mistake carries over to
 * later payouts. What counts is how many payouts went to a wrong closing and how much was taken
 * for fees beyond the real ones.
 */
import { expect, test } from "vitest";
import { addDays } from "../records/days";
import { groupBy } from "../records/group";
import { total } from "../records/money";
import { type Payer, unknownPayer } from "../records/takings";
import { nothingKnown, type PayablePiece } from "./known";
import { proposalsFor } from "./proposals";
import { piece } from "./testing/rent";

interface Till {
  readonly closes: "daily" | "weekly";
  /** Meal vouchers, in percent of what is paid by card. */
  readonly vouchers: number;
  /** Whether its closings tell both. */
  readonly tells: boolean;
}

const euros = (amount: number) => Math.round(amount * 100) / 100;
const sumOf = (amounts: readonly number[]) => total(amounts) / 100;
/**
 * A date without a time is read as UTC, so the weekday must be asked in UTC too, or it would shift
 * with the machine's time zone.
 */
const isWeekend = (day: string) => [0, 6].includes(new Date(day).getUTCDay());

/** Between one and two, as days differ, and the same in each run. */
function changing() {
  let state = 7919;
  return () => {
    // The product can pass 2^53 and be rounded, but it is rounded alike in each run. The remainder
    // stays below 2^31, which keeps the result from 1 to just under 2.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return 1 + state / 2 ** 31;
  };
}

function quarterOf({ closes, vouchers, tells }: Till) {
  const sales = changing();
  const days = closes === "daily" ? 1 : 7;
  return Array.from({ length: 84 / days }, (_, index) => {
    // The date is the last day of the period: 1 October for the first daily closing, 7 October for
    // the first weekly one.
    const date = addDays("2026-10-01", (index + 1) * days - 1);
    const card = euros(300 * days * sales());
    // The factor runs from 0.5 to 1.5, so 2 % of vouchers means 1 to 3 % of the cards, a range in
    // which the reader's 1.5 % lies as well.
    const meals = euros((card * vouchers * (sales() - 0.5)) / 100);
    let paidOn = addDays(date, closes === "daily" ? 1 : 2);
    // Closings of Friday, Saturday and Sunday are thus all paid on Monday, which is why payouts
    // are grouped by day below.
    while (isWeekend(paidOn)) paidOn = addDays(paidOn, 1);
    const told = tells ? { card, vouchers: meals } : { card: null, vouchers: null };
    const means = { ...told, cheque: null, payouts: [] };
    const open = euros(card + meals);
    const closing = piece(date, { date, open, means, sign: 1, party: "Clients de passage" });
    return { closing, card, paidOn };
  });
}

/** A card reader pays on the next working day, less 1,5 %: what comes of it when the first proposal is taken. */
function taken(till: Till) {
  const quarter = quarterOf(till);
  const closings = new Map(quarter.map(({ closing }) => [closing.id, closing]));
  let [wrong, invented] = [0, 0];
  for (const [day, paid] of groupBy(quarter, ({ paidOn }) => paidOn)) {
    const sold = sumOf(paid.map(({ card }) => card));
    const kept = euros(sold * 0.015);
    // Its first bill comes at the end of October.
    const billed = day > "2026-11-01" ? [{ name: "Carteo", share: 0.015 }] : [];
    // The reader is known as a biller from the start, but its share only for payouts from 2
    // November on.
    const payer: Payer = { ...unknownPayer, billers: ["Carteo"], billed };
    const label = `VIR CARTEO PAYOUT ${day.slice(8)}${day.slice(5, 7)}26`;
    const payout = { id: day, amount: euros(sold - kept), label, operation_date: day };
    // Closings of up to two weeks after the payout are offered too, so that a wrong one can be
    // picked.
    const pieces = [...closings.values()].filter(({ date }) => (date ?? "") <= addDays(day, 14));
    const [first] = proposalsFor({ ...nothingKnown, pieces, payer }, payout);
    const lines = (first?.lines ?? []).map(({ kind, choice, amount }) => ({
      fee: kind === "FEE" ? -amount : 0,
      closing: closings.get(choice),
      amount,
    }));
    const own = new Set(paid.map(({ closing }) => closing.id));
    // A payout counts once as wrong, whether nothing was proposed or some line names a closing it
    // didn't pay.
    if (lines.length === 0 || lines.some(({ closing }) => closing && !own.has(closing.id))) wrong++;
    // With cards of 1000 and vouchers of 20, the payout is 985. Settling all 1020 with a fee of 35
    // invents 20, as only 15 were kept. Fees that are too low don't make up for it.
    invented += Math.max(0, sumOf(lines.map(({ fee }) => fee)) - kept);
    for (const { closing, amount } of lines) {
      // The map is updated even after a wrong choice, as if the user had accepted it.
      if (closing) closings.set(closing.id, withPayout(closing, { label, amount }));
    }
  }
  return { wrong, invented: Math.round(invented) };
}

function withPayout(closing: PayablePiece, payout: { label: string; amount: number }) {
  const { means, open, paid } = closing;
  // The payout is kept with its label, because seenByPayer tells by the labels whose money has
  // already come.
  return {
    ...closing,
    open: euros(open - payout.amount),
    paid: euros(paid + payout.amount),
    means: means && { ...means, payouts: [...means.payouts, payout] },
  };
}

test.each<[Till["closes"], number, boolean, invented: number]>([
  ["weekly", 2, true, 0],
  ["weekly", 5, true, 0],
  ["weekly", 10, true, 0],
  ["daily", 2, true, 0],
  ["daily", 5, true, 0],
  ["daily", 10, true, 0],
  // Until its first bill tells what the reader keeps, so few vouchers look like its fee.
  ["weekly", 2, false, 37],
  ["weekly", 5, false, 0],
  ["weekly", 10, false, 0],
  ["daily", 2, false, 107],
  ["daily", 5, false, 0],
  ["daily", 10, false, 0],
])("payouts find their own %s closings beside %d %% of vouchers, told: %s", (...row) => {
  const [closes, vouchers, tells, invented] = row;
  // No row may have a wrong closing. The sums of 37 and 107 depend on the seed and on the order in
  // which quarterOf draws its numbers.
  expect(taken({ closes, vouchers, tells })).toEqual({ wrong: 0, invented });
});
