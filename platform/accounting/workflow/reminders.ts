/*
 * Drafts reminders for an exercise that has begun and is still open, about things such as mileage,
 * sales that outgrow a tax regime, and VAT around a change of regime. Each subject has its own
 * function, which works from the facts and returns an empty list when it has nothing to say. What
 * they return is joined into one list, where a reminder counts as watched unless it says
 * otherwise. Limits on sales are read from the law at the end of the exercise concerned and
 * reduced for a short one. Nothing is stored here, so a reminder goes away once the facts no
 * longer call for it.
 */
import { givenBackOn } from "../declarations/franchise";
import { deductedOf, deductions, type TaxedEquipment } from "../declarations/vat-to-deduct";
import { deductedEquipmentEntry, deductedStockEntry } from "../manual-entries/proposed-entries";
import type { PeriodRecord } from "../periods/load";
import {
  addDays,
  addMonths,
  type Day,
  daysBetween,
  endOfMonth,
  formatDay,
  startOfMonth,
  yearBefore,
} from "../records/days";
import { add, formatAmount, negate, noCents, toCents, total } from "../records/money";
import { monthLabel } from "../records/months";
import { inEuros } from "../records/texts";
import type { ProposedEntry } from "../records/workflow-actions";
import type { Draft } from "./draft";
import {
  type CompanyRecord,
  companyIn,
  type ExerciseSales,
  type PeriodWork,
  type WorkFacts,
} from "./facts";

/** What an owner easily forgets in the course of an exercise; nothing waits for it. */
export function reminders({ period }: PeriodWork, known: WorkFacts): Draft[] {
  if (period.type !== "EXERCICE" || period.stage === "closed") return [];
  if (period.start_date > known.today) return [];
  // The company is replaced by what companyIn gives for this exercise, so the functions below
  // judge the regime of that exercise.
  const facts = { ...known, company: companyIn(period, known) };
  // The spread of the draft comes last, so its own `watched: false` wins over the default. Such a
  // reminder is then planned as work to do, not put under what is only watched.
  return [
    ...mileage(period, facts),
    ...turnover(period, facts),
    ...endOfSimplifiedVat(period, facts),
    ...owedInFranchise(period, facts),
    ...deductedInFranchise(period, facts),
    ...givenBackInFranchise(period, facts),
    ...deductedAfterFranchise(period, facts),
    ...unionStatement(period, facts),
  ].map((draft) => ({ period, watched: true, ...draft }));
}

/**
 * The period is added to each draft in one place, by reminders.
 */
type Reminder = Omit<Draft, "period">;

/** Whoever claimed June and not May did not drive in May: only later months are asked about. */
function mileage(exercise: PeriodRecord, { company, manualEntries, today }: WorkFacts): Reminder[] {
  if (!company || company.vehicles === 0) return [];
  // A claim for « 2026-06 » becomes 2026-06-01, to be compared with the first days of months
  // below.
  const claimed = manualEntries.flatMap(({ kind, month }) =>
    kind === "ik_bareme" && month ? `${month}-01` : [],
  );
  const months: Day[] = [];
  let month = startOfMonth(exercise.start_date);
  // Only months that are wholly over are asked about: on 31 May, May is still left out.
  while (month <= exercise.end_date && endOfMonth(month) < today) {
    // A claim for this month or any later one settles it, so what is left is the unbroken run of
    // months after the last claim. With a claim for March and today in mid-June, these are April
    // and May.
    if (!claimed.some((day) => day >= month)) months.push(month);
    month = addMonths(month, 1);
  }
  const [first] = months;
  // After a quarter without claim nobody drives; the end of the year asks once more.
  if (!first || (months.length > 3 && exercise.end_date >= today)) return [];
  return [
    {
      family: "mobility.review_allowances",
      stage: "entries",
      subject: "mobility.review_allowances",
      title: "Saisir les indemnités kilométriques",
      summary: `Aucun trajet n’est saisi depuis ${monthLabel(first)}.`,
      impact:
        "Les trajets professionnels faits avec un véhicule personnel comptent en charge, au barème officiel.",
      dueDate: exercise.due_date,
    },
  ];
}

