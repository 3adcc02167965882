/*
 * Checks how far a payment may be from an invoice and still settle it: by cents for a sale in
 * euros, by a bank's rate for one in dollars.
 */
import { expect, test } from "vitest";
import { counterpartKinds } from "../../../renderer/ledger/reconciliation/counterparts";
import { restOf } from "../../../renderer/ledger/reconciliation/settlement-lines";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

test("an invoice paid without its cents is settled, and one that is paid in part isn't", () => {
  const linesFor = (amount: number) => {
    const pieces = [piece("sale", { open: 383.04, sign: 1, party: "Galerie Mistral" })];
    const payment = { ...movement, amount, label: "VIR GALERIE MISTRAL" };
    const [found] = suggestionsFor({ pieces }, payment);
    // The lines must use up the payment exactly: 383.04 less 0.04 leaves nothing of 383.
    expect(restOf(counterpartKinds({ pieces }, payment), found?.lines ?? [], amount)).toBe(0);
    return found?.lines.map((line) => line.amount);
  };
  // 383 is 4 cents short, within the 99 allowed for money coming in. 200 is 183.04 short, so it
  // stays a part payment without a rounding line.
  expect([linesFor(383), linesFor(200)]).toEqual([["383,04", "-0,04"], ["200,00"]]);
});

// 728 is 8 below 736, within a tenth, but far from 2944. 3600 is more than a tenth off either
// invoice, so its match is doubtful.
test.each([
  [728, ["old", "new"], "new"],
  // Both at once, or one that is missing.
  [3600, ["old", "new"], "old ?"],
  [728, ["old"], "old ?"],
])("of invoices in dollars, %d € paid for %j are for %s", (amount, there, expected) => {
  const sale = {
    nature: "FACTURE_CLIENT",
    party: "Birchwood Inc",
    sign: 1,
    is_foreign: true,
  } as const;
  const pieces = [
    piece("old", { ...sale, open: 2944, date: "2026-02-02" }),
    piece("new", { ...sale, open: 736, date: "2026-02-16" }),
  ].filter(({ id }) => there.includes(id));
  const [found] = suggestionsFor({ pieces }, { ...movement, amount, label: "VIR BIRCHWOOD INC" });
  expect(`${found?.lines[0]?.choice}${found?.state === "doubtful" ? " ?" : ""}`).toBe(expected);
});
