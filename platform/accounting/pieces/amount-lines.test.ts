/*
 * Checks how the amounts read from a paper become lines of net, rate and VAT in whole cents. Each
 * test hands `readFacts` a made-up paper and compares the lines, the total and `gap`, the part of
 * the printed total that the lines can't explain. The cases cover totals that disagree with their
 * lines, VAT without a rate or from abroad, deposits, gift cards, taxes that aren't VAT, and
 * foreign currency. No database is needed and no state is shared.
 */
import { expect, test } from "vitest";
import { add, toCents } from "../records/money";
import { readFacts } from "./read-facts";

/**
 * The check narrows the result to the invoice kind, so that the tests can use its fields without
 * checking again.
 */
function invoice(montants: object, rest: object = {}) {
  const facts = readFacts("FACTURE_FOURNISSEUR", { montants, ...rest });
  if (facts.kind !== "invoice") throw new Error("no invoice");
  return facts;
}

const lines = (montants: object, rest?: object) =>
  invoice(montants, rest).lines.map(({ net, vatRate, vat }) => [net, vatRate, vat]);

// Expected lines are [net, rate, VAT], the amounts in cents. With 9.99 at 20 %, the VAT would
// round to 2.00, but the total leaves 1.99, and the total wins. VAT of 15 on 100 fits no single
// rate, so the sum is kept with rate 0.
test.each([
  [
    "one rate",
    { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
    [[10000, 20, 2000]],
  ],
  ["no VAT at all", { ttc: 50, has_taxes: false }, [[5000, 0, 0]]],
  [
    "two rates and a deposit",
    {
      ttc: 185.5,
      has_taxes: true,
      detail_ht: [
        { montant_ht: 100, taux_tva: "20.00" },
        { montant_ht: 50, taux_tva: "10.00" },
      ],
      montant_non_taxable: 10.5,
    },
    [
      [10000, 20, 2000],
      [5000, 10, 500],
      [1050, 0, 0],
    ],
  ],
  [
    "a cent of rounding goes into the VAT",
    { ttc: 11.98, has_taxes: true, detail_ht: [{ montant_ht: 9.99, taux_tva: "20.00" }] },
    [[999, 20, 199]],
  ],
  [
    "VAT printed without its rate",
    { ttc: 110, has_taxes: true, detail_ht: [{ montant_ht: 100 }], tva: 10 },
    [[10000, 10, 1000]],
  ],
  [
    "VAT of several rates in one sum",
    { ttc: 115, has_taxes: true, detail_ht: [{ montant_ht: 100 }], tva: 15 },
    [[10000, 0, 1500]],
  ],
  [
    "VAT that the total alone tells",
    { ttc: 72.3, has_taxes: true, detail_ht: [{ montant_ht: 60.25 }] },
    [[6025, 20, 1205]],
  ],
  [
    "a credit note printed below zero",
    { ttc: -120, has_taxes: true, detail_ht: [{ montant_ht: -100, taux_tva: "20.00" }] },
    [[10000, 20, 2000]],
  ],
])("%s", (_, montants, expected) => {
  expect(lines(montants)).toEqual(expected);
  expect(invoice(montants).gap).toBe(0);
});

test("lines of an untaxed paper keep their categories, also when only their totals are told", () => {
  const lignes_economiques = [
    { montant_ttc: 600, accounting_category: "loyer" },
    { montant_ttc: 40, accounting_category: "charges_locatives" },
  ];
  expect(invoice({ ttc: 640, has_taxes: false }, { lignes_economiques }).lines).toMatchObject([
    { net: toCents(600), category: "loyer" },
    { net: toCents(40), category: "charges_locatives" },
  ]);
});

test("the lines of a bill tell its amounts where nobody sums them up", () => {
  // 2400 at 20 % makes 2880 and 100 at 10 % makes 110, together 2990. A total of 3090 therefore
  // leaves a gap of 100.
  const lignes_economiques = [
    { montant_ht: 2400, taux_tva: "20.00", accounting_category: "immo_corporelle_materiel" },
    { montant_ht: 100, taux_tva: "10.00", accounting_category: "documentation" },
  ];
  const read = (ttc: number) => invoice({ ttc, has_taxes: true }, { lignes_economiques });
  expect(read(2990)).toMatchObject({
    gap: 0,
    lines: [{ category: "immo_corporelle_materiel" }, { category: "documentation" }],
  });
  expect(read(3090).gap).toBe(toCents(100));
});

test("wages are owed at the end of their month, whatever day stands for it", () => {
  expect(readFacts("BULLETIN_PAIE", { periode: "2026-11-01" }).date).toBe("2026-11-30");
});

// `unrated` lists the positions of amounts whose missing rate stays in doubt, even though the sums
// agree. A printed VAT of 0, or a paper without taxes, settles the doubt and leaves the list
// empty.
test.each([
  ["a total that only follows its line", { ttc: 100 }, [0]],
  ["VAT on another line", { ttc: 150, detail_ht: [{ montant_ht: 50 }] }, [0, 1]],
  ["printed VAT that leaves none for it", { ttc: 100, tva: 0 }, []],
  ["no VAT at all", { ttc: 100, has_taxes: false }, []],
])("an amount without its rate, beside %s", (_, told, unrated) => {
  const detail_ht = [{ montant_ht: 100 }, ...("detail_ht" in told ? told.detail_ht : [])];
  expect(invoice({ has_taxes: true, ...told, detail_ht })).toMatchObject({ gap: 0, unrated });
});

test("a total that does not add up is told, not hidden", () => {
  const wrong = { ttc: 130, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] };
  expect(invoice(wrong).gap).toBe(toCents(10));
});