/**
 * The sales of one exercise, with what it takes to hold them against a limit.
 */
interface Year extends Omit<ExerciseSales, "exercise_id"> {
  readonly label: string;
  /**
   * The law of this day sets the limits.
   */
  readonly end: Day;
  /** The limits of a short exercise are shorter too. */
  readonly share: number;
}

/** Sales of a year that a regime is open to, and services among them. */
type Limit = (year: Year) => Pick<ExerciseSales, "all" | "services">;

type Limited = "franchise" | "micro" | "simplified_return" | "simplified_vat";

/**
 * The keys of the law are put together from the regime's name: "franchise" with "_at_once" asks
 * for franchise_sales_at_once and franchise_services_at_once. A new name in Limited therefore
 * needs entries of both kinds.
 */
const limitOf =
  ({ law }: WorkFacts, regime: Limited, atOnce: "" | "_at_once" = ""): Limit =>
  ({ end }) => ({
    all: law(`${regime}_sales${atOnce}`, end),
    services: law(`${regime}_services${atOnce}`, end),
  });

/** Regimes that a company grows out of without a word from anybody. */
const simplified: readonly {
  /**
   * Set into the summary after « la limite prévue pour », so it begins with its article.
   */
  readonly regime: string;
  applies(regime: NonNullable<CompanyRecord["regime"]>): boolean;
  limit(facts: WorkFacts): Limit;
}[] = [
  {
    regime: "le régime simplifié de TVA",
    applies: ({ vat }) => vat === "SIMPLIFIE",
    limit: (facts) => limitOf(facts, "simplified_vat"),
  },
  {
    regime: "la liasse simplifiée",
    applies: ({ annual_return }) => annual_return === "RSI",
    limit: (facts) => limitOf(facts, "simplified_return"),
  },
  {
    regime: "la déclaration de TVA par trimestre",
    // This regime has one limit, on sales as a whole. The infinite one for services can't be
    // passed, however short the exercise.
    applies: ({ vat }) => vat === "TRIMESTRIEL",
    limit:
      ({ law }) =>
      ({ end }) => ({ all: law("quarterly_vat_sales", end), services: Number.POSITIVE_INFINITY }),
  },
];

function turnover(exercise: PeriodRecord, facts: WorkFacts): Reminder[] {
  const regime = facts.company?.regime;
  // The exercise itself comes first, then those before it from the latest to the oldest.
  const [year, ...before] = yearsBack(exercise, facts);
  if (!regime || !year) return [];
  const found = [
    ...(regime.vat === "FRANCHISE"
      ? outgrownFranchise(exercise, year, before[0], regime.exempt === true, facts)
      : []),
    ...(regime.annual_return === "MICRO" ? outgrownMicro(exercise, year, before, facts) : []),
  ];
  // The next year goes on asking, also when this one is closed.
  const isOver = facts.periods.some(
    ({ type, start_date }) =>
      type === "EXERCICE" && start_date > exercise.end_date && start_date <= facts.today,
  );
  // Franchise and micro can both be outgrown, which gives two reminders; the simplified regimes
  // are looked at only if neither is. A next exercise that has begun silences these two, but not
  // the simplified regimes below.
  if (found.length > 0) return isOver ? [] : found;
  // The first regime in the list that applies and is outgrown is the one told of; others are not
  // mentioned.
  const passed = simplified.find(
    ({ applies, limit }) => applies(regime) && isBeyond(year, limit(facts)),
  );
  if (!passed) return [];
  const sold = soldBeyond(year, passed.limit(facts));
  return [
    outgrown(
      year,
      sold,
      passed.regime,
      "Un autre régime peut s’appliquer, parfois dès maintenant.",
    ),
  ];
}

