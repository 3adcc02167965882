import { keepsValue, writtenOffAccounts } from "../core/accounts";
import { isUntoldDeposit, untoldDepositsMean } from "../declarations/untold-deposits";
import { writeOffAccount } from "../entries/asset-exits";
import { otherTaxes } from "../entries/rules/tax-notice";
import { undecidedDividends } from "../manual-entries/proposed-entries";
import type { PeriodRecord } from "../periods/load";
import { type Day, formatDay, later } from "../records/days";
import { holds } from "../records/exercise";
import { groupBy } from "../records/group";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  toCents,
  total,
} from "../records/money";
import type { IssueExample } from "../records/workflow-actions";
import { type AccountBalance, companyIn, type WorkFacts } from "./facts";

/** Owed to staff, funds and State: a debit balance means that a payment came without its payslip or notice. */
const paidAhead: readonly (readonly [accounts: RegExp, piece: string])[] = [
  [/^(42[15]|4421)/, "bulletin de paie"],
  [/^(43[17]|447)/, "avis ni appel de cotisations"],
];

/** Paid to the company or by it, and given back: the other sign means that the other category was meant. */
const givenBack: readonly (readonly [accounts: RegExp, side: 1 | -1, meant: string])[] = [
  [/^275/, -1, "reçus d’un locataire ou d’un client, ils vont au compte 165"],
  [/^165/, 1, "versés par la société, ils vont au compte 275"],
  [/^274/, -1, "un prêt que la société a reçu va au compte 164"],
  [
    /^164/,
    1,
    "un prêt d’avant ces comptes manque aux soldes de départ\u00a0; si la banque a payé l’achat au vendeur, passez le prêt du compte 404 au compte 164, avec cet achat en «\u00a0Facture soldée\u00a0»",
  ],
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
  // Both are steps of their own.
  const unfollowed = new Set(
    [
      ...unfollowedEquipment(exercise, balances, facts),
      ...unbookedEquipment(exercise, balances, facts),
    ].map(({ account }) => account),
  );
  // What was sold leaves the books with the depreciation: until then 757 shows its price alone.
  const leavesLater = facts.matters.some(
    ({ kind, id }) => kind === "equipment" && id === exercise.id,
  );
  const isShared = balances.some(({ account, moved }) => account.startsWith("139") && moved);
  const isStaffed = balances.some(({ account, moved }) => account.startsWith("641") && moved);
  const taken = takenByPartners(exercise, balances, facts);
  // Those that former profits bear are a step of their own.
  const areBorne = undecidedDividends(balances) > 0;
  return balances.flatMap((balance) => {
    const { account, name } = balance;
    if (leavesLater && /^(757|775)/.test(account)) return [];
    if (areBorne && account.startsWith("457")) return [];
    const odd =
      (isShared ? undefined : unsharedGrant(balance)) ??
      owedByPartners(balance, taken) ??
      countedWithWages(balance, balances, facts) ??
      ofOtherForm(balance, companyIn(exercise, facts)?.legal_form) ??
      (isStaffed ? undefined : keptTips(balance)) ??
      whatIsOdd(balance, nothingLeft) ??
      (unfollowed.has(account) ? undefined : registerGap(balance, exercise, facts));
    return odd ? accountExample({ account, name }, odd, exercise) : [];
  });
}

/** What partners took beyond what is theirs: a profit that is taxed as their income is, before it is shared out. */
function takenByPartners(
  exercise: PeriodRecord,
  balances: readonly AccountBalance[],
  facts: WorkFacts,
): Cents {
  const isTheirs = companyIn(exercise, facts)?.regime?.corporate_tax === false;
  const sumOf = (accounts: RegExp, least = -Infinity) =>
    total(
      balances.flatMap(({ account, amount }) =>
        accounts.test(account) && amount > least ? amount : [],
      ),
    );
  const result = isTheirs ? sumOf(/^(12|[67])/) : noCents;
  return result < 0 ? add(sumOf(/^455/, 0), result) : sumOf(/^455/, 0);
}

function owedByPartners({ account, amount }: AccountBalance, taken: Cents): string | undefined {
  if (!account.startsWith("455") || amount <= 0) return undefined;
  const owed = Math.min(toCents(amount), taken);
  return owed > 0
    ? `les associés doivent ${formatAmount(owed as Cents)} à la société, et les rendent par un virement`
    : undefined;
}

