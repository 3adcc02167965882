import { accounts, goods } from "../../core/accounts";
import { disbursedCategory, isTaxedAbroad } from "../../pieces/amount-lines";
import type { AwaitedBill } from "../../pieces/awaited-bill";
import type { AmountLine, InvoiceFacts } from "../../pieces/facts";
import { add, negate, share, subtract } from "../../records/money";
import type { Chart } from "./chart";
import { balanceOf, credit, debit, type Line, mergeLines, mirrored } from "./entry";
import {
  accountOwed,
  advances,
  type DueVat,
  isSelfAssessed,
  isTaxedByCustoms,
  lessAdvances,
  operationOf,
  rateOwed,
  waitsForPayment,
} from "./vat";

/** What an invoice's entry depends on beside the invoice. */
export interface InvoiceTerms {
  readonly chart: Chart;
  readonly chargesVat: boolean;
  /** A foreign invoice bears no rate: the usual one at home applies, in percent. */
  readonly standardVat: number;
  /** Part of the VAT on a kind of expense that may be deducted, in percent. */
  recoverable(category: string | undefined): number;
  /** Part of it that concerns the company, in percent; the owner bears the rest. */
  professional(category: string | undefined): number;
  readonly ownerAccount: string;
  /** Assets recorded from this invoice, each with the places of its lines, or null where nobody knows them. */
  readonly assets: readonly {
    readonly account: string;
    readonly lines: readonly number[] | null;
  }[];
  readonly thirdPartyId: string | null;
  /** What taken-over books count of it already. */
  readonly awaitedBill?: AwaitedBill | undefined;
  /** In a month before its own. */
  readonly isPaidAhead?: boolean | undefined;
}

interface BookedInvoice {
  readonly lines: readonly Line[];
  /** Account of the third party that settles it. */
  readonly account: string;
  /** VAT that falls due with its payment. */
  readonly waiting: readonly Line[];
}

interface Parts {
  /** Charges, assets, income. */
  readonly lines: readonly Line[];
  readonly vat: readonly DueVat[];
}

export function bookInvoice(facts: InvoiceFacts, terms: InvoiceTerms): BookedInvoice {
  const sale = facts.side === "sale";
  const invoiced = sale
    ? facts.lines.map((line) => incomeAccount(line, facts, terms))
    : chargeAccounts(facts, terms);
  const waits = waitsForPayment(facts, invoiced, terms.isPaidAhead);
  const account = sale
    ? accounts.client
    : invoiced.length > 0 && invoiced.every((code) => code.startsWith("2"))
      ? accounts.assetSupplier
      : accounts.supplier;
  const parts = facts.lines.map((line, index): Parts => {
    const code = invoiced[index] ?? account;
    const taken = sale
      ? bookSale(line, code, facts, terms)
      : bookPurchase(line, code, facts, terms);
    return {
      ...taken,
      vat: taken.vat.map((part) => ({
        ...part,
        waits: part.waits && waits(code),
        isAdvance: advances.has(code),
      })),
    };
  });

  const turned = facts.variant === "credit_note" ? mirrored : (line: Line) => line;
  const owed = parts.flatMap((part) => part.vat);
  // Deposits may have paid all of it: no payment comes that VAT could wait for.
  const isPaid =
    balanceOf([...parts.flatMap((part) => part.lines), ...owed.map(({ line }) => line)]) === 0;
  const vat = isPaid ? owed.map((part) => ({ ...part, waits: false })) : lessAdvances(owed);
  const waiting = vat.flatMap((part) => (part.waits ? turned(part.line) : []));
  const lines = mergeLines([
    ...parts.flatMap((part) => part.lines).map(turned),
    ...vat.flatMap((part) => (part.waits ? [] : turned(part.line))),
    ...waiting.map(({ amount }) => debit(accounts.vatWaiting, amount)),
    ...takenBack(sale, parts[0]?.lines[0], terms.awaitedBill),
  ]);
  const { foreign } = facts;
  return {
    account,
    waiting: mergeLines(waiting),
    lines: [
      ...lines,
      credit(account, balanceOf(lines), {
        thirdPartyId: terms.thirdPartyId,
        ...(foreign && { foreign: { currency: foreign.currency, amount: foreign.total } }),
      }),
    ].filter(({ amount }) => amount !== 0),
  };
}

/** The charge or income that was awaited is this one: it counts once, and 408 or 418 is free of it. */
function takenBack(sale: boolean, counted: Line | undefined, awaitedBill: AwaitedBill | undefined) {
  if (!counted || !awaitedBill) return [];
  const { account, amount, thirdPartyId, vatAccount, vat } = awaitedBill;
  const back = [
    debit(account, amount, { thirdPartyId }),
    credit(vatAccount, vat),
    { ...counted, amount: subtract(vat, amount) },
  ];
  return sale ? back.map(mirrored) : back;
}