/** This exercise and those before it, the last one first. */
function yearsBack({ id, label, start_date, end_date }: PeriodRecord, facts: WorkFacts): Year[] {
  const sold = facts.sales.find((one) => one.exercise_id === id);
  // An exercise without a record of sales counts as having sold nothing.
  const { all = 0, services = 0, franchise_ended = null } = sold ?? {};
  // Both ends count: 1 July to 31 December is 184 days, a share of about 0.504, so a limit of
  // 10,000 falls to about 5,041. The cap at 1 keeps a leap year or a long exercise from raising
  // the limit.
  const share = Math.min((daysBetween(start_date, end_date) + 1) / 365, 1);
  // Exercises are linked by their dates: one that starts on 2026-01-01 looks for one that ended on
  // 2025-12-31. A gap ends the chain, and the years before it are not seen.
  const before = facts.periods.find(
    (one) => one.type === "EXERCICE" && one.end_date === addDays(start_date, -1),
  );
  return [
    { label, end: end_date, all, services, franchise_ended, share },
    ...(before ? yearsBack(before, facts) : []),
  ];
}

/** Who sells what is exempt by its nature outgrows the franchise by goods alone. */
function outgrownFranchise(
  exercise: PeriodRecord,
  year: Year,
  last: Year | undefined,
  isExempt: boolean,
  facts: WorkFacts,
): Reminder[] {
  // A franchise that ended through last year's sales goes before this year's figures, since its
  // effect reaches into this exercise.
  const over = last?.franchise_ended ? last : year;
  const since = over.franchise_ended;
  if (!since) return isExempt ? [] : soldBefore(exercise, year, facts);
  // If the franchise ends on 2026-09-12, the exercise 2026 tells that VAT is due since that day,
  // when the higher limit was passed. If it ends on 2027-01-01, the exercise 2026 only announces
  // it; the exercise 2027 finds it through the year before and tells that VAT is due, without
  // naming that limit.
  const isDue = since <= exercise.end_date;
  const isAtOnce = since <= over.end;
  // With exempt services only goods count, which are all sales less services.
  const sold: Sold = isExempt
    ? ["Les ventes de marchandises", over.all - over.services]
    : soldBeyond(over, limitOf(facts, "franchise"));
  return [
    {
      ...outgrown(
        over,
        sold,
        "la franchise de TVA",
        isDue
          ? `La TVA est due depuis le ${formatDay(since)}${isAtOnce ? ", jour où le seuil majoré a été dépassé" : ""}\u00a0: choisissez son régime et ce jour dans les paramètres.`
          : "La TVA est due à partir du 1er janvier qui suit.",
      ),
      subject: `regime.review_thresholds:franchise${isExempt ? "_of_goods" : ""}`,
      // Each day more of it is owed.
      watched: !isDue,
      ...(isDue && { dueDate: since }),
    },
  ];
}

/** Who comes here amid a year sold something before, of which these books know nothing. */
function soldBefore(exercise: PeriodRecord, year: Year, facts: WorkFacts): Reminder[] {
  const { company, pieces, movements, opening } = facts;
  const days = [...pieces, ...movements].flatMap(({ day }) => day ?? []).sort();
  // The month of the earliest dated piece or movement; without any, that of the exercise's start,
  // which ends the search below.
  const begun = startOfMonth(days[0] ?? exercise.start_date);
  const isOlder = company?.creation_date && company.creation_date < begun;
  // Nothing is asked of a company created since that month or without a known creation date, nor
  // where an opening is there, nor where the books begin with the exercise.
  if (!isOlder || opening.there || begun <= exercise.start_date) return [];
  // Sales are measured against the time these books cover, not the whole exercise. From 1
  // September to 31 December there are 122 days, a share of about 0.334, so a limit of 30,000 is
  // held to be passed from about 10,027.
  const share = (daysBetween(begun, exercise.end_date) + 1) / 365;
  if (!isBeyond({ ...year, share }, limitOf(facts, "franchise"))) return [];
  // These higher limits are only quoted in the text; the check above uses the ordinary ones.
  const { all, services } = limitOf(facts, "franchise", "_at_once")(year);
  return [
    {
      family: "regime.review_thresholds",
      stage: "declaration",
      subject: "regime.review_thresholds:franchise",
      title: "Vérifier le régime fiscal",
      summary: `Les comptes commencent ici en ${monthLabel(begun)}, avec ${formatAmount(toCents(year.all))} de ventes depuis\u00a0: ajoutez celles d’avant, depuis le début de l’année.`,
      impact: `Au-delà de ${inEuros(services)} de prestations de services, ou de ${inEuros(all)} en tout, la franchise prend fin le jour même et la TVA est due.`,
    },
  ];
}

