import { prepaidAfter } from "../manual-entries/prepaid-charges";
import {
  allocationEntry,
  capitalEntry,
  firstMoneyEntry,
  interestEntry,
  legalReserve,
  paidAfterAllEntry,
  prepaidEntry,
  reversalEntry,
  stockEntry,
  toBeCounted,
  vatEntry,
} from "../manual-entries/proposed-entries";
import type { PeriodRecord } from "../periods/load";
import { equipmentText } from "../periods/missing-work";
import { allowsClosing } from "../periods/status";
import { isBefore, type YearEndStep } from "../periods/year-end";
import { ownersOf } from "../records/company";
import { addMonths, type Day, daysBetween, formatDay } from "../records/days";
import { isFormality } from "../records/declarations";
import { holds } from "../records/exercise";
import { groupBy } from "../records/group";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  share,
  subtract,
  toCents,
  toEuros,
  total,
} from "../records/money";
import { compareStock, stockToCount } from "../records/stock";
import type { WorkflowIssue } from "../records/workflow-actions";
import type { Draft } from "./draft";
import {
  type AccountBalance,
  companyIn,
  type Loan,
  type PeriodWork,
  type WorkFacts,
} from "./facts";
import {
  accountExample,
  bankGaps,
  gapExample,
  oddBalances,
  unfollowedEquipment,
} from "./odd-balances";

/** An exercise as its closing looks at it. */
interface Year {
  readonly exercise: PeriodRecord;
  readonly ended: boolean;
  readonly facts: WorkFacts;
  /** Euros by account: debits less credits. */
  readonly balances: readonly AccountBalance[];
  /** Kinds of entries written by hand in it. */
  readonly written: ReadonlySet<string>;
}

/** What an exercise lacks before its return and its closing. */
export function closingActions({ period }: PeriodWork, facts: WorkFacts): Draft[] {
  if (period.type !== "EXERCICE" || period.stage === "closed") return [];
  const within = (day: Day) => holds({ start: period.start_date, end: period.end_date }, day);
  const year: Year = {
    exercise: period,
    ended: period.end_date < facts.today,
    facts,
    balances: facts.balances.filter(({ exercise_id }) => exercise_id === period.id),
    written: new Set(facts.manualEntries.flatMap(({ kind, date }) => (within(date) ? kind : []))),
  };
  const operations = [
    ...equipment(year),
    ...depreciation(year),
    ...accruedInterest(year),
    ...prepaidCharges(year),
    ...firstMoney(year),
    ...firstStock(year),
    ...lastStock(year),
    ...vatSettlement(year),
    ...accountsToCheck(year),
    ...paidAfterAll(year),
    ...reversals(year),
    ...corporateTax(year),
  ];
  return [...capital(year), ...allocation(year), ...operations, ...closing(year)].map((draft) => ({
    stage: "closing",
    period,
    ...draft,
  }));
}

/** Where an action stands in the order of a year's end; none for what nothing there waits for. */
function stepOf({ family, form, blocking }: Draft): YearEndStep | undefined {
  // Some of it may rightly stay for another year.
  if (family === "closing_operations.post_reversals") return undefined;
  if (/^closing_operations\.(post_|compute_tva)/.test(family)) return "adjustments";
  if (family === "closing_operations.compute_tax") return "tax";
  if (family === "closing_operations.generate_closing") return "closing";
  // They don't change the accounts, and some need closed ones.
  if (isFormality(form ?? "")) return undefined;
  // The former result moves within the equity: no return waits for that.
  if (/^(declaration\.|closing_operations\.)/.test(family)) return "returns";
  return blocking ? "books" : undefined;
}

/** Whether a year's step waits for another action. */
export function comesBefore(other: Draft, step: YearEndStep, exercise: PeriodRecord): boolean {
  const own = stepOf(other);
  return own !== undefined && isBefore(own, step) && sameYear(exercise, other);
}

type Operation = Omit<Draft, "stage" | "period">;

const sum = ({ balances }: Year, accounts: RegExp) =>
  total(balances.flatMap(({ account, amount }) => (accounts.test(account) ? amount : [])));

const sizeOf = (amount: Cents) => formatAmount(abs(amount));

const sameYear = (exercise: PeriodRecord, { period }: Draft) =>
  period !== undefined &&
  holds({ start: exercise.start_date, end: exercise.end_date }, period.end_date);

const EQUIPMENT = "closing.review_checks:equipment";

