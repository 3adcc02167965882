/*
 * Checks which explanations `suggestionsFor` offers for a bank movement, in what order, and how
 * certain the first of them is. Two large tables and some smaller tests build pieces from shared
 * fixtures and override just the fields that a case turns on; then they pass them on with a
 * movement whose label or amount may be changed too. Pieces get telling ids, since the ids are
 * what the results are compared by. Where the first proposal is sure in the first table, its lines
 * must also use up the whole movement.
 */
import { expect, test } from "vitest";
import { counterpartKinds } from "../../../renderer/ledger/reconciliation/counterparts";
import { restOf } from "../../../renderer/ledger/reconciliation/settlement-lines";
import type { PayablePiece } from "./known";
import { choicesOf, suggestionsFor } from "./testing/as-shown";
import { movement, named, other, own, piece, toldBefore } from "./testing/rent";

/**
 * A bill that is settled in full: nothing open, 120 paid. Three cases below share it and differ
 * only in label and category. It is offered again for a transfer when it has no category, but
 * neither under the fixture's own label nor as rent.
 */
const lastMonths = (category: string | null = null) =>
  piece("last", { ...named, date: "2026-02-01", open: 0, paid: 120, category });

// Each row holds what is given, the expected choices, whether the first proposal is sure and, if
// need be, a label. The outer list is the order of the proposals, an inner one the lines of a
// single proposal. So [["70", "50"], ["100"]] means that 70 + 50 = 120 is offered first as one
// payment of two pieces, and the piece of 100 by itself after it. An empty list means that nothing
// may be proposed, which is as much a rule as a match.
test.each([
  [
    "its amount and its name, nearest first",
    {
      pieces: [
        piece("late", { ...named, date: "2026-09-01" }),
        piece("near", named),
        piece("sale", { ...named, sign: 1 }),
      ],
    },
    [["near"], ["late"]],
    true,
  ],
  [
    "this month's bill alone, and not once more by last month's",
    { pieces: [piece("own", named), piece("last", { ...named, open: 0, paid: 120 })] },
    [["own"]],
    true,
  ],
  [
    "the bill that was there, rather than a nearer one that came later",
    {
      pieces: [
        piece("next", { ...named, date: "2026-03-20" }),
        piece("own", { ...named, date: "2026-02-20" }),
      ],
    },
    [["own"], ["next"]],
    true,
  ],
  [
    "a foreign bill of before, whatever its rate made of it",
    {
      pieces: [
        piece("next", { ...named, date: "2026-04-09", open: 121, is_foreign: true }),
        piece("own", { ...named, date: "2026-03-09", open: 118, is_foreign: true }),
      ],
    },
    [["own"], ["next"]],
    false,
  ],
  [
    "several pieces of one party",
    { pieces: [100, 70, 50].map((open) => piece(`${open}`, { ...named, open })) },
    [["70", "50"], ["100"]],
    true,
  ],
  [
    "tickets of several shops that one person paid himself",
    {
      pieces: [88, 32].map((open) =>
        piece(`${open}`, { nature: "FRAIS", party: `Boutique ${open}`, says: named.party, open }),
      ),
    },
    [["88", "32"]],
    true,
  ],
  [
    "wages with what their employee had paid himself",
    {
      pieces: [
        piece("pay", { ...named, nature: "BULLETIN_PAIE", open: 90 }),
        ...["12", "18"].map((id) =>
          piece(id, { nature: "FRAIS", party: "Gare", says: named.party, open: Number(id) }),
        ),
      ],
    },
    [["pay", "12", "18"]],
    true,
  ],
  [
    "an invoice less its credit note",
    {
      pieces: [
        piece("bill", { ...named, open: 150 }),
        piece("credit", { ...named, open: 30, sign: 1 }),
      ],
    },
    [["bill", "credit"]],
    true,
  ],
  [
    "an invoice that the label numbers, less its credit note, rather than a till's refund",
    {
      pieces: [
        piece("bill", { ...named, number: "F-902", open: 150 }),
        piece("credit", { ...named, number: "AV-12", open: 30, sign: 1 }),
        piece("closing", {
          nature: "FACTURE_CLIENT",
          party: "Clients de passage",
          paid: 400,
          sign: 1,
        }),
      ],
      netClosing: { id: "closing", name: "Z 46", customers: ["VIR /DE SWILE /MOTIF 46"] },
    },
    [["bill", "credit"], ["closing"]],
    true,
    "VIR /BEN SCI DES QUAIS /MOTIF F-902 MOINS AVOIR",
  ],
  [
    "the number that the label tells, among others of the same amount and party",
    { pieces: ["SCI-26.01", "SCI-26.02"].map((number) => piece(number, { ...named, number })) },
    [["SCI-26.02"], ["SCI-26.01"]],
    true,
    "VIR SCI DES QUAIS SCI 26 02",
  ],
  [
    "no part of a bill when the label tells another one's number",
    { pieces: [piece("bill", { ...named, number: "F-902", open: 144 })] },
    [],
    false,
    "VIR SCI DES QUAIS F-884",
  ],
  [
    "no other receipt of the same shop, when its own is missing",
    { pieces: [piece("receipt", { ...named, nature: "FRAIS", open: 151.2 })] },
    [],
    false,
  ],
  [
    "no part of a bill whose party shares a word with somebody who isn't in the books yet",
    { pieces: [piece("bill", { party: "Loc'Armor", open: 300 })] },
    [],
    false,
    "PRLV TELECOM ARMOR",
  ],
  [
    "the wages of a month in one transfer",
    {
      pieces: ["2026-03-01", "2026-02-28", "2026-02-01"].map((date, index) =>
        piece(date, { date, nature: "BULLETIN_PAIE", party: `Salarié ${index}`, open: 60 }),
      ),
    },
    [["2026-03-01", "2026-02-28"]],
    true,
    "VIR SEPA 2 BENEFICIAIRES",
  ],
  [
    "a part of what was owed before the payment",
    {
      pieces: [
        piece("after", { ...named, date: "2026-03-11", open: 900 }),
        piece("before", { ...named, date: "2026-01-01", open: 500 }),
      ],
    },
    [["before"], ["after"]],
    false,
  ],
  ["the other side of a transfer", { movements: [own, other] }, [["o"]], true],
  [
    "a transfer that took long",
    { movements: [own, { ...other, date: "2026-03-16" }] },
    [["o"]],
    false,
  ],
  [
    "the movement that was undone on the same account",
    { movements: [own, { ...other, place: "a", label: "REJET PRLV SCI DES QUAIS" }] },
    [["o"]],
    true,
  ],
  [
    "no other movement of the same account",
    { movements: [own, { ...other, place: "a" }] },
    [],
    false,
  ],
  ["what the same words meant before", toldBefore, [["interets"]], true],
  [
    "a category that it names",
    {
      categories: [
        { category: "bail", label: "Quais" },
        { category: "x", label: "Quai" },
      ],
    },
    [["bail"]],
    false,
  ],
  [
    "the paper of what it names, which the category alone would book again",
    {
      categories: [{ category: "bail", label: "Quais" }],
      usual: [{ category: "bail", date: "2026-02-10", is_undone: false }],
      pieces: [piece("paper", { category: "bail" })],
    },
    [["paper"]],
    false,
  ],
  [
    "a part of a larger bill rather than a smaller one",
    { pieces: [piece("small", { ...named, open: 45 }), piece("bill", { ...named, open: 300 })] },
    [["bill"], ["small"]],
    false,
  ],
  [
    "the next instalment of its schedule, rather than what the last one was told as",
    { ...toldBefore, pieces: [piece("schedule", { ...named, open: 360, paid: 120 })] },
    [["schedule"]],
    true,
  ],
  [
    "the first instalment of a year's insurance, which the category alone would book again",
    {
      categories: [{ category: "assurance", label: "Quais" }],
      pieces: [piece("year", { ...named, category: "assurance", open: 1440 })],
    },
    [["year"]],
    true,
  ],
  ["its amount alone", { pieces: [piece("a", {}), piece("b", { open: 119 })] }, [["a"]], false],
  [
    "what the one who is named has paid already, rather than what somebody else owes",
    { pieces: [piece("other", {}), piece("paid", { ...named, open: 0, paid: 120 })] },
    [["paid"], ["other"]],
    false,
  ],
  [
    "what is to come back, rather than a part of another piece",
    {
      pieces: [
        piece("paid", { ...named, open: 0, paid: 300, sign: 1 }),
        piece("owed", { ...named, is_overpaid: true }),
      ],
    },
    [["owed"]],
    true,
  ],
  [
    "none of the bills of other months, when its own is missing",
    { pieces: ["a", "b"].map((id) => piece(id, { ...named, open: 0, paid: 120 })) },
    [],
    false,
  ],
  ["no bill of last month, which nobody debits again", { pieces: [lastMonths()] }, [], false],
  [
    "no rent of last month, when this month's bill is missing",
    { pieces: [lastMonths("loyer")] },
    [],
    false,
    "VIR SCI DES QUAIS",
  ],
  [
    "a bill that was transferred twice",
    { pieces: [lastMonths()] },
    [["last"]],
    false,
    "VIR SCI DES QUAIS",
  ],
  [
    "the repair that an insurer was said to have paid",
    { pieces: [piece("repair", { ...named, paid: 24, insured: 120 })] },
    [["repair"]],
    true,
  ],
  [
    "what is owed for another one, rather than a repair that an insurer paid",
    { pieces: [piece("repair", { ...named, insured: 120 }), piece("own", named)] },
    [["own"]],
    true,
  ],
  [
    "no repair of somebody else that an insurer paid",
    { pieces: [piece("a", { insured: 120 })] },
    [],
    false,
  ],
  ["a piece that was paid before", { pieces: [piece("a", { ...named, open: 0 })] }, [["a"]], false],
])("a movement is explained by %s", (_, given, choices, isSure, label = movement.label) => {
  // Rows without a label fall back to the fixture's. The amount is the same for all of them, so
  // the cases vary what is open instead, as with wages of 90 and tickets of 12 and 18.
  const found = suggestionsFor(given, { ...movement, label });
  // The nesting is kept, so two pieces in one proposal don't pass for two proposals. An additional
  // proposal or another order fails as well.
  expect(found.map(({ lines }) => lines.map(({ choice }) => choice))).toEqual(choices);
  // Without any proposal this compares undefined with "sure", so rows that expect an empty list
  // must say false. False doesn't tell "likely", "doubtful" and "last" apart.
  expect(found[0]?.state === "sure").toBe(isSure);
  const rest = restOf(counterpartKinds(given, movement), found[0]?.lines ?? [], 120);
  // A sure proposal is filled in at once, so nothing of the 120 may be left over. For the invoice
  // of 150 with its credit note of 30 this holds only if the note is taken off: 150 - 30 = 120.
  // Other proposals may leave a rest.
  if (isSure) expect(rest).toBe(0);
});

