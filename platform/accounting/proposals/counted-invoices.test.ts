import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

test("a customer's transfer pays no takings of after his invoice, though the till counts it", () => {
  const closing = (date: string, open: number) =>
    piece(date, { date, open, sign: 1, party: "Clients de passage", nature: "FACTURE_CLIENT" });
  const invoice = {
    id: "F-103",
    date: "2026-11-18",
    party: "Hôtel du Lac",
    number: "F-103",
    amount: 1200,
    paper: "2026-11-21",
    source: "Clients de passage",
  };
  const transfer = { operation_date: "2026-12-18", amount: 1200, label: "VIR HOTEL DU LAC F-103" };
  const first = (open: number) => {
    const later = [closing("2026-12-05", 900), closing("2026-12-12", 900)];
    const known = { pieces: [closing("2026-11-21", open), ...later], counted: [invoice] };
    return suggestionsFor(known, { ...movement, ...transfer })[0]?.lines.map((one) => one.choice);
  };
  expect(first(1500)).toEqual(["2026-11-21"]);
  expect(first(300)).toEqual(["F-103"]);
});
