import { expect, test } from "vitest";
import { invoiceFor, saysAdvance, wayOn } from "./unexplained";

test("what a client paid is billed on its day, as a deposit where the bank says so, to the cent of what came in", () => {
  expect(["VIR LE PHARE ACOMPTE 30%", "VIR MOREL ARRHES", "VIR ACOMPTA"].map(saysAdvance)).toEqual([
    true,
    true,
    false,
  ]);
  const operation_date = "2026-10-02";
  const lesson = { amount: 120, label: "VIR LEA FOURNEL COURS", operation_date };
  expect(invoiceFor(lesson, 20)).toMatchObject({
    issue_date: operation_date,
    is_deposit: false,
    lines: [{ unit_price: 100 }],
  });
  expect(
    invoiceFor({ amount: 500, label: "VIR LE PHARE ACOMPTE 30%", operation_date }, 20),
  ).toMatchObject({
    is_deposit: true,
    is_paid: true,
    lines: [{ unit_price: 416.6667, vat_rate: 20 }],
  });
});

test.each([
  ["VIR VERS LIVRET", -500, "relevé"],
  ["VIR BUREAUTIQUE AVOIR", 120, "avoir"],
  ["CB STATION U", -60, "ticket"],
  ["REMB CB CLIENT", -60, "avoir"],
  ["CHEQUE IMPAYE 7781299", -500, "pièce"],
  ["PRLV DGFIP SATD 0042", -900, "dette"],
  ["VIR LEO ROUX SALAIRE MARS", -1450, "bulletin"],
  ["REMISE CB 0012 TPE", 487.3, "caisse"],
  ["VIR CENTRALE TITRES RESTAURANT", 276.45, "caisse"],
  ["VIR LE PHARE", 1200, undefined],
])("%s: what to add where nothing explains it", (label, amount, word) => {
  expect(wayOn({ label, amount })?.includes(word ?? "")).toBe(word && true);
});
