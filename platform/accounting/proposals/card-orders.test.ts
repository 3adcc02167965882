/*
 * Checks which open invoices a card service's payout is matched to, what is left as his fee and
 * how sure the match is. The tests build invoices with piece or order, add what is known of the
 * payer where it matters, and hand both with one bank movement to suggestionsFor or proposalsFor.
 * An expected fee is the total of the invoices less the payout, so a changed price or amount also
 * changes which run of invoices fits. Where several runs fit, the days and the payer's usual share
 * decide between them.
 */
import { expect, test } from "vitest";
import { type Payer, unknownPayer } from "../records/takings";
import { nothingKnown, type OpenMovement, type PayablePiece } from "./known";
import { proposalsFor } from "./proposals";
import { suggestionsFor } from "./testing/as-shown";
import { movement, own, piece } from "./testing/rent";

test("cards of a web shop are paid out for its oldest invoices in a row, less a usual fee", () => {
  const orders = [52.5, 38.9, 61.2, 24].map((open, place) =>
    piece(`O-${place}`, {
      open,
      date: `2026-03-0${place + 1}`,
      nature: "FACTURE_CLIENT",
      sign: 1,
      party: `Acheteur ${place}`,
    }),
  );
  // Takings of 455 € are more than any payout of this test, so they must add no line, even when
  // they come first in the list.
  const till = piece("Z", { open: 455, date: "2026-03-08", sign: 1, party: "Clients de passage" });
  // Gives the first suggestion alone, or undefined where there is none. Unless a call says
  // otherwise, the payer is known to keep 2%.
  const paid = (
    amount: number,
    pieces = orders,
    payer: Partial<Payer> = { kept: 0.02 },
    movements: readonly OpenMovement[] = [],
  ) =>
    suggestionsFor(
      { pieces, payer: { ...unknownPayer, ...payer }, movements },
      { ...movement, amount, label: "VIR CARTEO PAYOUT" },
    )[0];
  // 52.50 + 38.90 = 91.40, and less 89.53 that leaves 1.87, or 2.05%. A run ends at the first
  // invoice that brings it up to the payout, so O-2 is not reached.
  expect(paid(89.53)).toMatchObject({
    state: "sure",
    lines: [{ choice: "O-0" }, { choice: "O-1" }, { kind: "FEE", amount: "-1,87" }],
  });
  expect(paid(89.53, [till, ...orders])?.lines).toHaveLength(3);
  // Nor where the service's own statement told of some.
  const told = orders.map((one) => ({ ...one, says: "carteo, paiements par carte" }));
  expect(paid(89.53, [till, ...told])?.lines[0]?.choice).toBe("O-0");
  // Told for invoices the last time, he still is no customer.
  expect(paid(83.42, orders.slice(2), { told: "other", kept: 0.02 })?.lines).toHaveLength(3);
  // Who pays weeks later may do so by transfer.
  const order = (date: string) =>
    piece(date, { open: 52.5, date, nature: "FACTURE_CLIENT", sign: 1, party: "Acheteur" });
  // 52.50 less 51.70 leaves 0.80, or 1.5%, which is just what he keeps. Any of these invoices fits
  // alone, so only their days can change the state.
  const stateOf = (...days: readonly string[]) =>
    paid(51.7, days.map(order), { told: "other", kept: 0.015 })?.state;
  // Both fit and the older one comes first, but it has waited longer than the ten days a card
  // takes at most, so either may be meant.
  expect(stateOf("2026-02-12", "2026-03-08")).toBe("doubtful");
  expect(stateOf("2026-02-12")).toBe("sure");
  // Neither is late, so the older one goes first, and the other that fits as well only keeps it
  // from being sure.
  expect(stateOf("2026-03-05", "2026-03-08")).toBe("likely");
  // The closest run is 61.20 + 24 = 85.20, which would leave 15.20 as a fee, far above a usual
  // one.
  expect(paid(70)).toBeUndefined();
  // 66.63 fits no run by itself. With the 22.90 given back it is 89.53 again, which finds O-0 and
  // O-1 with the same fee of 1.87.
  const returned = piece("back", { nature: "AVOIR_CLIENT", open: 22.9, date: "2026-03-05" });
  expect(paid(66.63, [returned, ...orders])).toMatchObject({
    state: "sure",
    lines: [{ choice: "O-0" }, { choice: "O-1" }, { choice: "back" }, { amount: "-1,87" }],
  });
  // The rests of two months' bills are what he kept.
  const bills = [0.87, 1].map((open, place) =>
    piece(`bill-${place}`, { open, party: "Carteo", date: `2026-0${place + 2}-28` }),
  );
  // 0.87 + 1.00 is the whole fee of 1.87, so his bills take the place of the FEE line.
  expect(paid(89.53, [...bills, ...orders])?.lines.slice(2)).toMatchObject([
    { choice: "bill-0", amount: "0,87" },
    { choice: "bill-1", amount: "1,00" },
  ]);
  // A training that a fund pays months later.
  const training = { open: 1800, date: "2026-02-20", nature: "FACTURE_CLIENT", sign: 1 } as const;
  // The training is older than O-0 but far larger than the payout. It is dropped before runs are
  // formed, otherwise no run would start at the oldest invoice.
  expect(
    paid(89.53, [piece("T", { ...training, party: "Cabinet Orsel" }), ...orders]),
  ).toMatchObject({
    state: "sure",
    lines: [{ choice: "O-0" }, { choice: "O-1" }, { amount: "-1,87" }],
  });
  // Nor a small one between them that says nothing of a card.
  const byCard = orders.map((one) => ({ ...one, says: "cours en ligne, payé par carte" }));
  // It has the price and the day of O-0 and stands before it in the list, so only the words about
  // a card tell them apart.
  const workshop = { ...training, open: 52.5, date: "2026-03-01", party: "Cabinet Orsel" };
  expect(paid(89.53, [piece("A", workshop), ...byCard])).toMatchObject({
    state: "sure",
    lines: [{ choice: "O-0" }, { choice: "O-1" }, { amount: "-1,87" }],
  });
  // The first one was paid through a wallet, whose statement isn't explained yet.
  const wallet = { ...own, id: "wallet", amount: 52.5, label: "Paiement de Acheteur 0, O-0" };
  // The wallet's movement has the amount of O-0 and names it, so O-0 no longer waits. The run
  // starts at O-1: 38.90 + 61.20 = 100.10, less 98.10 leaves 2.00.
  expect(paid(98.1, orders, { kept: 0.02 }, [wallet])).toMatchObject({
    state: "sure",
    lines: [{ choice: "O-1" }, { choice: "O-2" }, { amount: "-2,00" }],
  });
});

