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
    expect(restOf(counterpartKinds({ pieces }, payment), found?.lines ?? [], amount)).toBe(0);
    return found?.lines.map((line) => line.amount);
  };
  expect([linesFor(383), linesFor(200)]).toEqual([["383,04", "-0,04"], ["200,00"]]);
});
