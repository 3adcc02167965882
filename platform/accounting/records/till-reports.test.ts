/*
 * Pins down which closings a payout is counted for, and how much of each. `tillReportsFor` is
 * asked for the shares themselves, `forPayer` for what one sender can still have paid of a
 * closing, and `waysToCount` for the possible choices, the first of which counts here. A share is
 * a sum of sales, so it may be higher than what reached the bank: the difference is the fee.
 * `open` is what earlier payouts have left; whoever changes a payout under `means` has to change
 * `open` with it. Those payouts are in euros, while `open` and the payout's own amount are in
 * cents.
 */
import { expect, test } from "vitest";
import { toCents, toEuros } from "./money";
import { unknownPayer } from "./takings";
import { dayIn, forPayer, type TillReport, tillReportsFor, waysToCount } from "./till-reports";

// Each row has the payout, its day, what is open by closing, and the share expected of each. With
// 518.43 for 536.57 the missing 18.14 is a fee of 3.4 %, so the whole closing is settled. Without
// a fee the last share is cut: 464.22 takes all of 272 and 192.22 of the running week.
test.each<[string, number, string, Record<string, number>, Record<string, number>]>([
  ["a part of the month's", 1084.6, "12-07", { "12-31": 6000 }, { "12-31": 1084.6 }],
  [
    "the month before, as long as it is open",
    500,
    "12-14",
    { "11-30": 900, "12-31": 6000 },
    { "11-30": 500 },
  ],
  ["what is left of a month, less fees", 518.43, "11-28", { "11-30": 536.57 }, { "11-30": 536.57 }],
  [
    "several days, less fees",
    589,
    "12-07",
    { "12-03": 150, "12-04": 200, "12-05": 250, "12-06": 150 },
    { "12-03": 150, "12-04": 200, "12-05": 250 },
  ],
  [
    "several days with cash among them",
    700,
    "12-07",
    { "12-04": 400, "12-05": 500 },
    { "12-04": 400, "12-05": 300 },
  ],
  [
    "what the month's end has left, and the running week",
    464.22,
    "11-04",
    { "10-31": 272, "11-07": 2270, "11-14": 2095, "11-28": 2140, "11-30": 356 },
    { "10-31": 272, "11-07": 192.22 },
  ],
  [
    "the running week, which ends in the next month",
    704,
    "04-29",
    { "05-03": 4215 },
    { "05-03": 704 },
  ],
  [
    "the running week, though the next one is closed early",
    1200,
    "12-16",
    { "12-19": 3000, "12-24": 3960 },
    { "12-19": 1200 },
  ],
  ["its week, five days later", 884.25, "12-11", { "12-06": 900, "12-13": 905 }, { "12-06": 900 }],
  [
    "its month, though the next one is closed",
    2456.25,
    "12-06",
    { "11-30": 2500, "12-31": 2510 },
    { "11-30": 2500 },
  ],
  [
    "the running month, which tells this very sum",
    118,
    "11-12",
    { "09-30": 1900, "10-31": 640, "11-30": 118 },
    { "11-30": 118 },
  ],
  ["no day that came after it", 300, "11-12", { "11-13": 400, "11-14": 700, "11-28": 860 }, {}],
  ["less than was paid out", 700, "12-07", { "12-05": 500 }, {}],
])("a payout is for %s", (_, amount, date, open, expected) => {
  const closings = Object.entries(open).map(
    ([day, euros]): TillReport => ({ id: day, date: `2026-${day}`, open: toCents(euros) }),
  );
  // Neither a label nor a payer is given, so sums and days alone have to decide.
  const found = tillReportsFor({ amount: toCents(amount), date: `2026-${date}` }, closings);
  // Objects are compared without regard to the order of their keys: these cases say nothing of the
  // order of the shares.
  expect(Object.fromEntries(found.map((one) => [one.closing.id, toEuros(one.amount)]))).toEqual(
    expected,
  );
});

