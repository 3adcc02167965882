/*
 * Checks which till closings, invoices and bills a payment on the bank account is matched with,
 * and how its amount is split among them. A case builds pieces and often a payer, spreads a shared
 * fixture with its own label and amount, and passes them to `suggestionsFor`. It then compares the
 * choices, amounts or state that come back, often of the first suggestion alone, so their order
 * counts. Where nothing may be proposed outright, some cases go on to `closingsOffered`, which
 * gives what is shown beside the question. Amounts go in as numbers and come out as text with a
 * decimal comma.
 */
import { expect, test } from "vitest";
import { type Payer, unknownPayer } from "../records/takings";
import type { PayablePiece } from "./known";
import { choicesOf, closingsOffered, suggestionsFor } from "./testing/as-shown";
import { movement, own, piece } from "./testing/rent";

test("a marketplace's monthly bill is paid in parts, by what each of its payouts kept", () => {
  // Sales get `sign: 1` while the bill below keeps the sign that `piece` gives it. The bill's line
  // is printed as a positive amount, yet it lowers the total: 480 of sales less 96 of the bill is
  // the payout of 384.
  const sales = (id: string, open: number) =>
    piece(id, { open, date: id, sign: 1, party: "Clients de passage" });
  const bill = (open: number) => piece("bill", { open, party: "Kiosquo SAS", date: "2026-02-28" });
  // The share is the bill over both sales: 240 / (480 + 765.50) is about 0.193. Neither payout
  // kept just that: 96 of 480 is 20%, and 144 of 765.50 is about 18.8%. So the bill's part has to
  // be the exact difference, with the share as no more than a guide.
  const billed = [{ name: "Kiosquo SAS", share: 0.193 }];
  const payer = { ...unknownPayer, billers: ["Kiosquo SAS"], billed };
  const paid = (day: string, amount: number, pieces: readonly PayablePiece[]) =>
    suggestionsFor(
      { pieces, payer },
      { ...movement, operation_date: day, amount, label: "VIR KIOSQUO VENTES" },
    )[0]?.lines.map((line) => `${line.choice} ${line.amount}`);
  const [first, second] = [sales("2026-02-15", 480), sales("2026-02-28", 765.5)];
  expect(paid("2026-02-18", 384, [first, bill(240)])).toEqual(["2026-02-15 480,00", "bill 96,00"]);
  // Nothing is carried over between the two calls, so the second one is handed what the first left
  // open of the bill, 240 − 96 = 144. This payout uses it up: 765.50 − 144 = 621.50.
  expect(paid("2026-03-03", 621.5, [second, bill(144)])).toEqual([
    "2026-02-28 765,50",
    "bill 144,00",
  ]);
});

test("what a platform keeps of payments is no part of its subscription, which is debited", () => {
  const sold = piece("sold", { open: 1210, date: "2026-02-28", sign: 1, party: "Clients" });
  const category = "abonnement_logiciel";
  // The gap is 1210 − 1197.90 = 12.10, and the open bill of 47.88 has room for it. If the gap were
  // taken from there, the bill would look partly paid and its own debit would no longer match, so
  // the difference must come out as a line of kind FEE.
  const bill = piece("bill", { open: 47.88, party: "Planity", date: "2026-02-28", category });
  const payout = { ...movement, amount: 1197.9, label: "VIR PLANITY VERSEMENT" };
  const [found] = suggestionsFor({ pieces: [sold, bill] }, payout);
  expect(found?.lines.map((line) => `${line.kind} ${line.amount}`)).toEqual([
    "PIECE 1210,00",
    "FEE -12,10",
  ]);
});

// The week that ends on the 8th counts 80 for the platform, the next one 150. A payout of 90 takes
// 80 and then 10. One of 260 takes 80 and leaves 180, which is 30 more than the second week sold
// that way, and still goes there. The deposit of 240 likewise exceeds the 200 counted by card.
test.each<readonly [label: string, day: string, amount: number, paid: readonly string[]]>([
  // Booked and paid in one week, rung up in the next ones.
  ["Planity Versement", "02-04", 90, ["02-08 80,00", "02-15 10,00"]],
  ["Planity Versement", "02-11", 260, ["02-08 80,00", "02-15 180,00"]],
  // A sale by card that was typed into the till as cash.
  ["REMISE CB DU 12/02", "02-13", 240, ["02-15 240,00"]],
])(
  "what a till's closings can't hold goes to the last one that counts it: %s of %s",
  (label, day, amount, paid) => {
    // `open` is the sum of both means, so the second week has 350 left in all. That is the limit
    // which lets it hold 180 or 240, although neither of its counted means reaches that much.
    const week = (date: string, card: number, sold: number) =>
      piece(date, {
        date: `2026-${date}`,
        open: card + sold,
        sign: 1,
        party: "Clients de passage",
        means: { card, vouchers: null, cheque: null, payouts: [] },
        orders: { says: "planity", sold, is_ahead: true },
      });
    const pieces = [week("02-08", 300, 80), week("02-15", 200, 150)];
    const payout = { ...movement, operation_date: `2026-${day}`, amount, label };
    expect(
      suggestionsFor({ pieces }, payout)[0]?.lines.map((line) => `${line.choice} ${line.amount}`),
    ).toEqual(paid);
  },
);

