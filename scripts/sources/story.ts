/*
 * Builds the story of one company from a number: its months, the sources that add up its sales,
 * the papers with the sales each tells, and its payments. Last three digits from 500 on pick a
 * kind of shop, which sells by itself; other numbers pick a trade, whose scene is passed through
 * billing, selling to others and adding up, month by month. One Chance, seeded by the number, is
 * shared by all these steps. The order of draws is thus part of the result: a draw added or moved
 * changes what follows it.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { lastYear } from "../../platform/accounting/testing/newcomer";
import { type Chance, chanceFrom } from "../company/chance";
import { banks } from "../movements/banks";
import { cent, Writer } from "../movements/papers";
import type { Company } from "../movements/told";
import { besideOf, besideTill } from "./beside-till";
import { Desk, endOfWeek, linesLess, type Sold, taxedAt, untaxedSum } from "./desk";
import { firms, people } from "./parties";
import { lastDay, Shop } from "./shop";
import { kinds } from "./shops";
import {
  type Habit,
  habitOn,
  type Sale,
  type Source,
  type Story,
  sumOf,
  type TellingPaper,
  type Way,
} from "./told";
import { type Customers, isPaidThere, type SourceKind, type Trade, trades } from "./trades";

/** What may come otherwise than usual. */
type Special =
  | "nothing"
  | "sums alone"
  | "invoices alone"
  | "sums after the return"
  | "invoices after the return"
  | "changes his program";

/**
 * Drawn once for a company and kept for all of its months.
 */
interface Manner {
  readonly special: Special;
  /**
   * These papers come on their own day, the others three days after the end of the month.
   */
  readonly comesFirst: "invoices" | "sums";
  readonly hasOwnName: boolean;
  /**
   * Cash is told on an invoice even without this.
   */
  readonly saysHowPaid: boolean;
  /**
   * Matters for closings and lists of receipts alone; statements and exports never carry the sums
   * by way of payment.
   */
  readonly tellsCards: boolean;
  /** Card readers often print none. */
  readonly hasVat: boolean;
}

/**
 * What the steps of a trade's story share. The same desk serves all months, and its payments are
 * read after the last of them.
 */
interface Scene {
  readonly trade: Trade;
  readonly manner: Manner;
  readonly months: readonly [Day, ...Day[]];
  readonly chance: Chance;
  readonly write: Writer;
  readonly desk: Desk;
  /**
   * In the order of the trade's own sources, which are matched with these by place.
   */
  readonly sources: readonly Source[];
}

function mannerFrom(chance: Chance, { billed, sources }: Trade): Manner {
  const isBilled = billed.length > 0;
  // The first source is the one that may count invoices, so its habit decides what can go
  // otherwise than usual.
  const [{ habit }] = sources;
  // "nothing" is repeated to weigh more: four of nine entries if there are invoices and the till
  // counts some, four of six if it counts none. Without invoices nothing else can be drawn.
  const special: Special = chance.oneOf([
    "nothing",
    "nothing",
    "nothing",
    "nothing",
    ...(isBilled ? (["sums after the return", "changes his program"] as const) : []),
    ...(isBilled && habit !== "none"
      ? (["sums alone", "invoices alone", "invoices after the return"] as const)
      : []),
  ]);
  // The fields are drawn in the order written. The name is drawn even where several sources force
  // it, but VAT is drawn for a card reader only.
  return {
    special,
    comesFirst: chance.oneOf(["invoices", "sums"]),
    // The same words for two tills would tell nobody which is which.
    hasOwnName: chance.happens(60) || sources.length > 1,
    saysHowPaid: chance.happens(60),
    tellsCards: chance.happens(75),
    hasVat: sources[0].paper !== "reader" || chance.happens(60),
  };
}

