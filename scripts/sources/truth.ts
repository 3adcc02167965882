import type { ProposedItem } from "../../platform/accounting/proposals/items";
import type { Blocking } from "../../platform/accounting/records/blockings";
import { type Day, daysBetween, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { cent, partyOf } from "../movements/papers";
import { netOf } from "./desk";
import { habitOn, type Payment, type Sale, type Source, sumOf, type TellingPaper } from "./told";
import { isPaidThere } from "./trades";

/** What the books call by ids, and what only the owner knows. */
export interface Known {
  readonly papers: ReadonlyMap<string, TellingPaper>;
  readonly payments: ReadonlyMap<string, Payment>;
  /** Also those that are still to come. */
  all(): readonly TellingPaper[];
  /** By the id that their papers bear: that of a party, or of what adds up sales itself. */
  readonly sourcesOf: (id: string) => readonly Source[];
}

const vatOf = (sale: Pick<Sale, "amount" | "rate">) => cent(sale.amount - netOf(sale));
const isIn = (day: Day, month: Day) => day >= month && day <= endOfMonth(month);

/** What these papers tell of: each sale once. */
const soldIn = (papers: readonly TellingPaper[]) =>
  [...new Set(papers.flatMap(({ tells }) => tells))].filter(({ isVoid }) => !isVoid);

/** The day for which the last paper that adds it up counts a sale: a week's closing may be of the next month. */
function dayTold(sale: Sale, all: readonly TellingPaper[]): Day {
  const telling = all.filter(({ source, tells }) => source && tells.includes(sale));
  const last =
    telling
      .map(({ day }) => day)
      .toSorted()
      .at(-1) ?? sale.day;
  return last > endOfMonth(sale.day) ? last : sale.day;
}

/**
 * VAT on the sales of a month, as far as these papers tell of them: of goods it is due when they are sold, of services
 * when they are paid. What a till or a list counts may be taken for its day instead.
 */
export function vatDue(
  papers: readonly TellingPaper[],
  month: Day,
  all = papers,
): readonly [number, number] {
  const added = new Set(papers.flatMap(({ source, tells }) => (source ? tells : [])));
  // Deposits at the desk are sales of their day there, as all others.
  const atDesk = new Set(all.flatMap(({ source, tells }) => (source?.countsDeposits ? tells : [])));
  const sold = soldIn(papers);
  const whenPaid = (sale: Sale) => {
    const paid = sale.paid.filter(({ day }) => isIn(day, month));
    return paid.reduce((own, { amount }) => own + vatOf({ ...sale, amount }), 0);
  };
  const on = (day: Day, sale: Sale) => (isIn(day, month) ? vatOf(sale) : 0);
  const add = (vat: (sale: Sale) => number) => cent(sold.reduce((sum, sale) => sum + vat(sale), 0));
  return [
    add((sale) => (sale.isService ? whenPaid(sale) : on(sale.day, sale))),
    add((sale) =>
      (sale.isFor && !atDesk.has(sale)) || (sale.isService && !added.has(sale))
        ? whenPaid(sale)
        : on(dayTold(sale, all), sale),
    ),
  ];
}

/** Without VAT. What was paid ahead is sold with what it was paid for, and what a list counts when it was paid with it. */
export function soldUntil(
  papers: readonly TellingPaper[],
  end: Day,
  all = papers,
): readonly [number, number] {
  const sumUntil = (dayOf: (sale: Sale) => Day) =>
    cent(soldIn(papers).reduce((sum, sale) => sum + (dayOf(sale) <= end ? netOf(sale) : 0), 0));
  return [
    sumUntil(({ isFor, day }) => isFor ?? day),
    sumUntil((sale) => sale.isFor ?? dayTold(sale, all)),
  ];
}

/** What those still owe who always pay later, less what they paid too much. */
export function owedBy(
  papers: readonly TellingPaper[],
  payments: readonly Payment[],
): ReadonlyMap<string, number> {
  const invoices = groupBy(
    papers.filter(({ source }) => !source),
    partyOf,
  );
  const owed = [...invoices].flatMap(([party, own]): readonly [string, number][] => {
    if (!own.every(({ data }) => data.date_echeance)) return [];
    const sales = new Set(own.flatMap(({ tells }) => tells));
    const paid = payments.flatMap(({ pays }) => pays.filter(({ sale }) => sales.has(sale)));
    return [[party, cent(sumOf([...sales]) - sumOf(paid))]];
  });
  return new Map(owed);
}

export interface Truth {
  readonly value: string;
  /** None of the answers says what is so: this one comes nearest. */
  readonly isUntrue?: true;
}

type Choices = readonly { readonly value: string; readonly label: string }[];

/** How much of what one paper tells others tell too. */
function shared(own: readonly Sale[], others: readonly Sale[]) {
  const theirs = new Set(others);
  const both = own.filter((sale) => theirs.has(sale));
  return {
    isNone: both.length === 0,
    isAll: both.length === own.length,
    isAllOfTheirs: both.length === theirs.size,
    isMost: sumOf(both) * 2 > sumOf(own),
  };
}

/** "Do these tell the same sales?" */
function same(own: readonly Sale[], others: readonly Sale[], yes: string, no = "keep"): Truth {
  const found = shared(own, others);
  if (found.isNone) return { value: no };
  if (found.isAll) return { value: yes };
  return { value: found.isMost ? yes : no, isUntrue: true };
}

/** Whether two programs tell the same sales, whichever of their papers are there. */
function tellTheSame(one: Source, other: Source, { all }: Known): boolean {
  const toldBy = (source: Source) =>
    new Set(all().flatMap((paper) => (paper.source === source ? paper.tells : [])));
  const [own, theirs] = [toldBy(one), toldBy(other)];
  const both = [...own].filter((sale) => theirs.has(sale));
  return both.length * 2 > Math.min(own.size, theirs.size);
}

/** What a question is about: the papers that it names, and whose they are. */
function subjectOf(asked: Blocking, known: Known) {
  const context = Object.values(asked.details?.context ?? {}).flat();
  const ids = [...new Set([...context, ...(asked.about ?? [])])].map(String);
  const papers = ids.flatMap((id) => known.papers.get(id) ?? []);
  const sources = [
    ...papers.flatMap(({ source }) => source ?? []),
    // "Clients de passage" may be of several.
    ...ids.map(known.sourcesOf).flatMap((found) => (found.length === 1 ? found : [])),
  ];
  const quoted = [...known.papers.values()].flatMap(({ data, source }) =>
    source && asked.description.includes(`«\u00a0${data.numero_facture}\u00a0»`) ? source : [],
  );
  return { papers, sources: [...new Set(sources.length > 0 ? sources : quoted)] };
}

/** What somebody answers who knows his company, whichever answer stands first; nothing where it isn't his to tell. */
export function answerTo(id: string, asked: Blocking, known: Known): Truth | undefined {
  const paper = known.papers.get(id);
  const choices: Choices = asked.resolution_schema?.choices ?? [];
  if (!paper || choices.length === 0) return undefined;
  const context = asked.details?.context ?? {};
  const has = (value: string) => choices.some((one) => one.value === value);
  const { papers: others, sources } = subjectOf(asked, known);
  const theirs = [...new Set(others.flatMap(({ tells }) => tells))];
  // What was paid ahead was sold before, and no till has it.
  const atOnce = paper.tells.filter(({ isFor }) => !isFor);
  const own = atOnce.length > 0 ? atOnce : paper.tells;
  const told = (ids: unknown) =>
    [ids ?? []].flat().flatMap((one) => known.papers.get(String(one))?.tells ?? []);
  const [source] = sources;
  // Of two programs' papers he tells by what they count, and not by the one that is named.
  const other = sources.find((one) => one !== paper.source);
  const isSame = paper.source && other && tellTheSame(paper.source, other, known);
  switch (asked.code as string) {
    case "invoices_counted": {
      // A closing asks, and names an invoice of its days.
      const { day } = others.find((one) => !one.source) ?? paper;
      const value = source && habitOn(source, day);
      const label = choices.find((one) => one.value === value)?.label ?? "";
      // Who paid through a platform paid neither there nor by card.
      const isUntrue = source?.isPlatform && /sur place|par carte/.test(label);
      return value && { value, ...(isUntrue && { isUntrue }) };
    }
    case "deposits_counted":
      return source && { value: source.countsDeposits ? "counted" : "apart" };
    case "sales_told_twice":
      // A service's report of the month repeats what it paid out.
      if (context.holder_id && context.holder_id === context.source_id) return { value: "same" };
      return isSame === undefined ? undefined : { value: isSame ? "same" : "other" };
    case "sold_at_till":
      // It may ask how the invoice was paid, and not whether that very paper has it.
      return /ne dit pas comment/.test(asked.description)
        ? { value: own.some(({ way }) => isPaidThere(way)) ? "reject" : "keep" }
        : same(own, theirs, "reject");
    case "bills_listed":
    case "duplicate_suspect":
    case "number_used_twice":
      return same(own, theirs, "reject");
    case "list_booked":
      return same(
        told(context.list_document_id),
        [...own, ...told(context.listed_document_ids)],
        "reverse_list",
      );
    case "payout_billed":
      return has("once") ? same(own, theirs, "once") : { value: "alone" };
    case "part_changed":
      return { value: "again" };
    case "payment_counted": {
      const movements = [context.movement_ids ?? []].flat();
      if (movements.length > 0) {
        const paid = movements.flatMap((one) => known.payments.get(String(one))?.pays ?? []);
        const isPaid = paid.some(({ sale }) => own.includes(sale));
        if (has("same") && shared(own, theirs).isAll) return { value: "same" };
        return { value: isPaid ? "paid" : "keep" };
      }
      if (isSame !== undefined) {
        const yes = has("same") ? "same" : "reject";
        return { value: isSame ? yes : "keep" };
      }
      const isForRest = choices.some(({ value, label }) => value === "same" && /reste/.test(label));
      return isForRest ? same(theirs, own, "same") : same(own, theirs, "same");
    }
    case "debits_sent_back": {
      const amount = told(context.listed_document_ids)
        .filter(({ isVoid }) => isVoid)
        .reduce((sum, one) => sum + one.amount, 0);
      if (amount === 0) return { value: "keep" };
      const isWhole = asked.about?.includes(`left: ${Math.round(amount * 100)}`);
      return { value: "sent_back", ...(!isWhole && { isUntrue: true }) };
    }
    case "untaxed_sale": {
      // Sales that have invoices bear the rates of these.
      const billed = new Set(
        [...known.papers.values()].flatMap(({ source, tells }) => (source ? [] : tells)),
      );
      const rest = own.filter((sale) => !billed.has(sale));
      const [rate, other] = new Set((rest.length > 0 ? rest : own).map((sale) => sale.rate));
      return { value: `included_${rate}`, ...(other && { isUntrue: true }) };
    }
    case "advance_to_deduct":
      return advance(paper, others, choices);
    case "deposit_invoiced":
      if (shared(paper.tells, theirs).isNone) return { value: "keep" };
      return { value: has("billed") ? "billed" : "reject" };
    case "deposit_included":
      return { value: "before" };
    case "deposit_changed":
      return { value: "again" };
    default:
      return undefined;
  }
}

/** Each invoice prints the whole price, and takes its deposit off below. */
function advance(
  { tells, nature }: TellingPaper,
  others: readonly TellingPaper[],
  choices: Choices,
): Truth {
  if (nature !== "ACOMPTE_CLIENT") {
    const isOwn = others.some((one) => one.tells.every((sale) => tells.includes(sale)));
    return { value: isOwn ? "deduct" : "keep" };
  }
  const invoice = others.find((one) => tells.every((sale) => one.tells.includes(sale)));
  const found = choices.find(({ value }) => value.startsWith("deduct "));
  return { value: invoice && found ? found.value : "keep" };
}

/** How much of a payment is for a paper: of what one source adds up, any may be paid first. */
function paidOf({ pays, day }: Payment, paper: TellingPaper, papers: readonly TellingPaper[]) {
  const isOf =
    ({ tells, source }: TellingPaper) =>
    (sale: Sale) =>
      tells.includes(sale) || (source !== undefined && others.some((one) => one.has(sale)));
  const others =
    daysBetween(paper.day, day) > -31
      ? papers.flatMap(({ source, tells }) =>
          source && source === paper.source ? new Set(tells) : [],
        )
      : [];
  return pays.reduce((sum, { sale, amount }) => sum + (isOf(paper)(sale) ? amount : 0), 0);
}

const isSum = (one: number, other: number) => Math.abs(one - other) < 0.05;

/** What is proposed for a movement is taken where it is so. */
export function isTrue(payment: Payment, items: readonly ProposedItem[], { papers, all }: Known) {
  // What was paid ahead is told by a closing that is still to come.
  const told = all();
  const fees = items.filter(
    ({ role, metadata }) =>
      role === "FEE" || role === "ROUNDING" || metadata?.direct_category === "services_bancaires",
  );
  const fee = fees.reduce((sum, { amount_eur }) => sum + Math.abs(amount_eur), 0);
  const parts = items.filter((one) => !fees.includes(one));
  // Nobody knows to the cent what was kept of each payout.
  const unsure = 1 + payment.fee / 2;
  const explained = parts.reduce((sum, { amount_eur }) => sum + amount_eur, 0);
  return (
    // What explains a part alone leaves the rest to be told.
    isSum(explained - fee, payment.amount) &&
    fee <= payment.fee + unsure &&
    parts.every(({ document_id = "", amount_eur }) => {
      const paper = papers.get(document_id);
      const paid = paper ? paidOf(payment, paper, told) : 0;
      return paid > 0 && (paper?.source ? amount_eur < paid + unsure : isSum(amount_eur, paid));
    })
  );
}

export interface Open {
  readonly id: string;
  readonly left: number;
}

/**
 * The pieces that a payment is for, where nothing true was proposed: a customer's money pays his invoice, what a card
 * service sends pays what adds it up. Nothing where no piece takes it.
 */
export function partsOf(
  { pays, isCustomers, isTooMuch }: Payment,
  open: readonly Open[],
  { papers }: Known,
): readonly { readonly id: string; readonly amount: number }[] | undefined {
  const left = new Map(open.map((one) => [one.id, one.left]));
  const taken = new Map<string, number>();
  const rank = (paper: TellingPaper) => (Boolean(paper.source) === isCustomers ? 1 : 0);
  const inOrder = [...papers].toSorted(
    ([, one], [, other]) => rank(one) - rank(other) || one.day.localeCompare(other.day),
  );
  for (const { sale, amount } of pays) {
    const telling = inOrder.filter(([, { tells }]) => tells.includes(sale));
    const sources = new Set(telling.flatMap(([, { source }]) => source ?? []));
    const others = inOrder.filter(([, { source }]) => source && sources.has(source));
    let rest = amount;
    // What a customer pays again is for no other piece.
    for (const [id] of isTooMuch && isCustomers ? [] : [...telling, ...others]) {
      const part = cent(Math.min(rest, left.get(id) ?? 0));
      if (part <= 0) continue;
      left.set(id, cent((left.get(id) ?? 0) - part));
      taken.set(id, cent((taken.get(id) ?? 0) + part));
      rest = cent(rest - part);
    }
    const [first] = telling[0] ?? [];
    if (isTooMuch && first) taken.set(first, cent((taken.get(first) ?? 0) + rest));
    else if (rest > 0.05) return undefined;
  }
  return [...taken].map(([id, amount]) => ({ id, amount }));
}
