import { expect, test } from "vitest";
import type { PayablePiece } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

test("what a wallet gave back is taken off in the report of its sales: a credit note would do so once more", () => {
  const report = piece("report", { party: "Clients", open: 900, paid: 210, sign: 1 });
  const note = piece("note", { nature: "AVOIR_CLIENT", party: "Julie Marchal", open: 35 });
  const back = { ...movement, amount: -35, label: "Remboursement à Julie Marchal" };
  const found = (pieces: readonly PayablePiece[], customer = "Paiement de Julie Marchal") => {
    const netClosing = { id: "report", name: "Ventes 10", customers: [customer] };
    return suggestionsFor({ pieces, netClosing }, back).map(({ lines, state }) => [
      lines[0]?.choice,
      state === "doubtful",
    ]);
  };
  expect(found([report])).toEqual([["report", false]]);
  expect(found([report], "REMISE CB 0012")).toEqual([["report", true]]);
  expect(found([{ ...report, paid: 0 }])).toEqual([]);
  // A till that was just paid has deducted nothing.
  expect(found([{ ...report, paid: 900, open: 0 }])).toEqual([]);
  // Paid before less was sold.
  const overpaid = { ...report, paid: 0, open: 35, sign: -1, is_overpaid: true };
  expect(found([overpaid])).toEqual([["report", false]]);
  // Which one it is asks the credit note then.
  expect(found([report, note]).map(([choice]) => choice)).toEqual(["report", "note"]);
});