// The rows come in near pairs that show where a choice tips over. The insurer's 1600 goes to an
// invoice with 1920 open, 320 short, but to the category when 1923.50 is open, 323.50 short. With
// 900 open, less than what came in, it goes to the category too. An undefined choice means that
// nothing is proposed, as for a deposit of 360 beside an invoice whose open 840 differs from it.
test.each<[string, number, Partial<PayablePiece>, string | undefined, boolean]>([
  // A customer has paid his excess.
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 1600, paid: 320 }, "sale", false],
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 1920 }, "sale", true],
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 1923.5 }, "indemnite_assurance", true],
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 900 }, "indemnite_assurance", false],
  // He pays it at the counter.
  ["REMISE CHEQUE 4412", 320, { open: 1920 }, "sale", true],
  ["REMISE CHEQUE 4412", 320, { open: 1920, date: "2026-01-20" }, undefined, false],
  // The invoice has taken the deposit off.
  ["VIR MME LEROY ARRHES", 360, { open: 840, date: "2026-03-25" }, undefined, false],
  ["VIR MME LEROY", 360, { open: 840, date: "2026-03-25" }, "sale", true],
  ["VIR MME LEROY", 360, { open: 840 }, "sale", false],
  ["VIR MME LEROY ARRHES", 420, { open: 420, date: "2026-03-25" }, "sale", true],
  // Nobody of that name pays out cards.
  ["VIR M MARTIN PHILIPPE", 820, { open: 840 }, undefined, false],
])("%s, %d €, beside an invoice with %o", (label, amount, sale, choice, isDoubtful) => {
  // On offer in every row, also where no insurer is named, so the rows with an undefined choice
  // show that it isn't used as a stopgap.
  const categories = [{ category: "indemnite_assurance", label: "Indemnité d'assurance" }];
  // The sign of 1 makes it a piece that money coming in pays, as all amounts of this table do.
  // Only the labels with LEROY name its party.
  const invoice = { nature: "FACTURE_CLIENT", party: "Isabelle Leroy", sign: 1 } as const;
  const pieces = [piece("sale", { ...invoice, ...sale })];
  const [found] = suggestionsFor({ categories, pieces }, { ...movement, label, amount });
  expect(found?.lines[0]?.choice).toBe(choice);
  // Compares with "doubtful" alone, whereas `isDoubtful` in proposal.ts takes "last" for doubtful
  // too. False therefore covers "sure", "likely", "last" and no proposal at all.
  expect(found?.state === "doubtful").toBe(isDoubtful);
});

