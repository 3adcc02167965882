/*
 * Pins which bill, balance or category a bank movement is proposed for in the first weeks after
 * `begun`, when it may settle something from the books kept before. Each case builds pieces, and
 * where needed categories or a payer, hands them with one movement to `suggestionsFor`, and
 * compares what comes back. A choice is the id of a piece or the name of a category, so one
 * expected list can mix both. Order counts, since the lists are compared whole: several cases
 * differ only in which choice leads.
 */
import { expect, test } from "vitest";
import { unknownPayer } from "../records/takings";
import type { PayablePiece } from "./known";
import { choicesOf, suggestionsFor } from "./testing/as-shown";
import { movement, named, piece } from "./testing/rent";

const begun = "2026-03-01";
/**
 * Stands both in the categories handed in and in the expected choices, where it means that no
 * piece on file is meant.
 */
const former = "avant_reprise";

// A row holds the words for the title, the bank's label, the signed amount, what differs in the
// only piece, the choices in order, and whether the first is doubtful. Pairs of rows show what
// tips the order: 240 for energy leads to the bill of 3000 from 20 April, of which it can be an
// instalment, but not to the one of 262 from 2 April, which stays second.
test.each<[string, string, number, Partial<PayablePiece>, readonly string[], boolean]>([
  ["a third of its bill", "PRLV SCI DES QUAIS 1/3", -300, { open: 900 }, ["own", former], false],
  ["its bill in dollars", "CB SCI DES QUAIS", -48, { open: 47, is_foreign: true }, ["own"], false],
  ["nothing, for a lost receipt", "CB SCI DES QUAIS 09/03", -45, { open: 900 }, [], false],
  ["a third of its bill, by card", "CB SCI DES QUAIS", -300, { open: 900 }, ["own"], false],
  ["what was bought before", "PRLV SCI DES QUAIS", -700, { open: 90 }, [former, "own"], true],
  [
    "an instalment of the energy that is billed later",
    "PRLV SCI DES QUAIS",
    -240,
    { open: 3000, date: "2026-04-20", category: "energie" },
    ["own", former],
    true,
  ],
  [
    "last month's energy, though this month's costs more",
    "PRLV SCI DES QUAIS",
    -240,
    { open: 262, date: "2026-04-02", category: "energie" },
    [former, "own"],
    true,
  ],
  ["what somebody unknown was owed", "VIR MACON LEROY", -247, {}, [former], true],
  ["a bill that is missing", "PRLV LUMIERE ENERGIE", -247, {}, [], false],
  ["a part of a bill, or one of before", "VIR SCI DES QUAIS", -80, {}, ["own", former], true],
  [
    "what was owed then, and not the bill that is written next",
    "VIR SCI DES QUAIS",
    -120,
    { date: "2026-03-12" },
    [former, "own"],
    true,
  ],
  [
    "what a customer owed then, and not his invoice of the month's end",
    "VIR SCI DES QUAIS",
    500,
    { date: "2026-03-31", sign: 1, nature: "FACTURE_CLIENT" },
    [former, "own"],
    true,
  ],
  [
    "its bill, where the bank doesn't say who moved the money",
    "SCI DES QUAIS",
    -120,
    { date: "2026-03-12" },
    ["own", former],
    false,
  ],
  [
    "the month that it tells, and not the one that ends",
    "VIR SCI DES QUAIS FACT JANVIER",
    -120,
    { date: "2026-03-09" },
    [former, "own"],
    true,
  ],
  [
    "its bill, which was written after the month that it tells",
    "VIR SCI DES QUAIS FACT FEVRIER",
    -120,
    { date: "2026-03-05" },
    ["own", former],
    false,
  ],
  [
    "what he took last month, whose bill is missing now",
    "PRLV SCI DES QUAIS",
    -247,
    { open: 0, paid: 247 },
    ["own"],
    true,
  ],
  [
    "the last day before the first statement",
    "REMISE CB DU 28/02",
    640,
    { open: 640, date: "2026-02-28", sign: 1, party: "Clients de passage" },
    ["own", former],
    false,
  ],
])(
  "in the first weeks after another accountant, money is for %s",
  (_, label, amount, own, choices, isDoubtful) => {
    const meaning = "Compte dans l'année de son paiement";
    const categories = [{ category: former, label: "Vente ou achat d'avant", meaning }];
    // The row's fields are spread last, so they win over those of `named`; an empty object keeps
    // the piece as the fixture has it.
    const pieces = [piece("own", { ...named, ...own })];
    // Money received is dated on the very first day of the new books, while payments keep the day
    // of the fixture.
    const operation_date = amount > 0 ? begun : movement.operation_date;
    const found = suggestionsFor(
      { begun, categories, pieces },
      { ...movement, operation_date, label, amount },
    );
    expect(choicesOf(found)).toEqual(choices);
    // Without any suggestion the state is undefined, which compares as false: rows that expect no
    // choices must therefore say false here.
    expect(found[0]?.state === "doubtful").toBe(isDoubtful);
    // Not everybody had books that count it already.
    for (const { label, description } of found) {
      if (label === categories[0]?.label) expect(description).toContain(meaning);
    }
  },
);