// The bill closes the gap exactly: 4126.50 + 73.50 = 4200 = 1970 + 2230. Without it October would
// fit too, as 1800 + 2430 = 4230 leaves a fee of 2.4 %. In the second row the bill is 30 % of the
// sales, far above a card's fee, and 242.40 + 103.90 = 346.30 is the sum of all three months.
test.each<[string, number, string, number, Record<string, number>, readonly string[]]>([
  [
    "their month, though the one before is open still",
    4126.5,
    "12-07",
    73.5,
    { "10-25": 1800, "10-31": 2430, "11-08": 1970, "11-30": 2230 },
    ["11-08", "11-30"],
  ],
  [
    "their quarter, which is long over",
    242.4,
    "10-09",
    103.9,
    { "07-31": 96.4, "08-31": 118.17, "09-30": 131.73 },
    ["07-31", "08-31", "09-30"],
  ],
])("a payout and what its bill tells come to %s", (_, paid, day, bill, sold, expected) => {
  const closings = Object.entries(sold).map(
    ([id, euros]): TillReport => ({ id, date: `2026-${id}`, open: toCents(euros) }),
  );
  const payout = { amount: toCents(paid), date: `2026-${day}`, billed: [toCents(bill)] };
  expect(tillReportsFor(payout, closings).map(({ closing }) => closing.id)).toEqual(expected);
});

test("vouchers that are sent in at the month's end come three weeks later, also for its first days", () => {
  // Together 600, of which 588 leaves a fee of 2 %. The first of these days is 50 days before the
  // payout, the last one 29.
  const sold = { "09-02": 200, "09-09": 150, "09-23": 250 };
  const closings = Object.entries(sold).map(
    ([id, euros]): TillReport => ({ id, date: `2026-${id}`, open: toCents(euros) }),
  );
  const payout = { amount: toCents(588), date: "2026-10-22", label: "VIR ANCV CHEQUES VACANCES" };
  const found = tillReportsFor(payout, closings);
  expect(found.map(({ closing }) => closing.id)).toEqual(Object.keys(sold));
});

test("a card service pays out its own part of a day, of which the bank's terminal has paid the other", () => {
  // The terminal's 380 of 500 by card leaves 120, and 117.90 is that less 1.75 %. The next day has
  // 640 open and could hold the payout as well, but must not appear: `toMatchObject` also compares
  // the length of a list.
  const payouts = [{ label: "REMISE CB 0503", amount: 380 }];
  const means = { card: 500, vouchers: null, cheque: null, payouts };
  const closings = [
    { id: "own", date: "2026-03-05", open: toCents(120), means },
    { id: "next", date: "2026-03-06", open: toCents(640) },
  ];
  const payout = { amount: toCents(117.9), date: "2026-03-09", label: "VIR CARTEO PAIEMENTS" };
  expect(tillReportsFor(payout, closings)).toMatchObject([
    { closing: { id: "own" }, amount: toCents(120) },
  ]);
});

test("what a terminal's payout lacks to the week that still runs is no fee", () => {
  // The gap of 9.90 is 2 % and would pass for a card's fee. But the payout comes four days before
  // the week closes, so that sum has to stay open for later sales.
  const running = { id: "running", date: "2026-03-21", open: toCents(500.9) };
  const payout = { amount: toCents(491), date: "2026-03-17", label: "REMISE CB 0412" };
  const [share] = tillReportsFor(payout, [running]);
  expect(toEuros(share?.amount ?? toCents(0))).toBe(491);
});

test("a platform's payout is for the week that is over, though the running one fits its commission better", () => {
  // 391.24 leaves 26.8 % of the week that is over and 23.5 % of the running one, which is nearer
  // to the 23 % he usually keeps. The week that has ended must win all the same.
  const closings = [
    { id: "over", date: "2026-08-16", open: toCents(534.77) },
    { id: "running", date: "2026-08-23", open: toCents(511.22) },
  ];
  const payout = { amount: toCents(391.24), date: "2026-08-19", label: "VIR SEPA LIVRAMI SAS" };
  const payer = { ...unknownPayer, kept: 0.23 };
  const found = tillReportsFor({ ...payout, payer }, closings);
  expect(found.map(({ closing }) => closing.id)).toEqual(["over"]);
});