function sourceFrom(kind: SourceKind, { hasOwnName, special }: Manner, month: Day): Source {
  const party = hasOwnName ? kind.own : "Clients de passage";
  if (special !== "changes his program") return { party, habit: kind.habit };
  // Needed where the usual habit is "none", as a change from none to none would change nothing.
  const other: Habit = kind.paper === "closings" || kind.paper === "receipts" ? "all" : "paid";
  // Closings that usually count none count all from the given month on, a card reader what is paid
  // there; a source that usually counts "paid" keeps that. Before the month each counted none.
  const now = kind.habit === "none" ? other : kind.habit;
  return { party, habit: now, changed: { on: month, before: "none" } };
}

/**
 * Asks for the habit of that day, since a change of program can make two invoices of one customer
 * differ.
 */
function isCounted(source: Source, day: Day, way: Way): boolean {
  const habit = habitOn(source, day);
  return habit === "all" || (habit === "paid" && isPaidThere(way));
}

/** Some days of each week: all others would only be more of the same. */
const dayIn = (month: Day, chance: Chance) =>
  addDays(month, chance.oneOf([1, 4, 8, 11, 16, 19, 22]));

/** Sold to whoever came by: in a month whose papers come late, only the till knows of it. */
function soldToOthers(scene: Scene, kind: SourceKind, month: Day): readonly Sold[] {
  const { chance, trade, manner, months, desk } = scene;
  const isLate = manner.special === "sums after the return" && month === months[0];
  const ways = isLate ? kind.ways.filter((way) => way === "cash") : kind.ways;
  // A source that takes no cash has no way left in a late month and sells nothing then.
  const [first, ...more] = ways;
  if (manner.special === "invoices alone" || !first) return [];
  return Array.from({ length: chance.between(...kind.others) }, () => {
    const total = chance.between(...kind.prices);
    // A statement without VAT cannot tell rates apart, so everything is then sold at the trade's
    // first rate.
    const rates = manner.hasVat ? trade.rates : ([trade.rates[0]] as const);
    return desk.sell({
      day: dayIn(month, chance),
      total,
      rates: [chance.oneOf(rates)],
      way: chance.oneOf([first, ...more]),
      kind,
    });
  });
}

interface Billed {
  readonly papers: readonly TellingPaper[];
  /** What the till adds up, if it does. */
  readonly counted: readonly Sold[];
}

/** Invoices of a month, with the deposits that were paid ahead for them. */
function bill(scene: Scene, customers: Customers, month: Day): readonly Billed[] {
  const { chance, manner, sources, months } = scene;
  const [source] = sources;
  const [kind] = scene.trade.sources;
  if (!source) return [];
  const names = customers.are === "firms" ? firms : people;
  // Names follow one another from a drawn place and wrap round: from place 8 of 10 come 8, 9 and
  // 0. No place is used twice in a month until the count exceeds the list.
  const start = chance.between(0, names.length - 1);
  // Each customer gives a list of one entry or none, which flat joins, so that one can be skipped.
  return Array.from({ length: chance.between(...customers.count) }, (_, index): Billed[] => {
    const party = names[(start + index) % names.length] ?? names[0];
    const way = chance.oneOf(customers.ways);
    const purchases = customers.isMonthly ? chance.between(2, 4) : 1;
    // Sorted so that the first is the earliest, which dates an invoice that is not monthly.
    const days = Array.from({ length: purchases }, () => dayIn(month, chance)).toSorted();
    // Never in the first month, since a deposit is paid weeks ahead and the story has nothing
    // before that month.
    const isAhead = customers.bookAhead && month !== months[0] && chance.happens(50);
    const totals = days.map(() => chance.between(...customers.prices));
    const last = customers.isMonthly ? endOfMonth(month) : (days[0] ?? month);
    // Who brings nothing but what his till adds up sells nothing beside it.
    if (manner.special === "sums alone" && !isCounted(source, last, way)) return [];
    // A single purchase of 200 has 60 paid ahead, and the remaining 140 is sold on its day.
    const ahead = isAhead && manner.special !== "sums alone" ? cent((totals[0] ?? 0) * 0.3) : 0;
    const deposit = ahead > 0 ? payAhead(scene, party, last, ahead) : undefined;
    const sold = days.map((day, place) =>
      scene.desk.sell({
        day,
        total: cent((totals[place] ?? 0) - ahead),
        rates: scene.trade.rates,
        way,
        kind,
        party,
        billed: last,
      }),
    );
    const invoice = invoiceFor(scene, party, last, sold, deposit);
    // The till gets all sales of an invoice or none, so each day must be counted.
    const isTold = days.every((day) => isCounted(source, day, way));
    // Only an invoice whose sales the till adds up may come late; otherwise no paper would tell of
    // them in time.
    const isLate =
      manner.special === "invoices after the return" && isTold && month === months[0] && !deposit;
    // For an invoice of April that is May 12th if late, else its own day or May 3rd.
    const comes = isLate
      ? addDays(endOfMonth(month), 12)
      : manner.comesFirst === "invoices"
        ? last
        : addDays(endOfMonth(month), 3);
    // With sums alone the invoice is written all the same, but not handed in.
    const papers = [
      ...(deposit ? [deposit.paper] : []),
      ...(manner.special === "sums alone" ? [] : [{ ...invoice, comes }]),
    ];
    return [{ papers, counted: isTold ? sold : [] }];
  }).flat();
}

