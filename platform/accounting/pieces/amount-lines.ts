import { groupBy } from "../records/group";
import {
  add,
  type Cents,
  inProportion,
  negate,
  noCents,
  share,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import type { AmountLine, Data, InvoiceFacts } from "./facts";

interface PrintedAmounts {
  /** With VAT. */
  readonly ttc?: Cents | undefined;
  readonly has_taxes: boolean;
  readonly detail_ht: readonly {
    readonly montant_ht: Cents;
    readonly taux_tva?: number | undefined;
  }[];
  readonly montant_non_taxable: Cents;
  /** As printed; without it VAT follows from the rates. */
  readonly tva?: Cents | undefined;
  readonly economicLines: readonly EconomicLine[];
  readonly category: string | undefined;
  readonly reverseCharge: boolean;
  /** Of a sale all that was billed is owed; a buyer deducts no more than the law takes. */
  readonly side: InvoiceFacts["side"];
  /** By the rates of another country, which nobody knows here. */
  readonly taxedAbroad: boolean;
  /** Euros for one unit of the printed currency; undefined while unknown. */
  readonly rate: number | undefined;
}

interface EconomicLine {
  readonly description?: string | undefined;
  readonly montant_ht?: Cents | undefined;
  readonly montant_ttc?: Cents | undefined;
  readonly taux_tva?: number | undefined;
  readonly accounting_category?: string | undefined;
  readonly ordered_category?: string | undefined;
}

/** What was paid ahead; on an invoice, below zero, what it takes off for that. */
export const advanceCategory = "acompte_fournisseur";
/** The same lines in the data of a piece, as a path in SQL. */
export const advanceLines = `$.lignes_economiques[*] ? (@.accounting_category == "${advanceCategory}")`;
/** Paid for a customer, who pays it back with its VAT. */
export const disbursedCategory = "debours_client";
/** Sold at a till, or given for what came back, and, below zero, used to pay there. */
export const giftCards = "bons_cadeaux";

/** Whether a distance sale bears the VAT of its buyer's country. */
export function isTaxedAbroad({
  side,
  fiscalCategories,
}: Pick<InvoiceFacts, "side" | "fiscalCategories">): boolean {
  return (
    side === "sale" &&
    fiscalCategories.some(
      ({ type, value }) => type === "type_operation_tva" && value === "vad_autre_em",
    )
  );
}

interface Amounts {
  readonly total: Cents | undefined;
  /** The same in the printed currency, whose rate may be unknown. */
  readonly printedTotal: Cents;
  readonly lines: readonly AmountLine[];
  /** Total less lines, in the printed currency; 0 when rounding explains it. */
  readonly gap: Cents;
  /** The gap is VAT that no rate explains. */
  readonly isOverbilled: boolean;
  /** Places in `detail_ht` whose rate nothing tells: their VAT may be missing in the total too. */
  readonly unrated: readonly number[];
  /** Totals and the deposit are all that was read: they may know it already. */
  readonly isDepositAlone: boolean;
}

/** Suppliers round VAT by line or by sum; more than this is a wrong amount. */
const roundingTolerance = 2;

/** Net amounts and VAT of an invoice, so that they add up to its total to the cent. */
export function amountLines(given: PrintedAmounts): Amounts {
  // Some suppliers print credit notes below zero; the nature of the piece says it already.
  const printed = withAdvances(insured((given.ttc ?? 0) < 0 ? opposite(given) : given));
  const { ttc = noCents, rate, lines } = printed;
  const gap = subtract(ttc, sumOf(lines));
  const explained = Math.abs(gap) <= roundingTolerance;
  const exact = explained ? absorb(lines, gap) : lines;
  const told = {
    printedTotal: ttc,
    gap: explained ? noCents : gap,
    isOverbilled: gap > roundingTolerance && isBeyondRates(lines, printed),
    unrated: explained ? unratedLines(lines, printed) : [],
    isDepositAlone: printed.isDepositAlone,
  };
  if (printed.ttc === undefined || rate === undefined) {
    return { total: undefined, lines: [], ...told };
  }
  const total = convert(ttc, rate);
  const converted = exact.map((line) => ({
    ...line,
    net: convert(line.net, rate),
    vat: convert(line.vat, rate),
  }));
  return {
    total,
    lines: explained ? absorb(converted, subtract(total, sumOf(converted))) : converted,
    ...told,
  };
}

/** Insurers charge a tax of their own, at 7 to 33 %: read as VAT, it would be deducted. */
function insured(printed: PrintedAmounts): PrintedAmounts {
  const { side, category, economicLines, detail_ht, montant_non_taxable, ttc = noCents } = printed;
  const isInsurance =
    side === "purchase" &&
    [{ accounting_category: category }, ...economicLines].every(
      ({ accounting_category = category }) => accounting_category === "assurance",
    );
  const net = add(...detail_ht.map(({ montant_ht }) => montant_ht));
  const tax = subtract(ttc, add(net, montant_non_taxable));
  const vat = add(...detail_ht.map((sum) => share(sum.montant_ht, sum.taux_tva ?? 0)));
  const isVat = Math.abs(subtract(tax, vat)) <= roundingTolerance || rateOf(net, tax);
  if (!isInsurance || isVat || tax !== printed.tva) return printed;
  return {
    ...printed,
    has_taxes: false,
    detail_ht: [],
    montant_non_taxable: ttc,
    tva: undefined,
    economicLines: [],
  };
}

interface Counted extends PrintedAmounts {
  readonly lines: readonly AmountLine[];
  readonly isDepositAlone: boolean;
}

/**
 * Most invoices take a deposit off below their totals, which don't know it. Then it has lines of its
 * own here, and the total is what is left to pay, whichever of the two was read.
 */
function withAdvances(printed: PrintedAmounts): Counted {
  const isPaidAhead = (category: string | undefined) =>
    category === advanceCategory || (category === giftCards && printed.side === "sale");
  const amountOf = ({ montant_ht, montant_ttc }: EconomicLine) =>
    montant_ht ?? montant_ttc ?? noCents;
  const isGiven = (line: EconomicLine) =>
    printed.side === "sale" && line.accounting_category === giftCards && amountOf(line) > 0;
  // Tills add up what they sold: gift cards and credit slips that they gave out often stand below it.
  const given = add(...printed.economicLines.filter(isGiven).map(amountOf));
  const isBelow = printed.detail_ht.length > 0 && untaxedIn(printed) < given;
  const isAdvance = (line: EconomicLine) =>
    isPaidAhead(line.accounting_category) && (amountOf(line) < 0 || (isBelow && isGiven(line)));
  const sold = printed.economicLines.filter((line) => !isAdvance(line));
  const rates = ratesOf({ ...printed, economicLines: sold });
  const economicLines = printed.economicLines.flatMap((line) =>
    isAdvance(line) ? atRates(line, rates, printed) : line,
  );
  const told = netLines({ ...printed, economicLines });
  const taken = economicLines.filter(isAdvance);
  if (taken.length === 0 || told.some(({ category, net }) => isPaidAhead(category) && net < 0)) {
    return { ...printed, lines: withVat(told, printed), isDepositAlone: false };
  }
  const nets = taken.map(({ montant_ht = noCents, taux_tva = 0, ...line }) => ({
    description: line.description,
    category: line.accounting_category,
    ordered: line.ordered_category,
    net: montant_ht,
    vatRate: taux_tva,
  }));
  const advances = asPriced(
    withVat(nets, { ...printed, tva: undefined }),
    printed.economicLines.filter(isAdvance),
  );
  const invoiced = { ...printed, economicLines: sold };
  const { ttc } = printed;
  // Without VAT the total may be all that is printed of them.
  const lines = withVat(netLines(invoiced), invoiced);
  const isWhole = ttc !== undefined && Math.abs(subtract(ttc, sumOf(lines))) <= roundingTolerance;
  return {
    ...invoiced,
    lines: [...lines, ...advances],
    ttc: isWhole ? add(ttc, sumOf(advances)) : ttc,
    isDepositAlone:
      isWhole &&
      invoiced.economicLines.length === 0 &&
      taken.some(({ accounting_category }) => accounting_category === advanceCategory),
  };
}

const untaxedIn = ({ montant_non_taxable, detail_ht }: PrintedAmounts): Cents =>
  add(
    montant_non_taxable,
    ...detail_ht.map((sum) => (sum.taux_tva === 0 ? sum.montant_ht : noCents)),
  );

/** VAT on a net amount may be a cent beside the printed price, and that is what was paid. */
function asPriced(
  lines: readonly AmountLine[],
  printed: readonly EconomicLine[],
): readonly AmountLine[] {
  const prices = printed.flatMap(({ montant_ttc }) => montant_ttc ?? []);
  const difference = subtract(add(...prices), sumOf(lines));
  const isRounded = Math.abs(difference) <= roundingTolerance;
  return prices.length === printed.length && isRounded ? absorb(lines, difference) : lines;
}

interface AtRate {
  readonly vatRate: number;
  readonly net: Cents;
}

/** What an invoice sold at each rate of VAT. */
function ratesOf(printed: PrintedAmounts): readonly AtRate[] {
  const taxed = netLines(printed).filter(({ vatRate, net }) => vatRate > 0 && net > 0);
  const byRate = groupBy(taxed, ({ vatRate }) => vatRate);
  const usual = printed.detail_ht[0]?.taux_tva ?? rateBehind(printed) ?? 0;
  return byRate.size === 0
    ? [{ vatRate: usual, net: noCents }]
    : [...byRate].map(([vatRate, lines]) => ({
        vatRate,
        net: add(...lines.map(({ net }) => net)),
      }));
}

/** Often its price with VAT is all that is printed of a deposit, and holds all rates of its invoice. */
function atRates(
  line: EconomicLine,
  rates: readonly AtRate[],
  printed: PrintedAmounts,
): readonly EconomicLine[] {
  const { montant_ht, montant_ttc, taux_tva, accounting_category } = line;
  const told = taux_tva ?? (accounting_category === giftCards ? 0 : undefined);
  const own = told === undefined ? rates : [{ vatRate: told, net: noCents }];
  const price = told === undefined || montant_ht === undefined ? montant_ttc : undefined;
  const parts = inProportion(
    price ?? montant_ht ?? noCents,
    own.map(({ vatRate, net }) => (price === undefined ? net : net * (100 + vatRate))),
  );
  return own.map(({ vatRate }, place) => {
    const part = parts[place] ?? noCents;
    const net = price === undefined ? part : withoutVat(part, vatRate, printed);
    return { ...line, taux_tva: vatRate, montant_ht: net };
  });
}

function opposite(printed: PrintedAmounts): PrintedAmounts {
  const turned = (amount: Cents | undefined) => amount && negate(amount);
  return {
    ...printed,
    ttc: turned(printed.ttc),
    tva: turned(printed.tva),
    montant_non_taxable: negate(printed.montant_non_taxable),
    detail_ht: printed.detail_ht.map((sum) => ({ ...sum, montant_ht: negate(sum.montant_ht) })),
    economicLines: printed.economicLines.map((line) => ({
      ...line,
      montant_ht: turned(line.montant_ht),
      montant_ttc: turned(line.montant_ttc),
    })),
  };
}

const withoutVat = (price: Cents, vatRate: number, { reverseCharge }: PrintedAmounts) =>
  reverseCharge ? price : share(price, 10_000 / (100 + vatRate));

type NetLine = Omit<AmountLine, "vat">;

/**
 * The invoice's own lines when they agree with its totals by rate, else these totals: who puts an amount right there
 * leaves meals and wine what they were, where each has its rate.
 */
function netLines(printed: PrintedAmounts): readonly NetLine[] {
  const { category, ttc, montant_non_taxable: untaxed } = printed;
  const untoldRate = rateBehind(printed) ?? 0;
  const part = (net: Cents, vatRate: number) => ({
    description: undefined,
    category,
    net,
    vatRate,
  });
  const totals = printed.detail_ht.map((sum) => part(sum.montant_ht, sum.taux_tva ?? untoldRate));
  if (untaxed !== 0) totals.push(part(untaxed, 0));
  if (totals.length === 0 && !printed.has_taxes && ttc) totals.push(part(ttc, 0));

  const own = printed.economicLines.flatMap((line) => {
    const vatRate = line.taux_tva ?? untoldRate;
    // Where no rate is told, only the totals show that a price bears none.
    const isTold = !printed.has_taxes || line.taux_tva !== undefined || totals.length > 0;
    const price = isTold ? line.montant_ttc : undefined;
    const net = line.montant_ht ?? (price && withoutVat(price, vatRate, printed));
    return net === undefined
      ? []
      : {
          description: line.description,
          category: line.accounting_category ?? category,
          ordered: line.ordered_category,
          net,
          vatRate,
        };
  });
  const complete = own.length > 0 && own.length === printed.economicLines.length;
  // Whoever types the lines needn't type their sums again.
  if (complete && (totals.length === 0 || agree(own, totals))) return own;
  const told = totals.filter(({ net }) => net !== 0);
  const kinds = told.map(({ vatRate }) => categoryAt(own, vatRate));
  const isEachTold = told.length > 1 && kinds.every(Boolean);
  // The tourist tax may be all that has a line.
  const isTold = ({ net, vatRate }: NetLine) => isEachTold || netAt(own, vatRate) === net;
  return told.map((total, place) => ({
    ...total,
    category: (isTold(total) && kinds[place]) || total.category,
  }));
}

/** What all lines of a rate are, but for deposits that they take off. */
function categoryAt(lines: readonly NetLine[], rate: number): string | undefined {
  const alike = lines.filter(
    ({ vatRate, category }) => vatRate === rate && category !== advanceCategory,
  );
  const [first, ...others] = new Set(alike.map(({ category }) => category));
  return others.length === 0 ? first : undefined;
}

/** In percent, the likeliest first. */
export const usualRates = [20, 10, 5.5, 2.1, 8.5];

/** Some print their VAT without a rate, or the total alone: the two amounts tell it. */
function rateBehind(printed: PrintedAmounts): number | undefined {
  const { detail_ht, montant_non_taxable: untaxed, ttc = noCents } = printed;
  if (detail_ht.some(({ taux_tva }) => taux_tva !== undefined)) return undefined;
  const net = add(...detail_ht.map(({ montant_ht }) => montant_ht));
  const added = subtract(ttc, add(net, untaxed));
  // Abroad the same difference may be another country's VAT.
  const isTold = added > roundingTolerance && printed.has_taxes && !printed.taxedAbroad;
  return rateOf(net, printed.tva ?? (isTold ? added : noCents));
}

/** The rate, in percent, that gives this VAT; none for VAT of several rates in one sum. */
export function rateOf(net: Cents, vat: Cents): number | undefined {
  if (vat === 0) return undefined;
  const fits = (rate: number) => Math.abs(subtract(share(net, rate), vat)) <= roundingTolerance;
  return usualRates.find(fits);
}

/** Without a rate an amount counts as untaxed, which only the printed VAT can confirm. */
function unratedLines(lines: readonly AmountLine[], printed: PrintedAmounts): readonly number[] {
  const { has_taxes, reverseCharge, taxedAbroad, detail_ht, montant_non_taxable, tva } = printed;
  const { ttc = noCents } = printed;
  const unrated = detail_ht.flatMap(({ montant_ht, taux_tva }, index) =>
    montant_ht !== 0 && taux_tva === undefined ? index : [],
  );
  const isFound = unrated.length === detail_ht.length && lines.some(({ vatRate }) => vatRate > 0);
  const net = add(montant_non_taxable, ...detail_ht.map(({ montant_ht }) => montant_ht));
  const isWhole = tva !== undefined && Math.abs(subtract(ttc, add(net, tva))) <= roundingTolerance;
  const isTold = isFound || isWhole || tva === add(...lines.map(({ vat }) => vat));
  return !has_taxes || reverseCharge || taxedAbroad || isTold ? [] : unrated;
}

const netAt = (lines: readonly NetLine[], rate: number) =>
  add(...lines.flatMap(({ net, vatRate }) => (vatRate === rate ? net : [])));

function agree(lines: readonly NetLine[], totals: readonly NetLine[]): boolean {
  const rates = new Set([...lines, ...totals].map(({ vatRate }) => vatRate));
  return [...rates].every((rate) => netAt(lines, rate) === netAt(totals, rate));
}

/** VAT is computed on the sum of each rate, as returns do, and then spread over its lines. */
function withVat(lines: readonly NetLine[], printed: PrintedAmounts): readonly AmountLine[] {
  if (printed.reverseCharge) return lines.map((line) => ({ ...line, vat: noCents }));
  const isRateUnknown = printed.side === "sale" || lines.every(({ vatRate }) => vatRate === 0);
  const abroad = printed.taxedAbroad && isRateUnknown && withRest(lines, printed.ttc ?? noCents);
  if (abroad) return abroad;
  const byRate = groupBy(lines, ({ vatRate }) => vatRate);
  const vats = new Map<NetLine, Cents>();
  for (const [rate, group] of byRate) {
    let net = noCents;
    let spread = noCents;
    for (const line of group) {
      net = add(net, line.net);
      const soFar = share(net, rate);
      vats.set(line, subtract(soFar, spread));
      spread = soFar;
    }
  }
  const taxed = lines.map((line) => ({ ...line, vat: vats.get(line) ?? noCents }));
  const withOthers = withVatOfOthers(taxed, printed);
  if (withOthers) return withOthers;
  if (printed.tva === undefined || isBeyondRates(taxed, printed)) return taxed;
  const computed = add(...taxed.map(({ vat }) => vat));
  // A buyer deducts what he paid, by whichever rates; a seller declares it rate by rate, and is asked.
  if (computed === 0) {
    const paid = add(...lines.map(({ net }) => net), printed.tva);
    return (printed.side === "purchase" && withRest(lines, paid, MOST_DEDUCTED)) || taxed;
  }
  return absorb(taxed, subtract(printed.tva, computed));
}

/** The lowest rate of other countries, in percent: less is what tills round. */
const LOWEST_ABROAD = 5;

/**
 * A fuel card bills what it paid in several countries, and adds up their VAT. What no rate of France explains is never
 * deducted here: it is a part of the price of what bears none.
 */
function withVatOfOthers(
  lines: readonly AmountLine[],
  { side, tva = noCents }: PrintedAmounts,
): readonly AmountLine[] | undefined {
  const bought = lines.filter(({ net, vat }) => net > 0 && vat === 0);
  const [abroad, all] = [bought, lines].map((some) => add(...some.map(({ net }) => net)));
  const own = add(...lines.map(({ vat }) => vat));
  if (side !== "purchase" || own === 0 || !abroad || !all) return undefined;
  const added = subtract(tva, own);
  // Their rate was not read, or that of the others was misread.
  const isOfFrance = rateOf(abroad, added) ?? rateOf(subtract(all, abroad), tva);
  if (isOfFrance || added < share(abroad, LOWEST_ABROAD)) return undefined;
  const priced = withRest(bought, add(abroad, added))?.map(({ net, vat, ...line }) => ({
    ...line,
    net: add(net, vat),
    vat: noCents,
  }));
  return priced && lines.map((line) => priced[bought.indexOf(line)] ?? line);
}

/** The standard rate in percent, with what tills add that round each article. */
const MOST_DEDUCTED = 21;

/** Rates may be misread, and the VAT right: only more than all of them is none. */
function isBeyondRates(lines: readonly AmountLine[], { side, tva = noCents }: PrintedAmounts) {
  const net = add(...lines.map((line) => line.net));
  const most = share(net, MOST_DEDUCTED) + roundingTolerance;
  return side === "purchase" && lines.some(({ vat }) => vat > 0) && tva > most;
}

/** The highest rate of the Union, in percent. */
const HIGHEST_VAT = 27;

/** What the total adds to the net amounts is VAT, unless it is more than the highest rate gives. */
function withRest(
  lines: readonly NetLine[],
  total: Cents,
  highest = HIGHEST_VAT,
): readonly AmountLine[] | undefined {
  const net = add(...lines.map((line) => line.net));
  const added = subtract(total, net);
  if (added <= 0 || added > share(net, highest) + roundingTolerance) return undefined;
  const rate = (100 * added) / net;
  const taxed = lines.map((line) => ({ ...line, vatRate: 0, vat: share(line.net, rate) }));
  return absorb(taxed, subtract(total, sumOf(taxed)));
}

/** Puts a difference where it weighs least: into the largest VAT, else the largest amount. */
function absorb(lines: readonly AmountLine[], difference: Cents): readonly AmountLine[] {
  if (difference === 0) return lines;
  const largest = lines.toSorted(
    (one, other) =>
      Math.abs(other.vat) - Math.abs(one.vat) || Math.abs(other.net) - Math.abs(one.net),
  )[0];
  return lines.map((line) => {
    if (line !== largest) return line;
    return line.vat === 0
      ? { ...line, net: add(line.net, difference) }
      : { ...line, vat: add(line.vat, difference) };
  });
}

/** The lines of an invoice as its data tell them, each with the category of its place. */
export function withCategories(
  { lines }: Pick<InvoiceFacts, "lines">,
  categories: readonly AmountLine["category"][],
): Data {
  return {
    lignes_economiques: lines.map((line, place) =>
      lineData({ ...line, category: categories[place] }),
    ),
  };
}

/** A line as the data of an invoice tell it. */
export const lineData = ({ description, category, net, vatRate, ordered }: AmountLine) => ({
  ...(description && { description }),
  montant_ht: toEuros(net),
  taux_tva: vatRate.toFixed(2),
  accounting_category: category,
  ...(ordered && { ordered_category: ordered }),
});

/** The net amounts of an invoice as its data tell them: by rate, and what bears none. */
export function netByRate(lines: readonly AmountLine[]) {
  const rates = new Set(lines.map(({ vatRate }) => vatRate));
  const netAt = (rate: number) =>
    toEuros(add(...lines.flatMap(({ net, vatRate }) => (vatRate === rate ? net : []))));
  return {
    detail_ht: [...rates]
      .filter((rate) => rate > 0)
      .map((rate) => ({ montant_ht: netAt(rate), taux_tva: rate.toFixed(2) })),
    montant_non_taxable: netAt(0),
  };
}

function sumOf(lines: readonly AmountLine[]): Cents {
  return add(...lines.flatMap(({ net, vat }) => [net, vat]));
}

/** `rate` is in euros for one unit. */
export function convert(amount: Cents, rate: number): Cents {
  return rate === 1 ? amount : toCents((amount * rate) / 100);
}

/** It takes off what was paid ahead. */
export const takesOff = ({ category, net }: AmountLine) => category === advanceCategory && net < 0;
