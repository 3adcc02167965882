import { writtenOffAccounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { add, type Cents, formatAmount, negate, share, toCents, toEuros } from "../records/money";
import { choices, type Raised, raise } from "./blocking";
import type { AmountLine, Facts, InvoiceFacts } from "./facts";

/** When a purchase is an asset and no charge. */
export interface AssetRules {
  /** Categories that are written off over years, with their account. */
  readonly accounts: ReadonlyMap<string, string>;
  /** Up to this net amount equipment counts as a charge. */
  readonly threshold: Cents;
}

/** What the tax office lets pass as a charge, unless the company has set its own limit. */
const usualThreshold = 500;

export async function loadAssetRules(tx: Reader): Promise<AssetRules> {
  const categories = await tx.all<{ code: string; account_code: string; own: number | null }>(
    `SELECT code, account_code,
       (SELECT metadata->'fixed_asset_defaults'->>'capitalization_threshold'
        FROM fiscal_settings)::numeric AS own
     FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND account_code ~ $1`,
    [writtenOffAccounts],
  );
  return {
    accounts: new Map(categories.map(({ code, account_code }) => [code, account_code])),
    threshold: toCents(categories[0]?.own ?? usualThreshold),
  };
}

/**
 * Small equipment, and what someone decided to expense, becomes an ordinary charge. A credit note takes back a
 * part of something, however small.
 */
export function withoutSmallAssets(facts: Facts, rules: AssetRules, expensed: boolean): Facts {
  if (facts.kind !== "invoice" || facts.side !== "purchase") return facts;
  const isSmall = ({ net }: AmountLine) =>
    facts.variant !== "credit_note" && net <= rules.threshold;
  const lines = facts.lines.map((line) =>
    isAsset(line, rules) && (expensed || isSmall(line))
      ? { ...line, category: expenseInstead(rules.accounts.get(line.category ?? "")) }
      : line,
  );
  return { ...facts, lines };
}

function isAsset({ category }: AmountLine, { accounts }: AssetRules): boolean {
  return category !== undefined && accounts.has(category);
}

function expenseInstead(account = ""): string {
  return account.startsWith("20") ? "abonnement_logiciel" : "petit_materiel";
}

/** Gives the part of the VAT on a category that comes back, in percent. */
type Recoverable = (facts: InvoiceFacts, category: string | undefined) => number;

function priceOf(line: AmountLine, facts: InvoiceFacts, recoverable: Recoverable): Cents {
  return add(line.net, line.vat, negate(share(line.vat, recoverable(facts, line.category))));
}

export interface Equipment {
  readonly price: Cents;
  readonly account: string;
  readonly label: string | undefined;
}

/** What each line of equipment on a purchase cost, and where it belongs. */
export function equipmentOn(
  facts: Facts,
  { accounts }: AssetRules,
  recoverable: Recoverable,
): Equipment[] {
  if (facts.kind !== "invoice" || facts.side !== "purchase") return [];
  return facts.lines.flatMap((line) => {
    const account = accounts.get(line.category ?? "");
    if (!account) return [];
    const label = line.description ?? facts.label;
    return [{ price: priceOf(line, facts, recoverable), account, label }];
  });
}

/** The first line that is an asset of its own. */
export function boughtAsset(facts: Facts, rules: AssetRules): AmountLine | undefined {
  if (facts.kind !== "invoice" || facts.side !== "purchase") return undefined;
  // A deposit is paid on it, a credit note takes it back: neither is the asset itself.
  if (facts.variant === "advance" || facts.variant === "credit_note") return undefined;
  return facts.lines.find((line) => isAsset(line, rules));
}

/** Equipment that waits for its depreciation plan. */
export function assetQuestions(
  facts: Facts,
  rules: AssetRules,
  hasAsset: boolean,
  recoverable: Recoverable,
): Raised[] {
  const line = hasAsset ? undefined : boughtAsset(facts, rules);
  if (!line || facts.kind !== "invoice") return [];
  const price = priceOf(line, facts, recoverable);
  return [
    raise(
      "immobilisation_pending",
      `Cet achat de ${formatAmount(price)}${price === line.net ? " HT" : ""} est une immobilisation\u00a0: enregistrez-la pour l’amortir.`,
      {
        details: {
          context: {
            label: line.description ?? facts.label ?? null,
            account_code: rules.accounts.get(line.category ?? "") ?? null,
            acquisition_amount: toEuros(price),
            acquisition_date: facts.date ?? null,
          },
        },
        ...choices({ value: "expense", label: "Passer en charge" }),
      },
    ),
  ];
}
