import { keepsValue, writtenOffAccounts } from "../core/accounts";
import { type Reader, readOnce } from "../core/database";
import { loadLaw } from "../core/law";
import { type Day, todayIso } from "../records/days";
import { groupBy } from "../records/group";
import {
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  share,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import { aboutLine, isToldOf } from "./answers";
import { choices, type Raised, raise } from "./blocking";
import type { AmountLine, Answers, Facts, InvoiceFacts, Piece } from "./facts";

/** When a purchase is an asset and no charge. */
export interface AssetRules {
  /** Categories that are written off over years, with their account. */
  readonly accounts: ReadonlyMap<string, string>;
  /** Up to this net amount equipment that was bought on a day counts as a charge. */
  threshold(day: Day | undefined): Cents;
}

export async function loadAssetRules(tx: Reader): Promise<AssetRules> {
  const told = await tx.first<{ own: number | null }>(
    `SELECT (metadata->'fixed_asset_defaults'->>'capitalization_threshold')::numeric AS own
     FROM fiscal_settings`,
  );
  const law = await loadLaw(tx);
  return {
    accounts: await loadAccounts(tx),
    threshold: (day = todayIso()) => toCents(told?.own ?? law("small_equipment", day)),
  };
}

const loadAccounts = readOnce(async (tx) => {
  const categories = await tx.all<{ code: string; account_code: string }>(
    `SELECT code, account_code FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND account_code ~ $1`,
    [writtenOffAccounts],
  );
  return new Map(categories.map(({ code, account_code }) => [code, account_code]));
});

/**
 * What each line of equipment comes to, by its place: what is taken off on the same account comes off its lines.
 * Of "Four 5 000" and "Remise −500" the oven cost 4,500.
 */
function lessDiscounts(
  lines: readonly AmountLine[],
  { accounts }: AssetRules,
  amountOf: (line: AmountLine) => Cents,
): ReadonlyMap<number, Cents> {
  const parts = lines.flatMap(({ category, net }, place) => {
    const account = accounts.get(category ?? "");
    const line = lines[place];
    return account && line ? [{ place, account, isBought: net > 0, amount: amountOf(line) }] : [];
  });
  const left = new Map<number, Cents>();
  for (const alike of groupBy(parts, ({ account }) => account).values()) {
    const bought = alike.filter(({ isBought }) => isBought);
    const price = add(...bought.map(({ amount }) => amount));
    const discount = subtract(add(...alike.map(({ amount }) => amount)), price);
    let [reached, taken] = [noCents, noCents];
    for (const { place, amount } of bought) {
      reached = add(reached, amount);
      const soFar = share(discount, (100 * reached) / price);
      left.set(place, add(amount, subtract(soFar, taken)));
      taken = soFar;
    }
  }
  return left;
}

/**
 * Small equipment, and lines that someone decided to expense, become ordinary charges, unless an asset was recorded
 * from them. A credit note takes back a part of something, however small.
 */
export function withoutSmallAssets(
  facts: Facts,
  rules: AssetRules,
  isExpensed: (place: number) => boolean,
  isRecorded: (place: number) => boolean = () => false,
): Facts {
  if (facts.kind !== "invoice" || facts.side !== "purchase") return facts;
  const nets = lessDiscounts(facts.lines, rules, ({ net }) => net);
  const threshold = rules.threshold(facts.date);
  const isCharge = (place: number) =>
    !isRecorded(place) &&
    (isExpensed(place) ||
      (facts.variant !== "credit_note" && (nets.get(place) ?? noCents) <= threshold));
  const accountOf = ({ category }: AmountLine) => rules.accounts.get(category ?? "");
  const kept = new Set(
    facts.lines.flatMap((line, place) =>
      nets.has(place) && !isCharge(place) ? (accountOf(line) ?? []) : [],
    ),
  );
  const lines = facts.lines.map((line, place) => {
    const account = accountOf(line);
    const isTakenOff = !nets.has(place) && account !== undefined && kept.has(account);
    return account && !isTakenOff && isCharge(place)
      ? { ...line, category: expenseInstead(account) }
      : line;
  });
  return { ...facts, lines };
}

const smallEquipment = "petit_materiel";

function expenseInstead(account: string): string {
  return account.startsWith("20") ? "abonnement_logiciel" : smallEquipment;
}

/** Gives the part of the VAT on a category that comes back, in percent. */
type Recoverable = (facts: InvoiceFacts, category: string | undefined) => number;

export interface Equipment {
  /** Of its line on the bill, from 0. */
  readonly place: number;
  /** With the VAT that doesn't come back. */
  readonly price: Cents;
  readonly net: Cents;
  readonly account: string;
  readonly label: string | undefined;
}

/** What each line of equipment on a purchase cost, and where it belongs. */
export function equipmentOn(
  facts: Facts,
  rules: AssetRules,
  recoverable: Recoverable,
): Equipment[] {
  // A deposit is paid on it, a credit note takes it back: neither is the asset itself.
  if (facts.kind !== "invoice" || facts.side !== "purchase") return [];
  if (facts.variant === "advance" || facts.variant === "credit_note") return [];
  const { lines } = facts;
  const nets = lessDiscounts(lines, rules, ({ net }) => net);
  const prices = lessDiscounts(lines, rules, (line) =>
    add(line.net, line.vat, negate(share(line.vat, recoverable(facts, line.category)))),
  );
  return lines.flatMap(({ category, description }, place) => {
    const [net, price] = [nets.get(place), prices.get(place)];
    const account = rules.accounts.get(category ?? "");
    if (!account || net === undefined || price === undefined) return [];
    return [{ place, price, net, account, label: description ?? facts.label }];
  });
}

/**
 * What was filed as small equipment though one line of it costs more than that may: a machine by its price, unless it
 * is many small ones.
 */
export function dearSmallEquipment(
  { facts, recorded, answers }: Pick<Piece, "facts" | "recorded" | "answers">,
  rules: AssetRules,
): Cents {
  if (facts.kind !== "invoice") return noCents;
  const small = { ...rules, accounts: new Map([[smallEquipment, "6063"]]) };
  const isExpensed = expensedIn(answers);
  const most = rules.threshold(facts.date);
  const dear = equipmentOn(facts, small, () => 100).filter(
    ({ place, net }) => net > most && !recorded.includes(place) && !isExpensed(place),
  );
  return add(...dear.map(({ net }) => net));
}

/** Whether a purchase is one of equipment, at least in part. */
export const buysEquipment = (facts: Facts, rules: AssetRules): boolean =>
  equipmentOn(facts, rules, () => 100).length > 0;

/** Whether someone decided that a line is no equipment. */
export const expensedIn =
  ({ immobilisation_pending: told }: Answers) =>
  (place: number): boolean =>
    told?.answer === "expense" && isToldOf(told, place);

/** Equipment that waits for its depreciation plan, one line after the other. */
export function assetQuestions(
  { facts, recorded, answers }: Piece,
  rules: AssetRules,
  recoverable: Recoverable,
): Raised[] {
  const bought = equipmentOn(facts, rules, recoverable);
  const asset = bought.find(
    ({ place, account }) => !recorded.includes(place) && !keepsValue(account),
  );
  if (!asset || facts.kind !== "invoice") return [];
  const { place, price, net, account, label } = asset;
  const size = `${formatAmount(price)}${price === net ? " HT" : ""}`;
  const what = facts.lines.length > 1 && label ? `${size} («\u00a0${label}\u00a0»)` : size;
  const hasLand = facts.lines.some(({ category }) => category === "immo_terrain");
  const land =
    /^213(?!5)/.test(account) && !hasLand
      ? " Le terrain ne s’amortit pas\u00a0: s’il est compris, indiquez sa part comme valeur résiduelle."
      : "";
  const expensed = facts.lines.flatMap((_, one) => (expensedIn(answers)(one) ? one : []));
  return [
    raise(
      "immobilisation_pending",
      `Cet achat de ${what} est une immobilisation\u00a0: enregistrez-la pour l’amortir.${land}`,
      {
        about: [...expensed, place].map(aboutLine),
        details: {
          context: {
            label: label ?? null,
            account_code: account,
            acquisition_amount: toEuros(price),
            acquisition_date: facts.date ?? null,
          },
        },
        ...choices({ value: "expense", label: "Passer en charge" }),
      },
    ),
  ];
}