/** Former books bring what it cost; only its record tells what it loses from year to year. */
function equipment({ exercise, ended, facts, balances }: Year): Operation[] {
  const unfollowed = ended ? unfollowedEquipment(exercise, balances, facts) : [];
  const [first] = unfollowed;
  if (!first) return [];
  const examples = unfollowed.map((one) => {
    const lost = one.lost ? `, dont ${formatAmount(one.lost)} déjà amortis` : "";
    return accountExample(one, `${formatAmount(one.price)} d’équipement${lost}`, exercise);
  });
  return [
    {
      family: "closing.review_checks",
      subject: EQUIPMENT,
      title: "Enregistrer les équipements à amortir",
      summary: `${formatAmount(add(...unfollowed.map(({ price }) => price)))} d’équipement sont dans les comptes, mais pas encore au registre des immobilisations.`,
      impact:
        "Leur date d’achat et leur durée d’usage donnent l’amortissement de l’exercice, qui réduit le bénéfice et l’impôt.",
      dueDate: exercise.due_date,
      blocking: true,
      asset: {
        label: first.name ?? "",
        account_code: first.account,
        acquisition_amount: toEuros(first.price),
      },
      issues: () => [{ code: "account_to_check", entity_ids: [], examples }],
    },
  ];
}

function depreciation({ exercise, facts }: Year): Operation[] {
  const unbooked = facts.matters.find(({ kind, id }) => kind === "equipment" && id === exercise.id);
  if (!unbooked) return [];
  return [
    {
      family: "closing_operations.post_amort",
      subject: "closing_operations.post_amort",
      title: "Comptabiliser les amortissements",
      summary: equipmentText(unbooked),
      impact:
        "Ils répartissent le prix des équipements sur leur durée d’usage, et réduisent le bénéfice.",
      dueDate: exercise.due_date,
      blocking: true,
      matters: [unbooked],
      waitsFor: ({ subject, period }) => subject === EQUIPMENT && period === exercise,
    },
  ];
}

/** The part of the next interest that belongs to the days before the year's end. */
function interestUntil(end: Day, { days, interest }: Loan): Cents | undefined {
  const last = days.findLast((day) => day <= end);
  const next = days.find((day) => day > end);
  const due = next && interest[next];
  if (!last || !due) return undefined;
  return share(toCents(due), (100 * daysBetween(last, end)) / daysBetween(last, next));
}