test("a customer who pays a part comes before one who owes just that sum", () => {
  const sale = { nature: "FACTURE_CLIENT", sign: 1 } as const;
  // The exact match is listed first and has the earlier date, so only the name can bring the other
  // one to the front. Its payer would still owe 100 of 220 afterwards.
  const pieces = [
    piece("other", { ...sale, party: "Société Alcyon", date: "2026-02-10" }),
    piece("own", { ...sale, party: "Comité des fêtes", open: 220 }),
  ];
  // The label has neither the accents nor the lower case of "Comité des fêtes", so the name must
  // be recognised without them.
  const paid = { ...movement, amount: 120, label: "VIR COMITE DES FETES" };
  // This `choicesOf` is the one of testing/as-shown and gives a list in order; the one in
  // proposal.ts returns a set.
  expect(choicesOf(suggestionsFor({ pieces }, paid))).toEqual(["own", "other"]);
});

test("customers who owe one sum several times pay the oldest first, by card too", () => {
  const stay = (date: string) =>
    piece(date, { date, nature: "FACTURE_CLIENT", sign: 1, party: "Galerie Mistral" });
  // The newer stay comes first, as the queries sort the youngest first, so a result that merely
  // kept the given order would fail.
  const pieces = [stay("2026-03-09"), stay("2026-02-20")];
  // The second label names no customer: there the oldest must win without any help from the name.
  const firstFor = (label: string) =>
    choicesOf(suggestionsFor({ pieces }, { ...movement, amount: 120, label }))[0];
  expect(["VIR GALERIE MISTRAL", "REMISE CB 0012"].map(firstFor)).toEqual([
    "2026-02-20",
    "2026-02-20",
  ]);
});