// The three rows end in the same lines. With a share of 0.048, a payout of 273.76 stands for
// 273.76 / 0.952 = 287.56 of vouchers, of which 13.80 was kept. A bill of 30.95 therefore gives up
// only 13.80, and its rest stays open for other payouts of the month.
test.each([
  ["its own bill", 13.8, "Edenred France", []],
  ["its share of a month's bill", 30.95, "Edenred France", []],
  ["its own bill, which speaks of vouchers where no list does", 13.8, "Midipass", ["Midipass"]],
])(
  "a payout of vouchers is for what their issuer kept as well, by %s",
  (_, billed, name, issuers) => {
    const means = { card: 700, vouchers: 160, cheque: null, payouts: [] };
    // Each day has 160 in vouchers beside 700 by card. The 287.56 must fill the vouchers of the
    // oldest day and then take 127.56 of the next; it may not run into the 700, although the day's
    // open amount of 860 would hold it all.
    const closings = ["2026-02-05", "2026-02-06", "2026-02-07"].map((date) =>
      piece(date, { open: 860, date, means, sign: 1, party: "Clients de passage" }),
    );
    const pieces = [...closings, piece("bill", { open: billed, party: name, date: "2026-03-10" })];
    const payer = { ...unknownPayer, billers: [name], billed: [{ name, share: 0.048 }] };
    const payout = { ...movement, amount: 273.76, label: `VIR ${name.toUpperCase()} REMB TR` };
    // Other issuers have a part of each day's.
    expect(
      suggestionsFor({ pieces, payer, issuers }, payout)[0]?.lines.map(
        (one) => `${one.choice} ${one.amount}`,
      ),
    ).toEqual(["2026-02-05 160,00", "2026-02-06 127,56", "bill 13,80"]);
  },
);

test("a deposit of cheques is for days before it, though the next ones took cheques of the same price", () => {
  const day = (date: string, cheque: number) => {
    const means = { card: 300, vouchers: null, cheque, payouts: [] };
    return piece(date, { date, open: 300 + cheque, sign: 1, party: "Clients de passage", means });
  };
  // Gives the choices of the first suggestion, dropping lines without one, and an empty list if
  // nothing is found. A missing suggestion then fails as a plain difference between lists.
  const first = (amount: number, days: readonly PayablePiece[]) => {
    const deposit = { ...movement, amount, label: "REMISE CHEQUES" };
    return (
      suggestionsFor({ pieces: days }, deposit)[0]?.lines.flatMap(({ choice }) => choice ?? []) ??
      []
    );
  };
  // The two days before the deposit differ in price so that each sum has one reading: 28 is the
  // first day alone, 47 is 28 + 19. The later day of 28 is put first in the lists below, so that
  // taking pieces as they come would give the wrong answer.
  const [before, eve] = [day("2026-03-05", 28), day("2026-03-06", 19)];
  expect(first(28, [day("2026-03-12", 28), before])).toEqual(["2026-03-05"]);
  // Long before, as much was left of a day, by whatever means.
  const old = { ...day("2025-12-31", 0), open: 28, means: null };
  // The old closing has the same 28 open but no count by means, and it stands first in the list. A
  // day that really counted a cheque of 28 has to win over an equal rest of unknown origin.
  expect(first(28, [old, before])).toEqual(["2026-03-05"]);
  // Sorted because the test asks only for the right pair of days; the order of the two lines
  // within the suggestion is left free.
  expect(first(47, [day("2026-03-11", 28), eve, before]).toSorted()).toEqual([
    "2026-03-05",
    "2026-03-06",
  ]);
});

test("card takings are a part of a day's till: of the day that the bank names, else of the oldest one", () => {
  const sheet = (date: string, open: number) =>
    piece(date, { date, open, sign: 1, party: "Clients du restaurant" });
  // The last one looks like these takings with their fee.
  const pieces = [sheet("2026-03-09", 335.2), sheet("2026-03-07", 335.2), sheet("2026-03-05", 255)];
  // Keeps all suggestions, as one list of lines for each. The first expectation below compares the
  // whole result, so a second proposal beside the named day would fail it, while the next one
  // looks at the first proposal alone.
  const first = (label: string) => {
    const found = suggestionsFor({ pieces }, { ...movement, amount: 250.43, label });
    return found.map(({ lines }) => lines.map(({ choice, amount }) => `${choice} ${amount}`));
  };
  expect(first("REMISE CB 07/03 LE PETIT BAKKALI")).toEqual([["2026-03-07 250,43"]]);
  expect(first("REMISE CB 0012")[0]).toEqual(["2026-03-07 250,43"]);
  // Without a word about cards, the near match wins: 255 − 4.57 = 250.43, a deduction of about
  // 1.8%. The line of the deduction has an empty choice, hence the text that begins with a space.
  expect(first("VIR MARTIN")).toEqual([["2026-03-05 255,00", " -4,57"]]);
});

