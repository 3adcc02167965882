import type { Day } from "../../platform/accounting/records/days";
import { cent } from "../movements/papers";
import type { Company, Paper } from "../movements/told";

export const sumOf = (all: readonly { readonly amount: number }[]) =>
  cent(all.reduce((sum, { amount }) => sum + amount, 0));

/**
 * How a customer pays. `insured`: a part by card, the rest by his insurer weeks later. `elsewhere`: as no paper of a till
 * prints it in a sum of its own.
 */
export type Way =
  "card" | "other terminal" | "cash" | "cheque" | "transfer" | "insured" | "elsewhere";

/** Which of the invoices that its owner writes a source counts too. */
export type Habit = "all" | "paid" | "none";

/** A till, a card service or a shop: its papers add up sales. */
export interface Source {
  /** As its papers call its customers. */
  readonly party: string;
  readonly habit: Habit;
  /** His program was another one before this day. */
  readonly changed?: { readonly on: Day; readonly before: Habit };
  /** It has deposits on the day when they are paid. */
  readonly countsDeposits?: true;
  /** Its customers paid there, and come with a booking. */
  readonly isPlatform?: true;
}

export const habitOn = ({ habit, changed }: Source, day: Day): Habit =>
  changed && day < changed.on ? changed.before : habit;

/** What was sold at one rate. */
export interface Sale {
  readonly day: Day;
  /** With its VAT. */
  readonly amount: number;
  readonly rate: number;
  readonly isService: boolean;
  readonly way: Way;
  /** When its money came: at the desk that is the day of the sale. */
  readonly paid: readonly { readonly day: Day; readonly amount: number }[];
  /** Paid ahead for this day. */
  readonly isFor?: Day;
  /** Counted as sold, and sent back by the customer's bank. */
  readonly isVoid?: true;
}

export interface TellingPaper extends Paper {
  readonly comes: Day;
  readonly tells: readonly Sale[];
  /** It adds these up. */
  readonly source?: Source;
}

/** What reached the bank. */
export interface Payment {
  readonly day: Day;
  readonly label: string;
  readonly amount: number;
  /** Kept by who sent it. */
  readonly fee: number;
  readonly pays: readonly { readonly sale: Sale; readonly amount: number }[];
  /** More than was left: paid again by mistake, or printed as cash. */
  readonly isTooMuch?: true;
  /** It came from one customer, and not from a card service or an insurer. */
  readonly isCustomers: boolean;
}

export interface Story {
  readonly number: number;
  readonly kind: string;
  /** What is special about this one, for its reader. */
  readonly about: readonly string[];
  readonly company: Company;
  readonly sources: readonly Source[];
  readonly papers: readonly TellingPaper[];
  readonly payments: readonly Payment[];
  /** He approves each paper at once, and not when its month is over. */
  readonly approvesEach: boolean;
}