// The payout of 542.44 leaves 658.33 of 1200.77. In the first row that is just what the other two
// payouts of the day bring. In the second it is 3.1 % of the whole month, 20 000 + 1200.77, and so
// a fee. In the third the 20 000 came from somebody else, and 658.33 is more than half of what is
// left: no fee, so it stays open.
test.each<[string, number[], string, number]>([
  ["to his other payouts of the day", [300, 358.33], "REMISE CB 0130", 542.44],
  ["as fees by the last one", [], "REMISE CB 0130", 1200.77],
  ["to come, where others paid most of it", [], "VIR CARTEO PAIEMENTS", 542.44],
])("what a payout leaves of a month is left %s", (_, beside, before, expected) => {
  const payouts = [{ label: before, amount: 20_000 }];
  const means = { card: null, vouchers: null, cheque: null, payouts };
  const [share] = tillReportsFor(
    {
      amount: toCents(542.44),
      date: "2026-02-03",
      label: "REMISE CB 667495",
      beside: beside.map(toCents),
    },
    [{ id: "01-31", date: "2026-01-31", open: toCents(1200.77), means }],
  );
  expect(toEuros(share?.amount ?? toCents(0))).toBe(expected);
});

test("insurers pay what patients didn't pay by card or cheque, and take nothing from these", () => {
  // Of 6470 sold, 1210 by card and 560 by cheque leave 4700 for insurers. Once these have paid,
  // 1770 is open, and the terminal may take its 1210 but not the cheques.
  const told = { card: 1210, vouchers: null, cheque: 560 };
  const seen = (label: string, open: number, payouts: { label: string; amount: number }[]) =>
    toEuros(forPayer(label, { open: toCents(open), means: { ...told, payouts } }).open);
  expect(seen("VIR CPAM DE NANTES", 6470, [])).toBe(4700);
  const paid = [{ label: "VIR CPAM DE NANTES", amount: 4700 }];
  expect(seen("REMISE CB 88070", 1770, paid)).toBe(1210);
});

test.each([
  ["REMISE CB 0412", [], 900],
  ["REMISE CB 0412", [{ label: "VIR DURAND SAS", amount: 396 }], 900],
  // What a customer got back was sold to none of them.
  ["REMISE CB 0412", [{ label: "VIR JULIE MARCHAL REMB", amount: -35 }], 935],
  ["VIR DURAND SAS", [], 1296],
])(
  "what a till sold on account isn't paid out with its cards: %s after %j",
  (label, payouts, open) => {
    // A refund is negative and raises what is open: 1296 + 35 = 1331, less 396 on account, gives
    // 935 for cards. Once the customer has paid his 396, nothing more is taken off, and 900
    // remains.
    const came = payouts.reduce((sum, { amount }) => sum + amount, 0);
    const means = { card: null, vouchers: null, cheque: null, later: 396, payouts };
    expect(toEuros(forPayer(label, { open: toCents(1296 - came), means }).open)).toBe(open);
  },
);

const firm = { label: "VIR DURAND SAS", amount: 170 };
const wallet30 = { label: "VIR POCKETO", amount: 30 };

// The closing counts 900 by card and 170 on account, and a wallet may add 30 that it doesn't
// print. In the first row 370 is open after 700, and 170 of it waits for the customer, which
// leaves 200. Once the firm has paid its 170, all that is open belongs to cards, whether or not
// its payout is marked as an insurer's.
test.each<[string, { label: string; amount: number; means?: "insurer" }[], number, number]>([
  ["VIR TRIFACILE SA 3X", [{ label: "VIR CARTEO PAIEMENTS", amount: 700 }], 0, 200],
  ["VIR CARTEO PAIEMENTS", [{ label: "VIR TRIFACILE SA 3X", amount: 200 }, firm], 0, 700],
  ["VIR CARTEO PAIEMENTS", [{ ...firm, means: "insurer" }, wallet30], 30, 900],
  ["VIR CARTEO PAIEMENTS", [firm, wallet30], 30, 900],
])("%s pays no sales on account, after %j", (label, payouts, byWallet, expected) => {
  const came = payouts.reduce((sum, { amount }) => sum + amount, 0);
  const means = { card: 900, vouchers: null, cheque: null, later: 170, payouts };
  const open = toCents(1070 + byWallet - came);
  expect(toEuros(forPayer(label, { open, means }).open)).toBe(expected);
});