/**
 * The sale is kept beside its paper because the later invoice tells it again.
 */
interface Deposit {
  readonly paper: TellingPaper;
  readonly sale: Sale;
}

function payAhead(scene: Scene, party: string, stay: Day, total: number): Deposit {
  const { chance, months, trade, write, desk } = scene;
  const asked = addDays(stay, -chance.between(20, 45));
  // Takes the later of the two days, as ISO days sort like text. A stay on May 5th less 40 days
  // gives March 26th, which becomes April 1st if the company begins then.
  const [day = asked] = [asked, months[0]].toSorted().toReversed();
  const [rate] = trade.rates;
  // The money arrives one to four days after the paper's day, and the sale carries the day of the
  // money.
  const moved = addDays(day, chance.between(1, 4));
  const sale = desk.payAhead({ day: moved, total, rate, party, stay });
  const paper = write.sale({
    party,
    day,
    amounts: taxedAt([sale]),
    category: desk.category,
    nature: "ACOMPTE_CLIENT",
    more: { description: "Acompte de réservation" },
  });
  // Paper and invoice hold the very same sale, not a copy of it.
  return { paper: { ...paper, comes: day, tells: [sale] }, sale };
}

/**
 * Turns 2026-04-07 into 07/04.
 */
const inFrench = (day: Day) => `${day.slice(8)}/${day.slice(5, 7)}`;
const euros = (amount: number) => `${amount.toFixed(2).replace(".", ",")} €`;

function howPaid({ way, parts }: Sold, day: Day): string {
  const [card, insurer] = parts;
  // Needs both parts, the card's first. If one is missing, the text falls through to a payment by
  // card.
  if (way === "insured" && card && insurer) {
    return `, part mutuelle ${euros(insurer.amount)}, reste à charge ${euros(card.amount)} payé par carte le ${inFrench(day)}`;
  }
  if (way === "cash") return `, payée en espèces le ${inFrench(day)}`;
  if (way === "cheque") return `, payée par chèque le ${inFrench(day)}`;
  // A transfer is still to come when the invoice is written, so nothing is said of it.
  return way === "transfer" ? "" : `, payée par carte le ${inFrench(day)}`;
}

function invoiceFor(
  { manner, write, desk }: Scene,
  party: string,
  day: Day,
  sold: readonly Sold[],
  deposit: Deposit | undefined,
): TellingPaper {
  const [first] = sold;
  // The deposit's sale is added again, so the invoice shows the full price: 140 and the 60 paid
  // ahead make 200.
  const sales = [...sold.flatMap(({ sales }) => sales), ...(deposit ? [deposit.sale] : [])];
  const isInCash = first?.way === "cash";
  // Nothing else would tell that it was paid.
  const told = first && (manner.saysHowPaid || isInCash) ? howPaid(first, day) : "";
  // The channel is set only if the text tells of a payment. A transfer has neither and gets a due
  // date 30 days on instead.
  const paper = write.sale({
    party,
    day,
    amounts: taxedAt(sales),
    category: desk.category,
    more: {
      description: `${desk.what}${told}`,
      ...(isInCash && { settlement_channel: "company_cash_530" }),
      ...(told && !isInCash && { settlement_channel: "bank" }),
      ...(first?.way === "transfer" && { date_echeance: addDays(day, 30) }),
      ...(deposit && { lignes_economiques: linesLess(sales, deposit.sale, desk) }),
    },
  });
  // The day of coming is provisional: bill puts its own in its place.
  return { ...paper, comes: day, tells: sales };
}