const order = (id: string, date: string, open = 90) =>
  piece(id, { date, open, nature: "FACTURE_CLIENT", sign: 1, party: `Acheteur ${id}` });

test.each<[string, readonly PayablePiece[], Partial<Payer>, string, string]>([
  [
    "the one before waits for a transfer",
    [order("old", "2026-03-07"), order("own", "2026-03-08")],
    { delay: 2, slowest: 2 },
    "own",
    "sure",
  ],
  [
    "two are as likely",
    [order("one", "2026-03-03"), order("other", "2026-03-05")],
    { delay: 4, slowest: 10 },
    "one",
    "doubtful",
  ],
  [
    "he has never taken so long",
    [order("one", "2026-03-01"), order("other", "2026-03-04")],
    { slowest: 2 },
    "one",
    "doubtful",
  ],
  [
    "he keeps less of it",
    [order("old", "2026-03-05", 90.5), order("own", "2026-03-06")],
    {},
    "own",
    "doubtful",
  ],
])(
  "of invoices at one price, by the days that a card service takes: %s",
  (_, pieces, known, choice, state) => {
    // 90 less 88.49 leaves 1.51, or 1.68%, just the share he keeps. The invoice of 90.50 would
    // leave 2.01, or 2.2%, so the younger one goes first there, but doubtful, as the one passed
    // over isn't late.
    const payer = { ...unknownPayer, told: "other", kept: 0.0168, ...known } as const;
    const paid = { ...movement, amount: 88.49, label: "VIR CARTEO PAYOUT" };
    const [first] = suggestionsFor({ pieces, payer }, paid);
    expect([first?.lines[0]?.choice, first?.state]).toEqual([choice, state]);
  },
);

// In the first row 12 € alone can't reach 96.35, so the search is repeated with the foreign
// invoice: 98.33 less 96.35 leaves 1.98. In the second, 0.43 of 12 € is 3.6%; without the 25 cents
// that may be kept of each payment, 0.18 or 1.5% remains.
test.each<[string, number, readonly PayablePiece[]]>([
  [
    "one of them is in dollars, which came at the rate of another day",
    96.35,
    [order("a", "2026-03-02", 12), { ...order("usd", "2026-03-03", 86.33), is_foreign: true }],
  ],
  ["of a small price more is kept than a usual share", 11.57, [order("a", "2026-03-02", 12)]],
])("a payout of cards finds its invoices: %s", (_, amount, pieces) => {
  const paid = { ...movement, amount, label: "VIR CARTEO PAYOUT" };
  const payer: Payer = { ...unknownPayer, told: "other", kept: 0.02 };
  const [first] = suggestionsFor({ pieces, payer }, paid);
  // A fee settles no piece, so its kind stands in for the choice.
  expect(first?.lines.map(({ kind, choice }) => choice || kind)).toEqual([
    ...pieces.map(({ id }) => id),
    "FEE",
  ]);
});

// Four times 70 is 280, which would leave 10 €, or 3.6%, as a fee. That run starts at the oldest
// invoice, yet it must not even be offered beside the exact one.
test("an invoice of just this price isn't as likely as four smaller ones with a high fee", () => {
  const small = ["a", "b", "c", "d"].map((id) => order(id, "2026-03-02", 70));
  const pieces = [...small, order("own", "2026-03-03", 270)];
  const paid = { ...movement, amount: 270, label: "VIR CARTEO PAYOUT" };
  const found = suggestionsFor({ pieces }, paid).map(({ lines }) => lines[0]?.choice);
  expect(found).toEqual(["own"]);
});