// The printed VAT is set against a net of 100. 20 is a known rate, so it beats the 10 % on the
// line. 30 fits none: a supplier's invoice keeps 20 and reports 10 as overbilled, while a
// customer's invoice keeps all 30.
test.each([
  ["counts more than the one that follows from its rate", "FACTURE_FOURNISSEUR", "10.00", 20, 0],
  ["is no VAT where no rate explains it", "FACTURE_FOURNISSEUR", "20.00", 30, 10],
  ["is owed by whoever bills it", "FACTURE_CLIENT", "20.00", 30, 0],
] as const)("printed VAT %s", (_, nature, taux_tva, tva, gap) => {
  const montants = { ttc: 100 + tva, tva, detail_ht: [{ montant_ht: 100, taux_tva }] };
  expect(readFacts(nature, { montants: { ...montants, has_taxes: true } })).toMatchObject({
    gap: toCents(gap),
    isOverbilled: gap > 0,
    lines: [{ vat: toCents(tva - gap) }],
  });
});

// Foreign VAT can't be deducted like French VAT, so it joins the cost: 400 + 84 gives a net of 484
// and no VAT. The last case adds 40 on 400, which a French rate explains, and it stays VAT.
test.each([
  ["Belgium, without a rate", undefined, 400, 84, [48_400, 0]],
  ["Belgium, at a rate of none", "0.00", 400, 84, [48_400, 0]],
  ["two countries", undefined, 700, 141, [84_100, 0]],
  ["France, whose rate wasn't read", undefined, 400, 40, [40_000, 0]],
])("a fuel card's VAT of %s", (_, taux_tva, there, vat, expected) => {
  const detail_ht = [
    { montant_ht: 1000, taux_tva: "20.00" },
    { montant_ht: there, ...(taux_tva && { taux_tva }) },
  ];
  const read = invoice({ ttc: 1200 + there + vat, has_taxes: true, detail_ht, tva: 200 + vat });
  // If the second line's net is unchanged, its VAT wasn't put into the cost and is expected on the
  // first line instead: 200 + 40 = 240.
  const own = expected[0] === there * 100 ? 20_000 + vat * 100 : 20_000;
  expect(read).toMatchObject({ gap: 0, unrated: [] });
  expect(read.lines.map((line) => [line.net, line.vat])).toEqual([[100_000, own], expected]);
});

test("a distance sale bears whatever VAT its total adds", () => {
  const abroad = { category_type: "type_operation_tva", value: "vad_autre_em" };
  const detail_ht = [{ montant_ht: 500 }, { montant_ht: 100.01 }];
  // The nets add up to 600.01. A total of 636.01 leaves 36, or 6 %, split into 30 and 6. A total
  // of 900 would need about 50 %, so the whole difference of 299.99 stays a gap.
  const sold = (ttc: number) =>
    readFacts("FACTURE_CLIENT", {
      montants: { ttc, has_taxes: true, detail_ht },
      fiscal_categories: [abroad],
    });
  expect(sold(636.01)).toMatchObject({ gap: 0, lines: [{ vat: 3000 }, { vat: 600 }] });
  expect(sold(900)).toMatchObject({ gap: toCents(299.99) });
});