test("a wallet pays what neither cards nor a customer's own transfer paid of a web shop", () => {
  // The month comes to 2304.75 + 1475.25 + 120 = 3900, of which 3540 by card. The other 360, less
  // the customer's 120, leaves 240 for the wallet. The 2064.75 of cards still to come must not be
  // offered to it.
  const payouts = [
    { label: "VIR PAYLIA PAYMENTS", amount: 1475.25 },
    { label: "VIR SOPHIE LAMBERT CDE 1043", amount: 120 },
  ];
  const means = { card: 3540, vouchers: null, cheque: null, payouts };
  const seen = forPayer("VIR POCKETO", { open: toCents(2304.75), means });
  expect(toEuros(seen.open)).toBe(240);
});

test("what insurers owe of a till is no card service's once the bank's terminal has paid its cards", () => {
  // The terminal's payout equals the cards to the cent, so the 867.42 still open was paid in
  // another way, and a second card service gets nothing.
  const payouts = [{ label: "REMISE CB DU 11/02", amount: 591.22 }];
  const means = { card: 591.22, vouchers: null, cheque: null, payouts };
  const seen = forPayer("VIR SUMUP PAYMENTS", { open: toCents(867.42), means });
  expect(toEuros(seen.open)).toBe(0);
});

test("the bank's terminal pays what its cards took, also once orders of the same till that were paid online came in", () => {
  // The till sold 1700, of which 1300 by card and 50 by cheque; the online orders are the
  // remaining 350. The terminal has 1300 - 900 = 400 to come. Were the online payout taken from
  // the cards too, only 50 would be left.
  const payouts = [
    { label: "REMISE CB 0210", amount: 900 },
    { label: "VIR MONEXO PAYOUT 0710", amount: 350 },
  ];
  const means = { card: 1300, vouchers: null, cheque: 50, payouts };
  const seen = forPayer("REMISE CB 0310", { open: toCents(450), means });
  expect(toEuros(seen.open)).toBe(400);
});

/**
 * Sums to 4280, the amount open before anything came in; after the cards' 4100, 180 is left.
 */
const printed = { card: 4100, vouchers: 120, cheque: 60, payouts: [] };
const came = { ...printed, payouts: [{ label: "REMISE CB 1012", amount: 4100 }] };

// The last two rows show what a missing figure does. Without the cards' sum, 4280 - 120 - 60 still
// gives 4100, and 4038.91 is that less 1.5 %. Without the vouchers' sum as well, 4220 can't be
// told apart; the gap would be 4.3 %, more than a card's fee, so just the payout itself is
// counted.
test.each<[string, number, TillReport["means"], paid: number]>([
  ["VIR CARTEO PAIEMENTS", 4038.91, printed, 4100],
  ["REMISE CHEQUES 2", 60, printed, 60],
  ["VIR TITRES RESTAURANT", 115.5, came, 120],
  ["VIR EDENRED FRANCE", 50, came, 50],
  ["VIR CARTEO PAIEMENTS", 500, came, 0],
  // What isn't printed is what the others leave.
  ["VIR CARTEO PAIEMENTS", 4038.91, { ...printed, card: null }, 4100],
  ["VIR CARTEO PAIEMENTS", 4038.91, { ...printed, card: null, vouchers: null }, 4038.91],
])("of a till's closing, %s of %d € pays what was paid that way", (label, amount, means, paid) => {
  // Chosen by identity, not by content: a row with a copy of `came` would get 4280 open although
  // its cards are paid.
  const closing = {
    id: "Z",
    date: "2026-10-10",
    open: toCents(means === came ? 180 : 4280),
    means,
  };
  const [way] = waysToCount(
    { label, amount: toCents(amount), date: "2026-10-12", payer: unknownPayer },
    [closing],
  );
  // A payout without any way reads as 0 here, the same as a share of nothing.
  expect(toEuros(way?.shares[0]?.amount ?? toCents(0))).toBe(paid);
});

