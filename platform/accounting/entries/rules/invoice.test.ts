/*
 * Tests how an invoice becomes balanced ledger lines, and how VAT that waits for payment is
 * released later. Raw data goes through readFacts, then bookInvoice books it under a set of terms
 * and returns both the lines and the waiting VAT. The large table checks the lines alone, while
 * the last two tests look at the bases for the VAT return and pass the waiting part on to
 * releasedVat. All cases share one chart and one set of ordinary terms, which a case overrides
 * without changing them.
 */
import { expect, test } from "vitest";
import type { InvoiceFacts } from "../../pieces/facts";
import { readFacts } from "../../pieces/read-facts";
import { type Cents, noCents, toCents } from "../../records/money";
import { Chart } from "./chart";
import { balanceOf, type Line } from "./entry";
import { bookInvoice, type InvoiceTerms } from "./invoice";
import { releasedVat } from "./vat";

/**
 * The set of account codes is empty because accountOf reads the categories alone; nearest and
 * check would refuse any account here. "loyer" and "restaurant" have an account on one side only,
 * and accountOf falls back on it for the other way. A rent that is sold thus comes out of the
 * chart as 6132, though the table expects it on 706.
 */
const chart = new Chart(
  [
    { code: "marchandises", account_code: "607", counter_account_code: "707" },
    { code: "prestation", account_code: "604", counter_account_code: "706" },
    { code: "restaurant", account_code: "6256", counter_account_code: null },
    { code: "loyer", account_code: "6132", counter_account_code: null },
    { code: "consignes", account_code: "4096", counter_account_code: "4196" },
    { code: "materiel", account_code: "2183", counter_account_code: "2183" },
    { code: "caution", account_code: "275", counter_account_code: "275" },
    { code: "acompte", account_code: "4091", counter_account_code: "4091" },
    { code: "bons_cadeaux", account_code: "4197", counter_account_code: "4197" },
  ],
  new Set(),
);

/**
 * A company that charges VAT at 20 percent, deducts all of it and bears its costs alone. Rows
 * state only what differs from this, so a change here reaches nearly the whole table.
 */
const ordinary: InvoiceTerms = {
  chart,
  chargesVat: true,
  standardVat: 20,
  // Percent of the VAT that may be deducted. At 0 the tax joins the charge: a meal of 20 with 2 of
  // VAT is booked as 6256 22.
  recoverable: () => 100,
  // Percent of the cost that is the company's own. At 20, a rent of 900 puts 180 on 6132 and the
  // other 720 on the owner's account.
  professional: () => 100,
  ownerAccount: "455",
  assets: [],
  thirdPartyId: "tp",
};

function facts(nature: Parameters<typeof readFacts>[0], data: object): InvoiceFacts {
  // The cast checks nothing at run time, so the nature must be one whose facts bookInvoice takes.
  return readFacts(nature, { ...data }) as InvoiceFacts;
}

/**
 * Amounts are in euros, and the gross is given by hand rather than worked out: 50 at 5.5 percent
 * needs 52.75 beside it. It fits invoices with a single rate; others spell out their amounts.
 */
const taxed = (ht: number, taux_tva: number, ttc: number) => ({
  montants: { ttc, has_taxes: true, detail_ht: [{ montant_ht: ht, taux_tva }] },
});

/** "607 100" is a debit of 100 euros, "401 -120" a credit. */
function shown(lines: readonly Line[]): string[] {
  // Goes from cents back to euros, so that -12000 on 401 reads "401 -120".
  return lines.map(({ account, amount }) => `${account} ${amount / 100}`);
}

