/*
 * Checks the sums and warnings of an invoice whose fields are still being typed, with plain
 * objects in place of the form. Amounts are read in cents through invoiceTotals, in some tests
 * after typeLines, billTenant or priceWithin has set the lines. The other tests give buyer, rent
 * and rate fields to the predicates that tell what is missing or in doubt. Numbers and French
 * typed text are mixed, since the code takes both.
 */
import { expect, test } from "vitest";
import { priceWithin } from "../../../platform/accounting/records/invoice-lines";
import { missingMentions } from "../../../platform/accounting/records/invoice-mentions";
import { toCents } from "../../../platform/accounting/records/money";
import { type Fields, listOf } from "../../foundation/values";
import {
  billTenant,
  invoiceTotals,
  isBuyerPlaceless,
  isBuyerUnnumbered,
  isRentToTax,
  isTaxedAbroad,
  isUntaxedUnsaid,
  typeLines,
} from "./typed-invoice";

/**
 * An undefined total passes through as it is, so an unreadable line can be told from an invoice of
 * zero.
 */
const amounts = (values: Parameters<typeof invoiceTotals>[0]) => {
  const totals = invoiceTotals(values);
  return totals && [totals.net, totals.vat, totals.gross];
};
const line = { quantity: "3", unit_price: "33,33", vat_rate: null };

test.each([
  [{ lines: [line, { unit_price: 10, vat_rate: "5,5" }] }, [109_99, 20_55, 130_54]],
  [{ lines: [line], charges_vat: false }, [99_99, 0, 99_99]],
  [{ lines: [line, { unit_price: "12,5x" }] }, undefined],
  [{ lines: [] }, [0, 0, 0]],
])("an invoice of %j comes to %j while it is typed", (values, told) => {
  expect(amounts(values)).toEqual(told);
});

test("an invoice for a payment comes to it at another rate and says that it is paid, until its price is typed or its owner says more", () => {
  const received = 2400;
  let shown: Fields = {
    received,
    is_paid: true,
    lines: [{ quantity: 1, unit_price: 2000, vat_rate: 20, received }],
  };
  // The changes build on each other. At a new rate the line's price is worked out again from the
  // 2400 received; typing 1500 ends that, so 10 % gives 1650 and 20 % gives 1800. At 2000 the
  // gross is back at 2400 and the invoice counts as paid again.
  const typed = [
    { vat_rate: "" },
    { vat_rate: "1" },
    { vat_rate: "10" },
    { unit_price: "1500" },
    { vat_rate: "20" },
    // The rest came in cash.
    { description: "Buffet" },
    { unit_price: "2000" },
  ].map((change) => {
    // Stands for the owner saying that it is paid. A description leaves the gross at 1800, so
    // typeLines returns no is_paid that would undo his word.
    if ("description" in change) shown = { ...shown, is_paid: true };
    const typed = [{ ...listOf<Fields>(shown.lines)[0], ...change }];
    shown = { ...shown, ...typeLines(shown, typed) };
    return [invoiceTotals(shown)?.gross, shown.is_paid];
  });
  expect(typed).toEqual([
    [240000, true],
    [240000, true],
    [240000, true],
    [165000, false],
    [180000, false],
    [180000, true],
    [240000, true],
  ]);
});

test("a rent that was received is billed at the rate of the tenant who is chosen, unless one is typed", () => {
  // A numeric proposed_rate marks a rate that nobody typed, which billTenant may still replace. At
  // the tenant's 20 %, the 1020 received becomes 850 net and 170 VAT.
  const line = { quantity: 1, unit_price: 1020, vat_rate: 0, proposed_rate: 0, received: 1020 };
  const rent = { accounting_category: "revenus_immeubles", lines: [line] };
  const tenant = { ...rent, rent_rate: 20 };
  expect(amounts(billTenant(tenant))).toEqual([850_00, 170_00, 1020_00]);
  // Another name was typed since.
  expect(amounts(billTenant({ ...billTenant(tenant), rent_rate: null }))).toEqual([
    1020_00, 0, 1020_00,
  ]);
  const shown = billTenant(tenant);
  // Typing a rate makes typeLines set proposed_rate to null. The tenant's 20 % then leaves the
  // line alone, and 1020 stays split at 10 %.
  const typed = listOf<object>(shown.lines).map((one) => ({ ...one, vat_rate: "10" }));
  const { lines } = typeLines(shown, typed);
  expect(amounts(billTenant({ ...tenant, lines }))).toEqual([927_27, 92_73, 1020_00]);
});