/** The papers that add up a month's sales. */
function addUp(
  { manner, months, write, desk }: Scene,
  { source, kind }: { readonly source: Source; readonly kind: SourceKind },
  month: Day,
  sold: readonly Sold[],
): readonly TellingPaper[] {
  if (manner.special === "invoices alone") return [];
  const last = endOfMonth(month);
  const name = `${month.slice(5, 7)}/${month.slice(0, 4)}`;
  const isTill = kind.paper === "closings" || kind.paper === "receipts";
  // Closings make one group a week, everything else one for the month. A week's end can lie in the
  // next month, and without sales there is no group and so no paper.
  const days = groupBy(sold, ({ day }) => (kind.paper === "closings" ? endOfWeek(day) : last));
  return [...days]
    .toSorted(([one], [other]) => one.localeCompare(other))
    .map(([day, own]) => {
      const sales = own.flatMap(({ sales }) => sales);
      const words = {
        closings: manner.hasOwnName ? `Clôture de caisse du ${inFrench(day)}` : "Clôture Z",
        receipts: `Liste des recettes ${name}`,
        reader: `Relevé mensuel du lecteur de cartes, ${kind.service}`,
        export: `Ventes en ligne ${name}, ${kind.service}`,
      };
      // Adds up parts rather than whole sales, because one sale can be paid in two ways.
      const paidBy = (...ways: readonly Way[]) =>
        sumOf(own.flatMap(({ parts }) => parts.filter(({ way }) => ways.includes(way))));
      const cash = paidBy("cash");
      const later = paidBy("transfer");
      const cheques = paidBy("cheque");
      // The sum by card is written even if it is zero, while cash, cheques and later payments are
      // left out at zero.
      const paper = write.sale({
        party: source.party,
        day,
        amounts: manner.hasVat ? taxedAt(sales) : untaxedSum(sales),
        category: desk.category,
        more: {
          numero_facture: kind.paper === "closings" ? `Z ${day.slice(5)}` : `Relevé ${name}`,
          description: words[kind.paper],
          settlement_channel: cash > 0 ? "company_cash_530" : "bank",
          ...(isTill && {
            ...(cash > 0 && { paid_in_cash: cash }),
            ...(cheques > 0 && { paid_by_cheque: cheques }),
            ...(later > 0 && { paid_later: later }),
            ...(manner.tellsCards && { paid_by_card: paidBy("card", "other terminal") }),
          }),
        },
      });
      const isLate = manner.special === "sums after the return" && month === months[0];
      // A late closing of March 7th comes on April 12th, together with the others of its month.
      const comes = isLate
        ? addDays(last, 12)
        : manner.comesFirst === "sums"
          ? day
          : addDays(last, 3);
      return { ...paper, comes, tells: sales, source };
    });
}

/**
 * Different numbers give different seeds: 11 gives 66094. Another factor or addend would change
 * every story.
 */
const seedOf = (number: number) => number * 6007 + 17;

function companyFrom(chance: Chance, count: number): Company {
  // July at the latest keeps the month to one digit, as the text needs, and lets six months end
  // within the year.
  const first: Day = `${lastYear}-0${chance.between(1, 7)}-01`;
  const others = Array.from({ length: count - 1 }, (_, index) => addMonths(first, index + 1));
  return {
    name: "Atelier Lumen",
    manager: "Julie Perrot",
    isManagerSelfEmployed: false,
    staff: [],
    trade: "shop",
    balances: "none yet",
    bank: chance.oneOf(banks),
    months: [first, ...others],
  };
}

