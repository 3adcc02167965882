/*
 * Gathers what customers, cards and services pay, and gives it back as the lines of a bank
 * statement. Parts are added one at a time with add or receive; payments then joins the parts of
 * one lot, takes off their fees and sorts by day. It reads what has been added so far, so it
 * belongs after the last sale.
 */
import type { Day } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import type { Chance } from "../company/chance";
import { cent } from "../movements/papers";
import type { Company } from "../movements/told";
import { type Payment, sumOf } from "./told";

/** One part of what reaches the bank. */
interface Moved {
  /** The same for all that comes as one sum. */
  readonly lot: string;
  readonly day: Day;
  readonly label: string;
  readonly fee: number;
  readonly pays: Payment["pays"];
  readonly isCustomers?: true;
  readonly isTooMuch?: true;
}

/** What reaches the bank, as its statement tells it. */
export class Money {
  private readonly moved: Moved[] = [];

  constructor(
    readonly company: Company,
    readonly chance: Chance,
  ) {}

  /**
   * Without a lot a part gets its place as one, and so stays a payment of its own. A given lot
   * wins because it is spread last.
   */
  add(part: Omit<Moved, "lot"> & { readonly lot?: string }): void {
    this.moved.push({ lot: `${this.moved.length}`, ...part });
  }

  /** From somebody whom the bank names. */
  receive(
    day: Day,
    name: string,
    pays: Payment["pays"],
    motive?: string,
    isCustomers = true,
  ): void {
    const told = { day, name, chance: this.chance, ...(motive && { motive }) };
    const label = this.company.bank.received(told);
    this.add({ day, label, fee: 0, pays, ...(isCustomers && { isCustomers }) });
  }

  /**
   * Two parts of 50 and 30 in one lot, with fees of 1 and 0.60, become one payment of 78.40.
   */
  payments(): readonly Payment[] {
    return [...groupBy(this.moved, ({ lot }) => lot).values()]
      .flatMap((own): readonly Payment[] => {
        const [first] = own;
        if (!first) return [];
        const pays = own.flatMap((one) => one.pays);
        const fee = cent(own.reduce((sum, one) => sum + one.fee, 0));
        // Taken from the first part alone, so parts of one lot should agree on their day.
        const { day, label, isCustomers = false } = first;
        // One such part marks the whole payment.
        const isTooMuch = own.some((one) => one.isTooMuch);
        const amount = cent(sumOf(pays) - fee);
        return [{ day, label, amount, fee, pays, isCustomers, ...(isTooMuch && { isTooMuch }) }];
      })
      .toSorted((one, other) => one.day.localeCompare(other.day));
  }
}