test("an open till closing is proposed to whoever pays out takings, and beside the question to anybody else", () => {
  const proposed = (
    payer: Partial<Payer>,
    label = "VIR SEPA CARTEO 0712",
    says = "z 12",
    amount = 1084.6,
  ) => {
    // The closing is dated at the end of the month with 6000 open, so 1084.60 can only be a part
    // of it. Equal amounts can't decide here: what the payer, the label and the closing's own
    // words say has to.
    const payout = { ...movement, amount, label };
    const closing = { date: "2026-03-31", open: 6000, sign: 1, party: "Clients de passage", says };
    const known = {
      pieces: [piece("december", closing)],
      payer: { ...unknownPayer, ...payer },
    };
    const found = suggestionsFor(known, payout);
    // Both answers are returned together because they exclude each other. Once a closing is
    // proposed, the second one is "above" and it isn't listed again; otherwise the second one
    // tells whether it may still be picked beside the question.
    return [choicesOf(found), choicesOf(closingsOffered(known, payout))];
  };
  expect(proposed({ billers: ["Carteo"] })).toEqual([["december"], "above"]);
  expect(proposed({})).toEqual([[], ["december"]]);
  // A loan is more than the till has sold.
  expect(proposed({}, "VIR INITIATIVE CORNOUAILLE", "z 12", 35_000)).toEqual([[], []]);
  // Known by name alone, it may pay out a web shop.
  expect(proposed({}, "VIR PAYPAL EUROPE")).toEqual([[], ["december"]]);
  expect(proposed({}, "VIR PAYPAL EUROPE", "paypal, ventes de mars")).toEqual([
    ["december"],
    "above",
  ]);
  // Having been told as something else the last time outweighs being a known biller, and even the
  // offer beside the question is gone. The last case of this test shows the limit: a closing that
  // bears the payer's name is proposed in spite of it.
  expect(proposed({ told: "other", billers: ["Carteo"] })).toEqual([[], []]);
  // A guest's deposit is no platform's month.
  expect(proposed({}, "VIR EMMA ROCHE ACOMPTE RESA 1050")).toEqual([[], []]);
  // Its last payout came to just some invoices that were paid by card.
  expect(proposed({ told: "other", kept: 0.018 })).toEqual([[], ["december"]]);
  expect(proposed({ told: "other" }, "VIR CARTEO", "carteo, ventes")[0]).toEqual(["december"]);
});

test("three services pay out a till, a web shop and a platform: each what bears its name, or what it paid before", () => {
  const closing = (id: string, date: string, open: number, says: string) =>
    piece(id, { date, open, says, sign: 1, party: "Clients de passage" });
  // Two closings are of the till and follow each other, so they can be paid in one sum: 400 + 700
  // = 1100. The web shop's 960 and the platform's 600 stand alone, which is what lets an amount
  // rule them out further down.
  const pieces = [
    closing("Z-27", "2026-11-27", 400, "z 27/11 ticket z, clôture de caisse"),
    closing("Z-28", "2026-11-28", 700, "z 28/11 ticket z, clôture de caisse"),
    closing("web", "2026-11-30", 960, "ventes en ligne 11/2026 relevé des ventes de la boutique"),
    closing("platform", "2026-11-30", 600, "relevé lv-11/2026 relevé mensuel des ventes livrami"),
  ];
  const billers = ["Carteo Paiements SAS", "Paylune", "Livrami SAS"];
  const proposed = (label: string, amount: number, last_closing: string | null = null) => {
    const payer = {
      ...unknownPayer,
      ...(last_closing && { told: "takings" as const }),
      last_closing,
      billers,
    };
    const payout = { ...movement, operation_date: "2026-11-30", label, amount };
    const found = suggestionsFor({ pieces, payer }, payout);
    // Falls back on the offer beside the question, so an expected list doesn't say by which of the
    // two ways its choices came. What matters here is which closing stands first.
    return found.length > 0
      ? choicesOf(found)
      : choicesOf(closingsOffered({ pieces, payer }, payout));
  };
  expect(proposed("VIR SEPA LIVRAMI SAS SOLDE 11/26", 420)[0]).toBe("platform");
  // The label matches none of the billers, so one closing of each kind is listed, and of the till
  // the older day. That day's 400 is less than the 585 paid: the two days are taken as one series,
  // and its first one stands for it.
  expect(proposed("VIR LUNE FINANCIAL SVCS", 585)).toEqual(["web", "Z-27", "platform"]);
  expect(proposed("VIR LUNE FINANCIAL SVCS", 585, "ventes en ligne 10/2026")[0]).toBe("web");
  // Neither the web shop nor the platform can hold 1083.50. The two days of the till come to 1100,
  // which leaves 16.50, or 1.5%, as the service's share.
  expect(proposed("VIR SEPA CARTEO PAIEMENTS", 1083.5)).toEqual(["Z-27"]);
  expect(proposed("VIR SEPA CARTEO PAIEMENTS", 590, "z d'octobre, caisse")[0]).toBe("Z-27");
  // His own statement came after his first payout.
  expect(proposed("VIR LIVRAMI SAS", 420, "z d'octobre, caisse")[0]).toBe("platform");
  // Told for the wrong one before, which can't hold it.
  expect(proposed("VIR SEPA CARTEO PAIEMENTS", 1083.5, "ventes en ligne")).toEqual(["Z-27"]);
});