/** The second year in a row above its limit is the last one of this regime. */
function outgrownMicro(
  exercise: PeriodRecord,
  year: Year,
  before: readonly Year[],
  facts: WorkFacts,
): Reminder[] {
  const limit = limitOf(facts, "micro");
  // This exercise, the one before and the one before that. A year that isn't there gives
  // undefined, which counts as within the limit.
  const [now, last, former] = [year, ...before].map((one) => isBeyond(one, limit));
  // Last year has to be beyond the limit, with a neighbour on either side. If 2025 and 2026 are,
  // the exercise 2026 announces the change for the next 1 January, and the exercise 2027 tells
  // that it applies since its own start, whatever 2027 has sold.
  if (!last || !(now || former)) return [];
  const over = former ? (before[0] ?? year) : year;
  return [
    {
      ...outgrown(
        over,
        soldBeyond(over, limit),
        "le régime micro, pour la deuxième année de suite",
        former
          ? `Le régime réel s’applique depuis le ${formatDay(exercise.start_date)}\u00a0: choisissez votre liasse dans les paramètres.`
          : "Le régime réel s’applique à partir du 1er janvier qui suit.",
      ),
      subject: "regime.review_thresholds:micro",
    },
  ];
}

/**
 * The summary chooses between « dépasse » and « dépassent » by whether these words begin with «
 * Les », so a new plural has to begin that way.
 */
type Sold = readonly [what: "Le chiffre d’affaires" | `Les ${string}`, sum: number];

/** What passed a limit: that of services is lower. */
const soldBeyond = (year: Year, limit: Limit): Sold =>
  year.all > limit(year).all * year.share
    ? ["Le chiffre d’affaires", year.all]
    : ["Les prestations de services", year.services];

/**
 * The subject is a general one. The callers for franchise and micro put their own over it, which
 * keeps the two apart when both are found.
 */
const outgrown = (
  { label, share }: Year,
  [what, sum]: Sold,
  regime: string,
  impact: string,
): Reminder => ({
  family: "regime.review_thresholds",
  stage: "declaration",
  subject: "regime.review_thresholds",
  title: "Vérifier le régime fiscal",
  summary: `${what} de l’${label.toLowerCase()} (${formatAmount(toCents(sum))}) ${what.startsWith("Les") ? "dépassent" : "dépasse"} la limite prévue pour ${regime}${share < 1 ? ", ramenée à la durée de l’exercice" : ""}.`,
  impact,
});

/** Judged by the law of its own days, also once the next year has begun. A regime that ended has no limit. */
function isBeyond(year: Year, limit: Limit): boolean {
  const { all, services } = limit(year);
  // Sales equal to the limit are still within it. Either figure is enough: services can pass
  // theirs while the total stays below its own. A limit of zero for all sales switches both tests
  // off.
  return all > 0 && (year.all > all * year.share || year.services > services * year.share);
}