test.each([
  ["VIR PAYELO PAYOUT 0910", 294, "shop"],
  ["VIR ARTISANIA VERSEMENT", 530, "platform"],
])("%s pays its own shop's sales, whatever words both reports use", (label, amount, expected) => {
  // Either payout would fit into both sums, and both texts speak of soap, so the sender's name has
  // to decide. The shop's text doesn't name its card service; what speaks for it is that the
  // platform's text names another sender.
  const closings: readonly TillReport[] = [
    {
      id: "platform",
      date: "2026-10-15",
      open: toCents(624),
      says: "relevé artisania 01-15/10/2026 ventes de savons du 1er au 15 octobre oct-artisania.pdf",
    },
    {
      id: "shop",
      date: "2026-10-31",
      open: toCents(1620),
      says: "ventes boutique 10/2026 ventes de savons en ligne, octobre 2026 oct-boutique.pdf",
    },
  ];
  // Leaves out the sender of the payout itself, so that `others` holds just the one that it isn't.
  const others = ["artisania", "payelo payout"].filter((one) => !label.toLowerCase().includes(one));
  const payer = { ...unknownPayer, billers: ["Artisania"], others };
  const ways = waysToCount({ label, amount: toCents(amount), date: "2026-10-19", payer }, closings);
  expect(ways[0]?.shares.map(({ closing }) => closing.id)).toEqual([expected]);
});

test.each([
  ["REMISE CB DU 14/03", 1380],
  ["VIR TRIFACILE SA 3X", 120],
])("%s pays its part of a week whose closing names who paid another one", (label, amount) => {
  // The earlier week could hold either payout by its sum. That the later one names the instalment
  // service must neither keep the terminal's 1380 away from it nor mark the choice as somebody
  // else's.
  const closings = [
    { id: "before", date: "2026-03-07", open: toCents(1500), says: "clôture de caisse" },
    {
      id: "week",
      date: "2026-03-14",
      open: toCents(1380),
      says: "clôture de caisse, dont paiements en 3 fois trifacile 120,00 €",
    },
  ];
  // Unlike in the case above, the payout's own sender is in this list too, and the closing words
  // it shorter, without "sa".
  const payer = { ...unknownPayer, others: ["remise cb", "trifacile sa"] };
  const payout = { label, amount: toCents(amount), date: "2026-03-16", payer };
  const [way] = waysToCount(payout, closings);
  expect([way?.shares[0]?.closing.id, way?.isOthers]).toEqual(["week", false]);
});

test("what a web shop's month can't hold any more waits for its next one, and is the till's only with a question", () => {
  const closings: readonly TillReport[] = [
    {
      id: "shop",
      date: "2026-05-31",
      open: toCents(742),
      says: "site 05/2026 ventes en ligne, paylune",
    },
    { id: "till", date: "2026-06-07", open: toCents(3654), says: "z 07/06 clôture de caisse" },
  ];
  // Repeats the shop's `says` word for word, which ties this sender to that closing.
  const payer = { ...unknownPayer, last_closing: "site 05/2026 ventes en ligne, paylune" };
  const isAsked = (amount: number) =>
    waysToCount(
      { label: "VIR PAYELO PAYOUT 0806", amount: toCents(amount), date: "2026-06-08", payer },
      closings,
    ).map(({ shares, isOthers }) => [shares[0]?.closing.id, isOthers]);
  // 954 is more than the 742 left of the shop's month. The till must be the one choice offered,
  // and marked as another's; 316 fits, so the shop comes first, unmarked.
  expect(isAsked(954)).toEqual([["till", true]]);
  expect(isAsked(316)[0]).toEqual(["shop", false]);
});

const cards = "VIR PAYELO PAYOUT 3010";
const wallet = "Paiement reçu commande 1034";

test.each<[string, string, number, Record<string, number>]>([
  ["a part of its cards, beside a wallet", cards, 67.6, { [cards]: 1293.6, [wallet]: 180 }],
  ["what a wallet took in beside them", wallet, 48, { [cards]: 1440, [wallet]: 132 }],
  [
    "the next cards that the bank names nobody for",
    "REMISE CB 0311",
    600,
    { "REMISE CB 3010": 500 },
  ],
])("a payout is for %s, of a month that counts more than cards", (_, label, amount, came) => {
  const payouts = Object.entries(came).map(([label, amount]) => ({ label, amount }));
  // Of 1620 sold, 1440 was by card, which leaves 180 for a wallet. In the second row the cards are
  // paid in full and 180 - 132 = 48 is the wallet's rest. In the third 940 of the cards is still
  // to come, so 600 fits under a label that names no service.
  const closing: TillReport = {
    id: "shop",
    date: "2026-10-31",
    open: toCents(payouts.reduce((rest, one) => rest - one.amount, 1620)),
    means: { card: 1440, vouchers: null, cheque: null, payouts },
  };
  const payout = { label, amount: toCents(amount), date: "2026-11-03", payer: unknownPayer };
  const [way] = waysToCount(payout, [closing]);
  expect(toEuros(way?.shares[0]?.amount ?? toCents(0))).toBe(amount);
});