test("of two fills at one price, a card paid the one that was there already", () => {
  const fill = (date: string) => piece(date, { date, nature: "FRAIS", party: "Total Access" });
  const pieces = [fill("2026-03-11"), fill("2026-03-08")];
  const paid = { ...movement, label: "CB TOTAL ACCESS" };
  // The later ticket is only moved down, not dropped: it stays on offer as the second choice.
  expect(choicesOf(suggestionsFor({ pieces }, paid))).toEqual(["2026-03-08", "2026-03-11"]);
});

// The first two rows have the same dates, and so do the fourth and fifth: a debit takes the next
// bill where a transfer takes the old one. A month named in the label outweighs this, so FEVRIER
// picks the bill of 2026-02-28 and JANVIER that of 2026-01-31.
test.each([
  // Its debit was there before the books.
  ["PRLV SCI DES QUAIS", "2026-01-20", "2026-03-17", "next"],
  ["VIR SCI DES QUAIS", "2026-01-20", "2026-03-17", "old"],
  // A fixed monthly price: the next bill came while the last one was being paid.
  ["VIR SCI DES QUAIS", "2026-01-31", "2026-02-28", "old"],
  ["VIR SCI DES QUAIS", "2026-02-10", "2026-03-11", "old"],
  ["PRLV SCI DES QUAIS", "2026-02-10", "2026-03-11", "next"],
  ["VIR SCI DES QUAIS FACT FEVRIER", "2026-01-31", "2026-02-28", "next"],
  ["VIR SCI DES QUAIS FACT JANVIER", "2026-01-31", "2026-02-28", "old"],
])("%s pays, of two bills of one sum from %s and %s, the %s one", (label, old, next, choice) => {
  // Apart from their ids the two bills differ in their dates alone, so neither name nor amount can
  // decide between them.
  const pieces = [piece("old", { ...named, date: old }), piece("next", { ...named, date: next })];
  expect(choicesOf(suggestionsFor({ pieces }, { ...movement, label }))[0]).toBe(choice);
});

test("a forgotten bill in dollars doesn't take the payment of each later one", () => {
  const bill = (date: string, open: number) =>
    piece(date, { ...named, date, open, is_foreign: true });
  // The payment of 36.15 fits neither bill exactly: it is 0.48 below the recent one and 3.56 below
  // the one of eleven months before. A foreign piece takes whatever was paid, so taking the oldest
  // first would give each new payment to the forgotten bill.
  const pieces = [bill("2025-04-09", 39.71), bill("2026-03-09", 36.63)];
  const paid = { ...movement, amount: -36.15, label: "Sci des Quais" };
  expect(choicesOf(suggestionsFor({ pieces }, paid))[0]).toBe("2026-03-09");
});