// A row holds a title, the facts, the terms that differ and the lines in booked order. In the pair
// with an advance, the goods hold 200 of VAT and the service 100. An advance of 300 holds 60,
// which leaves 140 on 44566. One of 1300 holds 260: it uses up the 200 on the goods and takes 60
// off the service, so 40 waits on 4458. At the till, gift cards sold for 50 and used for 30 leave
// 20 on 4197, and 650 becomes 620.
test.each<[string, InvoiceFacts, Partial<InvoiceTerms>, string[]]>([
  [
    "goods bought: VAT is deducted at once",
    facts("FACTURE_FOURNISSEUR", { accounting_category: "marchandises", ...taxed(100, 20, 120) }),
    {},
    ["607 100", "44566 20", "401 -120"],
  ],
  [
    "a deposit on old parts, given back",
    facts("AVOIR_FOURNISSEUR", { accounting_category: "consignes", ...taxed(60, 20, 72) }),
    {},
    ["4096 -60", "44566 -12", "401 72"],
  ],
  [
    "a service bought: VAT waits for the payment",
    facts("FACTURE_FOURNISSEUR", { accounting_category: "loyer", ...taxed(100, 20, 120) }),
    {},
    ["6132 100", "4458 20", "401 -120"],
  ],
  [
    "a service sold",
    facts("FACTURE_CLIENT", { accounting_category: "prestation", ...taxed(1000, 20, 1200) }),
    {},
    ["706 -1000", "4458 -200", "411 1200"],
  ],
  [
    "a hairdresser's day at the till: its VAT waits for no bank, and gift cards are sold and used",
    facts("FACTURE_CLIENT", {
      accounting_category: "prestation",
      receiver: { nom: "Clients de passage" },
      settlement_channel: "bank",
      montants: {
        ttc: 650,
        has_taxes: true,
        detail_ht: [{ montant_ht: 500, taux_tva: 20 }],
        montant_non_taxable: 50,
      },
      lignes_economiques: [
        { montant_ht: 500, taux_tva: 20, accounting_category: "prestation" },
        { montant_ttc: 50, montant_ht: 50, taux_tva: 0, accounting_category: "bons_cadeaux" },
        { montant_ttc: -30, accounting_category: "bons_cadeaux" },
      ],
    }),
    {},
    ["706 -500", "4197 -20", "44571 -100", "411 620"],
  ],
  [
    "a credit note on goods sold",
    facts("AVOIR_CLIENT", { accounting_category: "marchandises", ...taxed(50, 5.5, 52.75) }),
    {},
    ["707 50", "44571 2.75", "411 -52.75"],
  ],
  [
    "VAT that cannot be deducted is part of the price",
    facts("FRAIS", { accounting_category: "restaurant", ...taxed(20, 10, 22) }),
    { recoverable: () => 0 },
    ["6256 22", "401 -22"],
  ],
  [
    "a company without VAT pays it as a charge",
    facts("FACTURE_FOURNISSEUR", { accounting_category: "marchandises", ...taxed(100, 20, 120) }),
    { chargesVat: false, recoverable: () => 0 },
    ["607 120", "401 -120"],
  ],
  [
    "it owes the VAT on a service from abroad all the same, and cannot deduct it",
    facts("FACTURE_FOURNISSEUR", {
      accounting_category: "loyer",
      intra_eu: true,
      montants: { ttc: 100, has_taxes: false },
    }),
    { chargesVat: false, recoverable: () => 0 },
    ["6132 120", "4452 -20", "401 -100"],
  ],
  [
    "goods from another country of the Union: the buyer owes the VAT and deducts it",
    facts("FACTURE_FOURNISSEUR", {
      accounting_category: "marchandises",
      intra_eu: true,
      reverse_charge: true,
      montants: { ttc: 100, has_taxes: false },
    }),
    {},
    ["607 100", "44566 20", "4452 -20", "401 -100"],
  ],
  [
    "overseas departments have a lower rate",
    facts("FACTURE_FOURNISSEUR", {
      accounting_category: "loyer",
      reverse_charge: true,
      montants: { ttc: 100, has_taxes: false },
    }),
    { standardVat: 8.5 },
    ["6132 100", "44566 8.5", "44571 -8.5", "401 -100"],
  ],
  [
    "a distance sale: its VAT is owed to the buyer's country",
    facts("FACTURE_CLIENT", {
      accounting_category: "marchandises",
      fiscal_categories: [{ category_type: "type_operation_tva", value: "vad_autre_em" }],
      montants: { ttc: 106, has_taxes: true, detail_ht: [{ montant_ht: 100 }] },
    }),
    {},
    ["707 -100", "44578 -6", "411 106"],
  ],
  [
    "an asset, on the account under which it was recorded",
    facts("FACTURE_FOURNISSEUR", { accounting_category: "materiel", ...taxed(1500, 20, 1800) }),
    { assets: [{ account: "2154", lines: [0] }] },
    ["2154 1500", "44562 300", "404 -1800"],
  ],
  [
    "what others buy is turnover for whoever sells it",
    facts("FACTURE_CLIENT", { accounting_category: "loyer", ...taxed(100, 20, 120) }),
    {},
    ["706 -100", "4458 -20", "411 120"],
  ],
  [
    "equipment sold",
    facts("FACTURE_CLIENT", { accounting_category: "materiel", ...taxed(900, 20, 1080) }),
    {},
    ["757 -900", "44571 -180", "411 1080"],
  ],
  [
    "an advance that came as an ordinary invoice: VAT waits for the payment",
    facts("FACTURE_FOURNISSEUR", { accounting_category: "acompte", ...taxed(100, 20, 120) }),
    {},
    ["4091 100", "4458 20", "401 -120"],
  ],
  [
    "an advance, and the final invoice that takes it off",
    facts("FACTURE_FOURNISSEUR", {
      montants: { ttc: 840, has_taxes: true, detail_ht: [{ montant_ht: 700, taux_tva: 20 }] },
      lignes_economiques: [
        { montant_ht: 1000, taux_tva: 20, accounting_category: "marchandises" },
        { montant_ht: -300, taux_tva: 20, accounting_category: "acompte" },
      ],
    }),
    {},
    ["607 1000", "4091 -300", "44566 140", "401 -840"],
  ],
  ...(
    [
      ["less than the VAT on goods", 300, ["44566 140"], ["4458 100"]],
      ["more than the VAT on goods", 1300, [], ["4458 40"]],
    ] as const
  ).map(([size, ht, due, waiting]): [string, InvoiceFacts, object, string[]] => [
    `goods and a service, less an advance of ${size}: its VAT comes off that on the goods first`,
    facts("FACTURE_FOURNISSEUR", {
      montants: {
        ttc: (1500 - ht) * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1500 - ht, taux_tva: 20 }],
      },
      lignes_economiques: [
        { montant_ht: 1000, taux_tva: 20, accounting_category: "marchandises" },
        { montant_ht: 500, taux_tva: 20, accounting_category: "loyer" },
        { montant_ht: -ht, taux_tva: 20, accounting_category: "acompte" },
      ],
    }),
    {},
    ["607 1000", "6132 500", `4091 -${ht}`, ...due, ...waiting, `401 -${(1500 - ht) * 1.2}`],
  ]),
  [
    "a compensation without VAT that a kept deposit has paid: that of the deposit comes back at once",
    facts("FACTURE_CLIENT", {
      montants: {
        ttc: 0,
        has_taxes: true,
        detail_ht: [{ montant_ht: -125, taux_tva: 20 }],
        montant_non_taxable: 150,
      },
      lignes_economiques: [
        { montant_ht: 150, accounting_category: "prestation" },
        { montant_ht: -125, taux_tva: 20, accounting_category: "acompte" },
      ],
    }),
    {},
    ["706 -150", "4191 125", "44571 25"],
  ],
  [
    "an advance on equipment stands with the assets",
    facts("ACOMPTE_FOURNISSEUR", { accounting_category: "materiel", ...taxed(1000, 20, 1200) }),
    {},
    ["238 1000", "4458 200", "404 -1200"],
  ],
  [
    "equipment, less its advance, with a deposit that is no part of it",
    facts("FACTURE_FOURNISSEUR", {
      montants: {
        ttc: 2450,
        has_taxes: true,
        detail_ht: [{ montant_ht: 2000, taux_tva: 20 }],
        montant_non_taxable: 50,
      },
      lignes_economiques: [
        { montant_ht: 3000, taux_tva: 20, accounting_category: "materiel" },
        { montant_ht: -1000, taux_tva: 20, accounting_category: "acompte" },
        { montant_ht: 50, accounting_category: "caution" },
      ],
    }),
    { assets: [{ account: "2154", lines: [0] }] },
    ["2154 3000", "238 -1000", "275 50", "44562 400", "404 -2450"],
  ],
  [
    "equipment, less what was paid ahead for something else",
    facts("FACTURE_FOURNISSEUR", {
      montants: { ttc: 2400, has_taxes: true, detail_ht: [{ montant_ht: 2000, taux_tva: 20 }] },
      lignes_economiques: [
        { montant_ht: 3000, taux_tva: 20, accounting_category: "materiel" },
        {
          montant_ht: -1000,
          taux_tva: 20,
          accounting_category: "acompte",
          ordered_category: "loyer",
        },
      ],
    }),
    { assets: [{ account: "2154", lines: [0] }] },
    ["2154 3000", "4091 -1000", "44562 600", "44566 -200", "401 -2400"],
  ],
  [
    "the manager's own rent: a fifth is the company's, he bears the rest",
    facts("FACTURE_FOURNISSEUR", {
      accounting_category: "loyer",
      montants: { ttc: 900, has_taxes: false },
    }),
    { professional: () => 20 },
    ["6132 180", "455 720", "401 -900"],
  ],
])("%s", (_, invoice, terms, expected) => {
  // The row's terms are spread last, so they win over the ordinary ones.
  const { lines } = bookInvoice(invoice, { ...ordinary, ...terms });
  // Compares position by position: the same lines in another order fail.
  expect(shown(lines)).toEqual(expected);
  // Adds up the cents themselves, so a row whose expected lines don't balance fails here even when
  // the booking matches it.
  expect(balanceOf(lines)).toBe(0);
});

