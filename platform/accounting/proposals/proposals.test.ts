import { expect, test } from "vitest";
import { counterpartKinds } from "../../../renderer/ledger/reconciliation/counterparts";
import { restOf } from "../../../renderer/ledger/reconciliation/settlement-lines";
import { type Payer, unknownPayer } from "../records/takings";
import type { OpenMovement, PayablePiece } from "./known";
import { closingsOffered, suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

const named = { party: "SCI des Quais" };
const other: OpenMovement = {
  id: "o",
  date: "2026-03-12",
  label: "VIR",
  amount: 120,
  place: "b",
  bank: "Livret",
  waits: false,
};
const own = { ...other, id: "m", date: "2026-03-10", amount: -120, place: "a" };
const known = {
  categories: [{ category: "interets", label: "Intérêts" }],
  usual: [{ category: "interets", date: "2026-02-10", is_undone: false }],
};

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
  ["what the same words meant before", known, [["interets"]], true],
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
    { ...known, pieces: [piece("schedule", { ...named, open: 360, paid: 120 })] },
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
  ["a piece that was paid before", { pieces: [piece("a", { ...named, open: 0 })] }, [["a"]], false],
])("a movement is explained by %s", (_, given, choices, isSure, label = movement.label) => {
  const found = suggestionsFor(given, { ...movement, label });
  expect(found.map(({ lines }) => lines.map(({ choice }) => choice))).toEqual(choices);
  expect(found[0]?.isSure ?? false).toBe(isSure);
  const rest = restOf(counterpartKinds(given, movement), found[0]?.lines ?? [], 120);
  if (isSure) expect(rest).toBe(0);
});

test.each([
  ["its fee", [], ["last month's", ""], "-78,65"],
  [
    "what went back and its fee",
    [piece("refund", { nature: "AVOIR_CLIENT", party: "Boutique", open: 20, date: "2026-02-20" })],
    ["last month's", "refund", ""],
    "-58,65",
  ],
  [
    "the fee that it has billed",
    [piece("bill", { party: "Paylane", open: 78.65, category: "services_bancaires" })],
    ["last month's", "bill"],
    "78,65",
  ],
])("what a card service pays out is a sale less %s", (_, refunds, choices, fee) => {
  const payout = { ...movement, amount: 3853.85, label: "VERSEMENT PAIEMENTS CARTE" };
  const sale = (id: string, open: number, date: string) =>
    piece(id, { open, date, sign: 1, party: "Boutique" });
  const pieces = [
    ...refunds,
    sale("this month's", 3900, "2026-03-28"),
    sale("last month's", 3932.5, "2026-02-28"),
    sale("too large", 4200, "2026-02-28"),
  ];
  const [found, ...others] = suggestionsFor({ pieces }, payout);
  expect(others).toEqual([]);
  expect(found?.lines.map(({ choice }) => choice)).toEqual(choices);
  expect(found?.lines.at(-1)?.amount).toBe(fee);
  expect(restOf(counterpartKinds({ pieces }, payout), found?.lines ?? [], 3853.85)).toBe(0);
});

test("a manager pays out rents less his own bill, and less the repair that he paid", () => {
  const party = "Agence du Port";
  const payout = { ...movement, amount: 1086.28, label: "VIR AGENCE DU PORT" };
  const bill = (id: string, open: number, more = {}) => piece(id, { open, ...more });
  const pieces = [
    bill("rents", 1330, { sign: 1, party, category: "revenus_immeubles" }),
    bill("fee", 111.72, { party }),
    bill("insurer", 240, { party: "Assurances Rey" }),
  ];
  const linesFor = (more: readonly PayablePiece[]) =>
    suggestionsFor({ pieces: [...pieces, ...more] }, payout)[0]?.lines.map(
      ({ choice, amount }) => `${choice} ${amount}`,
    );
  expect(linesFor([bill("plumber", 132, { party: "Plomberie Morel" })])).toEqual([
    "rents 1330,00",
    "fee 111,72",
    "plumber 132,00",
  ]);
  // Its bill may still come.
  expect(linesFor([])).toEqual(["rents 1198,00", "fee 111,72"]);
});

test.each([
  ["prelevement_obligatoire", "PRLV DGFIP TAXE FONCIERE"],
  ["amende", "CB AMENDE.GOUV"],
])("%s is paid by its notice, though the bank names its office otherwise", (category, label) => {
  const categories = [{ category, label: category }];
  const payment = { ...movement, label };
  const party = "Direction générale des finances publiques";
  const firstFor = (nature: PayablePiece["nature"]) => {
    const pieces = [piece("notice", { nature, party })];
    const [first] = suggestionsFor({ categories, pieces }, payment);
    return { choice: first?.lines[0]?.choice, isDoubtful: first?.isDoubtful };
  };
  expect(firstFor("AVIS_FISCAL")).toEqual({ choice: "notice", isDoubtful: false });
  expect(firstFor("FACTURE_FOURNISSEUR").choice).toBe(category);
});

test("an invoice paid without its cents is settled, and one that is paid in part isn't", () => {
  const linesFor = (amount: number) => {
    const pieces = [piece("sale", { open: 383.04, sign: 1, party: "Galerie Mistral" })];
    const payment = { ...movement, amount, label: "VIR GALERIE MISTRAL" };
    const [found] = suggestionsFor({ pieces }, payment);
    expect(restOf(counterpartKinds({ pieces }, payment), found?.lines ?? [], amount)).toBe(0);
    return found?.lines.map((line) => line.amount);
  };
  expect([linesFor(383), linesFor(200)]).toEqual([["383,04", "-0,04"], ["200,00"]]);
});