/** For exercises that aren't calendar years the law doesn't say clearly when the yearly return ends. */
function endOfSimplifiedVat(exercise: PeriodRecord, facts: WorkFacts): Reminder[] {
  const { start_date, end_date, label } = exercise;
  const { periods, simplifiedVatEnds: ends } = facts;
  // An exercise that starts on the very day the regime ends is past it, and gets the explanation
  // of its quarters instead.
  if (start_date === ends) return firstQuarters(exercise, facts);
  // The yearly return is recognised by a VAT period with the same two dates as the exercise.
  const isYearly = periods.some(
    (vat) => vat.type === "TVA" && vat.start_date === start_date && vat.end_date === end_date,
  );
  // The date in ends is the first day without the regime. If it is 2027-01-01, an exercise up to
  // 2026-12-31 hears nothing, and one up to 2027-06-30 is told.
  if (!isYearly || end_date < ends) return [];
  return [
    {
      family: "regime.review_thresholds",
      stage: "declaration",
      subject: "regime.review_thresholds:simplified_vat",
      title: "Vérifier le régime simplifié de TVA",
      summary: `Ce régime prend fin avec l’année ${yearBefore(ends)}, et l’${label.toLowerCase()} va au-delà. Demandez à votre service des impôts si une déclaration par trimestre est due dès ${monthLabel(addMonths(ends, 3))}.`,
      impact:
        "Le régime se change dans les paramètres de la société\u00a0; un exercice qui a déjà des pièces garde ici sa déclaration annuelle.",
    },
  ];
}

/** Nobody chose the quarters that follow the yearly return: they are explained until the first one is prepared. */
function firstQuarters(exercise: PeriodRecord, facts: WorkFacts): Reminder[] {
  const { company, periods, declarations, simplifiedVatEnds: ends } = facts;
  const year = yearBefore(ends);
  const before = periods.find(
    ({ type, end_date }) => type === "EXERCICE" && end_date === addDays(exercise.start_date, -1),
  );
  const within = periods.flatMap(({ id, exercise_id }) => (exercise_id === exercise.id ? id : []));
  // A CA3 in any period of this exercise ends the reminder, whether it has been sent or not.
  const isKnown = declarations.some(
    ({ form_code, period_id }) => form_code === "CA3" && within.includes(period_id ?? ""),
  );
  // Together with the next line this limits it to companies that had the simplified regime in the
  // exercise before and have quarters in this one.
  if (!before || isKnown || company?.regime?.vat !== "TRIMESTRIEL") return [];
  if (companyIn(before, facts)?.regime?.vat !== "SIMPLIFIE") return [];
  // Being prepared is not enough here: until a CA12 of the exercise before has been submitted, the
  // text adds that this return is still due.
  const isYearFiled = declarations.some(
    ({ form_code, submitted_at, period_id }) =>
      form_code === "CA12" &&
      submitted_at !== null &&
      periods.some(({ id, exercise_id }) => id === period_id && exercise_id === before.id),
  );
  return [
    {
      family: "regime.review_thresholds",
      stage: "declaration",
      subject: "regime.review_thresholds:simplified_vat",
      title: "Déclarer la TVA chaque trimestre",
      summary: `Le régime simplifié de TVA a pris fin avec l’année ${year}\u00a0: la TVA de ${ends.slice(0, 4)} se déclare et se paie chaque trimestre, sans acomptes.`,
      impact: `${isYearFiled ? "" : `La déclaration annuelle de ${year} reste due. `}Pour déclarer chaque mois, choisissez-le dans les paramètres de la société.`,
    },
  ];
}

/** Less its payments, which go to an account of their own. What that owes is of returns that were prepared. */
function vatOwedOn(accounts: RegExp, { id }: PeriodRecord, { balances }: WorkFacts) {
  // Credits are negative in the balances, so the sign is turned round at the end and a positive
  // result is VAT owed. With -500 on the accounts asked for and 200 paid on 44551, the result is
  // 300. A credit on 44551 is left out, as it would add to the debt what a prepared return owes
  // already.
  const own = balances.filter(({ exercise_id }) => exercise_id === id);
  const sumOn = (which: RegExp) =>
    total(own.flatMap(({ account, amount }) => (which.test(account) ? amount : [])));
  const paid = sumOn(/^44551/);
  return negate(add(sumOn(accounts), paid > 0 ? paid : noCents));
}