test("cards of a web shop whose report names a wallet too aren't paid out by the marketplace", () => {
  const closing = { sign: 1, party: "Clients de passage" };
  // The shop's report names a wallet that is among the `others`, just as the marketplace's
  // statement names its own payer. Only the second may be ruled out by that: the shop's report
  // also counts 3540 by card, which the wallet didn't pay.
  const pieces = [
    piece("market", { ...closing, date: "2026-11-15", open: 1200, says: "relevé bazarama" }),
    piece("web", { ...closing, date: "2026-11-30", open: 3540, says: "carte 3 540, pocketo 240" }),
  ];
  const billers = ["Bazarama", "Paylia Payments Europe"];
  const payer = { ...unknownPayer, billers, others: ["bazarama sas", "pocketo"] };
  const payout = { ...movement, operation_date: "2026-11-05", label: "VIR PAYLIA", amount: 295 };
  expect(choicesOf(suggestionsFor({ pieces, payer }, payout))[0]).toBe("web");
});

test.each<[string, string, number, string | null, readonly string[], readonly string[]]>([
  [
    "the closing that bears his name, though the till was told the last time",
    "VIR ZENPAYO EU 9J3L",
    910,
    "z novembre caisse",
    ["till", "shop"],
    ["shop", "till"],
  ],
  [
    "none first that bears another one's name, though it was told the last time",
    "VIR TIKTERM 1412",
    910,
    "boutique 11 ventes en ligne par zenpayo",
    ["till", "shop"],
    ["till", "shop"],
  ],
  [
    "what the till has left, where others were told to it",
    "VIR TIKTERM 3112",
    2500,
    "z novembre caisse",
    ["till", "shop"],
    ["till"],
  ],
  [
    "no other closing above the question, while his own is still to come",
    "VIR ZENPAYO EU 1K7M",
    910,
    "boutique 11 ventes en ligne par zenpayo",
    ["till"],
    [],
  ],
])("a payout is offered %s", (_, label, amount, last_closing, there, expected) => {
  const closing = { date: "2026-12-31", sign: 1, party: "Clients de passage" };
  // Both closings have the same date, so the date can't decide. With 910 either one could hold the
  // payout, and with 2500 neither can, which is when the till's remaining 2000 is all that is
  // proposed.
  const pieces = [
    piece("shop", { ...closing, open: 1600, says: "boutique 12 ventes en ligne par zenpayo" }),
    piece("till", { ...closing, open: 2000, says: "z décembre caisse" }),
  ].filter(({ id }) => there.includes(id));
  // A payer isn't one of his own `others`. The name that the label bears is left out, or the
  // closing that names him would count as somebody else's.
  const others = ["zenpayo eu", "tikterm"].filter((one) => !label.toLowerCase().includes(one));
  const payer: Payer = { ...unknownPayer, told: "takings", last_closing, others };
  const known = { pieces, payer };
  const payout = { ...movement, operation_date: "2026-12-31", label, amount };
  // An empty result is valid here: when only the till is there, a payer whose last closing was the
  // shop's gets no proposal. The check at the end then asks that the till can still be picked by
  // hand.
  const found = suggestionsFor(known, payout);
  expect(choicesOf(found)).toEqual(expected);
  // There is a way on in any case.
  if (found.length === 0) expect(choicesOf(closingsOffered(known, payout))).toEqual(there);
});

test("who buys in a web shop by transfer pays the month in which he orders, not the till's next week", () => {
  const closing = { sign: 1, party: "Clients de passage" };
  const shop = { ...closing, party: "Clients de la boutique en ligne", open: 900 };
  // All three have room for 142 and the payer was told for the shop's previous month, so neither
  // amount nor habit gives the answer. The order in the label must lead to the shop, and the
  // current month must win over the one told before.
  const pieces = [
    piece("week", { ...closing, open: 409, date: "2026-03-12", says: "clôture de caisse" }),
    piece("last", { ...shop, date: "2026-02-28", says: "ventes en ligne 02, carteo" }),
    piece("month", { ...shop, date: "2026-03-31", says: "ventes en ligne 03, carteo" }),
  ];
  const payer: Payer = {
    ...unknownPayer,
    told: "takings",
    last_closing: "ventes en ligne 02, carteo",
    others: ["carteo payout"],
  };
  const paid = { ...movement, amount: 142, label: "VIR YANN PRIOL CDE 1641" };
  const [first] = suggestionsFor({ pieces, payer }, paid);
  expect([first?.lines[0]?.choice, first?.state]).toEqual(["month", "likely"]);
});

