import {
  dividendAccounts,
  exemptDividends,
  exemptionText,
} from "../declarations/subsidiary-dividends";
import {
  broughtEntry,
  entriesToComplete,
  owesHolidays,
  paidAfterAllEntry,
  reversalEntry,
  vatEntry,
} from "../manual-entries/proposed-entries";
import type { PeriodRecord } from "../periods/load";
import { equipmentText } from "../periods/missing-work";
import { allowsClosing } from "../periods/status";
import { isBefore, type YearEndStep } from "../periods/year-end";
import { type Day, later } from "../records/days";
import { isFormality } from "../records/declarations";
import { holds } from "../records/exercise";
import {
  add,
  formatAmount,
  negate,
  noCents,
  subtract,
  toCents,
  toEuros,
  total,
} from "../records/money";
import type { TaxDeduction, WorkflowIssue } from "../records/workflow-actions";
import { LEAST_TAXED, type Operation, sizeOf, sum, type Year } from "./closing-year";
import type { Draft } from "./draft";
import { equityActions } from "./equity-actions";
import { companyIn, type PeriodWork, type WorkFacts } from "./facts";
import {
  accountExample,
  bankGaps,
  gapExample,
  oddBalances,
  unbookedEquipment,
  unfollowedEquipment,
} from "./odd-balances";
import { billedLate, firstMoney, yearEndEntries } from "./year-end-entries";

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
    ...broughtEquipment(year),
    ...depreciation(year),
    ...yearEndEntries(year),
    ...vatSettlement(year),
    ...accountsToCheck(year),
    ...paidAfterAll(year),
    ...reversals(year),
    ...billedSince(year),
    ...corporateTax(year),
  ];
  return [...equityActions(year), ...operations, ...closing(year, operations)].map((draft) => ({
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
  // The balance sheet shows the capital, which changes no result.
  if (/\.(compute_tax|pass_capital)$/.test(family)) return "tax";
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

const sameYear = (exercise: PeriodRecord, { period }: Draft) =>
  period !== undefined &&
  holds({ start: exercise.start_date, end: exercise.end_date }, period.end_date);

const EQUIPMENT = "closing.review_checks:equipment";

/**
 * Former books bring what it cost; only its record tells what it loses from year to year. From rents that its partners
 * are taxed on an SCI takes no depreciation off.
 */
function equipment({ exercise, ended, facts, balances }: Year): Operation[] {
  const unfollowed = ended ? unfollowedEquipment(exercise, balances, facts) : [];
  const [first] = unfollowed;
  const { legal_form, regime } = companyIn(exercise, facts) ?? {};
  if (!first || (legal_form === "SCI" && regime?.corporate_tax === false)) return [];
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

function broughtEquipment({ exercise, ended, facts, balances }: Year): Operation[] {
  const { legal_form, regime } = companyIn(exercise, facts) ?? {};
  const unbooked = ended ? unbookedEquipment(exercise, balances, facts) : [];
  if (unbooked.length === 0 || regime?.annual_return === "MICRO") return [];
  const size = formatAmount(add(...unbooked.map(({ amount }) => amount)));
  const day = unbooked.map(({ since }) => since).reduce(later);
  return [
    {
      family: "closing.review_checks",
      subject: "closing.review_checks:brought",
      title: "Équipement apporté par vous\u00a0?",
      summary: `${size} d’équipement sont au registre des immobilisations, sans pièce ni écriture. L’aviez-vous déjà avant\u00a0?`,
      impact:
        "L’écriture proposée compte sa valeur comme apportée par vous. Sinon, ajoutez sa facture.",
      dueDate: exercise.due_date,
      blocking: true,
      entry: broughtEntry(day, unbooked, legal_form === "Entrepreneur individuel"),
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
  const filed = returns.every(
    ({ managed_externally, obligations }) => managed_externally || obligations.every(allowsClosing),
  );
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

/** An earlier exercise that isn't closed, and has something to hand on. */
export const keepsBalances = (
  { id, type, stage, end_date }: Pick<PeriodRecord, "id" | "type" | "stage" | "end_date">,
  { start_date }: Pick<PeriodRecord, "start_date">,
  { balances }: WorkFacts,
) =>
  type === "EXERCICE" &&
  stage === "open" &&
  end_date < start_date &&
  balances.some(({ exercise_id }) => exercise_id === id);

function accountsToCheck(year: Year): Operation[] {
  const { exercise, ended, facts, balances } = year;
  // Until the year before hands its balances on, a loan that is paid back looks like one that is missing.
  if (facts.periods.some((former) => keepsBalances(former, exercise, facts))) return [];
  const gaps = firstMoney(year).length > 0 ? [] : bankGaps(exercise, facts).map(gapExample);
  const examples = [...gaps, ...oddBalances(exercise, balances, facts)];
  if (!ended || examples.length === 0) return [];
  const issue: WorkflowIssue = { code: "account_to_check", entity_ids: [], examples };
  const isSuspense = examples.some(({ filters }) => /^47[12]/.test(filters?.account_code ?? ""));
  return [
    {
      family: "closing.review_checks",
      subject: "closing.review_checks",
      title: "Vérifier les soldes inhabituels",
      summary:
        examples.length > 1
          ? `${examples.length} comptes ont un solde inhabituel à la clôture.`
          : "1 compte a un solde inhabituel à la clôture.",
      impact: `${isSuspense ? "Un compte d’attente se vide avant la clôture. " : ""}Une fois l’exercice clôturé, il faut le réouvrir pour corriger un solde.`,
      dueDate: exercise.due_date,
      issues: () => [issue],
    },
  ];
}

/** Provisions (491) for customers who owe less than that by now: they lower the profit for nothing. */
function paidAfterAll({ exercise, ended, balances }: Year): Operation[] {
  const provisions = balances.filter(({ account, amount }) => /^491/.test(account) && amount < 0);
  const provided = negate(total(provisions.map(({ amount }) => amount)));
  const balance = total(
    balances.flatMap(({ account, amount }) => (/^41[1-8]/.test(account) ? amount : [])),
  );
  const owed = balance > 0 ? balance : noCents;
  const tooMuch = subtract(provided, owed);
  const [first] = provisions;
  if (!ended || !first || tooMuch <= 0) return [];
  return [
    {
      family: "closing.review_checks",
      subject: "closing.review_checks:paid_after_all",
      title: "Reprendre ce qui était mis de côté pour des impayés",
      summary: `${formatAmount(provided)} sont mis de côté pour des clients qui pourraient ne pas payer (compte ${first.account}), et les clients ne doivent plus que ${formatAmount(owed)}.`,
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

/** No paper of the exercise tells all of it. */
export const changesResult = ({ exercise, facts, balances }: Omit<Year, "ended" | "written">) =>
  `ce qui change encore le résultat\u00a0: ${facts.carried.some(({ exercise_id }) => exercise_id === exercise.id) ? "la reprise des régularisations de l’exercice précédent, " : ""}les charges payées d’avance, les factures à recevoir ou à établir, ${owesHolidays(balances) ? "les congés dus aux salariés, " : ""}ce qui est déjà facturé pour l’exercice suivant, sans la TVA que vous déclarez.`;

/** Dividends that the company received, while nobody has told how much of them is exempt. */
function untoldDividends(
  year: Year,
): { readonly text: string; readonly deduction: TaxDeduction } | undefined {
  const { exercise, facts } = year;
  const received = toEuros(negate(sum(year, new RegExp(dividendAccounts))));
  if (received <= 0 || facts.dividendsTold.includes(exercise.id)) return undefined;
  return {
    text: `${exemptionText(received, facts.law, exercise.end_date)}.`,
    deduction: {
      name: "exempt_dividends",
      label: "de dividendes exonérés",
      amount: exemptDividends(received, facts.law, exercise.end_date),
    },
  };
}

function bookedTax(year: Year) {
  const { exercise, facts } = year;
  const booked = sum(year, /^69[59]/);
  const { taxed, tax } =
    facts.manualEntries.findLast(
      ({ kind, date }) => kind === "impot_societes" && date === exercise.end_date,
    ) ?? {};
  return { booked, taxed, tax, told: booked !== 0 || taxed != null };
}

/** January's bills for December: the tax names those that are there before it. No return waits for the others. */
function billedSince(year: Year): Operation[] {
  const { exercise, facts, balances } = year;
  const { parts, text } = billedLate(exercise, facts);
  if (parts.length === 0 || !bookedTax(year).told) return [];
  return [
    {
      family: "closing.review_checks",
      subject: "closing.review_checks:billed_since",
      title: "Ajouter ce qui est facturé depuis",
      summary: text.trim(),
      impact: "Le résultat de l’exercice et son impôt en dépendent.",
      dueDate: exercise.due_date,
      entryChoices: entriesToComplete(exercise.end_date, balances, parts).filter(({ lignes }) =>
        lignes?.every(({ debit, credit }) => debit ?? credit),
      ),
    },
  ];
}

function corporateTax(year: Year): Operation[] {
  const { exercise, ended, facts } = year;
  const { booked, taxed, tax, told } = bookedTax(year);
  const profit = subtract(booked, sum(year, /^[67]/));
  if (!ended || !companyIn(exercise, facts)?.regime?.corporate_tax) return [];
  const changed = taxed != null && Math.abs(subtract(profit, toCents(taxed))) >= LEAST_TAXED;
  const owed = facts.taxOwed.find(({ exercise_id }) => exercise_id === exercise.id)?.amount;
  // Answers and settings change the tax, and not the profit; a euro may come from rounding. Who booked another one by
  // hand knows why.
  const retold = tax != null && owed !== undefined && Math.abs(owed - tax) > 1;
  if (told ? !(changed || retold) : profit <= 0) return [];
  const made = profit < 0 ? "une perte" : "un bénéfice";
  // Those of years that were closed here follow by themselves.
  const isFirst = !facts.periods.some(
    (one) =>
      one.type === "EXERCICE" && one.end_date < exercise.start_date && !one.managed_externally,
  );
  const lost = sum(year, /^119/);
  const isUntold = !told && isFirst && lost > 0 && owed === undefined;
  const late = billedLate(exercise, facts);
  const dividends = untoldDividends(year);
  const deductions: readonly TaxDeduction[] = [
    ...(isUntold
      ? [{ name: "former_losses", label: "de pertes antérieures", amount: toEuros(lost) } as const]
      : []),
    ...(dividends ? [dividends.deduction] : []),
  ];
  return [
    {
      ...(deductions.length > 0 && { deductions }),
      family: "closing_operations.compute_tax",
      subject: "closing_operations.compute_tax",
      title: told ? "Corriger l’impôt sur les sociétés" : "Calculer l’impôt sur les sociétés",
      summary: [
        retold && !changed
          ? `L’impôt est de ${formatAmount(toCents(owed))} d’après la déclaration, et de ${formatAmount(booked)} dans les comptes.`
          : `L’exercice montre ${made} de ${sizeOf(profit)} avant impôt${changed ? `, et non plus ${formatAmount(toCents(taxed))}` : ""}.`,
        ...(dividends ? [dividends.text] : []),
      ].join(" "),
      impact: `L’impôt est une charge de l’exercice, et figure dans sa déclaration de résultat.${told ? "" : ` Saisissez avant lui ${changesResult(year)}${late.text}`}`,
      dueDate: exercise.due_date,
      waitsFor: (other) => comesBefore(other, "tax", exercise),
      ...(!told && {
        entryChoices: entriesToComplete(exercise.end_date, year.balances, late.parts),
      }),
    },
  ];
}

function closing({ exercise, ended }: Year, left: readonly Operation[]): Operation[] {
  if (!ended) return [];
  return [
    {
      family: "closing_operations.generate_closing",
      subject: "closing_operations.generate_closing",
      title: "Clôturer l’exercice",
      summary: `L’${exercise.label.toLowerCase()} est terminé et reste ouvert.`,
      impact: "La clôture fige les comptes et reporte leurs soldes dans l’exercice suivant.",
      // It doesn't press before what can only be mended until then.
      ...(left.length > 0 && { dueDate: exercise.due_date }),
      waitsFor: (other) => precedesClosing(exercise, other),
    },
  ];
}

export function precedesClosing(exercise: PeriodRecord, other: Draft): boolean {
  const obligation = other.period?.obligations.find(({ form_code }) => form_code === other.form);
  if (obligation && allowsClosing(obligation)) return false;
  return comesBefore(other, "closing", exercise);
}