test("whether a rent bears VAT is in doubt until the tenant's last one tells it, and again at another rate", () => {
  const rent = {
    accounting_category: "revenus_immeubles",
    lines: [{ unit_price: 850, vat_rate: 20 }],
  };
  // No last rate leaves the doubt, 20 agrees with the line and ends it, and 0 differs from the
  // line's 20. A last rate of 0 counts as known, not as empty.
  expect(
    [{}, { rent_rate: 20 }, { rent_rate: 0 }].map((last) => isRentToTax({ ...rent, ...last })),
  ).toEqual([true, false, true]);
});

// With 99.99 at 20 %, the net rounds to 83.33, and 20 % of that would round to 16.67 and bring the
// sum to 100.00. The VAT has to be 16.66 for the invoice to match the payment.
test.each([
  [500, 10, [454_55, 45_45]],
  [99.99, 20, [83_33, 16_66]],
  [100, 20, [83_33, 16_67]],
  [-99.99, 20, [-83_33, -16_66]],
  [42.2, 5.5, [40_00, 2_20]],
])(
  "a payment of %d with VAT at %d %% is billed to the cent",
  (paid, vat_rate, [net = 0, vat = 0]) => {
    const unit_price = priceWithin(toCents(paid), vat_rate);
    expect(amounts({ lines: [{ unit_price, vat_rate }] })).toEqual([net, vat, toCents(paid)]);
  },
);

const abroad = { lines: [{ unit_price: 75, vat_rate: 0 }] };
const known = { address: false, capital: false, registered_in: false };
// A false gap means that the seller's detail is there. Only a named buyer can lack an address, so
// the cases abroad, which have no name, test the VAT number alone: it is missed in the
// Netherlands, given by country name, but not in Switzerland.
test.each([
  [{ buyer_name: "Hôtel Bellevue" }, known, "l’adresse du client"],
  [{ buyer_name: "Hôtel Bellevue", buyer_city: "Brest" }, known, ""],
  [{ ...abroad, buyer_country_code: "Pays-Bas" }, known, "le numéro de TVA du client"],
  [{ ...abroad, buyer_country_code: "CH" }, known, ""],
  [{ ...abroad, buyer_country_code: "NL", buyer_vat_number: "NL1" }, known, ""],
  [
    { buyer_name: "Hôtel Bellevue" },
    { ...known, capital: true, registered_in: true },
    "l’adresse du client, le capital et la ville du RCS de votre société",
  ],
])("an invoice with %j of a seller with the gaps %j lacks %j", (values, gaps, missing) => {
  expect(missingMentions(gaps, isBuyerPlaceless(values), isBuyerUnnumbered(values))).toBe(missing);
});

const forBuilder = { accounting_category: "travaux", buyer_siret: "84512367800003" };
const permit = { unit_price: 90, vat_rate: "0" };
// The lines in the second object replace the one built from the first. There the null rate falls
// back to 20, so the builder's exemption no longer explains the line at 0. A rate left empty is
// never asked about, as only a typed zero counts.
test.each([
  [{ vat_rate: "0" }, {}, true],
  [{ vat_rate: "0" }, { notes: "Autoliquidation" }, false],
  [{ vat_rate: "0" }, forBuilder, false],
  [{ vat_rate: "0" }, { ...forBuilder, lines: [permit, { ...permit, vat_rate: null }] }, true],
  [{ vat_rate: "0" }, { buyer_country_code: "BE" }, false],
  [{ vat_rate: "0" }, { charges_vat: false }, false],
  [{ vat_rate: null }, {}, false],
])(
  "a line with %j in an invoice with %j is to say why it has no VAT: %s",
  (rate, more, isAsked) => {
    expect(isUntaxedUnsaid({ lines: [{ unit_price: 2000, ...rate }], ...more })).toBe(isAsked);
  },
);

// A null rate is billed at the usual 20. A Belgian VAT number is enough without a country, while a
// Belgian address without a number is not.
test.each([
  [{ buyer_country_code: "Belgique", buyer_vat_number: "BE0417497106" }, null, true],
  [{ buyer_vat_number: "BE0417497106" }, null, true],
  [{ buyer_country_code: "Suisse" }, null, true],
  [{ buyer_country_code: "Suisse" }, "0", false],
  // A private customer pays the VAT of his seller.
  [{ buyer_country_code: "Belgique" }, null, false],
  [{ buyer_country_code: "Monaco" }, null, false],
  [{}, null, false],
])("a customer with %j and the rate %j is billed as if he were here: %s", (buyer, vat_rate, is) => {
  expect(isTaxedAbroad({ ...buyer, lines: [{ unit_price: 75, vat_rate }] })).toBe(is);
});