/** By line. */
function chargeAccounts({ lines, variant }: InvoiceFacts, { chart, assets }: InvoiceTerms) {
  const orderedOn = (category: string | undefined) => category && chart.accountOf(category, "out");
  if (variant === "advance") return lines.map(({ category }) => advanceOn(orderedOn(category)));
  const listed = lines.map(({ category }) => chart.accountOf(category, "out"));
  const recordedOn = (place: number) =>
    assets.find((asset) => asset.lines?.includes(place) ?? true)?.account;
  const charged = listed.map((account, place) => {
    if (!isEquipment(account)) return account;
    // What is taken off goes where its equipment is.
    const isTakenOff = (lines[place]?.net ?? 0) < 0;
    const bought = lines.findIndex(({ net }, at) => net > 0 && listed[at] === account);
    return recordedOn(isTakenOff && bought >= 0 ? bought : place) ?? account;
  });
  const equipment = charged.find(isEquipment);
  return charged.map((code, place) =>
    // A deposit comes off where it stands. What a paper takes off by itself doesn't say.
    code === accounts.supplierAdvance
      ? advanceOn(orderedOn(lines[place]?.ordered) ?? equipment)
      : code,
  );
}

function isEquipment(account: string): boolean {
  return /^2[01]/.test(account);
}

/** What was paid ahead for equipment stands with the assets until it comes. */
function advanceOn(ordered: string | undefined): string {
  if (!ordered?.startsWith("2")) return accounts.supplierAdvance;
  return /^(20|237)/.test(ordered) ? accounts.softwareAdvance : accounts.equipmentAdvance;
}

function incomeAccount(
  { category }: AmountLine,
  { variant }: InvoiceFacts,
  { chart }: InvoiceTerms,
): string {
  const account = variant === "advance" ? accounts.clientAdvance : chart.accountOf(category, "in");
  if (account === accounts.supplierAdvance) return accounts.clientAdvance;
  // Its price leaves the books with what was written off, by an entry of its own.
  if (isEquipment(account)) return accounts.assetSold;
  // Whoever sells training or repairs makes turnover, though the category names a charge.
  if (!/^6[0-5]/.test(account)) return account;
  return goods.test(account) ? accounts.goodsSold : accounts.servicesSold;
}

function bookSale(
  line: AmountLine,
  account: string,
  facts: InvoiceFacts,
  terms: InvoiceTerms,
): Parts {
  const { net, vat, vatRate } = line;
  const categories = otherCategories(facts);
  const vatBase = { rate: vatRate, net, operation: operationOf(facts, account, vat !== 0) };
  if (vat === 0 || isTaxedAbroad(facts)) {
    // Only turnover counts, not what is passed on to a client.
    const counts = terms.chargesVat && account.startsWith("7");
    return {
      lines: [
        credit(account, net, { categories, ...(counts && { vatBase: { ...vatBase, rate: 0 } }) }),
        credit(accounts.vatOwedAbroad, vat),
      ],
      vat: [],
    };
  }
  return {
    lines: [credit(account, net, { categories })],
    vat: [{ line: credit(accounts.vatCollected, vat, { vatBase, categories }), waits: true }],
  };
}

function bookPurchase(
  line: AmountLine,
  account: string,
  facts: InvoiceFacts,
  terms: InvoiceTerms,
): Parts {
  const { standardVat, ownerAccount } = terms;
  const professional = terms.professional(line.category);
  // Who pays it back owes that VAT himself.
  const selfAssessed =
    isSelfAssessed(facts) &&
    line.category !== disbursedCategory &&
    !(advances.has(account) && isTaxedByCustoms(facts, orderedBy(line, facts, terms)));
  const rate = line.vatRate || rateOwed(facts, standardVat);
  const vat = selfAssessed ? share(line.net, rate) : line.vat;
  const ownVat = share(vat, professional);
  const deducted = share(ownVat, terms.recoverable(line.category));
  const own = share(line.net, professional);
  const manager = subtract(add(line.net, vat), add(own, ownVat));
  const deductible = account.startsWith("2") ? accounts.vatOnAssets : accounts.vatOnPurchases;
  const categories = otherCategories(facts);
  const owed = selfAssessed
    ? credit(accountOwed(facts), vat, {
        categories,
        vatBase: { rate, net: line.net, operation: operationOf(facts, account, true) },
      })
    : undefined;
  return {
    lines: [
      // VAT that cannot be deducted is part of the price.
      debit(account, add(own, ownVat, negate(deducted)), { categories }),
      debit(ownerAccount, manager),
    ],
    vat: [
      { line: debit(deductible, deducted), waits: !selfAssessed },
      ...(owed ? [{ line: owed, waits: false }] : []),
    ],
  };
}

/** The account of what a deposit was paid for: its own bill says so, and of those that an invoice takes off the rest. */
function orderedBy(line: AmountLine, { variant, lines }: InvoiceFacts, { chart }: InvoiceTerms) {
  const sold = variant === "advance" ? line : lines.find(({ net }) => net > 0);
  return chart.accountOf(line.ordered ?? sold?.category, "out");
}

/** What other returns than that on VAT want to know of a charge or an income. */
function otherCategories({ fiscalCategories }: InvoiceFacts): Line["categories"] {
  const others = fiscalCategories.filter(
    ({ type }) => !/^(type_operation_tva|taux_tva)$/.test(type),
  );
  return others.length > 0
    ? Object.fromEntries(others.map(({ type, value }) => [type, value]))
    : undefined;
}
