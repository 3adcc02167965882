/*
 * Sells to customers and works out what each sale brings to the bank, on which day and under which
 * label. A purchase is cut in two directions: into sales by VAT rate, and into parts by way of
 * payment, and each part pays its share of each sale. Desk.sell does the cutting and hands the
 * parts one by one to move, which knows the habits of each way and passes them on to the shared
 * Money. The functions before the class work out net amounts, invoice lines and the weeks by which
 * tills are closed.
 */
import { addDays, addMonths, type Day } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import type { Chance } from "../company/chance";
import { cent, untaxed } from "../movements/papers";
import type { Company } from "../movements/told";
import { Money } from "./money";
import type { Way } from "./told";
import { type Payment, type Sale, sumOf } from "./told";
import type { SourceKind, Trade } from "./trades";

/**
 * Amounts include VAT, and the rate is in percent: 120 at 20 gives 100.
 */
export const netOf = ({ amount, rate }: Pick<Sale, "amount" | "rate">) =>
  cent(amount / (1 + rate / 100));

export const untaxedSum = (sales: readonly Sale[]) => untaxed(sumOf(sales));

/** The amounts of a paper that prints its VAT. */
export const taxedAt = (sales: readonly Sale[]) => ({
  ttc: sumOf(sales),
  has_taxes: true,
  detail_ht: [...groupBy(sales, ({ rate }) => rate)].map(([rate, own]) => ({
    montant_ht: netOf({ amount: sumOf(own), rate }),
    taux_tva: rate.toFixed(2),
  })),
});

/** The lines of an invoice that takes a deposit off, below its whole price. */
export function linesLess(
  sales: readonly Sale[],
  deposit: Sale,
  sold: { readonly what: string; readonly category: string },
): readonly object[] {
  // Both lines bear the deposit's rate, so the sales must be of that rate too. Sales of 240 less a
  // deposit of 60, at 20, give lines of 200 and -50.
  const line = (description: string, accounting_category: string, montant_ht: number) => ({
    description,
    montant_ht,
    taux_tva: deposit.rate.toFixed(2),
    accounting_category,
  });
  const whole = netOf({ amount: sumOf(sales), rate: deposit.rate });
  return [
    line(sold.what, sold.category, whole),
    line("Acompte versé", "acompte_fournisseur", -netOf(deposit)),
  ];
}

/** The last day of its week, as tills are closed: the 7th, 14th, 21st or 28th. */
export const endOfWeek = (day: Day): Day => {
  // The 9th gives the 14th. The 29th to the 31st also give the 28th, which then lies before the
  // day itself.
  const week = Math.min(4, Math.ceil(Number(day.slice(8)) / 7));
  return `${day.slice(0, 8)}${String(7 * week).padStart(2, "0")}`;
};

/** What one customer bought at once. */
export interface Sold {
  readonly day: Day;
  readonly way: Way;
  readonly sales: readonly Sale[];
  readonly parts: readonly { readonly way: Way; readonly amount: number }[];
}

interface Bought {
  readonly day: Day;
  readonly total: number;
  /**
   * The first rate takes the larger share, a second one a quarter of the total; sell reads no
   * further ones.
   */
  readonly rates: readonly [number, ...number[]];
  readonly way: Way;
  readonly kind: SourceKind;
  readonly party?: string;
  /** The day of its invoice. */
  readonly billed?: Day;
}

type Paid = Payment["pays"];

/**
 * "2025-03-09" becomes "09/03".
 */
const dayMonth = (day: Day) => `${day.slice(8)}/${day.slice(5, 7)}`;

/** Sells, and remembers what of it reaches the bank and when. */
export class Desk {
  readonly money: Money;
  readonly category: string;
  readonly what: string;
  private readonly isService: boolean;
  /**
   * Drawn once for the desk, so that its card labels keep one form.
   */
  private readonly tellsDay: boolean;

  constructor(
    private readonly trade: Trade,
    private readonly company: Company,
    private readonly chance: Chance,
  ) {
    this.money = new Money(company, chance);
    this.isService = trade.sells === "services";
    this.category = this.isService ? "prestation_services" : "vente_marchandises";
    this.what = trade.what;
    this.tellsDay = chance.happens(50);
  }