function accruedInterest(year: Year): Operation[] {
  const { exercise, ended, facts, balances } = year;
  const { end_date } = exercise;
  const running = facts.loans.filter(
    ({ days }) =>
      days.some((day) => day > end_date) &&
      days.some((day) => day <= end_date) &&
      !days.includes(end_date),
  );
  if (
    !ended ||
    running.length === 0 ||
    balances.some(
      ({ account, amount, moved }) => account.startsWith("1688") && moved && amount !== 0,
    )
  ) {
    return [];
  }
  const runs = running.map((loan) => ({ ...loan, run: interestUntil(end_date, loan) }));
  const names = runs.map(({ label, run }) =>
    run ? `${label} (${formatAmount(run)} d’intérêts)` : label,
  );
  const known = runs.flatMap(({ run }) => run ?? []);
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

/** Insurance and subscriptions that were paid for months of the next year. */
function prepaidCharges({ exercise, facts }: Year): Operation[] {
  const { id, end_date, due_date } = exercise;
  const paid = facts.timedBills.flatMap((bill) => {
    const prepaid = bill.exercise_id === id ? prepaidAfter(end_date, bill) : undefined;
    return prepaid && Math.abs(prepaid.amount) >= LEAST_TAXED ? { ...bill, ...prepaid } : [];
  });
  if (paid.length === 0) return [];
  const byAccount = groupBy(
    paid.flatMap(({ parts }) => parts),
    ({ account }) => account,
  );
  const parts = [...byAccount].map(([account, alike]) => ({
    account,
    amount: add(...alike.map(({ amount }) => amount)),
  }));
  const told = paid.map(
    ({ name, amount, until }) => `${formatAmount(amount)} (${name}, jusqu’au ${formatDay(until)})`,
  );
  return [
    {
      family: "closing_operations.post_prepaid",
      subject: "closing_operations.post_prepaid",
      title: "Reporter les charges payées d’avance",
      summary: `Payé pour l’exercice suivant\u00a0: ${told.join(", ")}.`,
      impact: "Cette part est une charge de l’exercice suivant, et non de celui-ci.",
      dueDate: due_date,
      entry: prepaidEntry(end_date, parts),
    },
  ];
}

/**
 * A micro business has no balances to take over, but the year after it may have a balance sheet, which begins with
 * the money of this one.
 */
function firstMoney({ exercise, ended, facts }: Year): Operation[] {
  const { legal_form, regime } = companyIn(exercise, facts) ?? {};
  const [gap] = bankGaps(exercise, facts);
  if (!ended || !gap || regime?.annual_return !== "MICRO") return [];
  // An entry by hand names no bank account, so that there may be but one.
  if (facts.opening.there || facts.accounts.length > 1) return [];
  const { day, told, booked } = gap;
  const missing = subtract(toCents(told), toCents(booked));
  return [
    {
      family: "closing_operations.post_first_money",
      subject: "closing_operations.post_first_money",
      title: "Reprendre le solde de la banque",
      summary: `La banque indique ${formatAmount(toCents(told))} au ${formatDay(day)}, les comptes ${formatAmount(toCents(booked))}\u00a0: ${sizeOf(missing)} s’y trouvaient-ils déjà avant votre premier relevé\u00a0?`,
      impact: "L’exercice suivant commence avec ce que les comptes disent de la banque.",
      dueDate: exercise.due_date,
      entry: firstMoneyEntry(day, missing, legal_form === "Entrepreneur individuel"),
    },
  ];
}

/** Books that begin with goods on the shelves would count their whole price as profit. */
function firstStock({ exercise, facts }: Year): Operation[] {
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
  const wrong = compareStock(counted ?? [], held ?? []).filter(
    ({ difference }) => difference !== 0,
  );
  if (counted ? wrong.length === 0 : left.length === 0) return [];
  const day = formatDay(end_date);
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
        : `Indiquez la valeur de ce qui restait en stock le ${day}, ou 0 s’il ne restait rien.`,
      impact:
        "Ce qui n’est pas encore vendu n’est pas encore une charge\u00a0: le bénéfice et l’impôt en dépendent.",
      dueDate: due_date,
      entry: stockEntry("variation_stock", end_date, counted ?? toBeCounted(left)),
    },
  ];
}

// Without 44578: VAT of other countries is no part of the French returns.
const vatAccounts = /^(4457(?!8)|4452|44562|44566)/;

/**
 * Once all returns are filed, what the VAT accounts hold is owed to the state or by it. Each return brings an
 * entry that says so, but for amounts that the accounts don't know. VAT that came after them waits for the next.
 */
function vatSettlement(year: Year): Operation[] {
  const { exercise, ended, facts, written } = year;
  const returns = facts.periods.filter(
    (period) => period.type === "TVA" && period.exercise_id === exercise.id,
  );
  const filed = returns.every(({ obligations }) => obligations.every(allowsClosing));
  const isUnsettled = returns.some(
    ({ id }) =>
      !facts.settledVat.includes(id) &&
      facts.declarations.findLast(({ period_id }) => period_id === id)?.line_count !== 0,
  );
  const left = sum(year, vatAccounts);
  // A quarter that goes on in the next exercise is declared, and settled, there.
  const runsOn = facts.periods.some(
    ({ type, start_date, end_date }) =>
      type === "TVA" && start_date <= exercise.end_date && end_date > exercise.end_date,
  );
  if (!ended || !filed || !isUnsettled || runsOn) return [];
  if (written.has("tva_liquidation") || left === 0) return [];
  return [
    {
      family: "closing_operations.compute_tva_liquidation",
      subject: "closing_operations.compute_tva_liquidation",
      title: "Solder les comptes de TVA",
      summary: `Les comptes de TVA gardent un solde de ${sizeOf(left)} après les déclarations.`,
      impact: "Ce solde devient une dette envers l’État ou un crédit à reporter.",
      dueDate: exercise.due_date,
      entry: vatEntry(year.balances, vatAccounts, exercise),
    },
  ];
}

function accountsToCheck(year: Year): Operation[] {
  const { exercise, ended, facts, balances } = year;
  const gaps = firstMoney(year).length > 0 ? [] : bankGaps(exercise, facts).map(gapExample);
  const examples = [...gaps, ...oddBalances(exercise, balances, facts)];
  if (!ended || examples.length === 0) return [];
  const issue: WorkflowIssue = { code: "account_to_check", entity_ids: [], examples };
  return [
    {
      family: "closing.review_checks",
      subject: "closing.review_checks",
      title: "Vérifier les soldes inhabituels",
      summary:
        examples.length > 1
          ? `${examples.length} comptes ont un solde inhabituel à la clôture.`
          : "1 compte a un solde inhabituel à la clôture.",
      impact:
        "Un compte d’attente se vide avant la clôture, ce qui a été repris à l’ouverture s’amortit ou se solde, et les comptes disent la même chose que la banque.",
      dueDate: exercise.due_date,
      issues: () => [issue],
    },
  ];
}