// Both rows split the same 1600: the closing that is over takes its full 1000, and the 600 left go
// either to the category or to the closing that still runs, depending on what the payer was told
// as before.
test.each([
  [null, ["over 1000,00", "valeurs_encaissement 600,00"]],
  // He began to pay by day, and this is one of the days that run.
  ["takings", ["over 1000,00", "running 600,00"]],
] as const)(
  "a payout of a week that began in the former books, by a payer told as %s",
  (told, expected) => {
    const label = "VIR SUMUP PAYOUT 0312";
    const closing = { nature: "FACTURE_CLIENT", party: "Clients de passage", sign: 1 } as const;
    // The payout of 12 March lies between the two closings. The week that ends on the 8th began
    // before the books did on the 5th, and the one that ends on the 15th isn't over yet.
    const pieces = [
      piece("over", { ...closing, date: "2026-03-08", open: 1000 }),
      piece("running", { ...closing, date: "2026-03-15", open: 2000 }),
    ];
    const categories = [{ category: "valeurs_encaissement", label: "Valeurs à l'encaissement" }];
    const payout = { ...movement, operation_date: "2026-03-12", amount: 1600, label };
    const payer = { ...unknownPayer, billers: ["SumUp Payments"], told };
    const [first] = suggestionsFor({ begun: "2026-03-05", categories, pieces, payer }, payout);
    // Only the first suggestion is looked at, with its lines in order; amounts are compared as the
    // text that is shown, with a decimal comma.
    expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(expected);
  },
);

// The label says ENCAISSEO in each row, so what varies is whether the closing's own text bears
// that name, and the sum. Without the name the closing isn't offered at all. With it, 427 fits a
// few days of sales and 6955 the whole 7000 less 45 of fees, while 5900 fits neither and puts the
// former books first.
test.each([
  ["encaisseo, ventes par carte", 427, ["own", former]],
  ["ventes par carte", 427, [former]],
  // More than was sold in ten days.
  ["encaisseo, ventes par carte", 5900, [former, "own"]],
  ["encaisseo, prélèvements du mois, moins ses frais", 6955, ["own", former]],
])(
  "in the first weeks a service that no list has pays out the sales that bear its name: %s, %d €",
  (says, amount, choices) => {
    const closing = { nature: "FACTURE_CLIENT", party: "Clients de passage", sign: 1 } as const;
    const pieces = [piece("own", { ...closing, says, date: "2026-03-31", open: 7000 })];
    const categories = [{ category: former, label: "Vente ou achat d'avant" }];
    const payout = { ...movement, amount, label: "VIR ENCAISSEO SAS" };
    const found = suggestionsFor({ begun: "2026-03-01", categories, pieces }, payout);
    expect(choicesOf(found)).toEqual(choices);
  },
);