/** Payslips count it too, and 431 goes on owing what the bank has paid. */
function countedWithWages(
  { account, exercise_id }: AccountBalance,
  balances: readonly AccountBalance[],
  { contributionsAsTaxes }: WorkFacts,
): string | undefined {
  if (!sameAccount(account, otherTaxes)) return undefined;
  const twice = total(
    contributionsAsTaxes.flatMap((one) => (one.exercise_id === exercise_id ? one.amount : [])),
  );
  const owed = total(balances.flatMap((one) => (/^431/.test(one.account) ? -one.amount : [])));
  return twice > 0 && owed >= twice
    ? `${formatAmount(twice)} de cotisations que les bulletins de paie comptent déjà\u00a0: contrepassez leurs avis, puis comptabilisez-les à nouveau`
    : undefined;
}

/** What the owner paid before the company's legal form was put right. */
function ofOtherForm(
  { account, amount }: AccountBalance,
  form: string | null | undefined,
): string | undefined {
  if (!form || amount === 0) return undefined;
  const [other, own] = form === "Entrepreneur individuel" ? ["455", "108"] : ["108", "455"];
  return account.startsWith(other)
    ? `solde de ${formatAmount(total([amount]))}, à passer au compte ${own} d’après la forme juridique`
    : undefined;
}

/** An account, what is wrong with it, and the way to its lines. */
export const accountExample = (
  { account, name }: Pick<AccountBalance, "account" | "name">,
  odd: string,
  exercise: PeriodRecord,
): IssueExample => ({
  text: `Compte ${account} : ${odd}${name ? ` (${name})` : ""}`,
  view_name: "grand-livre",
  filters: { account_code: account, period_id: exercise.id },
});

/** A grant for equipment becomes income year by year, as that is written off. */
const unsharedGrant = ({ account, amount }: AccountBalance) =>
  account.startsWith("131") && amount < 0
    ? `la part de l’exercice (${formatAmount(total([-amount]))} reçus) n’est pas encore en produit`
    : undefined;

/** A driver's tips are read as those of staff, which he may not have. */
const keptTips = ({ account, amount }: AccountBalance) =>
  account.startsWith("421") && amount < 0
    ? `${formatAmount(total([-amount]))} dus au personnel, sans bulletin de paie\u00a0: des pourboires que le dirigeant garde sont des ventes`
    : undefined;