test.each([
  ["VIR SGC VANNES GOLFE BORD 118", 961.25, null, ["early", "late"]],
  ["VIR DDFIP DU MORBIHAN MANDAT 2231", 642.8, null, ["early"]],
  // Nearly the late one's amount.
  ["REMISE CB 30/10", 317.26, "takings", ["week"]],
] as const)(
  "beside a till and invoices to a town, %s of %d € is for its own",
  (label, amount, told, expected) => {
    const invoice = { sign: 1, nature: "FACTURE_CLIENT", party: "Ville de Kerlann" } as const;
    const means = { card: 1200, vouchers: null, cheque: null, payouts: [] };
    // The first payment settles both invoices, 642.80 + 318.45 = 961.25, and the second just the
    // early one. The card deposit of 317.26 is only 1.19 below the late invoice, which would pass
    // for a fee if the label didn't speak of cards.
    const pieces = [
      piece("early", { ...invoice, open: 642.8, date: "2026-10-14" }),
      piece("late", { ...invoice, open: 318.45, date: "2026-10-20" }),
      piece("week", {
        sign: 1,
        party: "Clients de passage",
        open: 1200,
        means,
        date: "2026-10-31",
      }),
    ];
    // A bank there bills its terminal.
    const payer: Payer = { ...unknownPayer, told, billers: ["Banque du Golfe"] };
    const paid = { ...movement, operation_date: "2026-11-02", label, amount };
    const [found] = suggestionsFor({ pieces, payer }, paid);
    expect(found?.lines.map(({ choice }) => choice)).toEqual(expected);
    // This comparison would also hold if nothing were found. The lines are checked before it, so a
    // missing suggestion fails there.
    expect(found?.state === "doubtful").toBe(false);
  },
);

test("what is left of a closing is proposed once for its last payout, and filled in", () => {
  const rest = piece("Z", { open: 1200, date: "2026-02-28", sign: 1, party: "Clients de passage" });
  const payout = { ...movement, amount: 1200, label: "REMISE CB 020127" };
  const found = suggestionsFor({ pieces: [rest], payer: unknownPayer }, payout);
  // An array given to `toMatchObject` must have the same length, so this also asks that the
  // closing is proposed no second time, for instance with a fee.
  expect(found).toMatchObject([{ state: "sure", lines: [{ choice: "Z", amount: "1200,00" }] }]);
});

test("what a payout leaves of a month is no fee while another one of that day fits in", () => {
  const rest = { open: 1200, paid: 20_000, date: "2026-01-31", sign: 1 };
  const payouts = [{ label: "REMISE CB 0130", amount: 20_000 }];
  const means = { card: null, vouchers: null, cheque: null, payouts };
  // Of this month 20,000 is paid and 1200 is left. The other movement of 660 fills the rest
  // exactly, as 540 + 660 = 1200, so taking the missing 660 for a fee would close the month too
  // early.
  const pieces = [piece("month", { ...rest, means, party: "Clients de passage" })];
  const payout = { ...movement, operation_date: "2026-02-02", amount: 540, label: "REMISE CB 41" };
  const beside = (label: string) => [
    { id: "other", date: "2026-02-02", label, amount: 660, place: "", bank: null, waits: false },
  ];
  const told = (label: string) =>
    suggestionsFor({ pieces, movements: beside(label) }, payout)[0]?.lines.map((one) => one.amount);
  expect(told("REMISE CB 42")).toEqual(["540,00"]);
  // A deposit of cheques doesn't share the rest of a month that cards have paid so far. The
  // closing is then used up whole, and the gap stands as a line of its own: 1200 − 660 = 540.
  expect(told("REMISE CHEQUES 7")).toEqual(["1200,00", "-660,00"]);
});

test("orders that a till prints for a platform are paid by it alone, and its cards by others", () => {
  const means = { card: 588.9, vouchers: null, cheque: null, payouts: [] };
  const orders = { says: "kiosquo, relevé de la semaine", sold: 70.7 };
  const day = { date: "2026-03-09", open: 659.6, says: "z caisse", means, orders };
  // The day is the sum of its two parts, 588.90 by card and 70.70 in orders. Each payout must come
  // out whole from its own part, with no fee, though 659.60 is open for all.
  const pieces = [piece("Z", { ...day, sign: 1, party: "Clients de passage" })];
  const paid = (label: string, amount: number) =>
    suggestionsFor({ pieces }, { ...movement, label, amount })[0]?.lines.map(
      (line) => `${line.choice} ${line.amount}`,
    );
  expect(paid("VIR KIOSQUO PAYOUT", 70.7)).toEqual(["Z 70,70"]);
  expect(paid("REMISE CB 0012", 588.9)).toEqual(["Z 588,90"]);
  // A customer who buys on account.
  expect(paid("REMISE CHEQUE 0013", 70.7)).toEqual(["Z 70,70"]);
});