/** What was set aside (491) for customers who owe less than that by now: it lowers the profit for nothing. */
function paidAfterAll({ exercise, ended, balances }: Year): Operation[] {
  const setAside = balances.filter(({ account, amount }) => /^491/.test(account) && amount < 0);
  const aside = negate(total(setAside.map(({ amount }) => amount)));
  const owed = total(
    balances.flatMap(({ account, amount }) => (/^41[1-8]/.test(account) ? amount : [])),
  );
  const tooMuch = subtract(aside, owed > 0 ? owed : noCents);
  const [first] = setAside;
  if (!ended || !first || tooMuch <= 0) return [];
  return [
    {
      family: "closing.review_checks",
      subject: "closing.review_checks:paid_after_all",
      title: "Reprendre ce qui était mis de côté pour des impayés",
      summary: `${formatAmount(aside)} sont mis de côté pour des clients qui pourraient ne pas payer (compte ${first.account}), et les clients ne doivent plus que ${formatAmount(owed > 0 ? owed : noCents)}.`,
      impact: "Ce qui n’est plus à craindre redevient un produit de l’exercice.",
      dueDate: exercise.due_date,
      entry: paidAfterAllEntry(exercise.end_date, [{ account: first.account, amount: tooMuch }]),
    },
  ];
}

/** Accruals of the year before that no entry takes back: those of opening balances, or left alone on purpose. */
function reversals({ exercise, facts }: Year): Operation[] {
  const carried = facts.carried.filter(({ exercise_id }) => exercise_id === exercise.id);
  if (carried.length === 0) return [];
  const told = carried.map(({ account, name, held }) => {
    const size = sizeOf(total(held.map(({ amount }) => amount)));
    return `${size} sur le compte ${account}${name ? ` (${name})` : ""}`;
  });
  return [
    {
      family: "closing_operations.post_reversals",
      subject: "closing_operations.post_reversals",
      title: "Reprendre les régularisations de l’exercice précédent",
      summary: `${told.join(", ")}\u00a0: rien ne les reprend dans cet exercice.`,
      impact:
        "Ce qui était payé d’avance devient une charge de cet exercice, et une facture qui était attendue ne compte pas deux fois.",
      entry: reversalEntry(carried),
    },
  ];
}

/** In cents: a smaller change of the profit changes its tax by less than a euro. */
const LEAST_TAXED = 400;

/** No paper of the exercise tells all of it. */
export const changesResult =
  "ce qui change encore le résultat\u00a0: les charges payées d’avance, les factures à recevoir ou à établir.";

function corporateTax(year: Year): Operation[] {
  const { exercise, ended, facts } = year;
  const booked = sum(year, /^69[59]/);
  const profit = subtract(booked, sum(year, /^[67]/));
  if (!ended || !companyIn(exercise, facts)?.regime?.corporate_tax) return [];
  const { taxed, tax } =
    facts.manualEntries.findLast(
      ({ kind, date }) => kind === "impot_societes" && date === exercise.end_date,
    ) ?? {};
  const told = booked !== 0 || taxed != null;
  const changed = taxed != null && Math.abs(subtract(profit, toCents(taxed))) >= LEAST_TAXED;
  const owed = facts.taxOwed.find(({ exercise_id }) => exercise_id === exercise.id)?.amount;
  // What somebody told for the return changes the tax, and not the profit. Who booked another one by hand knows why.
  const retold = tax != null && owed !== undefined && owed !== tax;
  if (told ? !(changed || retold) : profit <= 0) return [];
  const made = profit < 0 ? "une perte" : "un bénéfice";
  // Those of years that were closed here follow by themselves.
  const isFirst = !facts.periods.some(
    (one) =>
      one.type === "EXERCICE" && one.end_date < exercise.start_date && !one.managed_externally,
  );
  const lost = sum(year, /^119/);
  const isUntold = !told && isFirst && lost > 0 && owed === undefined;
  return [
    {
      ...(isUntold && { losses: toEuros(lost) }),
      family: "closing_operations.compute_tax",
      subject: "closing_operations.compute_tax",
      title: told ? "Corriger l’impôt sur les sociétés" : "Calculer l’impôt sur les sociétés",
      summary:
        retold && !changed
          ? `L’impôt est de ${formatAmount(toCents(owed))} d’après la déclaration, et de ${formatAmount(booked)} dans les comptes.`
          : `L’exercice montre ${made} de ${sizeOf(profit)} avant impôt${changed ? `, et non plus ${formatAmount(toCents(taxed))}` : ""}.`,
      impact: `L’impôt est une charge de l’exercice, et figure dans sa déclaration de résultat.${told ? "" : ` Saisissez avant lui ${changesResult}`}`,
      dueDate: exercise.due_date,
      waitsFor: (other) => comesBefore(other, "tax", exercise),
      ...(!told && { entry: prepaidEntry(exercise.end_date) }),
    },
  ];
}

