/*
 * Checks how firmly a suggestion is made: "sure", "likely", or "doubtful" when the movement's own
 * piece may be another one or missing. Each test sends pieces and a bank movement through
 * suggestionsFor and reads the state, often next to a twin case where one detail differs. The
 * details are what the label names, how far apart the dates are, what else is open, and how soon
 * after the books began the money moved.
 */
import { expect, test } from "vitest";
import type { PayablePiece } from "./known";
import { choicesOf, suggestionsFor } from "./testing/as-shown";
import { movement, named, piece, toldBefore } from "./testing/rent";

test("who is paid more than his bill may have been paid ahead for another one", () => {
  // Gives one entry for each suggestion, so [true] also tells that the bill was suggested once and
  // nothing else was.
  const isDoubtful = (open: number, label = movement.label) =>
    suggestionsFor(
      { pieces: [piece("bill", { ...named, open, number: "LQ-2041" })] },
      { ...movement, label },
    ).map((one) => one.state === "doubtful");
  // A bill of 112 is less than what was paid, so the rest may belong to another bill. A label with
  // this bill's number alone settles it, but a second number in the label brings the doubt back.
  expect([
    isDoubtful(112),
    isDoubtful(150, "VIR SCI DES QUAIS"),
    isDoubtful(112, "VIR SCI DES QUAIS LQ-2041"),
    isDoubtful(112, "VIR SCI DES QUAIS LQ-2041 ET LQ-2042"),
  ]).toEqual([[true], [false], [false], [true]]);
});

// The sums that explain a smaller debit are built on 120: 360 is three times that, 1440 twelve
// times, and `paid: 120` repeats an earlier payment. Without such a reason, a bill of 150 is asked
// about.
test.each<[string, boolean, Partial<PayablePiece>, string?]>([
  ["a supplier whose own bill of that sum got lost", true, {}],
  ["a third of the bill", false, { open: 360 }],
  ["the same as the last time", false, { paid: 120 }],
  ["a year's premium, by months", false, { open: 1440, category: "assurance" }],
  ["energy, which is billed later", false, { category: "energie" }],
  ["the bill that the bank tells", false, {}, "PRLV SCI DES QUAIS LQ-2041"],
  ["a transfer", false, {}, "VIR SCI DES QUAIS"],
])("a debit of less than a bill, for %s, is asked about: %s", (_, isAsked, bill, label) => {
  const own = piece("bill", { ...named, open: 150, number: "LQ-2041", ...bill });
  // Without a label in the table nothing is spread here, and the movement keeps its own.
  const [found] = suggestionsFor({ pieces: [own] }, { ...movement, ...(label && { label }) });
  expect([found?.lines[0]?.choice, found?.state === "doubtful"]).toEqual(["bill", isAsked]);
});

// The amount fits in all three. A label that names the party makes it sure, one that names
// somebody else makes it doubtful, and a card remittance names no customer at all, which neither
// proves nor disproves it.
test.each([
  ["VIR SCI DES QUAIS", "sure"],
  ["VIR LEA FOURNEL COURS", "doubtful"],
  ["REMISE CB 0012", "likely"],
])("whether what has the amount of %s may be somebody else's: %s", (label, state) => {
  const sale = piece("sale", { ...named, sign: 1 });
  const received = { ...movement, amount: 120, label };
  const [first] = suggestionsFor({ ...toldBefore, usual: [], pieces: [sale] }, received);
  expect(first?.state).toBe(state);
});

// A supplier's bill that isn't written yet and lies more than 15 days from the payment counts as
// next month's in stateFor, even when its sum is exact.
test("a bill of this sum that comes weeks later may be the next month's", () => {
  const stateOf = (date: string) =>
    suggestionsFor({ pieces: [piece("bill", { ...named, date })] }, movement)[0]?.state;
  expect([stateOf("2026-03-12"), stateOf("2026-03-31")]).toEqual(["sure", "doubtful"]);
});

test("somebody of the family pays an invoice of this sum, rather than a part of a namesake's", () => {
  const sale = { nature: "FACTURE_CLIENT", sign: 1 } as const;
  const pieces = [
    piece("namesake", { ...sale, party: "Martin SAS", open: 2100, date: "2026-02-20" }),
    piece("own", { ...sale, party: "Claire Martin" }),
  ];
  const found = suggestionsFor({ pieces }, { ...movement, amount: 120, label: "VIR LINA MARTIN" });
  expect(choicesOf(found)).toEqual(["own", "namesake"]);
  // `every` would also hold for an empty list; the order checked above makes sure that both pieces
  // are there.
  expect(found.every(({ state }) => state === "doubtful")).toBe(true);
});

