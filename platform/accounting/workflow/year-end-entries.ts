/*
 * Compares a year's papers with its books and proposes the entries its closing still lacks. Each
 * builder reads the same `Year`, decides whether its case applies, and returns operations with a
 * French explanation and a draft entry, or an empty list. `yearEndEntries` joins these lists in a
 * fixed order. Nothing is stored or posted here, so the builders don't depend on each other's
 * results. `billedLate` stands apart: it returns sums and a sentence for its caller to build on,
 * not an operation.
 */
import { accounts } from "../core/accounts";
import { billedAfter, prepaidAfter } from "../manual-entries/prepaid-charges";
import {
  billedAheadEntry,
  firstMoneyEntry,
  interestEntry,
  type Part,
  prepaidEntry,
  stockEntry,
  toBeCounted,
} from "../manual-entries/proposed-entries";
import type { PeriodRecord } from "../periods/load";
import { type Day, daysBetween, formatDay } from "../records/days";
import { groupBy } from "../records/group";
import { add, type Cents, formatAmount, negate, share, subtract, toCents } from "../records/money";
import { compareStock, stockToCount } from "../records/stock";
import { LEAST_TAXED, type Operation, sizeOf, type Year } from "./closing-year";
import { companyIn, type Loan, type WorkFacts } from "./facts";
import { bankGaps } from "./odd-balances";

/** What belongs to another year than its papers say, or was there before them. */
export const yearEndEntries = (year: Year): Operation[] => [
  ...accruedInterest(year),
  ...ofNextYear(year),
  ...firstMoney(year),
  ...firstStock(year),
  ...lastStock(year),
];

/** The part of the next interest that belongs to the days before the year's end. */
function interestUntil(end: Day, { days, interest }: Loan): Cents | undefined {
  // Both searches rely on `days` being in ascending order: this one takes the latest due day up to
  // the end, the next one the earliest after it.
  const last = days.findLast((day) => day <= end);
  const next = days.find((day) => day > end);
  const due = next && interest[next];
  // Without a due day on both sides, or without a known interest for the next one, there is
  // nothing to divide. The loan is still named by the caller, but without an amount.
  if (!last || !due) return undefined;
  // `share` gets a percentage. With 26 days from the last due day to the end and 31 between the
  // two due days, it is 2600 / 31, about 83.87 percent of the next interest.
  return share(toCents(due), (100 * daysBetween(last, end)) / daysBetween(last, next));
}

function accruedInterest(year: Year): Operation[] {
  const { exercise, ended, facts, balances } = year;
  const { end_date } = exercise;
  // A loan counts when it has due days on both sides of the closing day. One that falls due on
  // that very day is left out, since no interest has run since then.
  const running = facts.loans.filter(
    ({ days }) =>
      days.some((day) => day > end_date) &&
      days.some((day) => day <= end_date) &&
      !days.includes(end_date),
  );
  // An account under 1688 that has moved and still holds a sum means that accrued interest was
  // booked, so the proposal goes away once it has been followed.
  if (
    !ended ||
    running.length === 0 ||
    balances.some(
      ({ account, amount, moved }) => account.startsWith("1688") && moved && amount !== 0,
    )
  ) {
    return [];
  }
  // Loans whose interest can't be computed stay in the list with an undefined `run`, so that the
  // summary still names them.
  const runs = running.map((loan) => ({ ...loan, run: interestUntil(end_date, loan) }));
  const names = runs.map(({ label, run }) =>
    run ? `${label} (${formatAmount(run)} d’intérêts)` : label,
  );
  // Drops only undefined runs; a run of zero still counts as known.
  const known = runs.flatMap(({ run }) => run ?? []);
  // The entry gets a sum only if every loan's interest is known. With two loans and one known
  // amount it gets null, rather than a partial total that would pass for the whole.
  return [
    {
      family: "closing_operations.post_icne",
      subject: "closing_operations.post_icne",
      title: "Comptabiliser les intérêts courus des emprunts",
      summary: `Emprunt en cours à la clôture\u00a0: ${names.join(", ")}.`,
      impact: "Les intérêts courus depuis la dernière échéance appartiennent à cet exercice.",
      dueDate: exercise.due_date,
      entry: interestEntry(end_date, known.length === runs.length ? add(...known) : null),
    },
  ];
}

