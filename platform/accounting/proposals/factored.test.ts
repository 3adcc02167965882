/*
 * Checks how a factor's payment is split over invoices: a financed share, the held rest, that rest
 * less a fee, or an advance that no invoice explains.
 */
import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

const invoice = (id: string, open: number, paid = 0) =>
  piece(id, { nature: "FACTURE_CLIENT", party: `Maison ${id}`, sign: 1, open, paid });
/**
 * "financed" was paid 2664.36 of 2960.40, which is 90 %. 1593.55 is 85 % of a and b together,
 * 1874.77; dividing back gives 1874.76, so it is found through the one cent of tolerance.
 */
const pieces = [
  invoice("a", 1234.57),
  invoice("b", 640.2),
  invoice("financed", 296.04, 2664.36),
  invoice("other", 5000),
];
const advance = ["affacturage 812,00"];

test.each<[string, number, readonly string[], string]>([
  ["most of an invoice", 1111.11, ["a 1111,11"], "likely"],
  ["most of several", 1593.55, ["a 1049,38", "b 544,17"], "likely"],
  ["the rest, once its customer has paid", 296.04, ["financed 296,04"], "likely"],
  ["the rest, less his fee", 278.28, ["financed 296,04", " -17,76"], "doubtful"],
  ["what no invoice explains", 812, advance, "doubtful"],
])("a factor pays %s", (_, amount, lines, state) => {
  const categories = [{ category: "affacturage", label: "Avance d'un factor" }];
  const label = "VIR LION FACTOR BORD 71";
  const [first] = suggestionsFor({ pieces, categories }, { ...movement, amount, label });
  expect(first?.lines.map((line) => `${line.choice} ${line.amount}`)).toEqual(lines);
  expect(first?.state).toBe(state);
});