test("a month's receipts are paid by their invoice, which rounds its VAT once", () => {
  const party = "Primeurs Morel";
  const receipts = [
    piece("a", { party, open: 210.11, date: "2026-02-06" }),
    piece("b", { party, open: 198.4, date: "2026-02-20" }),
    piece("c", { party, open: 80, date: "2026-03-04" }),
  ];
  const paid = { ...movement, amount: -408.52, label: "PRLV PRIMEURS MOREL" };
  const [found] = suggestionsFor({ pieces: receipts }, paid);
  expect(found?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual([
    "b 198,40",
    "a 210,11",
    " 0,01",
  ]);
});

test("a platform keeps what it bills, however much that is, also of a stay that has only begun", () => {
  let stays = piece("stays", { open: 500, sign: 1, party: "Voyageurs", date: "2026-02-28" });
  const payout = { ...movement, amount: 417, label: "VIR RESA VACANCES NET" };
  const kept = (party: string) =>
    suggestionsFor({ pieces: [stays, piece("bill", { open: 83, party })] }, payout)
      .filter(({ isSure }) => isSure)
      .flatMap(({ lines }) => lines.map(({ choice, amount }) => `${choice} ${amount}`));
  expect(kept("Resa Vacances")).toEqual(["stays 500,00", "bill 83,00"]);
  stays = { ...stays, party: "Léa Fournel", date: "2026-03-16" };
  expect(kept("Resa Vacances")).toEqual(["stays 500,00", "bill 83,00"]);
  expect(kept("Imprimerie Colbert")).toEqual([]);
});

test("a marketplace's monthly bill is paid in parts, by what each of its payouts kept", () => {
  const sales = (id: string, open: number) =>
    piece(id, { open, date: id, sign: 1, party: "Clients de passage" });
  const bill = (open: number) => piece("bill", { open, party: "Kiosquo SAS", date: "2026-02-28" });
  const billed = [{ name: "Kiosquo SAS", share: 0.193 }];
  const payer = { ...unknownPayer, billers: ["Kiosquo SAS"], billed };
  const paid = (day: string, amount: number, pieces: readonly PayablePiece[]) =>
    suggestionsFor(
      { pieces, payer },
      { ...movement, operation_date: day, amount, label: "VIR KIOSQUO VENTES" },
    )[0]?.lines.map((line) => `${line.choice} ${line.amount}`);
  const [first, second] = [sales("2026-02-15", 480), sales("2026-02-28", 765.5)];
  expect(paid("2026-02-18", 384, [first, bill(240)])).toEqual(["2026-02-15 480,00", "bill 96,00"]);
  expect(paid("2026-03-03", 621.5, [second, bill(144)])).toEqual([
    "2026-02-28 765,50",
    "bill 144,00",
  ]);
});

test.each([
  ["its own bill", 13.8, "Edenred France", []],
  ["its share of a month's bill", 30.95, "Edenred France", []],
  ["its own bill, which speaks of vouchers where no list does", 13.8, "Midipass", ["Midipass"]],
])(
  "a payout of vouchers is for what their issuer kept as well, by %s",
  (_, billed, name, issuers) => {
    const means = { card: 700, vouchers: 160, cheque: null, payouts: [] };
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

test.each([
  ["2026-02-08", true],
  ["2026-03-06", false],
])(
  "a payment that comes after the one for the invoice of %s is rather for the next: %s",
  (date, isLast) => {
    const invoice = piece("last", { date, open: 0, paid: 1200, sign: 1, party: "Ateliers Brume" });
    const fee = { ...movement, amount: 1200, label: "VIR ATELIERS BRUME" };
    expect(suggestionsFor({ pieces: [invoice] }, fee)).toMatchObject([
      { isLast, isDoubtful: true },
    ]);
  },
);

test("a rent is no part of the next one, which another payment comes to", () => {
  const next = piece("next", {
    date: "2026-12-05",
    open: 1038.36,
    sign: 1,
    party: "Atelier Brume",
  });
  const rent = { ...movement, amount: 1020, label: "VIR ATELIER BRUME NOV" };
  const later = { ...own, id: "later", amount: 1038.36, label: "VIR ATELIER BRUME DEC" };
  expect(suggestionsFor({ pieces: [next] }, rent)).toHaveLength(1);
  expect(suggestionsFor({ pieces: [next], movements: [later] }, rent)).toEqual([]);
});

test("a deposit of cheques may be sales to several clients, which nobody names", () => {
  const sale = (id: string, open: number) => piece(id, { open, sign: 1, party: `Client ${id}` });
  const pieces = [sale("a", 70), sale("b", 45), sale("c", 30), sale("d", 20)];
  const deposit = { ...movement, amount: 120, label: "REMISE CHEQUES 3" };
  const [found] = suggestionsFor({ pieces }, deposit);
  expect(found).toMatchObject({
    isSure: false,
    // Whose they are, the owner reads on his own slip.
    description: expect.stringMatching(/Client a 70,00.*Client c 30,00.*Client d 20,00/),
    lines: ["a", "c", "d"].map((choice) => ({ choice })),
  });
  expect(suggestionsFor({ pieces }, { ...deposit, label: "VIREMENT" })).toEqual([]);
  const [whole] = suggestionsFor({ pieces: [...pieces, sale("e", 120)] }, deposit);
  expect(whole?.lines.map(({ choice }) => choice)).toEqual(["e"]);
});

test("a deposit of cheques is for days before it, though the next ones took cheques of the same price", () => {
  const day = (date: string, cheque: number) => {
    const means = { card: 300, vouchers: null, cheque, payouts: [] };
    return piece(date, { date, open: 300 + cheque, sign: 1, party: "Clients de passage", means });
  };
  const first = (amount: number, days: readonly PayablePiece[]) => {
    const deposit = { ...movement, amount, label: "REMISE CHEQUES" };
    return (
      suggestionsFor({ pieces: days }, deposit)[0]?.lines.flatMap(({ choice }) => choice ?? []) ??
      []
    );
  };
  const [before, eve] = [day("2026-03-05", 28), day("2026-03-06", 19)];
  expect(first(28, [day("2026-03-12", 28), before])).toEqual(["2026-03-05"]);
  expect(first(47, [day("2026-03-11", 28), eve, before]).toSorted()).toEqual([
    "2026-03-05",
    "2026-03-06",
  ]);
});

test("a deposit is rather for two invoices than for four, and for none that are written weeks later", () => {
  const sale = (open: number, date = "2026-03-01") =>
    piece(`${open}`, { open, date, sign: 1, party: `Client ${open}` });
  const first = (pieces: readonly PayablePiece[]) =>
    suggestionsFor(
      {
        pieces,
        categories: [{ category: "apport_associe", label: "Apport d'associé" }],
        unpaidCapital: 500,
      },
      { ...movement, amount: 500, label: "REMISE CHEQUE 8801200" },
    )[0]?.lines.map(({ choice }) => choice);
  expect(first([50, 100, 150, 200, 190, 310].map((open) => sale(open)))).toEqual(["190", "310"]);
  // The founder's cheque is there before his first customers.
  expect(first([sale(190, "2026-03-20"), sale(310, "2026-03-28")])).toEqual(["apport_associe"]);
});

test("card takings are a part of a day's till: of the day that the bank names, else of the oldest one", () => {
  const sheet = (date: string, open: number) =>
    piece(date, { date, open, sign: 1, party: "Clients du restaurant" });
  // The last one looks like these takings with their fee.
  const pieces = [sheet("2026-03-09", 335.2), sheet("2026-03-07", 335.2), sheet("2026-03-05", 255)];
  const first = (label: string) => {
    const found = suggestionsFor({ pieces }, { ...movement, amount: 250.43, label });
    return found.map(({ lines }) => lines.map(({ choice, amount }) => `${choice} ${amount}`));
  };
  expect(first("REMISE CB 07/03 LE PETIT BAKKALI")).toEqual([["2026-03-07 250,43"]]);
  expect(first("REMISE CB 0012")[0]).toEqual(["2026-03-07 250,43"]);
  expect(first("VIR MARTIN")).toEqual([["2026-03-05 255,00", " -4,57"]]);
});

test("an open till closing is proposed to whoever pays out takings, and beside the question to anybody else", () => {
  const proposed = (payer: Partial<Payer>, label = "VIR SEPA CARTEO 0712", says = "z 12") => {
    const payout = { ...movement, amount: 1084.6, label };
    const closing = { date: "2026-03-31", open: 6000, sign: 1, party: "Clients de passage", says };
    const known = {
      pieces: [piece("december", closing)],
      payer: { ...unknownPayer, ...payer },
    };
    const found = suggestionsFor(known, payout);
    return [choicesOf(found), choicesOf(closingsOffered(known, payout))];
  };
  expect(proposed({ billers: ["Carteo"] })).toEqual([["december"], "above"]);
  expect(proposed({})).toEqual([[], ["december"]]);
  // Known by name alone, it may pay out a web shop.
  expect(proposed({}, "VIR PAYPAL EUROPE")).toEqual([[], ["december"]]);
  expect(proposed({}, "VIR PAYPAL EUROPE", "paypal, ventes de mars")).toEqual([
    ["december"],
    "above",
  ]);
  expect(proposed({ told: "other", billers: ["Carteo"] })).toEqual([[], []]);
});

const choicesOf = (
  found: ReturnType<typeof closingsOffered> | ReturnType<typeof suggestionsFor>,
) => (found === "above" ? found : found.map(({ lines }) => lines[0]?.choice));

test("three services pay out a till, a web shop and a platform: each what bears its name, or what it paid before", () => {
  const closing = (id: string, date: string, open: number, says: string) =>
    piece(id, { date, open, says, sign: 1, party: "Clients de passage" });
  const pieces = [
    closing("Z 27", "2026-11-27", 400, "z 27/11 ticket z, clôture de caisse"),
    closing("Z 28", "2026-11-28", 700, "z 28/11 ticket z, clôture de caisse"),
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
    return found.length > 0
      ? choicesOf(found)
      : choicesOf(closingsOffered({ pieces, payer }, payout));
  };
  expect(proposed("VIR SEPA LIVRAMI SAS SOLDE 11/26", 420)[0]).toBe("platform");
  expect(proposed("VIR LUNE FINANCIAL SVCS", 585)).toEqual(["web", "Z 27", "platform"]);
  expect(proposed("VIR LUNE FINANCIAL SVCS", 585, "ventes en ligne 10/2026")[0]).toBe("web");
  expect(proposed("VIR SEPA CARTEO PAIEMENTS", 1083.5)).toEqual(["Z 27"]);
  expect(proposed("VIR SEPA CARTEO PAIEMENTS", 590, "z d'octobre, caisse")[0]).toBe("Z 27");
  // His own statement came after his first payout.
  expect(proposed("VIR LIVRAMI SAS", 420, "z d'octobre, caisse")[0]).toBe("platform");
  // Told for the wrong one before, which can't hold it.
  expect(proposed("VIR SEPA CARTEO PAIEMENTS", 1083.5, "ventes en ligne")).toEqual(["Z 27"]);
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
  const pieces = [
    piece("shop", { ...closing, open: 1600, says: "boutique 12 ventes en ligne par zenpayo" }),
    piece("till", { ...closing, open: 2000, says: "z décembre caisse" }),
  ].filter(({ id }) => there.includes(id));
  const others = ["zenpayo eu", "tikterm"].filter((one) => !label.toLowerCase().includes(one));
  const payer: Payer = { ...unknownPayer, told: "takings", last_closing, others };
  const known = { pieces, payer };
  const payout = { ...movement, operation_date: "2026-12-31", label, amount };
  const found = suggestionsFor(known, payout);
  expect(choicesOf(found)).toEqual(expected);
  // There is a way on in any case.
  if (found.length === 0) expect(choicesOf(closingsOffered(known, payout))).toEqual(there);
});

test.each([
  ["VERSEMENT CARTES 7890", [], ["web 375,00", "bill 24,00"]],
  ["VERSEMENT CARTES 7890", ["paylune"], ["web 351,00"]],
  // Its own bill asks whether this was kept for it, the first time.
  ["VIR SEPA LUNE FINANCIAL SVCS REF 78904", [], ["web 351,00"]],
])(
  "what %s leaves of its closing is no bill of who else sends money: %s",
  (label, others, lines) => {
    const sales = {
      open: 375,
      paid: 585,
      sign: 1,
      party: "Clients de passage",
      date: "2026-11-30",
    };
    const bill = { open: 24, party: "Paylune", category: "services_bancaires", date: "2026-11-30" };
    const pieces = [piece("web", sales), piece("bill", bill)];
    const payout = { ...movement, operation_date: "2026-11-26", amount: 351, label };
    const payer: Payer = { ...unknownPayer, told: "takings", others };
    const found = suggestionsFor({ pieces, payer }, payout);
    expect(
      found.map((one) => one.lines.map(({ choice, amount }) => `${choice} ${amount}`)),
    ).toEqual([lines]);
  },
);

test.each([
  ["VIR SGC VANNES GOLFE BORD 118", 961.25, null, ["late", "early"]],
  ["VIR DDFIP DU MORBIHAN MANDAT 2231", 642.8, null, ["early"]],
  // Nearly the late one's amount.
  ["REMISE CB 30/10", 317.26, "takings", ["week"]],
] as const)(
  "beside a till and invoices to a town, %s of %d € is for its own",
  (label, amount, told, expected) => {
    const invoice = { sign: 1, nature: "FACTURE_CLIENT", party: "Ville de Kerlann" } as const;
    const means = { card: 1200, vouchers: null, cheque: null, payouts: [] };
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
    expect(found?.isDoubtful ?? false).toBe(false);
  },
);

test("what is left of a closing is proposed once for its last payout, and filled in", () => {
  const rest = piece("Z", { open: 1200, date: "2026-02-28", sign: 1, party: "Clients de passage" });
  const payout = { ...movement, amount: 1200, label: "REMISE CB 020127" };
  const found = suggestionsFor({ pieces: [rest], payer: unknownPayer }, payout);
  expect(found).toMatchObject([{ isSure: true, lines: [{ choice: "Z", amount: "1200,00" }] }]);
});

test("what a payout leaves of a month is no fee while another one of that day fits in", () => {
  const rest = { open: 1200, paid: 20_000, date: "2026-01-31", sign: 1 };
  const payouts = [{ label: "REMISE CB 0130", amount: 20_000 }];
  const means = { card: null, vouchers: null, cheque: null, payouts };
  const pieces = [piece("month", { ...rest, means, party: "Clients de passage" })];
  const payout = { ...movement, operation_date: "2026-02-02", amount: 540, label: "REMISE CB 41" };
  const beside = (label: string) => [
    { id: "other", date: "2026-02-02", label, amount: 660, place: "", bank: null, waits: false },
  ];
  const told = (label: string) =>
    suggestionsFor({ pieces, movements: beside(label) }, payout)[0]?.lines.map((one) => one.amount);
  expect(told("REMISE CB 42")).toEqual(["540,00"]);
  expect(told("REMISE CHEQUES 7")).toEqual(["1200,00", "-660,00"]);
});

test.each<[string, number, readonly string[]]>([
  ["PRLV DGFIP TVA 122026", 481, ["tva_paiement 481,00"]],
  ["PRLV DGFIP TVA 122026", 596, ["tva_paiement 481,00", " 115,00"]],
  ["PRLV DGFIP TVA 122026", 2000, ["tva_paiement 2000,00"]],
  ["PRLV SEPA DIRECTION GENERALE DES IMPOTS", 829, ["impot_benefice 829,00"]],
])("of %s, %d € pay what was declared, and the rest is asked for", (label, paid, lines) => {
  const categories = [
    { category: "tva_paiement", label: "Paiement de TVA" },
    { category: "impot_benefice", label: "Impôt sur les bénéfices" },
  ];
  const taxes = [
    { category: "tva_paiement" as const, sum: 481, is_all: true },
    { category: "impot_benefice" as const, sum: 829, is_all: false },
  ];
  const usual = [{ category: "tva_paiement", date: "2026-02-10", is_undone: false }];
  const told = { ...movement, label, amount: -paid };
  const [found] = suggestionsFor({ categories, taxes, usual }, told);
  expect(found?.isSure).toBe(true);
  expect(found?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(lines);
});

test("a cheque that bounced, or a card that was contested, is looked for among what was paid", () => {
  const paid = (id: string, sum: number) => piece(id, { party: id, open: 0, paid: sum, sign: 1 });
  const pieces = [paid("Odile Ferrand", 368), paid("Yves Tanguy", 168)];
  const found = (label: string) =>
    suggestionsFor({ pieces }, { ...movement, amount: -168, label }).map(
      ({ lines }) => lines[0]?.choice,
    );
  expect(found("CONTESTATION CARTE 4412")).toEqual(["Yves Tanguy"]);
  expect(found("CHEQUE IMPAYE 7781204")).toEqual(["Yves Tanguy"]);
  expect(found("CB PAPETERIE")).toEqual([]);
});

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
  const till = piece("Z", { open: 455, date: "2026-03-08", sign: 1, party: "Clients de passage" });
  const paid = (
    amount: number,
    pieces = orders,
    payer: Partial<Payer> = {},
    movements: readonly OpenMovement[] = [],
  ) =>
    suggestionsFor(
      { pieces, payer: { ...unknownPayer, ...payer }, movements },
      { ...movement, amount, label: "VIR CARTEO PAYOUT" },
    )[0];
  expect(paid(89.53)).toMatchObject({
    isSure: true,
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
  const isAsked = (...days: readonly string[]) =>
    paid(51.7, days.map(order), { told: "other", kept: 0.015 })?.isDoubtful;
  expect(isAsked("2026-02-12", "2026-03-08")).toBe(true);
  expect(isAsked("2026-02-12")).toBe(false);
  expect(isAsked("2026-03-05", "2026-03-08")).toBe(false);
  expect(paid(70)).toBeUndefined();
  const returned = piece("back", { nature: "AVOIR_CLIENT", open: 22.9, date: "2026-03-05" });
  expect(paid(66.63, [returned, ...orders])).toMatchObject({
    isSure: true,
    lines: [{ choice: "O-0" }, { choice: "O-1" }, { choice: "back" }, { amount: "-1,87" }],
  });
  // The rests of two months' bills are what he kept.
  const bills = [0.87, 1].map((open, place) =>
    piece(`bill-${place}`, { open, party: "Carteo", date: `2026-0${place + 2}-28` }),
  );
  expect(paid(89.53, [...bills, ...orders])?.lines.slice(2)).toMatchObject([
    { choice: "bill-0", amount: "0,87" },
    { choice: "bill-1", amount: "1,00" },
  ]);
  // The first one was paid through a wallet, whose statement isn't explained yet.
  const wallet = { ...own, id: "wallet", amount: 52.5, label: "Paiement de Acheteur 0, O-0" };
  expect(paid(98.1, orders, {}, [wallet])).toMatchObject({
    isSure: true,
    lines: [{ choice: "O-1" }, { choice: "O-2" }, { amount: "-2,00" }],
  });
});

test("orders that a till prints for a platform are paid by it alone, and its cards by others", () => {
  const means = { card: 588.9, vouchers: null, cheque: null, payouts: [] };
  const orders = { says: "kiosquo, relevé de la semaine", sold: 70.7 };
  const day = { date: "2026-03-09", open: 659.6, says: "z caisse", means, orders };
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

test("what a wallet gave back is taken off in the report of its sales: a credit note would do so once more", () => {
  const report = piece("report", { party: "Clients", open: 900, paid: 210, sign: 1 });
  const note = piece("note", { nature: "AVOIR_CLIENT", party: "Julie Marchal", open: 35 });
  const back = { ...movement, amount: -35, label: "Remboursement à Julie Marchal" };
  const found = (pieces: readonly PayablePiece[], customer = "Paiement de Julie Marchal") => {
    const netClosing = { id: "report", name: "Ventes 10", customers: [customer] };
    return suggestionsFor({ pieces, netClosing }, back).map(({ lines, isDoubtful = false }) => [
      lines[0]?.choice,
      isDoubtful,
    ]);
  };
  expect(found([report])).toEqual([["report", false]]);
  expect(found([report], "REMISE CB 0012")).toEqual([["report", true]]);
  expect(found([{ ...report, paid: 0 }])).toEqual([]);
  // Paid before less was sold.
  const overpaid = { ...report, paid: 0, open: 35, sign: -1, is_overpaid: true };
  expect(found([overpaid])).toEqual([["report", false]]);
  // Which one it is asks the credit note then.
  expect(found([report, note]).map(([choice]) => choice)).toEqual(["report", "note"]);
});

test("who sold something before may buy something now", () => {
  const repair = (paid: number) => piece("repair", { party: "Garage Lenoir", open: 0, paid });
  const sold = { ...movement, amount: 4800, label: "VIR GARAGE LENOIR CAMIONNETTE" };
  const isDoubtful = (paid: number) =>
    suggestionsFor({ pieces: [repair(paid)] }, sold).map((one) => one.isDoubtful);
  expect([isDoubtful(342), isDoubtful(4800)]).toEqual([[true], [false]]);
});

test("who is paid more than his bill may have been paid ahead for another one", () => {
  const isDoubtful = (open: number, label = movement.label) =>
    suggestionsFor(
      { pieces: [piece("bill", { ...named, open, number: "LQ-2041" })] },
      { ...movement, label },
    ).map((one) => one.isDoubtful);
  expect([isDoubtful(112), isDoubtful(150), isDoubtful(112, "VIR SCI DES QUAIS LQ-2041")]).toEqual([
    [true],
    [false],
    [false],
  ]);
});

test.each([
  ["VIR SCI DES QUAIS", false],
  ["VIR LEA FOURNEL COURS", true],
  ["REMISE CB 0012", false],
])("whether what has the amount of %s may be somebody else's", (label, isDoubtful) => {
  const sale = piece("sale", { ...named, sign: 1 });
  const received = { ...movement, amount: 120, label };
  const [first] = suggestionsFor({ ...known, usual: [], pieces: [sale] }, received);
  expect(first?.isDoubtful).toBe(isDoubtful);
});

test("a direct debit pays no wages, moves nothing between own accounts, and no cent of a paid bill", () => {
  const wages = ["a", "b"].map((id) => piece(id, { nature: "BULLETIN_PAIE", party: id, open: 60 }));
  const label = "PRLV SCI DU PORT";
  const movements = [
    { ...own, label },
    { ...other, label: "VIR LEA FOURNEL" },
  ];
  expect(suggestionsFor({ pieces: wages, movements }, { ...movement, label })).toEqual([]);
  const paid = piece("paid", { party: "SCI du Port", open: 0, paid: 0.99 });
  const [again] = suggestionsFor({ pieces: [paid] }, { ...movement, label, amount: -0.99 });
  expect(again?.lines).toMatchObject([{ choice: "paid", amount: "0,99" }]);
});

test("what the last movement was for isn't sure beside a piece of just this amount", () => {
  const fee = { ...movement, label: "FRAIS TENUE DE COMPTE" };
  const pieces = [piece("invoice", { party: "Plomberie Duval" })];
  const found = suggestionsFor({ ...known, pieces }, fee);
  expect(found.map(({ lines }) => lines[0]?.choice)).toEqual(["interets", "invoice"]);
  expect(found.some(({ isSure }) => isSure)).toBe(false);
  expect(found.every(({ isDoubtful }) => isDoubtful)).toBe(true);
});

test.each([
  ["CARTE AMAZON.FR", false],
  ["RETRAIT DAB NANTES", true],
])("after private spending, %s is private again: %s", (label, isSure) => {
  const category = "depense_personnelle_associe";
  const usual = [{ category, date: "2026-02-10", is_undone: false }];
  const categories = [{ category, label: "Dépense personnelle associé" }];
  const [found] = suggestionsFor({ categories, usual }, { ...movement, label });
  expect(found).toMatchObject({ isSure, isDoubtful: !isSure });
});

test.each([
  ["2026", -1378, "urssaf", ["remboursement_cca", "urssaf"], false],
  // The next ones are for this year, whatever was said of the last.
  [null, -850, "remboursement_cca", ["urssaf", "remboursement_cca"], false],
  [null, -850, "urssaf", ["urssaf"], true],
  ["2026", 200, "urssaf", ["urssaf"], true],
])(
  "contributions for the last micro year (%s, %d € after %s) are no charge of the next",
  (microYear, amount, category, choices, isSure) => {
    const categories = [
      { category: "urssaf", label: "URSSAF" },
      { category: "remboursement_cca", label: "Prélèvement personnel" },
    ];
    const usual = [{ category, date: "2026-10-31", is_undone: false }];
    const paid = { ...movement, label: "PRLV URSSAF COTISATIONS", amount };
    const found = suggestionsFor({ categories, usual, microYear }, paid);
    expect(found.map(({ lines }) => lines[0]?.choice)).toEqual(choices);
    // What is sure would be filled in at once.
    expect(found.some((one) => one.isSure)).toBe(isSure);
  },
);

test.each([
  [
    "takes the refund off that the platform told",
    747.6,
    ["statement 936,00", "refund 48,00", "bill 140,40"],
  ],
  [
    "leaves it to the next one, which it came too late for",
    795.6,
    ["statement 936,00", "bill 140,40"],
  ],
])("a platform's payout %s", (_, amount, expected) => {
  const pieces = [
    piece("statement", {
      date: "2026-11-15",
      open: 936,
      sign: 1,
      party: "Clients de passage",
      says: "relevé artisania 01-15/11/2026",
    }),
    piece("refund", {
      nature: "AVOIR_CLIENT",
      date: "2026-11-14",
      open: 48,
      party: "Chloé Arnaud",
      says: "remboursement artisania 4412",
    }),
    piece("bill", {
      date: "2026-11-30",
      open: 315,
      party: "Artisania",
      category: "services_bancaires",
    }),
  ];
  const payer = { ...unknownPayer, told: "takings" as const, billers: ["Artisania"], kept: 0.15 };
  const payout = { ...movement, operation_date: "2026-11-19", amount, label: "VIR ARTISANIA" };
  const [first] = suggestionsFor({ pieces, payer }, payout);
  expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(expected);
});

test.each([
  [1058.4, ["invoice 600,00", "shop 458,40"]],
  [411.6, ["shop 411,60"]],
])(
  "of a payout of %d €, an invoice that its service's statement tells is a part",
  (amount, expected) => {
    const pieces = [
      piece("shop", {
        date: "2026-11-30",
        open: 1884,
        sign: 1,
        party: "Clients de passage",
        says: "ventes boutique 11/2026",
      }),
      piece("invoice", {
        date: "2026-11-05",
        open: 600,
        sign: 1,
        party: "Concept Lila",
        says: "payelo 11/2026 paiements par carte",
      }),
    ];
    const payer = { ...unknownPayer, told: "takings" as const };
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

const begun = "2026-03-01";
const former = "avant_reprise";
test.each<[string, string, number, Partial<PayablePiece>, readonly string[], boolean]>([
  ["a third of its bill", "PRLV SCI DES QUAIS 1/3", -300, { open: 900 }, ["own", former], false],
  ["its bill in dollars", "CB SCI DES QUAIS", -48, { open: 47, is_foreign: true }, ["own"], false],
  ["nothing, for a lost receipt", "CB SCI DES QUAIS 09/03", -45, { open: 900 }, [], false],
  ["a third of its bill, by card", "CB SCI DES QUAIS", -300, { open: 900 }, ["own"], false],
  ["what was bought before", "PRLV SCI DES QUAIS", -700, { open: 90 }, [former, "own"], true],
  ["what somebody unknown was owed", "VIR MACON LEROY", -247, {}, [former], true],
  ["a bill that is missing", "PRLV LUMIERE ENERGIE", -247, {}, [], false],
  ["a part of a bill, or one of before", "VIR SCI DES QUAIS", -80, {}, ["own", former], true],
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
    const categories = [{ category: former, label: "Vente ou achat d'avant" }];
    const pieces = [piece("own", { ...named, ...own })];
    const operation_date = amount > 0 ? begun : movement.operation_date;
    const found = suggestionsFor(
      { begun, categories, pieces },
      { ...movement, operation_date, label, amount },
    );
    expect(choicesOf(found)).toEqual(choices);
    expect(found[0]?.isDoubtful ?? false).toBe(isDoubtful);
  },
);

test.each([
  [null, ["over 1000,00", "valeurs_encaissement 600,00"]],
  // He began to pay by day, and this is one of the days that run.
  ["takings", ["over 1000,00", "running 600,00"]],
] as const)(
  "a payout of a week that began in the former books, by a payer told as %s",
  (told, expected) => {
    const label = "VIR SUMUP PAYOUT 0312";
    const closing = { nature: "FACTURE_CLIENT", party: "Clients de passage", sign: 1 } as const;
    const pieces = [
      piece("over", { ...closing, date: "2026-03-08", open: 1000 }),
      piece("running", { ...closing, date: "2026-03-15", open: 2000 }),
    ];
    const categories = [{ category: "valeurs_encaissement", label: "Valeurs à l'encaissement" }];
    const payout = { ...movement, operation_date: "2026-03-12", amount: 1600, label };
    const payer = { ...unknownPayer, billers: ["SumUp Payments"], told };
    const [first] = suggestionsFor({ begun: "2026-03-05", categories, pieces, payer }, payout);
    expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(expected);
  },
);

test.each<[string, number, Partial<PayablePiece>, string | undefined, boolean]>([
  // A customer has paid his excess.
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 1600, paid: 320 }, "sale", false],
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 1920 }, "indemnite_assurance", true],
  ["VIR MUTUELLE DES ARTS SINISTRE 26448812", 1600, { open: 900 }, "indemnite_assurance", false],
  // The invoice has taken the deposit off.
  ["VIR MME LEROY ARRHES", 360, { open: 840, date: "2026-03-25" }, undefined, false],
  ["VIR MME LEROY", 360, { open: 840, date: "2026-03-25" }, "sale", true],
  ["VIR MME LEROY", 360, { open: 840 }, "sale", false],
  ["VIR MME LEROY ARRHES", 420, { open: 420, date: "2026-03-25" }, "sale", true],
  // Nobody of that name pays out cards.
  ["VIR M MARTIN PHILIPPE", 820, { open: 840 }, undefined, false],
])("%s, %d €, beside an invoice with %o", (label, amount, sale, choice, isDoubtful) => {
  const categories = [{ category: "indemnite_assurance", label: "Indemnité d'assurance" }];
  const invoice = { nature: "FACTURE_CLIENT", party: "Isabelle Leroy", sign: 1 } as const;
  const pieces = [piece("sale", { ...invoice, ...sale })];
  const [found] = suggestionsFor({ categories, pieces }, { ...movement, label, amount });
  expect(found?.lines[0]?.choice).toBe(choice);
  expect(found?.isDoubtful ?? false).toBe(isDoubtful);
});

test("an insurer pays for several customers at once, less what one of them may still owe", () => {
  const categories = [{ category: "indemnite_assurance", label: "Indemnité d'assurance" }];
  const pieces = [1960, 1560].map((open) =>
    piece(`${open}`, { nature: "FACTURE_CLIENT", party: `Hugo ${open}`, sign: 1, open }),
  );
  const firstFor = (amount: number) => {
    const label = "VIR MUTUELLE DES ARTS SINISTRES 77801 77915";
    const [first] = suggestionsFor({ categories, pieces }, { ...movement, amount, label });
    return [first?.lines.map(({ choice }) => choice), first?.isDoubtful ?? false];
  };
  expect([3520, 3400].map(firstFor)).toEqual([
    [["1960", "1560"], false],
    [["indemnite_assurance"], true],
  ]);
});

test("customers who owe one sum several times pay the oldest first, by card too", () => {
  const stay = (date: string) =>
    piece(date, { date, nature: "FACTURE_CLIENT", sign: 1, party: "Galerie Mistral" });
  const pieces = [stay("2026-03-09"), stay("2026-02-20")];
  const firstFor = (label: string) =>
    choicesOf(suggestionsFor({ pieces }, { ...movement, amount: 120, label }))[0];
  expect(["VIR GALERIE MISTRAL", "REMISE CB 0012"].map(firstFor)).toEqual([
    "2026-02-20",
    "2026-02-20",
  ]);
});

test("a bounced cheque is none of the cards of its amount, and no later money", () => {
  const label = "CHEQUE IMPAYE 7781204";
  const beside = (id: string, date: string, text: string) => ({
    ...other,
    ...{ id, date, place: "a", label: text },
  });
  const movements = [
    { ...own, label },
    beside("cards", "2026-03-09", "REMISE CB 0903"),
    beside("next", "2026-03-12", "REMISE CHEQUE 12"),
    beside("again", "2026-03-14", "VIR YVES TANGUY CHEQUE REJETE"),
  ];
  const bounced = { ...movement, label };
  expect(suggestionsFor({ movements }, bounced)).toEqual([]);
  const deposit = beside("own", "2026-03-05", "REMISE CHEQUE 11");
  expect(choicesOf(suggestionsFor({ movements: [...movements, deposit] }, bounced))).toEqual([
    "own",
  ]);
});

test("what was bought anew isn't the return of a credit note", () => {
  const pieces = [
    piece("bill", { ...named, open: 0, paid: 120 }),
    piece("credit", { ...named, nature: "AVOIR_FOURNISSEUR", sign: 1, open: 0, paid: 120 }),
  ];
  expect(suggestionsFor({ pieces }, movement).every(({ isDoubtful }) => isDoubtful)).toBe(true);
});

test("a bill of this sum that comes weeks later may be the next month's", () => {
  const isDoubtful = (date: string) =>
    suggestionsFor({ pieces: [piece("bill", { ...named, date })] }, movement)[0]?.isDoubtful;
  expect([isDoubtful("2026-03-12"), isDoubtful("2026-03-31")]).toEqual([false, true]);
});

test("who paid for the company gets several receipts back in one sum, which are no part of his wages", () => {
  const pieces = [
    ...[60, 24.96, 40.42, 12].map((open) =>
      piece(`${open}`, { nature: "FRAIS", party: "Parking du Port", open }),
    ),
    piece("pay", { nature: "BULLETIN_PAIE", party: "Paul Marchand", open: 1391 }),
  ];
  const paid = (amount: number) =>
    suggestionsFor({ pieces }, { ...movement, amount, label: "VIR PAUL MARCHAND FRAIS" }).map(
      ({ lines }) => lines.map(({ choice }) => choice),
    );
  expect(paid(-125.38)).toEqual([["60", "24.96", "40.42"]]);
  expect(paid(-99)).toEqual([]);
});

test("somebody of the family pays an invoice of this sum, rather than a part of a namesake's", () => {
  const sale = { nature: "FACTURE_CLIENT", sign: 1 } as const;
  const pieces = [
    piece("namesake", { ...sale, party: "Martin SAS", open: 2100, date: "2026-02-20" }),
    piece("own", { ...sale, party: "Claire Martin" }),
  ];
  const found = suggestionsFor({ pieces }, { ...movement, amount: 120, label: "VIR LINA MARTIN" });
  expect(choicesOf(found)).toEqual(["own", "namesake"]);
  expect(found.every(({ isDoubtful }) => isDoubtful)).toBe(true);
});

test.each([
  // Its debit was there before the books.
  ["PRLV SCI DES QUAIS", "next"],
  ["VIR SCI DES QUAIS", "old"],
])("of two bills of one sum, %s pays the %s one", (label, choice) => {
  const pieces = [
    piece("old", { ...named, date: "2026-01-20" }),
    piece("next", { ...named, date: "2026-03-17" }),
  ];
  expect(choicesOf(suggestionsFor({ pieces }, { ...movement, label }))[0]).toBe(choice);
});

test("another sum than his last pay is rather money that the manager takes for himself", () => {
  const categories = ["remuneration_gerant", "remboursement_cca"].map((category) => ({
    category,
    label: category,
  }));
  const managers = [{ name: "Ana Corvaisier", is_employed: false }];
  const found = (is_of_other_sum: boolean) => {
    const usual = [
      { category: "remuneration_gerant", date: "2026-02-28", is_undone: false, is_of_other_sum },
    ];
    const taken = { ...movement, label: "VIR ANA CORVAISIER" };
    return suggestionsFor({ categories, managers, usual }, taken).map(
      ({ lines, isDoubtful }) => `${lines[0]?.choice}${isDoubtful ? " ?" : ""}`,
    );
  };
  expect(found(false)).toEqual(["remuneration_gerant", "remboursement_cca"]);
  expect(found(true)).toEqual(["remboursement_cca ?", "remuneration_gerant ?"]);
});

test("after an advance, the rest of a pay is for its payslip", () => {
  const category = "avances_acomptes_personnel";
  const pieces = [
    piece("pay", { nature: "BULLETIN_PAIE", party: "Mathis Roux", open: 820, date: "2026-03-31" }),
  ];
  const known = {
    pieces,
    categories: [{ category, label: "Avances et acomptes au personnel" }],
    usual: [{ category, date: "2026-03-11", is_undone: false, is_of_other_sum: true }],
  };
  const firstFor = (label: string) =>
    choicesOf(suggestionsFor(known, { ...movement, amount: -620, label }))[0];
  expect(firstFor("VIR MATHIS ROUX SOLDE SALAIRE")).toEqual("pay");
  expect(firstFor("VIR MATHIS ROUX ACOMPTE SALAIRE")).toEqual(category);
});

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
  ["VIR STRIPE", 118.07, [{ id: "card", date: "2026-03-08", party: "Nadia Belkacem" }], "card"],
])("%s of %d € is for one of %o: %s", (label, amount, sales, expected) => {
  const pieces = sales.map((sale) =>
    piece(sale.id ?? "", {
      nature: "FACTURE_CLIENT",
      sign: 1,
      party: `Yves ${sale.id}`,
      ...sale,
    }),
  );
  const categories = [{ category: "avant_reprise", label: "Avant" }];
  const began = { begun: "2026-02-15", categories } as const;
  const [found] = suggestionsFor({ ...began, pieces }, { ...movement, label, amount });
  const told = found?.lines.filter(({ kind }) => kind === "PIECE").map(({ choice }) => choice);
  expect([...(told ?? []), ...(found?.isDoubtful ? ["?"] : [])].join(" ")).toBe(expected);
});

test("a receipt that names who paid it is paid back to him, before a loan of his is", () => {
  const categories = [{ category: "remboursement_cca", label: "Remboursement CCA" }];
  const managers = [{ name: "Paul Marchand", is_employed: false }];
  const pieces = [
    piece("receipt", { nature: "FRAIS", party: "Parking du Port", says: "Paul Marchand" }),
  ];
  const back = { ...movement, label: "VIR PAUL MARCHAND" };
  const found = suggestionsFor({ categories, managers, pieces }, back);
  expect(choicesOf(found)).toEqual(["receipt", "remboursement_cca"]);
});