test("only turnover without VAT is told to the return, each part for itself", () => {
  // The gross of 170 is 100 net, 20 of VAT on it and 50 without VAT.
  const invoice = facts("FACTURE_CLIENT", {
    accounting_category: "prestation",
    fiscal_categories: [{ category_type: "zone_geo", value: "corse" }],
    montants: {
      ttc: 170,
      has_taxes: true,
      detail_ht: [{ montant_ht: 100, taux_tva: 20 }],
      montant_non_taxable: 50,
    },
  });
  const { lines, waiting } = bookInvoice(invoice, ordinary);
  // Both parts are turnover on 706 but must stay two lines, since the untaxed 50 carries a base
  // and an operation of its own. The base is above zero although the line is a credit.
  expect(lines.filter(({ account }) => account === "706")).toMatchObject([
    { amount: -10_000, categories: { zone_geo: "corse" } },
    { amount: -5000, vatBase: { rate: 0, net: 5000, operation: "autres_non_imposables" } },
  ]);
  // The base of the taxed part travels with its waiting VAT, to be told once a payment releases
  // it. The fiscal categories go along, as the return needs them then too.
  expect(waiting).toMatchObject([
    { vatBase: { rate: 20, net: 10_000, operation: undefined }, categories: { zone_geo: "corse" } },
  ]);
});