// The state depends on what is left after the payment. A closing of 429 is used up, which is sure;
// one of 858 keeps 429 open, which is only likely. In the last row the rest fits exactly, but 858
// was paid before by somebody else, so that is likely as well.
test.each([
  ["REMISE CB DU 09/03", { open: 429 }, "sure"],
  ["REMISE CB DU 09/03", { open: 858 }, "likely"],
  ["REMISE CB 0041877", { open: 429 }, "sure"],
  // The terminal paid out the other cards of that day.
  ["VIR AMERICAN EXPRESS PAYMENT 8444", { open: 429, paid: 858 }, "likely"],
])(
  "%s is for the closing whose day or rest it is, though an invoice and the next closing have its price",
  (label, ofDay, state) => {
    const day = (date: string, sold: Partial<PayablePiece>) =>
      piece(date, { date, sign: 1, party: "Clients de passage", says: "z", ...sold });
    const invoice = { date: "2026-03-02", open: 429, sign: 1, party: "Odile Ferrand" };
    const pieces = [
      piece("invoice", { ...invoice, nature: "FACTURE_CLIENT" }),
      day("2026-03-09", ofDay),
      day("2026-03-16", { open: 429 }),
    ];
    const paid = { ...movement, operation_date: "2026-03-11", amount: 429, label };
    const [first] = suggestionsFor({ pieces }, paid);
    expect(first).toMatchObject({ state, lines: [{ choice: "2026-03-09" }] });
  },
);

// The invoice counts only if it was paid early enough and fits in whole. With a delay of 5 days, a
// payout of the 20th reaches back to the 15th and leaves out the 16th; with 2 days it includes the
// 18th. A payout of 411.60 can't hold the 600, while 588.90 holds it less 11.10.
test.each([
  [1058.4, "2026-11-05", null, ["invoice 600,00", "shop 458,40"]],
  // What was paid since comes with the next one.
  [1058.4, "2026-11-18", null, ["shop 1058,40"]],
  [1058.4, "2026-11-16", 5, ["shop 1058,40"]],
  [1058.4, "2026-11-18", 2, ["invoice 600,00", "shop 458,40"]],
  [411.6, "2026-11-05", null, ["shop 411,60"]],
  // Nothing is left for the shop.
  [588.9, "2026-11-05", null, ["invoice 600,00", " -11,10"]],
  // Its paper doesn't name the service, and another one pays out cards too.
  [1058.4, "2026-11-05", null, ["invoice 600,00", "shop 458,40"], []],
  [1058.4, "2026-11-05", null, ["shop 1058,40"], ["sumup payments"]],
])(
  "of a payout of %d €, an invoice of %s that was paid through its service may be a part (after %s days)",
  (amount, date, delay, expected, others?: readonly string[]) => {
    // The optional last column does two things. If it is given, even as an empty list, the
    // invoice's text says only that it was paid by card; if it is left out, the text names the
    // service. So an empty list is not the same as none.
    const pieces = [
      piece("shop", {
        date: "2026-11-30",
        open: 1884,
        sign: 1,
        party: "Clients de passage",
        says: "ventes boutique 11/2026",
      }),
      piece("invoice", {
        date,
        open: 600,
        sign: 1,
        party: "Concept Lila",
        says: others ? "cours, payé par carte" : "payelo 11/2026 paiements par carte",
      }),
    ];
    const payer = { ...unknownPayer, told: "takings" as const, delay, others: others ?? [] };
    const payout = {
      ...movement,
      operation_date: "2026-11-20",
      amount,
      label: "VIR PAYELO PAYOUT",
    };
    const [first] = suggestionsFor({ pieces, payer }, payout);
    expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(expected);
  },
);