/**
 * What a company sells in its first months. The same number tells the same; from 500 on, the last three digits are those
 * of shops whose owners bring all papers that there are.
 */
export function storyFrom(number: number, count?: number): Story {
  // So 11 and 1499 tell of a trade, 500 and 1500 of a shop.
  return number % 1000 < 500 ? tradeStory(number, count) : shopStory(number, count);
}

function shopStory(number: number, count?: number): Story {
  const kind = kinds[number % kinds.length] ?? kinds[0];
  const chance = chanceFrom(seedOf(number));
  // A count that is asked for goes before the kind's own months, and three is the last resort.
  const company = companyFrom(chance, count ?? kind.months ?? 3);
  const approvesEach = chance.happens(35);
  const shop = new Shop(kind, company, chance);
  // Must run before sources, papers and payments are read, as selling is what fills the shop.
  kind.sell(shop);
  const sources = shop.sources();
  return {
    number,
    kind: kind.kind,
    about: [
      ...sources.map(({ name, closes }) => `${name} by the ${closes}`),
      ...(approvesEach ? ["approves each paper"] : []),
    ],
    company,
    sources,
    papers: shop.papers(),
    payments: shop.money.payments().filter(({ day }) => day <= lastDay(company)),
    approvesEach,
  };
}

function tradeStory(number: number, count = 3): Story {
  const trade = trades[number % trades.length] ?? trades[0];
  const chance = chanceFrom(seedOf(number));
  const manner = mannerFrom(chance, trade);
  const company = companyFrom(chance, count);
  const { months } = company;
  const [first] = months;
  // A later month than the first, so that there is a time before the change. With a single month
  // there is none, and the first is taken.
  const change = months[chance.between(1, count - 1)] ?? first;
  const sources = trade.sources.map((kind) => sourceFrom(kind, manner, change));
  const write = new Writer(company, chance);
  const desk = new Desk(trade, company, chance);
  const scene: Scene = { trade, manner, months, chance, write, desk, sources };
  const papers = months.flatMap((month) => {
    // Comes before the sums, which need to know the invoiced sales that the till counts.
    const billed = trade.billed.flatMap((customers) => bill(scene, customers, month));
    const beside = besideTill(scene, month);
    const sums = trade.sources.flatMap((kind, place) => {
      const source = sources[place];
      if (!source) return [];
      // Only the first source takes in invoices and what is sold beside it, or two sources would
      // add up the same sales.
      const counted = place === 0 ? billed.flatMap(({ counted }) => counted) : [];
      const own = place === 0 ? beside.inTill : [];
      const others = soldToOthers(scene, kind, month);
      return addUp(scene, { source, kind }, month, [...others, ...counted, ...own]);
    });
    return [...billed.flatMap(({ papers }) => papers), ...sums, ...beside.papers];
  });
  // Payments after the last month are left out, so a sale may still be open at the end.
  const end = endOfMonth(months.at(-1) ?? first);
  const approvesEach = chance.happens(35);
  return {
    number,
    kind: trade.kind,
    about: [
      ...(manner.special === "nothing" ? [] : [manner.special]),
      `${manner.comesFirst} first`,
      ...(manner.hasOwnName ? [] : ["Clients de passage"]),
      ...(manner.saysHowPaid || trade.billed.length === 0
        ? []
        : ["invoices don't say how they were paid"]),
      ...(manner.tellsCards ? [] : ["closings don't tell cards"]),
      ...(manner.hasVat ? [] : ["card statements without VAT"]),
      ...(approvesEach ? ["approves each paper"] : []),
    ],
    company,
    sources: [...sources, ...besideOf(trade)],
    papers: papers.toSorted((one, other) => one.comes.localeCompare(other.comes)),
    payments: desk.money.payments().filter(({ day }) => day <= end),
    approvesEach,
  };
}