test("own lines keep their categories when they agree with the totals", () => {
  const montants = { ttc: 36, has_taxes: true, detail_ht: [{ montant_ht: 30, taux_tva: "20.00" }] };
  const line = (montant_ht: number, accounting_category: string) => ({
    montant_ht,
    taux_tva: "20.00",
    accounting_category,
  });
  // 9.99 + 20.01 equals the 30 of the totals, so both categories hold. Without the first line the
  // sum is 20.01, and the paper's own category takes the full 30.
  const own = [line(9.99, "postaux"), line(20.01, "telecom")];
  const { lines: split } = invoice(montants, { lignes_economiques: own });
  expect(split.map(({ category }) => category)).toEqual(["postaux", "telecom"]);
  expect(add(...split.map(({ vat }) => vat))).toBe(600);
  expect(
    invoice(montants, { accounting_category: "divers", lignes_economiques: own.slice(1) }).lines,
  ).toMatchObject([{ category: "divers", net: 3000 }]);
});

test("each rate stays what its lines are when its total is put right", () => {
  const line = (montant_ht: number, taux_tva: string, accounting_category: string) => ({
    montant_ht,
    taux_tva,
    accounting_category,
  });
  // These lines and the totals below both come to 618, yet split it differently between the rates.
  // The nets move to the totals, 480 to 507.27 and 75 to 50, while each category stays with its
  // rate.
  const lignes_economiques = [
    line(480, "10.00", "prestation_services"),
    line(75, "20.00", "vente_marchandises"),
  ];
  const detail_ht = [
    { montant_ht: 507.27, taux_tva: "10.00" },
    { montant_ht: 50, taux_tva: "20.00" },
  ];
  const montants = { ttc: 618, has_taxes: true, detail_ht };
  expect(
    invoice(montants, { accounting_category: "prestation_services", lignes_economiques }).lines,
  ).toMatchObject([
    { category: "prestation_services", net: 50_727 },
    { category: "vente_marchandises", net: 5000 },
  ]);
});

// The bill is 4000 + 800 and the deposit 1000 + 200, so 3600 is due whether the printed total is
// 4800 or already 3600. A deposit told only with its VAT is split at the bill's rate.
test.each([
  ["the total", 4800, { montant_ht: -1000, taux_tva: "20.00" }],
  ["what is left to pay", 3600, { montant_ht: -1000, taux_tva: "20.00" }],
  ["the deposit with its VAT alone", 4800, { montant_ttc: -1200 }],
])("a deposit below the totals is taken off, whoever reads %s", (_, ttc, deposit) => {
  const read = invoice(
    { ttc, has_taxes: true, detail_ht: [{ montant_ht: 4000, taux_tva: "20.00" }] },
    { lignes_economiques: [{ ...deposit, accounting_category: "acompte_fournisseur" }] },
  );
  expect(read).toMatchObject({ total: 360_000, gap: 0 });
  expect(read.lines.map(({ net, vat }) => [net, vat])).toEqual([
    [400_000, 80_000],
    [-100_000, -20_000],
  ]);
});

// 6000 - 1800 is the 4200 of the totals, so the deposit is in them already. Taking it off again
// would understate the 4620 due. -1980 with VAT at 10 % is the same deposit.
test.each([{ montant_ht: -1800 }, { montant_ttc: -1980 }])(
  "a deposit isn't taken off totals that know it, by the lines of what was sold: %j",
  (deposit) => {
    const [taux_tva, accounting_category] = ["10.00", "acompte_fournisseur"];
    const read = invoice(
      { ttc: 4620, has_taxes: true, detail_ht: [{ montant_ht: 4200, taux_tva }] },
      {
        lignes_economiques: [
          { montant_ht: 6000, taux_tva },
          { ...deposit, accounting_category },
        ],
      },
    );
    expect(read).toMatchObject({ total: 462_000, gap: 0, isDepositAlone: false });
    expect(read.lines.map(({ net, vat }) => [net, vat])).toEqual([
      [600_000, 60_000],
      [-180_000, -18_000],
    ]);
  },
);