// The invoice is taken first and the till gets the rest, 900 − 660 = 240. Where the sum is a
// little short, the gap is a fee: 660 + 540 − 1185 = 15, and 660 + 1750 − 2374 = 36. A deposit of
// 532 can't hold the invoice, so it is for the till alone, less 8.
test.each<[string, string, number, number, string[]]>([
  ["REMISE CB DU 16/12", "2026-12-17", 900, 2000, ["invoice 660,00", "Z 240,00"]],
  // Paid on another day.
  ["REMISE CB DU 17/12", "2026-12-18", 900, 2000, ["Z 900,00"]],
  ["REMISE CB DU 16/12", "2026-12-17", 950, 290, ["invoice 660,00", "Z 290,00"]],
  ["REMISE CB 0412", "2026-12-17", 1185, 540, ["invoice 660,00", "Z 540,00", " -15,00"]],
  ["REMISE CB 0412", "2026-12-17", 532, 540, ["Z 540,00", " -8,00"]],
  ["REMISE CB 0412", "2026-12-22", 2374, 1750, ["invoice 660,00", "Z 1750,00", " -36,00"]],
])(
  "%s of %s pays what a customer was billed apart from the till, and paid by card: of %d beside %d",
  (label, date, amount, open, expected) => {
    const sale = { nature: "FACTURE_CLIENT", sign: 1 } as const;
    // An open amount above 1000 makes the closing a week that ends after the payout; below that it
    // is the day of the sale itself. Changing an amount in the table across this limit changes the
    // closing's date as well.
    const isWeek = open > 1000;
    const pieces = [
      piece("Z", {
        ...sale,
        open,
        date: isWeek ? "2026-12-20" : "2026-12-16",
        party: "Clients de passage",
        means: { card: open, vouchers: null, cheque: null, payouts: [] },
      }),
      piece("invoice", {
        ...sale,
        open: 660,
        date: "2026-12-16",
        party: "CSE Odet",
        says: "Buffet, payée par carte le 16/12/2026",
      }),
    ];
    const payer: Payer = { ...unknownPayer, told: "takings" };
    const payout = { ...movement, operation_date: date, amount, label };
    const [first] = suggestionsFor({ pieces, payer }, payout);
    expect(first?.lines.map((line) => `${line.choice} ${line.amount}`)).toEqual(expected);
  },
);

test.each([
  "VIR SEPA MUTUELLE LIGERIA TIERS PAYANT 0312",
  "VIR PREVIA SANTE DECOMPTE 0312 OPTIQUE BELVAIRE",
])("an insurer pays what the till counts, and no invoices of strangers: %s", (label) => {
  const sale = { nature: "FACTURE_CLIENT", sign: 1 } as const;
  // Only what wasn't paid by card is open to an insurer. The first week has 1600 − 400 = 1200 for
  // him, and the remaining 445 of the 1645 fits in the next one's 1245 − 400 = 845.
  const week = (date: string, open: number) => {
    const means = { card: 400, vouchers: null, cheque: null, payouts: [] };
    return piece(date, { ...sale, date, open, means, party: "Clients de passage" });
  };
  const invoice = (party: string, open: number) => {
    const says = "Équipement optique, remboursé par sa mutuelle santé, hors tiers payant";
    return piece(party, { ...sale, party, open, says, date: "2026-02-20" });
  };
  const pieces = [
    week("2026-02-15", 1600),
    week("2026-02-22", 1245),
    invoice("Maël Kerjean", 480),
    invoice("Yvette Lagarde", 375),
  ];
  const payer: Payer = { ...unknownPayer, told: "takings" };
  // The company's name is passed because the second label bears it. Its words also stand in the
  // invoices' text, and they must not tie the payment to those customers.
  const known = { pieces, payer, company: "Optique Belvaire" };
  const [first] = suggestionsFor(known, { ...movement, amount: 1645, label });
  expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual([
    "2026-02-15 1200,00",
    "2026-02-22 445,00",
  ]);
});

/** As the cards of a till's terminal, and of the one at the desk, where customers pay what they are billed. */
test.each([
  ["was open that day", "2026-05-02", 386.88, 352.24, ["guest", "2026-05-02"]],
  ["was closed", "2026-05-03", 386.88, 352.24, ["guest", "2026-05-03"]],
  ["was closed, and nothing is billed yet", "2026-05-03", 386.88, 90, [undefined, "2026-05-03"]],
  ["closes each week", "2026-05-03", 739.12, 90, ["2026-05-03", "2026-05-03"]],
])(
  "a second terminal's cards are a till's only where it counts them too: it %s",
  (_, date, cards, billed, paid) => {
    // The amounts tell whether the till counts both terminals. The bar's 386.88 equals a closing
    // of 386.88, so the desk's 352.24 belongs to the guest's invoice, or to nothing when only 90
    // is billed. A closing of 739.12 is 386.88 + 352.24, so both deposits are for it.
    const sale = { nature: "FACTURE_CLIENT", sign: 1 } as const;
    const means = { card: cards, vouchers: null, cheque: null, payouts: [] };
    const pieces = [
      piece(date, { ...sale, date, open: cards, means, party: "Clients de passage" }),
      piece("guest", { ...sale, date: "2026-05-02", open: billed, party: "Jean Dupont" }),
    ];
    const movements = [
      { ...own, id: "desk", label: "REMISE CB TPE 02 DU 02/05", amount: 352.24 },
      { ...own, id: "bar", label: `REMISE CB TPE 01 DU ${date.slice(8)}/05`, amount: 386.88 },
    ];
    const payer: Payer = { ...unknownPayer, told: "takings" };
    // Each deposit is judged with both in `movements`, since one can be placed only by seeing what
    // the other accounts for.
    const firstOf = (one: (typeof movements)[number]) =>
      choicesOf(
        suggestionsFor({ pieces, payer, movements }, { ...one, operation_date: "2026-05-04" }),
      )[0];
    expect(movements.map(firstOf)).toEqual(paid);
  },
);

