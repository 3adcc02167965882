import type { Figure } from "../records/law";
import { formatAmount, toCents, toEuros, total } from "../records/money";
import type { ReturnFacts } from "./return-facts";

/** What a return says of itself, where there is something to say. */
export type Remark = string | false;

export const euros = (amount: number) => formatAmount(toCents(amount)).replace(",00", "");

export const inAll = (amounts: readonly number[]) => euros(toEuros(total(amounts)));

/** As the law is at the end of the period. */
export const figure = ({ law, end_date }: ReturnFacts, name: Figure) => law(name, end_date);

export const percent = (facts: ReturnFacts, name: Figure) =>
  `${String(figure(facts, name)).replace(".", ",")}\u00a0%`;

/** Noted as filed by mistake, or paid since the last bank statement: only the user can tell. */
export function unpaidBefore({ asked_before }: ReturnFacts, paid: number): Remark {
  const unpaid = (asked_before ?? 0) - paid;
  return (
    unpaid >= 1 &&
    `D’après les comptes, ${euros(unpaid)} de la déclaration que celle-ci corrige ne sont pas payés`
  );
}

/** The window folds long lists: what isn't named can't be opened there. */
const mostNamed = 30;

export function namesOf(booked: readonly { readonly name: string }[]): string {
  const names = [...new Set(booked.map(({ name }) => name))];
  const more = names.length - mostNamed;
  return new Intl.ListFormat("fr").format([
    ...names.slice(0, mostNamed),
    ...(more > 0 ? [`${more} autre${more > 1 ? "s" : ""}`] : []),
  ]);
}
