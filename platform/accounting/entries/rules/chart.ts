import { ourAccount } from "../../core/accounts";
import { Refusal } from "../../core/refusal";

export interface CategoryAccounts {
  readonly code: string;
  /** For what is bought or paid, and for what is sold or received. */
  readonly account_code: string | null;
  readonly counter_account_code: string | null;
}

/** The accounts behind the categories that people and the agent choose from. */
export class Chart {
  private readonly categories: ReadonlyMap<string, CategoryAccounts>;

  constructor(
    categories: readonly CategoryAccounts[],
    private readonly codes: ReadonlySet<string>,
  ) {
    this.categories = new Map(categories.map((category) => [category.code, category]));
  }

  /** The same chart for a company in which some categories mean other accounts. */
  meaning(own: ReadonlyMap<string, string>): Chart {
    if (own.size === 0) return this;
    const categories = [...this.categories.values()].map((category) => {
      const account = own.get(category.code);
      return account
        ? { ...category, account_code: account, counter_account_code: account }
        : category;
    });
    return new Chart(categories, this.codes);
  }

  /** A category that lies on one side only keeps its account for what comes back. */
  accountOf(category: string | undefined, way: "out" | "in"): string {
    const found = this.categories.get(category ?? "");
    const account =
      way === "out"
        ? (found?.account_code ?? found?.counter_account_code)
        : (found?.counter_account_code ?? found?.account_code);
    if (account) return account;
    throw new Refusal(
      category
        ? "La catégorie de cette opération n’a pas de compte\u00a0: choisissez-en une autre."
        : "Choisissez d’abord une catégorie pour cette opération.",
    );
  }

  /** The account itself, or the nearest one above it that exists. */
  nearest(code: string): string {
    const found = this.above(code);
    if (found) return found;
    throw unknownAccount(code);
  }

  private above(code: string): string | undefined {
    const known = this.codes.has(code) ? code : ourAccount(code);
    for (let length = known.length; length >= 2; length -= 1) {
      const shorter = known.slice(0, length);
      if (this.codes.has(shorter)) return shorter;
    }
    return undefined;
  }

  /** For a finer account than there are: the one above it, where that has no others to choose from. */
  coarser(code: string): string {
    const found = this.above(code) ?? "";
    const isWhole = [...this.codes].every((one) => one === found || !one.startsWith(found));
    return found.length >= 3 && isWhole ? found : code;
  }

  /** Those of a whole entry: an accountant's balance may have many that aren't here. */
  checkAll(codes: readonly string[]): void {
    const unknown = [...new Set(codes)].filter((code) => !this.codes.has(code));
    if (unknown.length > 1) {
      const ways = unknown.map(
        (code) => `${code}${wayFrom(this.above(code), " (prenez le ", ")")}`,
      );
      throw new Refusal(
        `Ces comptes n’existent pas dans le plan comptable\u00a0: ${ways.join(", ")}.`,
      );
    }
    for (const code of codes) this.check(code);
  }

  check(code: string): string {
    if (!this.codes.has(code)) throw unknownAccount(code, this.above(code));
    // The legal file wants three digits: shorter numbers are headings.
    if (code.length >= 3) return code;
    throw new Refusal(`Le compte ${code} regroupe d’autres comptes\u00a0: choisissez l’un d’eux.`);
  }
}

/** Two digits are a heading. */
const wayFrom = (above = "", before: string, after = "") =>
  above.length > 2 ? `${before}${above}${after}` : "";

function unknownAccount(code: string, above?: string): Refusal {
  const way = wayFrom(above, "\u00a0: prenez le ");
  return new Refusal(`Le compte ${code || "demandé"} n’existe pas dans le plan comptable${way}.`);
}
