import { type Asked, type Kept, keepCompany } from "../keep-books";

/** What the returns of a company say that has all answers right, and of one that has one of them wrong. */
export interface Mistakes {
  readonly kind: string;
  readonly company: number;
  readonly about: readonly string[];
  readonly right: Kept;
  readonly wrong: readonly { readonly asked: Asked; readonly value: string; readonly kept: Kept }[];
}

/** What is said once of a till, a service or a shop, and holds for all later papers. */
const isOfSource = ({ code }: Asked) =>
  /^(invoices_counted|deposits_counted|sales_told_twice)$/.test(code);

/** Two months: who hears of it later has filed too much that is wrong. */
const months = 2;

export async function keepMistakes(number: number): Promise<Mistakes> {
  const right = await keepCompany(number, { months, mistake: {} });
  const { kind, company, about } = right;
  const wrong: Mistakes["wrong"][0][] = [];
  for (const [place, asked] of right.asked.entries()) {
    for (const value of isOfSource(asked) ? asked.others : []) {
      const kept = await keepCompany(number, { months, mistake: { place, value } });
      wrong.push({ asked, value, kept });
    }
  }
  return { kind, company, about, right, wrong };
}
