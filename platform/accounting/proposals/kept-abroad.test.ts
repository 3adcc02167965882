/*
 * Checks when a transfer that is too small still settles invoices in full, with the rest booked as
 * kept by banks. The first test goes by the customer's country, the second by the invoice numbers
 * in the label. In both, the lines of a full settlement add up to the money that came, and the one
 * for what was kept has an empty choice.
 */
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
  // What lacks is 1200 - 1188 = 12 €, within the 1 to 40 € that isKept allows and below a tenth of
  // the invoice.
  expect(paid("CH")).toEqual([["own 1200,00", " -12,00"]]);
  expect(paid("BE")).toEqual([["own 1188,00"]]);
});

test("who tells two invoices pays both, less what a bank kept, and not the first one and something else", () => {
  const invoice = { nature: "FACTURE_CLIENT", party: "Altier Holding", sign: 1 } as const;
  // The last one is open for just the 15 € that the first payment lacks, and the label doesn't
  // tell its number.
  const pieces = [
    piece("first", { ...invoice, number: "F2026-051", open: 1950 }),
    piece("second", { ...invoice, number: "F2026-056", open: 1170 }),
    piece("later", { ...invoice, number: "F2026-061", open: 15 }),
  ];
  const paid = (amount: number) => {
    const label = "VIR RECU ALTIER HOLDING F2026-051 F2026-056";
    const [first] = suggestionsFor({ pieces }, { ...movement, amount, label });
    const lines = first?.lines.map(({ choice, amount }) => `${choice} ${amount}`) ?? [];
    return first?.state === "doubtful" ? [...lines, "?"] : lines;
  };
  expect(paid(3105)).toEqual(["first 1950,00", "second 1170,00", " -15,00"]);
  // Here 3120 - 3050 = 70 € is lacking, more than the 40 € that banks may keep.
  expect(paid(3120)).toEqual(["first 1950,00", "second 1170,00"]);
  // A discount, or a part: nobody knows of which.
  expect(paid(3050)).toEqual(["first 1950,00", "?"]);
});
