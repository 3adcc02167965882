import type { Day } from "../../platform/accounting/records/days";
import type { Nature } from "../../platform/accounting/records/labels";
import type { Bank } from "./banks";

/** The rows of the table. */
export type Kind =
  | "Monthly bills"
  | "Bills in dollars"
  | "Receipts"
  | "Wholesalers"
  | "Craftsmen"
  | "Instalments of a bill"
  | "Bills of exchange"
  | "Insurance"
  | "Rent"
  | "Wages"
  | "Contributions"
  | "Taxes"
  | "Tax of last year"
  | "Loans"
  | "The manager's account"
  | "Private purchases"
  | "An employee's costs"
  | "Firms that buy"
  | "Private customers"
  | "Cheques paid in"
  | "Cards at distance"
  | "Takings"
  | "Cash"
  | "Insurers of customers"
  | "Schools and towns"
  | "Aid and refunds"
  | "Given back to customers"
  | "The bank's own"
  | "Fixed monthly prices"
  | "Deposits on a quote"
  | "Advertising by card"
  | "Damage"
  | "Insurers’ money"
  | "Deposits given back"
  | "Property managers"
  | "Collected in lots"
  | "Sent back by the bank"
  | "Factors"
  | "Funds for trainings"
  | "Cards beside an export"
  | "Cards of some days"
  | "A desk's cards"
  | "Fixed deposits"
  | "Guarantees"
  | "Companies of one group"
  | "Pay taken off or added"
  | "Between own accounts"
  | "Paid twice"
  | "A first week's cards"
  | "Orders paid out apart"
  | "Returned goods"
  | "Goods from overseas"
  | "Members' debits"
  | "Rare words"
  | "Purchasing groups"
  | "New shares"
  | "Public funding"
  | "VAT paid back"
  | "Deposits for hire"
  | "Fixed deposits, one text"
  | "A bank’s guarantee, one text"
  | "Credit notes paid out"
  | "Seasonal staff"
  | "Two invoices at once"
  | "A second terminal"
  | "Deposits for a stay"
  | "Insurers for many"
  | "Beside insurers"
  | "Subscriptions by card"
  | "Debits by days"
  | "Debits by invoice"
  | "Packages paid in parts"
  | "Insurers at a till"
  | "Debts of before"
  | "Its piece isn't there";

export interface Paper {
  readonly nature: Nature;
  readonly day: Day;
  readonly file: string;
  readonly data: Readonly<Record<string, unknown>>;
  /** When its owner has it in hand; never if it got lost. */
  readonly comes: Day | "never";
}

export interface Part {
  readonly paper: Paper;
  readonly amount: number;
}

/** A part of a movement, by its category. */
export interface Told {
  readonly is: string;
  readonly amount: number;
}

/** Of before the books began here; below zero where the company owes it. */
export interface Debt {
  readonly party: string;
  readonly amount: number;
}

/** What a movement was truly for. */
export type Purpose =
  /**
   * `or`: the category that tells it as well while its paper isn't there. `before`: a part that was sold before; `owed`: one
   * that the balances name.
   */
  | {
      readonly pays: readonly Part[];
      readonly fee?: number;
      readonly or?: string;
      readonly before?: Told;
      readonly owed?: Debt;
    }
  /** An old debt that the balances name. */
  | { readonly settles: Debt }
  /** A category; `isSecret` where only the owner can know it. `and`: another one, which got this part of it. */
  | { readonly is: string; readonly isSecret?: true; readonly and?: Told }
  /** Its `pair` on another account. */
  | { readonly isTransfer: true };

export interface Movement {
  readonly kind: Kind;
  readonly day: Day;
  readonly label: string;
  /** Euros; what leaves the account is below zero. */
  readonly amount: number;
  readonly purpose: Purpose;
  /** The same for both sides of a transfer, or for a payment and the movement that took it back. */
  readonly pair?: string;
  /** Else on the usual account. */
  readonly account?: "savings" | "blocked";
}

/** Papers, and the money that moved for them. */
export interface Deal {
  readonly papers?: readonly Paper[];
  readonly movements?: readonly Movement[];
}

export interface Company {
  readonly name: string;
  readonly manager: string;
  /** Of a self-employed manager the same office takes contributions as of staff. */
  readonly isManagerSelfEmployed: boolean;
  readonly staff: readonly string[];
  readonly trade: "repairs" | "works" | "advice" | "shop";
  /** Its books begin here on its first day, or go on here with these balances. */
  readonly balances: "none yet" | "not brought along" | "with names" | "in sums" | "imported";
  readonly bank: Bank;
  /** First days of the months that are kept. */
  readonly months: readonly [Day, ...Day[]];
}