test("a platform's money waits for its own statement where the till has none of its sales", () => {
  const week = { date: "2026-04-05", open: 1900, sign: 1, party: "Clients de passage" } as const;
  const payout = { ...movement, operation_date: "2026-04-03", amount: 439.4 };
  const payer: Payer = { ...unknownPayer, told: "takings" };
  // The closing says that this platform's sales are kept apart from it. It has room for 439.40 and
  // the payer was told for takings, yet nothing may be proposed; a card service with the same
  // amount and history still gets the closing.
  const pieces = [piece("z", { ...week, platforms: { counted: null, apart: "Airbnb" } })];
  const known = (label: string) => suggestionsFor({ pieces, payer }, { ...payout, label });
  expect(choicesOf(known("VIR AIRBNB PAYMENTS"))).toEqual([]);
  expect(choicesOf(known("VIR SUMUP PAYMENTS"))).toEqual(["z"]);
});

test("a cheque that no closing counts yet isn't taken from one of weeks later", () => {
  const week = (date: string, cheque: number | null) => {
    const means = { card: 700, vouchers: null, cheque, payouts: [] };
    const open = 700 + (cheque ?? 0);
    return piece(date, { date, open, means, sign: 1, party: "Clients de passage" });
  };
  const deposit = { ...movement, amount: 45, label: "REMISE CHEQUE 0012" };
  const firstOf = (...pieces: readonly PayablePiece[]) =>
    choicesOf(suggestionsFor({ pieces }, deposit))[0];
  expect(firstOf(week("2026-03-15", 120))).toBe("2026-03-15");
  // The first week has no count of cheques at all, and the later one's 120 would hold the 45.
  // Nothing is proposed, as taking it there would use up cheques that are still to be deposited.
  expect(firstOf(week("2026-03-15", null), week("2026-03-22", 120))).toBeUndefined();
});

// The middle deposit of 270.13 looks like the day of 275 less a fee of 4.87, about 1.8%. That day
// has a deposit of exactly 275 still to come, so the middle one must stay without a proposal, or
// the last would find its day used up.
test("a terminal's deposit takes nothing from days that its other ones come to", () => {
  const pieces = [267, 275].map((card, index) =>
    piece(`${card}`, {
      open: card,
      date: `2026-04-0${index + 2}`,
      sign: 1,
      party: "Clients de passage",
    }),
  );
  const deposits = [
    { amount: 267, date: "2026-04-03" },
    { amount: 270.13, date: "2026-04-03" },
    { amount: 275, date: "2026-04-04" },
  ].map((one) => ({ ...own, ...one, id: `${one.amount}`, label: "REMISE CB TPE 4451" }));
  const paid = deposits.map(({ id, amount, date, label }) => {
    const known = {
      pieces,
      movements: deposits,
      payer: { ...unknownPayer, told: "takings" } as const,
    };
    return choicesOf(suggestionsFor(known, { id, amount, label, operation_date: date }));
  });
  expect(paid).toEqual([["267"], [], ["275"]]);
});

test.each([
  // For nights on call, in the words of all its transfers: the owner is asked.
  ["VIR CPAM LOIRE ATLANTIQUE", 380, 2400, 612.47, undefined],
  ["VIR CPAM LOIRE ATLANTIQUE", 383.17, 2400, 612.47, "likely"],
  ["VIR CPAM LOIRE ATLANTIQUE", 380, 380, 612.47, "sure"],
  ["VIR MUTUELLE LIGERIA", 380, 2400, 612.47, "likely"],
  // It pays as much for each hearing aid.
  ["VIR CPAM LOIRE ATLANTIQUE", 480, 2400, 240, "likely"],
] as const)(
  "%s of %s € is for closings with %s left, beside one of %s: %s",
  (label, amount, open, other, state) => {
    const closing = piece("z", { open, date: "2026-02-14", sign: 1, party: "Clients de passage" });
    const payer: Payer = { ...unknownPayer, told: "takings" };
    const paid = { ...movement, operation_date: "2026-02-20", amount, label };
    const next = { ...own, id: "next", date: "2026-02-27", label, amount: other };
    const known = { pieces: [closing], payer, movements: [next] };
    expect(suggestionsFor(known, paid)[0]?.state).toBe(state);
    // The closing is never lost from view: it is either proposed, and then "above", or left to be
    // picked beside the question. This ties the two functions together for every row of the table.
    expect(choicesOf(closingsOffered(known, paid))).toEqual(state ? "above" : ["z"]);
  },
);