// The last column holds the ids of the paid pieces, with "?" behind them when the state is
// doubtful, and "?" alone when no piece is proposed. Pieces cost 120 unless told otherwise, so 260
// is 120 and 140, and 240 is the two oldest of three.
test.each<[string, number, readonly Partial<PayablePiece>[], string]>([
  // Flat prices: whose cheque it is, the bank doesn't say.
  ["REMISE CHEQUE 12", 120, [{ id: "one" }, { id: "two" }], "one ?"],
  [
    "REMISE CHEQUE 12",
    260,
    [{ id: "one" }, { id: "two" }, { id: "other", open: 140 }],
    "one other ?",
  ],
  ["REMISE CHEQUE 12", 260, [{ id: "one" }, { id: "other", open: 140 }], "one other"],
  // Both are his: he pays the older one.
  [
    "REMISE CHEQUE 12",
    260,
    [
      { id: "new", date: "2026-03-05", party: "Galerie Mistral" },
      { id: "old", date: "2026-03-02", party: "Galerie Mistral" },
      { id: "other", open: 140 },
    ],
    "old other",
  ],
  // Nobody pays by cheque what is billed weeks later.
  [
    "REMISE CHEQUE 12",
    260,
    [{ id: "one" }, { id: "other", open: 140 }, { id: "later", open: 260, date: "2026-03-31" }],
    "one other",
  ],
  [
    "VIR GALERIE MISTRAL",
    240,
    ["2026-02-08", "2026-01-08", "2025-12-08"].map((date) => ({
      id: date,
      date,
      party: "Galerie Mistral",
    })),
    "2025-12-08 2026-01-08",
  ],
  ["REMISE CHEQUE 12", 120, [{ id: "new", date: "2026-03-08" }], "new"],
  // In the first weeks he may pay what he owed before.
  [
    "VIR GALERIE MISTRAL",
    120,
    [{ id: "new", date: "2026-03-08", party: "Galerie Mistral" }],
    "new ?",
  ],
  [
    "VIR GALERIE MISTRAL",
    120,
    [{ id: "old", date: "2026-02-20", party: "Galerie Mistral" }],
    "old",
  ],
  // Nor does he pay what isn't written yet. Some banks write his name alone.
  ["GALERIE MISTRAL", 120, [{ id: "next", date: "2026-03-31", party: "Galerie Mistral" }], "?"],
  // A sister company, which gives back a loan of its invoice's sum.
  [
    "VIR GALERIE MISTRAL REMB COMPTE COURANT",
    120,
    [{ id: "old", date: "2026-02-20", party: "Galerie Mistral" }],
    "old ?",
  ],
  // He names one of two that he owes since before.
  [
    "VIR GALERIE MISTRAL FA-2026-014",
    120,
    [
      { id: "new", number: "FA-2026-101", date: "2026-03-08", party: "Galerie Mistral" },
      { id: "old debt", date: "2026-02-15", party: "Galerie Mistral", open: 240 },
    ],
    "old debt",
  ],
  ["VIR STRIPE", 118.07, [{ id: "card", date: "2026-03-08", party: "Nadia Belkacem" }], "card"],
])("%s of %d € is for one of %o: %s", (label, amount, sales, expected) => {
  // Each sale gets a party of its own from its id, so two of the same price are owed by different
  // customers unless the row gives them one name.
  const pieces = sales.map((sale) =>
    piece(sale.id ?? "", {
      nature: "FACTURE_CLIENT",
      sign: 1,
      party: `Yves ${sale.id}`,
      ...sale,
    }),
  );
  // The books begin weeks before the payment, and this category stands for what was owed before
  // them. Both are needed for the rows where an old debt competes with an invoice written within
  // the last 8 days.
  const categories = [{ category: "avant_reprise", label: "Avant" }];
  const began = { begun: "2026-02-15", categories } as const;
  const [found] = suggestionsFor({ ...began, pieces }, { ...movement, label, amount });
  // Other lines, such as the fee between 118.07 and 120, are left out here.
  const told = found?.lines.filter(({ kind }) => kind === "PIECE").map(({ choice }) => choice);
  expect([...(told ?? []), ...(found?.state === "doubtful" ? ["?"] : [])].join(" ")).toBe(expected);
});

// 100 was paid on the last invoice before, so 100 more looks like its next instalment. Once a
// second invoice of his is open for more than that, the money may be a part of either.
test("a customer's excess for one repair is no instalment of the last one", () => {
  const sale = { nature: "FACTURE_CLIENT", sign: 1, party: "Yves Tanguy" } as const;
  const last = piece("last", { ...sale, open: 249.9, paid: 100, date: "2026-02-20" });
  const next = piece("next", { ...sale, open: 319.61 });
  const paid = { ...movement, amount: 100, label: "VIR INST YVES TANGUY" };
  const stateOf = (pieces: (typeof last)[]) => suggestionsFor({ pieces }, paid)[0]?.state;
  expect([stateOf([last]), stateOf([last, next])]).toEqual(["sure", "doubtful"]);
});

test("in the first weeks a part of an invoice may be what the balances hold of all customers", () => {
  const sale = { nature: "FACTURE_CLIENT", sign: 1, party: "Galerie Mistral" } as const;
  const all = { ...sale, party: "Clients repris à l’ouverture", open: 900, date: "2026-03-01" };
  const pieces = [piece("new", { ...sale, date: "2026-03-05" }), piece("balances all", all)];
  const paid = { ...movement, amount: 75, label: "VIR GALERIE MISTRAL" };
  // Just the start of the books changes between the two runs: the same balance of 900 casts doubt
  // when they began this month, and none when they began in November.
  const states = (["2026-03-01", "2025-11-01"] as const).map(
    (begun) => suggestionsFor({ begun, pieces }, paid)[0]?.state,
  );
  expect(states).toEqual(["doubtful", "likely"]);
  // Unless the invoice tells just this part.
  const says = "Reste à charge 75,00 € payé par carte";
  // A card remittance names nobody, and a part of an invoice would be doubted for that. The text
  // of this one tells the 75 itself, which lifts the doubt.
  const told = [piece("told", { ...sale, says }), piece("balances all", all)];
  const byCard = { ...paid, label: "REMISE CB DU 09/03" };
  const [first] = suggestionsFor({ begun: "2026-03-01", pieces: told }, byCard);
  expect([first?.lines[0]?.choice, first?.state]).toEqual(["told", "likely"]);
});
