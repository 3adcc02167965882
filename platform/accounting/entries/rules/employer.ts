import { accounts, ownerAccount } from "../../core/accounts";
import type { Day } from "../../records/days";
import type { Cents } from "../../records/money";
import { plainName } from "../../records/names";

/** Who works in the company, as far as the funds and the tax office are concerned. */
export interface Employer {
  readonly soleTrader: boolean;
  /** Day from which wages owe contributions and tax; none without staff. */
  readonly since: Day | undefined;
  /** The manager pays contributions of his own, which follow from no payslip. */
  readonly selfEmployed: boolean;
  /** Payments that were approved as such, by `paymentKey`. */
  readonly ownPayments: ReadonlySet<string>;
}

/** To the funds or the State. */
export interface CompanyPayment {
  readonly date: Day;
  readonly amount: Cents;
  /** As the bank or the notice words it. */
  readonly text: string;
}

const ownWords = /\b(independants?|indep|tns|ti|ssi|cipav|madelin|gerants?|exploitants?)\b/;

function hasStaff({ since }: Employer, day: Day): boolean {
  return since !== undefined && day >= since;
}

/**
 * The funds write the same name for staff and manager: his own are told by other words, by the sum
 * that he pays each time, or by there being no staff.
 */
export function contributionsAccount(paid: CompanyPayment, employer: Employer): string {
  if (!employer.selfEmployed) return accounts.socialSecurity;
  const own =
    !hasStaff(employer, paid.date) ||
    ownWords.test(plainName(paid.text)) ||
    employer.ownPayments.has(paymentKey(paid.text, paid.amount));
  return own ? accounts.managerContributions : accounts.socialSecurity;
}

const wagesTax = /\b(source|pas|pasdsn)\b/;

/** The same words stand for what a sole trader without staff pays on his own income. */
export function withheldTaxAccount(date: Day, employer: Employer): string {
  return employer.soleTrader && !hasStaff(employer, date)
    ? ownerAccount(employer)
    : accounts.withheldTax;
}

/** A levy without a category of its own: the tax withheld from wages, as payslips owe it, or another one. */
export function levyAccount(
  { date, text }: Omit<CompanyPayment, "amount">,
  employer: Employer,
): string {
  const paysSome = employer.soleTrader || hasStaff(employer, date);
  return paysSome && wagesTax.test(plainName(text))
    ? withheldTaxAccount(date, employer)
    : accounts.otherTaxes;
}

/** Without the numbers and dates that the bank adds. */
export function paymentKey(text: string, amount: Cents): string {
  return `${plainName(text)
    .replace(/\S*\d\S*/g, "")
    .trim()} ${Math.abs(amount)}`;
}