/** A company in franchise owes VAT all the same on what it buys abroad, and on work that it billed before. */
function owedInFranchise(exercise: PeriodRecord, facts: WorkFacts): Reminder[] {
  // Covers accounts that begin with 4452 or 44571. A balance of zero, or one in the company's
  // favour, calls for no reminder.
  const owed = vatOwedOn(/^44(52|571)/, exercise, facts);
  if (facts.company?.regime?.vat !== "FRANCHISE" || owed <= 0) return [];
  return [
    {
      family: "declaration.special_cases",
      stage: "declaration",
      subject: "declaration.special_cases:owed_in_franchise",
      title: "Déclarer la TVA due malgré la franchise",
      summary: `Vous devez ${formatAmount(owed)} de TVA, même en franchise\u00a0: sur des achats à l’étranger, des factures d’avant la franchise payées depuis, ou des ventes facturées avec TVA. Elle se déclare et se paie pour le mois de l’achat ou du paiement, sur le site des impôts.`,
      impact:
        "Pour des achats à l’étranger, demandez-y un numéro de TVA intracommunautaire si vous n’en avez pas.",
    },
  ];
}

/** Returns of closed months keep the VAT that they deducted by mistake. */
function deductedInFranchise(exercise: PeriodRecord, facts: WorkFacts): Reminder[] {
  // Positive when accounts that begin with 44562, 44566 or 44567 are left with a credit, which
  // means that more was taken off them than was posted there.
  const deducted = vatOwedOn(/^4456[267]/, exercise, facts);
  if (facts.company?.regime?.vat !== "FRANCHISE" || deducted <= 0) return [];
  // Else the plan asks for them anew.
  if (facts.declarations.some(({ state }) => state === "NEEDS_REVISION")) return [];
  return [
    {
      family: "declaration.special_cases",
      stage: "declaration",
      subject: "declaration.special_cases:deducted_in_franchise",
      title: "Rendre la TVA déduite malgré la franchise",
      summary: `Vos déclarations de TVA ont déduit ${formatAmount(deducted)}, que vous ne récupériez pas en franchise. Corrigez-les sur le site des impôts, pour les mois de ces achats.`,
      impact: "Ici, les déclarations de périodes clôturées gardent leurs montants.",
      watched: false,
    },
  ];
}

/** Who tells of the franchise after his last return finds no remark on it there. */
function givenBackInFranchise(
  { start_date, end_date }: PeriodRecord,
  { vatToGiveBack: untold }: WorkFacts,
): Reminder[] {
  // Only the exercise that holds the first day of the franchise tells of it, both of its ends
  // included.
  if (!untold || untold.since < start_date || untold.since > end_date) return [];
  const { since, amount, label, form_code } = untold;
  // Without a positive amount the sentence stands without an estimate.
  const about = amount > 0 ? ` (environ ${formatAmount(toCents(amount))})` : "";
  return [
    {
      family: "declaration.special_cases",
      stage: "declaration",
      subject: "declaration.special_cases:given_back_in_franchise",
      title: "Reverser la TVA des stocks et du matériel",
      summary: `Vous êtes en franchise depuis le ${formatDay(since)}\u00a0: la TVA déduite sur vos stocks et une part de celle de votre matériel${about} sont à reverser ligne ${givenBackOn[form_code]} de la déclaration «\u00a0${label}\u00a0».`,
      impact:
        "Cette déclaration a été préparée avant ce choix\u00a0: si elle est déjà envoyée, corrigez-la sur le site des impôts.",
    },
  ];
}

