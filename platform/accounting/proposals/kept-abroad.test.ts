import { expect, test } from "vitest";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

test("what a transfer from abroad lacks was kept by a bank, and one from here is a part", () => {
  const invoice = { nature: "FACTURE_CLIENT", sign: 1 } as const;
  const paid = (country: string) => {
    const pieces = [
      piece("own", { ...invoice, party: "Alpenglas AG", country, open: 1200 }),
      // Nor is it another one's, less a card's fee.
      piece("other", { ...invoice, party: "Hugo Morel", open: 1195 }),
    ];
    const transfer = { ...movement, amount: 1188, label: "VIR ALPENGLAS AG" };
    return suggestionsFor({ pieces }, transfer).map(({ lines }) =>
      lines.map(({ choice, amount }) => `${choice} ${amount}`),
    );
  };
  expect(paid("CH")).toEqual([["own 1200,00", " -12,00"]]);
  expect(paid("BE")).toEqual([["own 1188,00"]]);
});