// The missing 28.80 is a fifth of the 146.40 that is left, but exactly 2 % of the month's 1440 by
// card. After the month's end it is the fee on all its payouts; a day before the end it may still
// be paid out.
test.each([
  ["2026-11-03", 146.4],
  // More may come.
  ["2026-10-30", 117.6],
])("on %s, a month's payout is for %d € of what is left", (date, expected) => {
  const payouts = [{ label: cards, amount: 1293.6 }];
  const closing: TillReport = {
    id: "shop",
    date: "2026-10-31",
    open: toCents(146.4),
    means: { card: 1440, vouchers: null, cheque: null, payouts },
  };
  const payout = { label: cards, amount: toCents(117.6), date, payer: unknownPayer };
  const [way] = waysToCount(payout, [closing]);
  expect(toEuros(way?.shares[0]?.amount ?? toCents(0))).toBe(expected);
});

test("a week's last payout tells the fees of them all, and what refunds left isn't the next week's", () => {
  const payouts = [1200, 800, 2300].map((amount) => ({ label: "VIR CARTEO", amount }));
  const week = (date: string, open: number, came: typeof payouts): TillReport => ({
    id: date,
    date: `2026-${date}`,
    open: toCents(open),
    means: { card: null, vouchers: null, cheque: null, payouts: came },
  });
  const payer = { ...unknownPayer, kept: 0.02 };
  const paid = (amount: number, date: string, closings: readonly TillReport[]) =>
    tillReportsFor({ amount: toCents(amount), date, label: "VIR CARTEO", payer }, closings).map(
      (one) => [one.closing.id, toEuros(one.amount)],
    );
  const next = week("12-13", 4000, []);
  // 4300 had come and 700 is open, so the week sold 5000. With this 600, 4900 is paid, and the
  // missing 100 is the usual 2 % of the whole week, though 14 % of the rest.
  expect(paid(600, "2026-12-09", [week("12-06", 700, payouts), next])).toEqual([["12-06", 700]]);
  // Here 100 is all that is open, too little for 600. The payout goes to the running week, in full
  // and without a fee, and doesn't use up the old rest on its way.
  expect(paid(600, "2026-12-11", [week("12-06", 100, payouts), next])).toEqual([["12-13", 600]]);
});

test("a service that is named owes more of its month than a fee, though its last payout is small", () => {
  const label = "VIR PAYELO";
  const payouts = [393, 306, 412.87].map((amount) => ({ label, amount }));
  const month = (id: string, open: number, came: typeof payouts): TillReport => ({
    id,
    date: `2026-${id}`,
    open: toCents(open),
    says: "ventes en ligne, payelo",
    means: { card: null, vouchers: null, cheque: null, payouts: came },
  });
  // Before this payout 1111.87 had come in. An open 67.13 is 5.7 % of the month, well over the 1.7
  // % he keeps, so more money was due and 58.91 belongs there. An open 21 is 1.9 %, about his fee:
  // that month is paid, and the payout is for the next one.
  const paidTo = (open: number) =>
    tillReportsFor(
      {
        amount: toCents(58.91),
        date: "2026-10-08",
        label,
        payer: { ...unknownPayer, kept: 0.017 },
      },
      [month("09-30", open, payouts), month("10-31", 1056, [])],
    ).map(({ closing }) => closing.id);
  expect([paidTo(67.13), paidTo(21)]).toEqual([["09-30"], ["10-31"]]);
});

// Four digits may be a day or the number of a terminal. After "TPE" they are the number, even
// where they would read as a day, as 0812 does; a day written out after "DU" goes before them.
test.each([
  ["REMISE CB TPE 7731 DU 08/12", "2026-12-08"],
  ["REMISE CB TPE 0412 DU 08/12", "2026-12-08"],
  ["REMISE CB 0412 DU 08/12", "2026-12-08"],
  ["REMISE CB 0812", "2026-12-08"],
  ["REMISE CB TPE 0812", undefined],
])("%s is for the sales of %s", (label, day) => {
  // The labels bear no year, so the second day has to supply it.
  expect(dayIn(label, "2026-12-09")).toBe(day);
});