test("payments in parts release the VAT to the last cent, with its base", () => {
  const invoice = facts("FACTURE_CLIENT", {
    accounting_category: "prestation",
    ...taxed(100, 20, 120),
  });
  const { waiting } = bookInvoice(invoice, ordinary);
  // Running totals, not single payments: 40.01, again 40.01, then 39.98. The leading 0 is the
  // state before the first one.
  const parts = [0, 40.01, 80.02, 120].map((paid) => toCents(paid));
  // Dropping the first total shifts the index by one, so parts[index] is what had been paid just
  // before this payment.
  const released = parts
    .slice(1)
    .map((after, index) =>
      releasedVat(waiting, { before: parts[index] ?? noCents, after, total: toCents(120) }),
    );
  // A payment of 40.01 out of 120 releases 20 × 40.01 / 120 = 6.668, rounded to 6.67. What is
  // credited to 44571 is debited to 4458, so each release balances by itself.
  expect(shown(released[0] ?? [])).toEqual(["44571 -6.67", "4458 6.67"]);
  // Only 44571 is added up: with the opposite lines on 4458 the sum would be zero whatever was
  // released.
  const final = released.flatMap((lines) => lines.filter(({ account }) => account === "44571"));
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
  expect(sum(final.map(({ amount }) => amount))).toBe(-2000);
  // A line without a base counts as 0, so a release that lost its base leaves the sum short of 100
  // euros.
  expect(sum(final.map(({ vatBase }) => vatBase?.net ?? (0 as Cents)))).toBe(10_000);
});