// The sale itself is 75 + 15 = 90. A negative card pays a part of it, 90 - 50 = 40; a positive one
// was handed out and adds to it, 90 + 45 = 135. When the printed total or the untaxed amount holds
// the cards already, they aren't added twice.
test.each([
  ["doesn't know the gift card that pays a part of it", { ttc: 90 }, [-50], 4000],
  ["doesn't know the credit slip that was given for what came back", { ttc: 90 }, [45], 13_500],
  ["holds the gift cards that it sold", { ttc: 135, montant_non_taxable: 45 }, [45], 13_500],
  ["holds them, and nothing else says so", { ttc: 135 }, [45], 13_500],
  ["is that of a day with a slip given and one used", { ttc: 90 }, [45, -30], 10_500],
])("a till's total %s, and nobody is asked", (_, printed, cards, total) => {
  const read = readFacts("FACTURE_CLIENT", {
    montants: { has_taxes: true, detail_ht: [{ montant_ht: 75, taux_tva: "20.00" }], ...printed },
    lignes_economiques: cards.map((montant_ttc) => ({
      montant_ttc,
      accounting_category: "bons_cadeaux",
    })),
  });
  expect(read).toMatchObject({ total, gap: 0, isDepositAlone: false });
});

// Prices include 10 % VAT: 92 gives a net of 83.64 and 18 gives 16.36, together the 100 of the
// totals. The tourist tax of 5.28 keeps a line of its own, at the end, without VAT.
test.each([
  ["with the prices of all others", [92, 18], [8364, 1636, 528]],
  ["as the only line", [], [10_000, 528]],
])("tourist tax is told %s", (_, prices, nets) => {
  const read = readFacts("FACTURE_CLIENT", {
    accounting_category: "prestation_services",
    montants: {
      ttc: 115.28,
      has_taxes: true,
      detail_ht: [{ montant_ht: 100, taux_tva: "10.00" }],
      montant_non_taxable: 5.28,
    },
    lignes_economiques: [
      ...prices.map((montant_ttc) => ({ montant_ttc, taux_tva: "10.00" })),
      { montant_ttc: 5.28, accounting_category: "taxe_sejour" },
    ],
  });
  expect(read).toMatchObject({ gap: 0, lines: nets.map((net) => ({ net })) });
  if (read.kind === "invoice") expect(read.lines.at(-1)?.category).toBe("taxe_sejour");
});

test("a deposit is taken off once where the total is all that an invoice without VAT tells", () => {
  const deposit = { montant_ht: -300, accounting_category: "acompte_fournisseur" };
  // The only figure is the total, so 1000 is read as the price before the deposit: 1000 - 300 =
  // 700.
  const read = invoice({ ttc: 1000, has_taxes: false }, { lignes_economiques: [deposit] });
  expect(read).toMatchObject({
    total: 70_000,
    gap: 0,
    lines: [{ net: 100_000 }, { net: -30_000 }],
  });
});

test.each([
  [153.58, undefined, [186_000, 0]],
  [153.58, "20.00", [186_000, 0]],
  [310, undefined, [201_642, 0]],
  // An extended warranty, sold by a shop.
  [341.28, "20.00", [170_642, 34_128]],
])("an insurer's tax of %d at the rate %s is no VAT", (tva, taux_tva, line) => {
  const detail_ht = [{ montant_ht: 1706.42, ...(taux_tva && { taux_tva }) }];
  const read = readFacts("FACTURE_FOURNISSEUR", {
    accounting_category: "assurance",
    montants: { ttc: Number((1706.42 + tva).toFixed(2)), has_taxes: true, detail_ht, tva },
  });
  expect(read).toMatchObject({ gap: 0, unrated: [], lines: [{ net: line[0], vat: line[1] }] });
});

test("a foreign invoice has no euros before its rate, and adds up after it", () => {
  const montants = { ttc: 99.99, has_taxes: false };
  expect(invoice(montants, { devise: "USD" })).toMatchObject({
    total: undefined,
    foreign: { currency: "USD", total: 9999, rate: undefined },
  });
  // 99.99 at 0.9137 is 91.36 euros, but each third rounds to 30.45 and three of them make 91.35.
  // The lines must still add up to the booked total, so one of them has to take the missing cent.
  const split = [33.33, 33.33, 33.33].map((montant_ht) => ({ montant_ht }));
  const booked = invoice(montants, {
    devise: "USD",
    booking_rate: 0.9137,
    lignes_economiques: split,
  });
  expect(booked.total).toBe(9136);
  expect(add(...booked.lines.map(({ net }) => net))).toBe(9136);
});