// The three sums owed come to 62 + 75 + 81 = 218, and 202.30 arrive. The 15.70 in between is the
// platform's fee, taken as a part of its bill of 42.77. The closing of 12 March stays out because
// the payout came the day before.
test("a first payout holds what the former books say that the platform owed, beside the closings that are over", () => {
  const sold = { nature: "FACTURE_CLIENT", sign: 1 } as const;
  const till = { ...sold, party: "Clients de passage" };
  const pieces = [
    piece("balances reservea", { ...sold, date: "2026-03-01", party: "Réservéa", open: 62 }),
    piece("thursday", { ...till, date: "2026-03-05", open: 75 }),
    piece("saturday", { ...till, date: "2026-03-07", open: 81 }),
    piece("running", { ...till, date: "2026-03-12", open: 90 }),
    piece("bill", { date: "2026-03-31", party: "Réservéa", open: 42.77 }),
  ];
  const label = "VIR SEPA RESERVEA SAS REVERSEMENT S10";
  const payout = { ...movement, operation_date: "2026-03-11", amount: 202.3, label };
  // This share foretells the fee: 7.2 % of 218 is 15.70 when rounded, just what the payout lacks.
  const billed = [{ name: "Réservéa", share: 0.072 }];
  const payer = { ...unknownPayer, billers: ["Réservéa"], billed };
  const [first] = suggestionsFor({ begun, pieces, payer }, payout);
  expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual([
    "balances reservea 62,00",
    "thursday 75,00",
    "saturday 81,00",
    "bill 15,70",
  ]);
});

// What was owed before is filled first, then the sales by day: 1583.81 less 957.79 and 500 leaves
// 126.02 for Tuesday. A smaller sum pays only a part of the balance. The joiner's 683.81 beyond
// his 900 goes to no till sale, since he is no insurer.
test.each([
  [
    "VIR CPAM LOIRE ATLANTIQUE 2601",
    1583.81,
    ["balances cpam 957,79", "monday 500,00", "tuesday 126,02"],
  ],
  // Nothing else was sold by then, or he is no insurer.
  ["VIR CPAM LOIRE ATLANTIQUE 2601", 957.79, ["balances cpam 957,79"]],
  ["VIR CPAM LOIRE ATLANTIQUE 2601", 400, ["balances cpam 400,00"]],
  ["VIR MENUISERIE GALLOIS", 1583.81, ["balances menuiserie 900,00"]],
])(
  "%s of %d € is for what he owed before, and for sales since where an insurer pays a till's: %j",
  (label, amount, expected) => {
    const sold = { nature: "FACTURE_CLIENT", sign: 1 } as const;
    const till = { ...sold, party: "Clients de passage", open: 500 };
    // Both balances are open in each row, so the label alone must pick the right one, though the
    // bank writes the insurer's name without its hyphen.
    const pieces = [
      piece("balances cpam", {
        ...sold,
        date: begun,
        party: "CPAM Loire-Atlantique",
        open: 957.79,
      }),
      piece("balances menuiserie", {
        ...sold,
        date: begun,
        party: "Menuiserie Gallois",
        open: 900,
      }),
      piece("monday", { ...till, date: "2026-03-02" }),
      piece("tuesday", { ...till, date: "2026-03-03" }),
    ];
    const [first] = suggestionsFor({ begun, pieces }, { ...movement, label, amount });
    expect(first?.lines.map((line) => `${line.choice} ${line.amount}`)).toEqual(expected);
  },
);

test("who owed a month's price before pays that first, though his next invoice bears the same day", () => {
  const rent = { nature: "FACTURE_CLIENT", party: "Maud Vidal", date: begun, sign: 1 } as const;
  // Both pieces take the same fields, so only their ids tell them apart. The balance stands second
  // here and must still come out first, which the order of the input can't bring about.
  const pieces = [piece("invoice", rent), piece("balances maud", rent)];
  const received = { ...movement, amount: 120, label: "VIR MAUD VIDAL" };
  expect(choicesOf(suggestionsFor({ begun, pieces }, received))).toEqual([
    "balances maud",
    "invoice",
  ]);
  // The same rule for a payment: the label tells February, so the balance from before leads,
  // although the bill of 31 March is only three days away.
  const bills = [
    piece("next", { ...named, date: "2026-03-31" }),
    piece("balances quais", { ...named, date: begun, open: 240 }),
  ];
  const told = {
    ...movement,
    operation_date: "2026-03-28",
    label: "VIR SCI DES QUAIS FACT FEVRIER",
  };
  expect(choicesOf(suggestionsFor({ begun, pieces: bills }, told))).toEqual([
    "balances quais",
    "next",
  ]);
});

