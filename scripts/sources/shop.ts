/*
 * Keeps the sales of one shop and makes of them the papers that its owner gets and the money that
 * reaches the bank. Its callers open tellers, make a sale with sell, then hand that same object to
 * tell, bill and one of the paying methods; sell itself stores nothing. Tellings and invoices
 * gather in the shop, payments in money. Only papers adds the tellings up, by teller and week or
 * month, so it is called after the last sale.
 */
import { addDays, type Day, daysBetween, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import type { SourceKind } from "../../platform/accounting/records/sales-sources";
import type { Chance } from "../company/chance";
import { cent, Writer } from "../movements/papers";
import type { Company } from "../movements/told";
import { linesLess, taxedAt, untaxedSum } from "./desk";
import { Money } from "./money";
import type { Way } from "./told";
import { type Sale, type Source, sumOf, type TellingPaper } from "./told";

export interface Goods {
  readonly sells: "goods" | "services";
  /** As invoices call it. */
  readonly what: string;
  readonly rate: number;
}

/** What adds up sales, and how its papers look. */
export interface Teller extends Source {
  readonly kind: SourceKind;
  readonly closes: "week" | "month";
  /** What its papers are called. */
  readonly name: string;
  readonly says: string;
  /** Its own name, where it has one. */
  readonly service?: string;
  readonly hasVat: boolean;
  /** It prints how customers paid. */
  readonly isTill?: true;
  /** Not each till does. */
  readonly tellsCards?: boolean;
  /** Days after its last one until the owner has it. */
  readonly comesAfter: number;
}

const inFrench = (day: Day) => `${day.slice(8)}/${day.slice(5, 7)}/${day.slice(0, 4)}`;

/** Sundays: weeks don't mind where a month ends. */
const endOfWeek = (day: Day) => addDays(day, 6 - (daysBetween("2024-01-01", day) % 7));

/**
 * Day and way as the paper has them, which may differ from the sale's own.
 */
interface Telling {
  readonly sale: Sale;
  readonly by: Teller;
  readonly on: Day;
  readonly as: Way;
}

interface Bill {
  readonly day: Day;
  readonly says?: string;
  readonly term?: number;
  /**
   * When the owner has it; the day of the invoice if left out.
   */
  readonly comes?: Day;
  /** Paid before, and taken off. */
  readonly deposit?: Sale;
}

/** Sells, and writes down who tells of each sale: what two papers tell is one sale. */
export class Shop {
  readonly money: Money;
  readonly write: Writer;
  private readonly tellings: Telling[] = [];
  private readonly invoices: TellingPaper[] = [];
  private readonly tellers: Teller[] = [];
  private readonly category: string;

  constructor(
    readonly goods: Goods,
    readonly company: Company,
    readonly chance: Chance,
  ) {
    this.money = new Money(company, chance);
    this.write = new Writer(company, chance);
    this.category = goods.sells === "services" ? "prestation_services" : "vente_marchandises";
  }

  /** Passers-by: papers that add up sales name nobody. */
  opens(teller: Omit<Teller, "party"> & { readonly party?: string }): Teller {
    // A party that is given replaces this one, as it is spread later.
    const opened = { party: "Clients de passage", ...teller };
    // addUp finds a teller's sales by identity, so tell needs the very object returned here and
    // not a copy.
    this.tellers.push(opened);
    return opened;
  }

  /**
   * What is in more wins over the defaults, though chance is still asked for them.
   */
  till(habit: Source["habit"], more: Partial<Teller> = {}): Teller {
    const { chance } = this;
    return this.opens({
      kind: "till",
      habit,
      closes: chance.oneOf(["week", "month"]),
      name: "Z",
      says: "Clôture de caisse",
      hasVat: true,
      isTill: true,
      tellsCards: chance.happens(75),
      comesAfter: chance.oneOf([0, 3]),
      ...more,
    });
  }

  /** Who pays cards out tells of them by the month, mostly without VAT. */
  statement(name: string, says: string, more: Partial<Teller> = {}): Teller {
    return this.opens({
      kind: "cards",
      habit: "paid",
      closes: "month",
      name,
      says,
      hasVat: false,
      comesAfter: this.chance.oneOf([1, 4]),
      ...more,
    });
  }

  /**
   * Expects the first day of a month: for March it adds 0 to 30 days.
   */
  dayIn = (month: Day): Day =>
    addDays(month, this.chance.between(0, daysBetween(month, endOfMonth(month))));

  /**
   * Callers loop over it and use only its length.
   */
  times(least: number, most: number): readonly number[] {
    return Array.from({ length: this.chance.between(least, most) }, (_, place) => place);
  }

  /**
   * Draws tenths, and in 30 of 100 cases takes off a cent: 493 gives 49.30 or 49.29. The least
   * price can thus be undercut by one cent.
   */
  price = (least: number, most: number) =>
    cent(this.chance.between(least * 10, most * 10) / 10 - (this.chance.happens(30) ? 0.01 : 0));

  sell(sold: {
    readonly day: Day;
    readonly amount: number;
    readonly way: Way;
    readonly paid?: Day;
    readonly isFor?: Day;
    readonly isVoid?: true;
  }): Sale {
    // Paid on the day of the sale unless told otherwise. It is taken out of the rest because the
    // sale holds a list of payments, here one over the whole amount.
    const { paid = sold.day, ...sale } = sold;
    const { sells, rate } = this.goods;
    const { amount } = sold;
    return { ...sale, rate, isService: sells === "services", paid: [{ day: paid, amount }] };
  }

  /**
   * Only adds a telling; a sale may be told to several tellers.
   */
  tell(by: Teller, sale: Sale, { on = sale.day, as = sale.way }: Partial<Telling> = {}): void {
    this.tellings.push({ sale, by, on, as });
  }

  bill(party: string, sales: readonly Sale[], told: Bill): TellingPaper {
    const { day, says, term, comes = day, deposit } = told;
    // Needs at least one sale, since every is also true of an empty list.
    const isAhead = sales.every(({ isFor }) => isFor !== undefined);
    // The last invoice is over the whole price: a rest of 280 and a deposit of 120 make 400, and
    // linesLess gets the deposit to take off.
    const all = deposit ? [...sales, deposit] : sales;
    const { what } = this.goods;
    const paper = this.write.sale({
      party,
      day,
      amounts: taxedAt(all),
      category: this.category,
      ...(isAhead && { nature: "ACOMPTE_CLIENT" }),
      more: {
        description: [isAhead ? "Acompte à la commande" : what, says].filter(Boolean).join(", "),
        ...(says && { settlement_channel: /espèces/.test(says) ? "company_cash_530" : "bank" }),
        ...(term !== undefined && { date_echeance: addDays(day, term) }),
        ...(deposit && {
          lignes_economiques: linesLess(all, deposit, { what, category: this.category }),
        }),
      },
    });
    // The deposit is among what this paper tells, even if an earlier one told it; being the same
    // object, it can be recognised as one sale.
    const telling = { ...paper, comes, tells: all };
    this.invoices.push(telling);
    return telling;
  }

  /** The bank's own terminal pays each day's cards on the next one. */
  paidByCard(sale: Sale, isTooMuch = false): void {
    // Goes by the day of payment, not of the sale.
    const [{ day } = sale] = sale.paid;
    const label = `REMISE CB DU ${day.slice(8)}/${day.slice(5, 7)}`;
    const pays = [{ sale, amount: sale.amount }];
    const more = isTooMuch ? ({ isTooMuch } as const) : {};
    // The label is also the lot, so all cards of one day arrive as one sum. It has no year, which
    // is enough while the months span less than one.
    this.money.add({ lot: label, day: addDays(day, 1), label, fee: 0, pays, ...more });
  }

  /** A service or a platform pays by the week, and may keep its fee. */
  paidThrough(name: string, sale: Sale, kept = 0): void {
    const [{ day } = sale] = sale.paid;
    // Wednesday 2024-01-03 is 2 days after the Monday that endOfWeek counts from, so its week ends
    // 4 days later, on the 7th, and the money comes on the 10th.
    const week = endOfWeek(day);
    const paidOn = addDays(week, 3);
    const told = { day: paidOn, name, motive: "Versement", chance: this.chance };
    const label = this.company.bank.received(told);
    const pays = [{ sale, amount: sale.amount }];
    // Name and week make the lot, so payments keeps one label for the week, that of its first
    // sale. With kept at 0.02, a sale of 50 costs a fee of 1.
    this.money.add({ lot: `${name} ${week}`, day: paidOn, label, fee: sale.amount * kept, pays });
  }

  transferred(party: string, day: Day, sales: readonly Sale[], isTooMuch = false): void {
    const pays = sales.map((sale) => ({ sale, amount: sale.amount }));
    const label = this.company.bank.received({ day, name: party, chance: this.chance });
    const more = isTooMuch ? ({ isTooMuch } as const) : {};
    // Has no lot, so each transfer stays a line of its own however many sales it pays.
    this.money.add({ day, label, fee: 0, pays, isCustomers: true, ...more });
  }

  sources(): readonly Teller[] {
    return this.tellers;
  }

  /**
   * Asks chance anew on each call, so two calls may differ in what their papers say.
   */
  papers(): readonly TellingPaper[] {
    // Who has read them since the books ask for it says what kind of paper each one is.
    const isKindRead = this.chance.happens(50);
    const sums = this.tellers.flatMap((teller) => this.addUp(teller, isKindRead));
    // In the order in which the owner gets them, which need not be that of their dates.
    return [...this.invoices, ...sums].toSorted((one, other) =>
      one.comes.localeCompare(other.comes),
    );
  }

  private addUp(source: Teller, isKindRead: boolean): readonly TellingPaper[] {
    const own = this.tellings.filter(({ by }) => by === source);
    // Grouped by the day told, not the day sold. A week or month without tellings gets no paper.
    const ends = groupBy(own, ({ on }) =>
      source.closes === "week" ? endOfWeek(on) : endOfMonth(on),
    );
    return [...ends].map(([day, told]): TellingPaper => {
      const tells = told.map(({ sale }) => sale);
      // Goes by the way as told, so a deposit told as "elsewhere" is in none of these sums.
      const by = (...ways: readonly Way[]) =>
        sumOf(told.flatMap(({ as, sale }) => (ways.includes(as) ? sale : [])));
      const [cash, cheque, later] = [by("cash"), by("cheque"), by("transfer")];
      // Whole stays are told on their day, less what was paid ahead for it.
      const ahead = told.flatMap(({ on, sale }) => (sale.isFor === on ? sale : []));
      // Lends its other fields to the one deduction below, whose amount is the sum of all:
      // deposits of 120 and 90 are taken off as 210.
      const [deposit] = ahead;
      // A week that ends on 2026-03-08 starts on 2026-03-02; a month starts on its first day. A
      // week may therefore reach into two months.
      const from = source.closes === "week" ? addDays(day, -6) : `${day.slice(0, 8)}01`;
      const paper = this.write.sale({
        party: source.party,
        day,
        amounts: source.hasVat ? taxedAt(tells) : untaxedSum(tells),
        category: this.category,
        more: {
          numero_facture: `${source.name} ${inFrench(day)}`,
          description: `${source.says} du ${inFrench(from)} au ${inFrench(day)}`,
          settlement_channel: cash > 0 ? "company_cash_530" : "bank",
          ...(isKindRead && {
            sales_source: source.kind,
            ...(source.service && { sales_source_name: source.service }),
            sold_from: from,
            sold_until: day,
          }),
          ...(source.isTill && {
            ...(cash > 0 && { paid_in_cash: cash }),
            ...(cheque > 0 && { paid_by_cheque: cheque }),
            ...(later > 0 && { paid_later: later }),
            ...(source.tellsCards && { paid_by_card: by("card", "other terminal") }),
          }),
          ...(deposit && {
            lignes_economiques: linesLess(
              tells,
              { ...deposit, amount: sumOf(ahead) },
              { what: this.goods.what, category: this.category },
            ),
          }),
        },
      });
      // Keeps the source and the sales beside the paper, so that what it adds up can be traced
      // back.
      return { ...paper, comes: addDays(day, source.comesAfter), tells, source };
    });
  }
}

/**
 * Relies on the months being in order, as it takes the end of the last one listed.
 */
export const lastDay = ({ months }: Company): Day => endOfMonth(months.at(-1) ?? months[0]);