/** What one account alone tells; `nothingLeft` when no equipment left the books in the year. */
function whatIsOdd(
  { account, amount, moved, nameless, taken_off_later }: AccountBalance,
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
  if (account.startsWith("457") && amount > 0) {
    return `${size} de dividendes payés sans la décision qui les distribue`;
  }
  if (account.startsWith("424") && amount > 0) {
    return `${size} de participation payés sans l’écriture qui en fait une charge`;
  }
  // Its final invoice takes a deposit off: until then it is no turnover.
  const kept = total([-amount, -(taken_off_later ?? 0)]);
  if (account.startsWith("4191") && kept > 0) {
    return `${formatAmount(kept)} d’acomptes de clients, qu’aucune facture finale ne déduit`;
  }
  // Progress invoices take off what former ones billed, and these may count by themselves.
  if (isUntoldDeposit(account, amount)) return `${size} d’acomptes déduits, ${untoldDepositsMean}`;
  const meant = givenBack.find(
    ([accounts, side]) => accounts.test(account) && amount * side > 0,
  )?.[2];
  if (meant) return `${size} rendus de trop\u00a0: ${meant}`;
  // Tips and a factor's advances stand there too, so that it only asks.
  if (account.startsWith("467") && amount !== 0) {
    return amount > 0
      ? `${size} avancés et pas rendus\u00a0: une dépense à refacturer à un client\u00a0?`
      : `${formatAmount(total([-amount]))} reçus et pas reversés\u00a0: si un client a remboursé un achat, celui-ci va en «\u00a0Débours client\u00a0»`;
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

/** What an account of equipment holds beyond the register, which makes it lose value. */
function beyondRegister(
  { account, amount }: AccountBalance,
  { end_date }: PeriodRecord,
  { assets }: WorkFacts,
): Cents {
  const recorded = assets.filter(
    ({ bought, gone, ...asset }) =>
      sameAccount(asset.account, account) && bought <= end_date && !(gone && gone <= end_date),
  );
  // What was taken over may stand beside what was bought since.
  return total([amount, ...recorded.map((asset) => -asset.amount)]);
}

/** In cents: what rounding leaves is no equipment. */
const LEAST_GAP = 100;

/** Both have to hold the same. */
function registerGap(
  balance: AccountBalance,
  exercise: PeriodRecord,
  facts: WorkFacts,
): string | undefined {
  if (!losesValue.test(balance.account)) return undefined;
  const others = beyondRegister(balance, exercise, facts);
  if (others >= LEAST_GAP && !keepsValue(balance.account))
    return `${formatAmount(others)} d’équipement sans amortissement suivi`;
  // Sent back with a credit note, or never booked: it would go on losing value that the books don't have.
  if (others <= -LEAST_GAP) {
    return `le registre des immobilisations le dépasse de ${formatAmount(abs(others))}`;
  }
  return undefined;
}

/** Recorded without a paper, and in no account: mostly what the owner had before. */
export const unbookedEquipment = (
  exercise: PeriodRecord,
  balances: readonly AccountBalance[],
  facts: WorkFacts,
): { readonly account: string; readonly amount: Cents; readonly since: Day }[] =>
  balances.flatMap((balance) => {
    const missing = negate(beyondRegister(balance, exercise, facts));
    const untold = facts.assets.filter(
      ({ paperless, account, bought, gone }) =>
        paperless && !gone && bought <= exercise.end_date && sameAccount(account, balance.account),
    );
    const amount = Math.min(missing, total(untold.map((asset) => asset.amount))) as Cents;
    const since = untold.map(({ bought }) => bought).reduce(later, exercise.start_date);
    return amount >= LEAST_GAP ? { account: balance.account, amount, since } : [];
  });

interface UnfollowedEquipment extends Pick<AccountBalance, "account" | "name"> {
  readonly price: Cents;
  /** None where other equipment has a part in it. */
  readonly lost: Cents | undefined;
}

/** Equipment, mostly of former books, that would lose nothing this year since nobody recorded it. */
export function unfollowedEquipment(
  exercise: PeriodRecord,
  balances: readonly AccountBalance[],
  facts: WorkFacts,
): UnfollowedEquipment[] {
  const beyond = balances.flatMap((balance) => {
    const { account, name } = balance;
    if (!losesValue.test(account) || keepsValue(account)) return [];
    const price = beyondRegister(balance, exercise, facts);
    return price >= LEAST_GAP ? { account, name, price } : [];
  });
  // Many books keep one account (2818) for what all of 218 lost, others one for each (28184).
  const keptBy = (account: string) => {
    const own = writeOffAccount(account);
    return balances.some((one) => one.account.startsWith(own)) ? account : account.slice(0, 3);
  };
  return [...groupBy(beyond, ({ account }) => keptBy(account))].flatMap(([family, alike]) => {
    const written = balances.filter(({ account }) => account.startsWith(writeOffAccount(family)));
    const lost = negate(total(written.map(({ amount }) => amount)));
    if (lost >= add(...alike.map(({ price }) => price))) return [];
    const isOwn = alike.length === 1 && !written.some(({ moved }) => moved);
    return alike.map((one) => ({ ...one, lost: isOwn ? lost : undefined }));
  });
}

/** Accounts of which the bank tells another balance than the books. */
export function bankGaps(exercise: PeriodRecord, facts: WorkFacts): WorkFacts["bankGaps"] {
  const span = { start: exercise.start_date, end: exercise.end_date };
  // Until then the books lack what the bank tells.
  const isBooked = !facts.matters.some(
    ({ kind, blocking, first_day }) =>
      kind === "movement" && blocking && first_day && holds(span, first_day),
  );
  return isBooked ? facts.bankGaps.filter(({ exercise_id }) => exercise_id === exercise.id) : [];
}

export const gapExample = ({
  label,
  day,
  told,
  booked,
}: WorkFacts["bankGaps"][number]): IssueExample => ({
  text: `${label}\u00a0: la banque indique ${formatAmount(total([told]))} au ${formatDay(day)}, les comptes ${formatAmount(total([booked]))}`,
  view_name: "rapprochement",
});
