import { writtenOffAccounts } from "../core/accounts";
import type { PeriodRecord } from "../periods/load";
import { formatDay } from "../records/days";
import { holds } from "../records/exercise";
import { abs, formatAmount, total } from "../records/money";
import type { IssueExample } from "../records/workflow-actions";
import type { AccountBalance, WorkFacts } from "./facts";

/** Owed to staff, funds and State: a debit balance means that a payment came without its payslip or notice. */
const paidAhead: readonly (readonly [accounts: RegExp, piece: string])[] = [
  [/^(42[15]|4421)/, "bulletin de paie"],
  [/^(43[17]|447)/, "avis ni appel de cotisations"],
];

const losesValue = new RegExp(writtenOffAccounts);

/** Other programs fill their accounts up with zeros. */
const sameAccount = (one: string, other: string) =>
  one.replace(/0+$/, "") === other.replace(/0+$/, "");

/** Accounts that hold what no closed year should leave in them. */
export function oddBalances(
  exercise: PeriodRecord,
  balances: readonly AccountBalance[],
  facts: WorkFacts,
): IssueExample[] {
  const span = { start: exercise.start_date, end: exercise.end_date };
  // What was sold left the books at the price that it still had, which may be none.
  const nothingLeft = !(
    balances.some(({ account, amount }) => /^(657|675)/.test(account) && amount !== 0) ||
    facts.assets.some(({ gone }) => gone && holds(span, gone))
  );
  return balances.flatMap((balance) => {
    const { account, name } = balance;
    const odd = whatIsOdd(balance, nothingLeft) ?? registerGap(balance, exercise, facts);
    if (!odd) return [];
    return {
      text: `Compte ${account} : ${odd}${name ? ` (${name})` : ""}`,
      view_name: "grand-livre",
      filters: { account_code: account, period_id: exercise.id },
    };
  });
}

/** What one account alone tells; `nothingLeft` when no equipment left the books in the year. */
function whatIsOdd(
  { account, amount, moved, nameless }: AccountBalance,
  nothingLeft: boolean,
): string | undefined {
  const size = formatAmount(total([amount]));
  // An instalment that is still owed belongs on 44551, where its payment will go.
  if (account.startsWith("44581") && amount < 0) {
    return `${formatAmount(total([-amount]))} d’acompte de TVA à passer au compte 44551`;
  }
  // Sold equipment (757, 775): a credit note took the sale back, and the machine still counts as gone.
  if (/^(757|775)/.test(account) && amount === 0 && moved && !nothingLeft) {
    return "vente annulée, mais l’équipement vendu reste sorti des comptes";
  }
  if (account.startsWith("455") && amount > 0) {
    return `les associés doivent ${size} à la société, et les rendent par un virement`;
  }
  const isOdd =
    (/^(47[128]|58)/.test(account) && amount !== 0) ||
    // Capital that partners paid in stands on 4561 too: "Passer les apports au capital" proposes its entry.
    (account.startsWith("4561") && amount > 0) ||
    (/^53/.test(account) && amount < 0) ||
    (/^(757|775)/.test(account) && amount < 0 && nothingLeft);
  if (isOdd) return `solde de ${size}`;
  const missing = paidAhead.find(([accounts]) => accounts.test(account))?.[1];
  if (missing && amount > 0) return `${size} payés sans ${missing}`;
  // A sum without third party, beside others that have one, shows on both sides of the balance sheet.
  if (/^(4[01]|425)/.test(account) && nameless !== 0 && nameless !== amount) {
    return `${formatAmount(total([nameless]))} sans tiers`;
  }
  return undefined;
}

/** The register of equipment makes its account lose value: both have to hold the same. */
function registerGap(
  { account, amount }: AccountBalance,
  { end_date }: PeriodRecord,
  { assets }: WorkFacts,
): string | undefined {
  if (!losesValue.test(account)) return undefined;
  const recorded = assets.filter(
    ({ bought, gone, ...asset }) =>
      sameAccount(asset.account, account) && bought <= end_date && !(gone && gone <= end_date),
  );
  // What was taken over may stand beside what was bought since.
  const others = total([amount, ...recorded.map((asset) => -asset.amount)]);
  if (others >= 100) return `${formatAmount(others)} d’équipement sans amortissement suivi`;
  // Sent back with a credit note, or never booked: it would go on losing value that the books don't have.
  if (others <= -100) {
    return `le registre des immobilisations le dépasse de ${formatAmount(abs(others))}`;
  }
  return undefined;
}

/** Accounts of which the bank tells another balance than the books. */
export function bankGaps(exercise: PeriodRecord, facts: WorkFacts): IssueExample[] {
  const span = { start: exercise.start_date, end: exercise.end_date };
  // Until then the books lack what the bank tells.
  const isBooked = !facts.matters.some(
    ({ kind, blocking, first_day }) =>
      kind === "movement" && blocking && first_day && holds(span, first_day),
  );
  return (isBooked ? facts.bankGaps : [])
    .filter(({ exercise_id }) => exercise_id === exercise.id)
    .map(({ label, day, told, booked }) => ({
      text: `${label} : la banque indique ${formatAmount(total([told]))} au ${formatDay(day)}, les comptes ${formatAmount(total([booked]))}`,
      view_name: "rapprochement" as const,
    }));
}