// The balance of all customers or suppliers names nobody, so it is offered only where the own
// piece leaves a doubt: another number in the label, a later date, or a sum that a direct debit
// wouldn't take. The own number, the exact sum, a third of 1800 or an instalment of energy settles
// it for the own piece alone. Where both are offered, the balance leads.
test.each<[string, number, Partial<PayablePiece>, readonly string[]]>([
  ["VIR PAPETERIES HORN", 600, { date: "2026-03-31" }, ["balances all", "own"]],
  ["VIR PAPETERIES HORN FA 2026-118", 600, {}, ["balances all", "own"]],
  ["VIR PAPETERIES HORN F 701", 600, {}, ["own"]],
  ["VIR PAPETERIES HORN", 600, {}, ["own"]],
  ["VIR PAPETERIES HORN FA 2026-118", -600, {}, ["balances all", "own"]],
  // Who takes the money himself takes no part of a bill, nor more than it.
  ["PRLV PAPETERIES HORN", -600, { open: 730 }, ["balances all", "own"]],
  ["PRLV PAPETERIES HORN", -600, { open: 40 }, ["balances all", "own"]],
  ["PRLV PAPETERIES HORN", -600, {}, ["own"]],
  ["PRLV PAPETERIES HORN 1/3", -600, { open: 1800 }, ["own"]],
  ["PRLV PAPETERIES HORN", -600, { open: 3000, category: "energie" }, ["own"]],
  // All that was owed.
  ["VIR PAPETERIES HORN", 9000, { date: "2026-03-31", open: 9000 }, ["balances all", "own"]],
])(
  "beside what all owed in one sum, %s of %d €, with %j, is for %j",
  (label, amount, own, choices) => {
    // By default the own piece is open for exactly the amount moved; a row that sets `open`
    // replaces this, as its fields are spread last.
    const way = { sign: Math.sign(amount), open: Math.abs(amount) };
    const nature = amount > 0 ? "FACTURE_CLIENT" : "FACTURE_FOURNISSEUR";
    const all = amount > 0 ? "Clients repris à l’ouverture" : "Fournisseurs repris à l’ouverture";
    // The number F-701 is what "F 701" in a label matches, in spite of the different punctuation,
    // and what "FA 2026-118" contradicts.
    const pieces = [
      piece("own", { ...way, nature, party: "Papeteries Horn", number: "F-701", ...own }),
      piece("balances all", { ...way, nature, party: all, open: 9000 }),
    ];
    const found = suggestionsFor({ begun, pieces }, { ...movement, label, amount });
    expect(choicesOf(found)).toEqual(choices);
  },
);

// The day decides for the health fund: early in March its money may still be for sales from
// before, but on the 28th nothing is proposed, not even the open list. For the other insurer the
// former books remain possible that late.
test.each([
  ["VIR CPAM HERAULT 26014", "2026-03-05", [former]],
  ["VIR CPAM HERAULT 26028", "2026-03-28", []],
  // A customer's insurer takes his time.
  ["VIR COVEA FLOTTE SINISTRE 81", "2026-03-28", [former]],
])("%s on %s is for %j where a list of the month is open", (label, operation_date, choices) => {
  const categories = [{ category: former, label: "Vente ou achat d'avant" }];
  const list = { nature: "FACTURE_CLIENT", party: "Clients de passage", sign: 1, open: 4600 };
  // `list` isn't declared as const, so its nature is typed as a plain string and needs the cast.
  // Its 4600 are more than the 2150.35 received, so the sum alone wouldn't rule the list out.
  const pieces = [piece("list", { ...list, date: "2026-03-31" } as Partial<PayablePiece>)];
  const found = suggestionsFor(
    { begun, categories, pieces },
    { ...movement, operation_date, label, amount: 2150.35 },
  );
  expect(choicesOf(found)).toEqual(choices);
});