/** A year that was opened again after its owners decided leaves the difference alone; a loss counts up. */
export const leftToAllocate = (result: Cents) =>
  `${sizeOf(result)} de ${result < 0 ? "plus" : "moins"} à répartir\u00a0: le résultat a changé depuis son affectation, n’était pas affecté en entier, ou l’était deux fois.`;

/** The result of the year before stays apart until its owners have decided on it. */
function allocation(year: Year): Operation[] {
  const { exercise, facts, written } = year;
  const result = sum(year, /^12/);
  const former = facts.periods.find(
    ({ type, end_date }) => type === "EXERCICE" && end_date < exercise.start_date,
  );
  const isOver =
    former && (former.stage === "closed" || former.managed_externally || former.is_unclaimed);
  if (!isOver || result === 0 || written.has("cloture_resultat")) return [];
  const { legal_form: form, regime } = companyIn(former, facts) ?? {};
  // Whoever is nobody's partner has nothing to decide: his result is his own at once.
  if (form === "Entrepreneur individuel" || !(form || regime?.corporate_tax)) return [];
  const reserve = legalReserve(year.balances, form);
  const isRest = written.has("affectation_resultat");
  const left = isRest
    ? leftToAllocate(result)
    : `${result < 0 ? "Le bénéfice" : "La perte"} de ${sizeOf(result)} attend la décision ${ownersOf(form)}.`;
  return [
    {
      family: "closing_operations.compute_affectation",
      subject: "closing_operations.compute_affectation",
      title: "Affecter le résultat de l’exercice précédent",
      summary: `${left}${reserve > 0 ? ` ${formatAmount(reserve)} vont d’abord à la réserve légale (compte 1061).` : ""}`,
      impact:
        result > 0 && !isRest
          ? "La perte se reporte sur les années suivantes."
          : "Il va en réserve, se reporte ou se distribue.",
      dueDate: addMonths(former.end_date, 6),
      entry: allocationEntry(
        year.balances,
        { reserve, form },
        former,
        year.ended ? exercise.end_date : facts.today,
      ),
    },
  ];
}

/** What partners paid in stays on 4561 until somebody says that it is the capital of the statutes (101). */
function capital(year: Year): Operation[] {
  const { exercise, ended, facts, balances } = year;
  const paid = negate(sum(year, /^4561/));
  if (paid <= 0) return [];
  return [
    {
      family: "closing_operations.pass_capital",
      subject: "closing_operations.pass_capital",
      title: "Passer les apports au capital",
      summary: `${formatAmount(paid)} versés par les associés attendent sur le compte 4561.`,
      impact: "Le bilan montre le capital des statuts au compte 101.",
      dueDate: exercise.due_date,
      entry: capitalEntry(balances, ended ? exercise.end_date : facts.today),
    },
  ];
}

function closing({ exercise, ended }: Year): Operation[] {
  if (!ended) return [];
  return [
    {
      family: "closing_operations.generate_closing",
      subject: "closing_operations.generate_closing",
      title: "Clôturer l’exercice",
      summary: `L’${exercise.label.toLowerCase()} est terminé et reste ouvert.`,
      impact: "La clôture fige les comptes et reporte leurs soldes dans l’exercice suivant.",
      waitsFor: (other) => precedesClosing(exercise, other),
    },
  ];
}

export function precedesClosing(exercise: PeriodRecord, other: Draft): boolean {
  const obligation = other.period?.obligations.find(({ form_code }) => form_code === other.form);
  if (obligation && allowsClosing(obligation)) return false;
  return comesBefore(other, "closing", exercise);
}