  /**
   * Without a day of invoice, a transfer is counted from the day of the sale.
   */
  sell({ day, total, rates, way, kind, party = "", billed = day }: Bought): Sold {
    // An insured customer pays a part by card and the insurer owes the rest: of 50, at a draw of
    // 40, the card pays 20 and the insurer 30.
    const card = way === "insured" ? cent(total * (this.chance.between(20, 60) / 100)) : total;
    // The insurer pays on the 12th of the next month, whatever the day of the sale. Counting from
    // the first avoids adding a month to a 31st.
    const moneyDay = {
      transfer: addDays(billed, this.chance.between(8, 32)),
      insured: addDays(addMonths(`${day.slice(0, 8)}01`, 1), 11),
    };
    const parts: Sold["parts"] =
      way === "insured"
        ? [
            { way: "card", amount: card },
            { way, amount: cent(total - card) },
          ]
        : [{ way, amount: total }];
    const [rate, other] = rates;
    // Wine beside the food.
    const atOther = other ? cent(total / 4) : 0;
    const dayOf = (one: Way) => (one === "transfer" || one === "insured" ? moneyDay[one] : day);
    // Each sale bears the same share of a part: if 40 of 100 go by card, a sale of 75 has 30 of
    // them and one of 25 has 10.
    const shareOf = (part: number, amount: number) => cent((part * amount) / total);
    const line = (amount: number, rate: number): Sale => ({
      day,
      amount,
      rate,
      isService: this.isService,
      way,
      paid: parts.map((part) => ({
        day: dayOf(part.way),
        amount: shareOf(part.amount, amount),
      })),
    });
    // The first sale takes what the other leaves, so that both add up to the total.
    const sales = [line(cent(total - atOther), rate), ...(other ? [line(atOther, other)] : [])];
    for (const [index, part] of parts.entries()) {
      // The entries of paid were made from parts in the same order, so one index finds a part's
      // share in each sale.
      const pays = sales.map((sale) => ({ sale, amount: sale.paid[index]?.amount ?? 0 }));
      this.move(part.way, dayOf(part.way), pays, kind, party);
    }
    return { day, way, sales, parts };
  }

  /** A part of a stay, weeks before it. */
  payAhead({
    day,
    total,
    rate,
    party,
    stay,
  }: {
    readonly day: Day;
    readonly total: number;
    readonly rate: number;
    readonly party: string;
    readonly stay: Day;
  }): Sale {
    const paid = [{ day, amount: total }];
    // The sale is dated on the day of payment, and isFor keeps the day of the stay it belongs to.
    const sale = {
      day,
      amount: total,
      rate,
      isService: this.isService,
      way: "transfer",
      paid,
      isFor: stay,
    } as const;
    this.money.receive(day, party, [{ sale, amount: total }], "Acompte");
    return sale;
  }

  private move(way: Way, day: Day, pays: Paid, { service, own }: SourceKind, party: string): void {
    const { bank } = this.company;
    const { chance } = this;
    // Cash leaves no movement here.
    if (way === "cash") return;
    if (way === "transfer") {
      this.money.receive(day, party, pays);
      return;
    }
    if (way === "cheque") {
      const label = bank.chequesPaidIn(chance);
      this.money.add({ day: addDays(day, 2), label, fee: 0, pays });
      return;
    }
    if (way === "insured") {
      const told = { day, name: "Mutuelle Ligeria", motive: "Tiers payant", chance };
      // All insured sales of a month have the same day here, and so the same lot.
      this.money.add({ lot: `insurer ${day}`, day, label: bank.received(told), fee: 0, pays });
      return;
    }
    if (service) {
      // A sale of the 3rd belongs to the week of the 7th and is paid out on the 9th; one of the
      // 23rd is paid out on the 28th. The fee is taken on the whole amount: 3.50 of 200.
      const end = endOfWeek(day);
      // Nothing is sold in the last days of a month, so that all is paid out within it.
      const paidOn = end.endsWith("28") ? end : addDays(end, 2);
      const label = bank.received({ day: paidOn, name: service, motive: "Payout", chance });
      const fee = sumOf(pays) * 0.0175;
      this.money.add({ lot: `${service} ${end}`, day: paidOn, label, fee, pays });
      return;
    }
    const others = this.trade.sources.findIndex((one) => one.own === own);
    const terminal = way === "other terminal" ? 9 : others + 1;
    // A lone terminal goes without a number, and its label may leave out the day. Where there are
    // several, the label always has both, as in "REMISE CB TPE 02 DU 09/03".
    const isOnly = this.trade.sources.length === 1 && !this.hasOther();
    const number = isOnly ? "" : ` TPE 0${terminal}`;
    const label = `REMISE CB${number}${this.tellsDay || !isOnly ? ` DU ${dayMonth(day)}` : ""}`;
    this.money.add({ lot: `${terminal} ${day}`, day: addDays(day, 1), label, fee: 0, pays });
  }

  private hasOther(): boolean {
    return this.trade.billed.some(({ ways }) => ways.includes("other terminal"));
  }
}