/**
 * One row for charges (accounts in 6) and one for sales (accounts in 7). They share a family, but
 * each has its own subject, which tells the two operations apart.
 */
const billedAhead = [
  {
    accounts: /^6/,
    subject: "closing_operations.post_prepaid",
    title: "Reporter les charges payées d’avance",
    told: "Payé",
    kind: "une charge",
    entryOf: prepaidEntry,
  },
  {
    accounts: /^7/,
    subject: "closing_operations.post_prepaid:sold",
    title: "Reporter les ventes facturées d’avance",
    told: "Facturé",
    kind: "un produit",
    entryOf: billedAheadEntry,
  },
] as const;

/**
 * Merges the parts of several bills into one per account: 30000 and 12000 cents on the same
 * account become a single part of 42000.
 */
const byAccount = (bills: readonly { readonly parts: readonly Part[] }[]): readonly Part[] =>
  [
    ...groupBy(
      bills.flatMap(({ parts }) => parts),
      ({ account }) => account,
    ),
  ].map(([account, alike]) => ({ account, amount: add(...alike.map(({ amount }) => amount)) }));

/** January's bills for December, which no entry has set aside yet: the sums that each account lacks, and their names. */
export function billedLate(
  { id, end_date }: Pick<PeriodRecord, "id" | "end_date">,
  { timedBills }: Pick<WorkFacts, "timedBills">,
) {
  // Only late bills attached to this exercise count. The threshold is held against the absolute
  // amount, because charges and sales have opposite signs.
  const bills = timedBills.flatMap((bill) => {
    const own = bill.is_late && bill.exercise_id === id ? billedAfter(end_date, bill) : undefined;
    return own && Math.abs(own.amount) >= LEAST_TAXED ? { name: bill.name, ...own } : [];
  });
  const names = bills.map(({ name, amount }) => `${sizeOf(amount)} (${name})`);
  // The text begins with a space so that it can follow another sentence, and is empty when there
  // are no bills.
  return {
    parts: byAccount(bills),
    text:
      bills.length > 0
        ? ` Des factures datées d’après l’exercice le concernent\u00a0: ${names.join(", ")}.`
        : "",
  };
}

/** Insurance, subscriptions and maintenance that were billed for months of the next year, to the company or by it. */
function ofNextYear({ exercise, facts }: Year): Operation[] {
  const { id, end_date, due_date } = exercise;
  // Takes the bills that `billedLate` passes over, so none is counted by both. The spread order
  // matters: `amount` must be the part for the next year, not a value of the bill.
  const ahead = facts.timedBills.flatMap((bill) => {
    const prepaid =
      !bill.is_late && bill.exercise_id === id ? prepaidAfter(end_date, bill) : undefined;
    return prepaid && Math.abs(prepaid.amount) >= LEAST_TAXED ? { ...bill, ...prepaid } : [];
  });
  return billedAhead.flatMap(({ accounts, subject, title, told, kind, entryOf }) => {
    // A bill belongs to a row only if all its parts are on accounts of that class.
    const bills = ahead.filter(({ parts }) => parts.every(({ account }) => accounts.test(account)));
    if (bills.length === 0) return [];
    const each = bills.map(({ name, amount, until }) => {
      // Sales come with a negative amount here and are turned round, so that the user reads a
      // positive sum.
      const size = formatAmount(kind === "une charge" ? amount : negate(amount));
      return `${size} (${name}, jusqu’au ${formatDay(until)})`;
    });
    return [
      {
        family: "closing_operations.post_prepaid",
        subject,
        title,
        summary: `${told} pour l’exercice suivant\u00a0: ${each.join(", ")}.`,
        impact: `Cette part est ${kind} de l’exercice suivant, et non de celui-ci.${kind === "un produit" && facts.soldAtTill.includes(id) ? " Ajoutez-y les abonnements et forfaits vendus à la caisse\u00a0: ses clôtures n’en disent pas la durée." : ""}`,
        dueDate: due_date,
        entry: entryOf(end_date, byAccount(bills)),
      },
    ];
  });
}

/**
 * A micro business has no balances to take over, but the year after it may have a balance sheet, which begins with
 * the money of this one.
 */