// A fee of 1.51 is asked about only while nothing was told of the payer. At 89.90 the fee is 0.10,
// less than half of his usual share, so the match may be chance. 150 is 90 + 60, but of two days,
// while the terminal's label names a single one.
test.each<[string, string, number, Partial<Payer>, string]>([
  ["a service that is new here is asked about", "VIR CARTEO PAYOUT", 88.49, {}, "likely first"],
  ["it isn't, once that fee was told", "VIR CARTEO PAYOUT", 88.49, { kept: 0.0168 }, "sure"],
  ["a terminal that never kept any", "REMISE CB DU 06/03", 88.49, { told: "other" }, "doubtful"],
  ["a fee that is much less than usual", "VIR CARTEO PAYOUT", 89.9, { kept: 0.0168 }, "doubtful"],
  ["its price to the cent", "REMISE CB DU 06/03", 90, { told: "other" }, "sure"],
  ["customers of two days, on a terminal's day", "REMISE CB DU 06/03", 150, {}, "doubtful"],
])("an invoice of nearly the sum of a payout may wait for a transfer: %s", (...row) => {
  const [, label, amount, known, expected] = row;
  const pieces = [order("one", "2026-03-02"), order("other", "2026-03-04", 60)];
  const payer: Payer = { ...unknownPayer, ...known };
  const paid = { ...movement, operation_date: "2026-03-07", amount, label };
  const [first] = proposalsFor({ ...nothingKnown, pieces, payer }, paid);
  expect(`${first?.state}${first?.isFirst ? " first" : ""}`).toBe(expected);
});

test("a tenth that a factor holds until the customer has paid comes by no card", () => {
  const paid = { ...movement, amount: 88.49, label: "VIR CARTEO PAYOUT" };
  // With 810 paid, the open 90 is a tenth of 900 and is held back. With 30 paid it is three
  // quarters of 120; the search among wholly unpaid invoices passes it over, but the last one,
  // among all that wait, finds it.
  const foundWith = (more: Partial<PayablePiece>) =>
    suggestionsFor({ pieces: [{ ...order("one", "2026-03-05"), ...more }] }, paid).length;
  expect([foundWith({ paid: 810 }), foundWith({ paid: 30 })]).toEqual([0, 1]);
});

// The invoices b and next also make 80. The run from the oldest goes first, and that is a, because
// 210 is more than the payout and drops out.
test("a card service that is billed for its fees pays out whole invoices, also two of one day", () => {
  const days = { old: "2026-02-03", a: "2026-03-08", b: "2026-03-08", next: "2026-03-09" };
  const pieces = Object.entries(days).map(([id, day]) => order(id, day, id === "old" ? 210 : 40));
  const payer: Payer = { ...unknownPayer, told: "other" };
  const paid = (amount: number) =>
    suggestionsFor({ pieces, payer }, { ...movement, amount, label: "VIR PAYPLUG" })[0]?.lines.map(
      ({ choice }) => choice,
    );
  expect(paid(80)).toEqual(["a", "b"]);
});

// Both invoices of 60 fit exactly, and the earlier goes first. The one of 52 before them is passed
// over: after ten days it counts as waiting for somebody else's money, but sooner than that it
// leaves the match in doubt.
test.each([
  ["waits for a transfer since weeks", "2026-02-10", "likely"],
  ["may come with his next payout", "2026-03-02", "doubtful"],
])(
  "the first of two orders at one price is paid out before the second, where an older one %s",
  (_, date, state) => {
    const pieces = [
      order("old", date, 52),
      order("own", "2026-03-04", 60),
      order("next", "2026-03-08", 60),
    ];
    const payer: Payer = { ...unknownPayer, told: "other" };
    const paid = { ...movement, amount: 60, label: "VIR PAYPLUG" };
    const [first] = suggestionsFor({ pieces, payer }, paid);
    expect([first?.lines[0]?.choice, first?.state]).toEqual(["own", state]);
  },
);

// 88.49 leaves 1.51 of 90, or 1.68%, as he usually keeps. 87.73 leaves 2.27, or 2.5%, which would
// do for the oldest invoice but is too far from 3.5% once an older one is skipped. Skipping one
// also keeps the first row from being sure.
test.each([
  [88.49, 0.0168, "likely"],
  [87.73, 0.035, "doubtful"],
])("%d € leave out an older subscription only for the usual fee: %d", (amount, kept, expected) => {
  const pieces = [order("monthly", "2026-03-02", 12), order("own", "2026-03-04")];
  const payer: Payer = { ...unknownPayer, told: "other", kept };
  const paid = { ...movement, amount, label: "VIR CARTEO PAYOUT" };
  const [first] = suggestionsFor({ pieces, payer }, paid);
  expect([first?.lines[0]?.choice, first?.state]).toEqual(["own", expected]);
});