/** Whoever leaves the franchise still has things whose VAT nobody could deduct when they were bought. */
function deductedAfterFranchise(
  { start_date, end_date }: PeriodRecord,
  { vatToDeduct: left }: WorkFacts,
): Reminder[] {
  // As with the way into the franchise, only the exercise that holds the day speaks.
  if (!left || left.since < start_date || left.since > end_date) return [];
  const { since, stockAccount, equipment } = left;
  // Stock and equipment share all but their text and entry. The key chooses the title and makes
  // the subject, so the two remain separate pieces of work in the plan.
  const deduct = (of: keyof typeof deductions, told: string, entry: ProposedEntry): Reminder => ({
    family: "declaration.special_cases",
    stage: "entries",
    subject: `declaration.special_cases:${of}_after_franchise`,
    title: deductions[of],
    summary: `Vous facturez la TVA depuis le ${formatDay(since)}\u00a0: ${told}`,
    impact: "Sans cette écriture, vous payez cette TVA en trop.",
    watched: false,
    entry,
  });
  const found: Reminder[] = [];
  // No amount is worked out for stock: the text sends the owner to the purchase invoices.
  if (stockAccount) {
    const told =
      "celle de vos marchandises en stock ce jour-là se déduit dans la première déclaration. Les montants sont sur leurs factures d’achat.";
    found.push(deduct("stock", told, deductedStockEntry(since, stockAccount)));
  }
  if (equipment.length > 0) {
    // The same wording goes into the summary and into the proposed entry, so the two can't differ.
    const parts = equipment.map(partOf).join("\u00a0; ");
    const told = `une part de celle de votre matériel se déduit dans la première déclaration. ${parts}.`;
    const vat = add(...equipment.map(deductedOf));
    found.push(deduct("equipment", told, deductedEquipmentEntry(since, vat, parts)));
  }
  return found;
}

/** Nobody notes that it was sent: it is told until two weeks of the next month are over. */
function unionStatement(exercise: PeriodRecord, facts: WorkFacts): Reminder[] {
  const { owesUnionStatement, today } = facts;
  // The statement is about the month before: on 2026-03-05 this is 2026-02-01.
  const month = addMonths(startOfMonth(today), -1);
  // Told up to and including the 14th, thirteen days after the first.
  if (!owesUnionStatement || today > addDays(startOfMonth(today), 13)) return [];
  // In early January the month is December, so it is last year's exercise that tells of it, as
  // long as that one is still open.
  if (month < exercise.start_date || month > exercise.end_date) return [];
  return [
    {
      family: "declaration.special_cases",
      stage: "declaration",
      subject: `declaration.special_cases:union_statement:${month}`,
      title: "Déposer l’état récapitulatif des ventes dans l’Union européenne",
      summary: `En ${monthLabel(month)}, vous avez vendu à une entreprise d’un autre pays de l’Union européenne. Cet état se dépose à part, sur le site de la douane, dans les dix premiers jours ouvrables du mois suivant.`,
      impact:
        "Un état manquant peut coûter une amende. Une fois déposé, il n’y a rien à noter ici\u00a0: ce rappel disparaît de lui-même.",
      // The tenth working day never comes before.
      dueDate: addDays(startOfMonth(today), 10),
      watched: false,
    },
  ];
}

/**
 * Describes one asset by the share of its VAT that can be deducted, such as « 3/5 de » when three
 * of five years are left.
 */
function partOf(asset: TaxedEquipment): string {
  const { name, vat, left, years } = asset;
  const part = `${left}/${years} de`;
  // When the VAT of the purchase isn't known, the owner is told which share of the invoice's VAT
  // to add; otherwise the amount stands next to the share and the VAT it comes from.
  return vat === undefined
    ? `${name}\u00a0: ajoutez ${part} la TVA de sa facture`
    : `${name}\u00a0: ${formatAmount(deductedOf(asset))} (${part} ${formatAmount(vat)})`;
}
