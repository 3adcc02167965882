/*
 * Checks on which till closings a bank receipt is laid, by the day its label tells or by the order
 * in which the closings were written. Invented closings and a movement go through suggestionsFor,
 * and only the first proposal is compared. Each closing is made with its date as id, so most
 * choices read as dates.
 */
import { expect, test } from "vitest";
import { type Payer, unknownPayer } from "../records/takings";
import { suggestionsFor } from "./testing/as-shown";
import { movement, own, piece } from "./testing/rent";

const payer: Payer = { ...unknownPayer, told: "takings" };
/**
 * Only the card part stands in the means: what is insured shows as the rest of the open sum.
 */
const closing = (date: string, card: number, insured = 0) => {
  const means = { card, vouchers: null, cheque: null, payouts: [] };
  const sale = { nature: "FACTURE_CLIENT", sign: 1, party: "Clients de passage" } as const;
  return piece(date, { ...sale, date, open: card + insured, means });
};

const weeks = ["2026-03-15", "2026-03-22", "2026-03-29"];
/**
 * March has no closing, so 61 days follow a gap of 28. Gaps of 1.5 times the least or more are
 * left out, which makes the rhythm 28 + 3 = 31 days: 2 March lies 59 days before 30 April and
 * stays uncounted.
 */
const months = ["2026-01-31", "2026-02-28", "2026-04-30"];

// Weekly closings have a rhythm of 7 days. 13 March lies 2 days before the 15th and is counted
// there; 3 March lies 12 days before it, so its own closing must be missing. The one of 31 March
// ends a month and is left out of the rhythm.
test.each<[string, string, readonly string[], string | undefined]>([
  ["13/03", "2026-03-16", weeks, "2026-03-15"],
  ["16/03", "2026-03-17", weeks, "2026-03-22"],
  // The closing of 8 March is missing.
  ["03/03", "2026-03-04", weeks, undefined],
  ["08/03", "2026-03-09", weeks, undefined],
  ["30/03", "2026-03-31", [...weeks, "2026-03-31", "2026-04-05"], "2026-03-31"],
  ["01/02", "2026-02-02", months, "2026-02-28"],
  ["02/03", "2026-03-03", months, undefined],
  ["01/05", "2026-05-04", ["2026-05-31", "2026-06-30"], "2026-05-31"],
  // Who closes each evening may count a Sunday with the next day.
  ["08/03", "2026-03-09", ["2026-03-06", "2026-03-07", "2026-03-09"], "2026-03-09"],
])(
  "the terminal's cards of %s, paid out on %s, are counted by the next of %s",
  (day, date, days, counted) => {
    // A later one has just this sum left.
    const pieces = days.map((one) => closing(one, one === days.at(-1) ? 297.56 : 900));
    const paid = {
      ...movement,
      operation_date: date,
      amount: 297.56,
      label: `REMISE CB DU ${day}`,
    };
    const [first] = suggestionsFor({ pieces, payer }, paid);
    // Where no closing counts the day, no proposal may come at all, not even for the last closing
    // with its exact sum.
    expect(first?.lines.map(({ choice }) => choice)).toEqual(counted && [counted]);
  },
);

test("insurers pay the oldest closings first, though one of them has just this sum left", () => {
  const pieces = [closing("2026-03-01", 200, 680), closing("2026-03-08", 150, 940)];
  const earlier = { ...own, id: "earlier", amount: 380, label: "VIR PREVIA SANTE TIERS PAYANT 12" };
  const paid = { ...movement, operation_date: "2026-03-25", amount: 940, label: "VIR ALMERYS 34" };
  // Without a date the books hold no earlier transfer. One from before both closings can't have
  // paid them and changes nothing; one from after them leaves open what is still owed.
  const first = (date?: string) =>
    suggestionsFor({ pieces, payer, movements: date ? [{ ...earlier, date }] : [] }, paid)[0];
  const lines = [
    { choice: "2026-03-01", amount: "680,00" },
    { choice: "2026-03-08", amount: "260,00" },
  ];
  expect(first()).toMatchObject({ state: "likely", lines });
  expect(first("2026-02-26")?.state).toBe("likely");
  // Nobody knows yet what that one paid.
  expect(first("2026-03-20")).toBeUndefined();
});

test("who has paid out sales of these books pays nothing of before any more", () => {
  const before = { ...closing("2026-03-01", 2700), id: "balance party", means: null };
  const pieces = [{ ...before, party: "Clients repris à l’ouverture" }, closing("2026-03-14", 85)];
  const paid = { ...movement, operation_date: "2026-03-17", amount: 82.81, label: "VIR CARTEO" };
  // A last closing that was paid out makes findTaken drop the former debt, so the money goes to
  // the 85 € of 14 March.
  const first = (last_closing: string | null) =>
    suggestionsFor({ pieces, payer: { ...payer, last_closing } }, paid)[0]?.lines[0]?.choice;
  expect([first(null), first("marché du 7 mars")]).toEqual(["balance party", "2026-03-14"]);
});