export function firstMoney({ exercise, ended, facts }: Year): Operation[] {
  // An exercise without a company gives an undefined regime, which fails the MICRO test below and
  // ends in an empty list.
  const { legal_form, regime } = companyIn(exercise, facts) ?? {};
  const [gap] = bankGaps(exercise, facts);
  if (!ended || !gap || regime?.annual_return !== "MICRO") return [];
  // An entry by hand names no bank account, so that there may be but one.
  if (facts.opening.there || facts.accounts.length > 1) return [];
  const { day, told, booked } = gap;
  // What the books lack: with 1500 at the bank and 1200 in the books, 300 is missing. The result
  // is negative when the books hold more than the bank.
  const missing = subtract(toCents(told), toCents(booked));
  const bank = { account: accounts.bank, amount: missing };
  return [
    {
      family: "closing_operations.post_first_money",
      subject: "closing_operations.post_first_money",
      title: "Reprendre le solde de la banque",
      summary: `La banque indique ${formatAmount(toCents(told))} au ${formatDay(day)}, les comptes ${formatAmount(toCents(booked))}\u00a0: ${sizeOf(missing)} s’y trouvaient-ils déjà avant votre premier relevé\u00a0?`,
      impact: "L’exercice suivant commence avec ce que les comptes disent de la banque.",
      dueDate: exercise.due_date,
      entry: firstMoneyEntry(day, [bank], legal_form === "Entrepreneur individuel"),
    },
  ];
}

/** Books that begin with goods on the shelves would count their whole price as profit. */
function firstStock({ exercise, facts }: Year): Operation[] {
  // Without a `first` there is nothing to ask. The year need not have ended, unlike for interest
  // and the first bank balance.
  const { first } = facts.stock.find(({ exercise_id }) => exercise_id === exercise.id) ?? {};
  if (!first) return [];
  const { start_date, due_date } = exercise;
  return [
    {
      family: "closing_operations.post_stock",
      subject: "closing_operations.post_stock:first",
      title: "Saisir le stock du premier jour",
      summary: `Le stock que vous aviez déjà le ${formatDay(start_date)} manque dans les comptes\u00a0: indiquez sa valeur, ou 0 s’il n’y en avait pas.`,
      impact: "Sans lui, sa vente compte en entier comme bénéfice, et vous payez trop d’impôt.",
      dueDate: due_date,
      entry: stockEntry("stock_depart", start_date, toBeCounted(stockToCount(first))),
    },
  ];
}

/** What is left on the last day is no charge of the year. Asked again when the books hold something else since. */
function lastStock({ exercise, facts }: Year): Operation[] {
  const { held, counted } =
    facts.stock.find(({ exercise_id }) => exercise_id === exercise.id) ?? {};
  const { end_date, due_date } = exercise;
  const left = stockToCount(held ?? []);
  // With no count yet, this compares against an empty list, and the result has no effect on what
  // is returned: `wrong` matters only once `counted` is there.
  const wrong = compareStock(counted ?? [], held ?? []).filter(
    ({ difference }) => difference !== 0,
  );
  // After a count, the question returns only if some line differs from the books. Before one, it
  // is asked only if there is stock to count.
  if (counted ? wrong.length === 0 : left.length === 0) return [];
  const day = formatDay(end_date);
  // The counted value is rebuilt from the books: 500.00 booked with a difference of -80.00 reads
  // as 420.00 counted.
  const told = wrong.map(
    ({ name, amount, difference }) =>
      `${name}\u00a0: ${formatAmount(add(toCents(amount), difference))} comptés le ${day}, ${formatAmount(toCents(amount))} dans les comptes.`,
  );
  return [
    {
      family: "closing_operations.post_stock",
      subject: "closing_operations.post_stock",
      title: counted ? "Corriger le stock" : "Saisir le stock compté",
      summary: counted
        ? told.join(" ")
        : `Indiquez la valeur de ce qui restait en stock le ${day}, ou 0 s’il ne restait rien. Ce qui était payé et encore en route en fait partie\u00a0; le transport et les droits de douane comptent dans sa valeur.`,
      impact:
        "Ce qui n’est pas encore vendu n’est pas encore une charge\u00a0: le bénéfice et l’impôt en dépendent.",
      dueDate: due_date,
      entry: stockEntry("variation_stock", end_date, counted ?? toBeCounted(left)),
    },
  ];
}
