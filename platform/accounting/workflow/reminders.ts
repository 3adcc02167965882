import { monthLabel, type VatRegime } from "../periods/calendar";
import type { PeriodRecord } from "../periods/load";
import { addMonths, type Day, daysBetween, endOfMonth, startOfMonth } from "../records/days";
import { formatAmount, negate, toCents, toEuros, total } from "../records/money";
import type { Draft } from "./draft";
import { type CompanyRecord, companyIn, type PeriodWork, type WorkFacts } from "./facts";

/** What an owner easily forgets in the course of an exercise; nothing waits for it. */
export function reminders({ period }: PeriodWork, known: WorkFacts): Draft[] {
  if (period.type !== "EXERCICE" || period.stage === "closed") return [];
  if (period.start_date > known.today) return [];
  const facts = { ...known, company: companyIn(period, known) };
  return [
    ...mileage(period, facts),
    ...turnover(period, facts),
    ...declaredVat(period, facts),
    ...endOfSimplifiedVat(period, facts),
    ...foreignPurchases(period, facts),
  ].map((draft) => ({ period, watched: true, ...draft }));
}

type Reminder = Omit<Draft, "period" | "watched">;

/** Whoever claimed June and not May did not drive in May: only later months are asked about. */
function mileage(exercise: PeriodRecord, { company, manualEntries, today }: WorkFacts): Reminder[] {
  if (!company || company.vehicles === 0) return [];
  const claimed = manualEntries.flatMap(({ kind, month }) =>
    kind === "ik_bareme" && month ? `${month}-01` : [],
  );
  const months: Day[] = [];
  let month = startOfMonth(exercise.start_date);
  while (month <= exercise.end_date && endOfMonth(month) < today) {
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

/** Euros without VAT in a year: all sales, and services among them. */
interface Sales {
  readonly all: number;
  readonly services: number;
}

interface Limit extends Sales {
  readonly regime: string;
  applies(regime: NonNullable<CompanyRecord["regime"]>): boolean;
  /** Beyond it the regime ends on that very day, in a short exercise too; else with the year. */
  readonly atOnce?: Sales;
}

/** In force since March 2025 for the franchise, since 2026 for the simplified regimes. */
const limits: readonly Limit[] = [
  {
    regime: "la franchise de TVA",
    applies: ({ vat }) => vat === "FRANCHISE",
    all: 85_000,
    services: 37_500,
    atOnce: { all: 93_500, services: 41_250 },
  },
  {
    regime: "le régime simplifié de TVA",
    applies: ({ vat }) => vat === "SIMPLIFIE",
    all: 945_000,
    services: 286_000,
  },
  {
    regime: "la liasse simplifiée",
    applies: ({ annual_return }) => annual_return === "RSI",
    all: 945_000,
    services: 286_000,
  },
];

function turnover(exercise: PeriodRecord, { company, balances }: WorkFacts): Reminder[] {
  const regime = company?.regime;
  const sales = (accounts: RegExp) =>
    -toEuros(
      total(
        balances.flatMap(({ exercise_id, account, amount }) =>
          exercise_id === exercise.id && accounts.test(account) ? amount : [],
        ),
      ),
    );
  const sold = { all: sales(/^70/), services: sales(/^70[4568]/) };
  // The limits of a short exercise are shorter too.
  const share = Math.min((daysBetween(exercise.start_date, exercise.end_date) + 1) / 365, 1);
  const passed = limits.find(
    (limit) => regime && limit.applies(regime) && passedBy(sold, limit, share),
  );
  if (!passed) return [];
  const atOnce = passed.atOnce && passedBy(sold, passed.atOnce);
  return [
    {
      family: "regime.review_thresholds",
      stage: "declaration",
      subject: "regime.review_thresholds",
      title: "Vérifier le régime fiscal",
      summary: `Le chiffre d’affaires de l’exercice (${formatAmount(toCents(sold.all))}) dépasse la limite prévue pour ${passed.regime}${share < 1 ? ", ramenée à la durée de l’exercice" : ""}.`,
      impact: !passed.atOnce
        ? "Un autre régime peut s’appliquer, parfois dès maintenant."
        : atOnce
          ? `La TVA est due depuis le jour où ${formatAmount(toCents(atOnce))} ont été dépassés\u00a0: choisissez son régime et ce jour dans les paramètres.`
          : "La TVA est due à partir du 1er janvier qui suit.",
    },
  ];
}

/** The limit that these sales have passed. */
function passedBy(sold: Sales, limit: Sales, share = 1): number | undefined {
  if (sold.all > limit.all * share) return limit.all;
  return sold.services > limit.services * share ? limit.services : undefined;
}

const askTaxOffice =
  "Demandez à votre service des impôts quelles déclarations sont dues, et depuis quand, puis choisissez le régime dans les paramètres.";

/** Euros of VAT in a year up to which a regime may be kept, until the end of 2026. */
const vatLimits: Readonly<Partial<Record<VatRegime, readonly [name: string, most: number]>>> = {
  SIMPLIFIE: ["Le régime simplifié", 15_000],
  TRIMESTRIEL: ["La déclaration par trimestre", 4000],
};

function declaredVat(
  exercise: PeriodRecord,
  { company, declarations, periods, today }: WorkFacts,
): Reminder[] {
  const [name, most] = vatLimits[company?.regime?.vat ?? "FRANCHISE"] ?? [];
  if (!name || !most || today >= "2027") return [];
  const within = periods.flatMap(({ id, exercise_id }) => (exercise_id === exercise.id ? id : []));
  const declared = declarations.flatMap(({ form_code, period_id, state, payable }) =>
    /^(CA3|CA12|3514)$/.test(form_code) && within.includes(period_id ?? "") && state !== "ARCHIVED"
      ? Math.max(payable ?? 0, 0)
      : [],
  );
  const sum = declared.reduce((all, one) => all + one, 0);
  if (sum <= most) return [];
  return [
    {
      family: "regime.review_thresholds",
      stage: "declaration",
      subject: "regime.review_thresholds:vat",
      title: "Vérifier le régime de TVA",
      summary: `${formatAmount(toCents(sum))} de TVA sont déclarés pour l’${exercise.label.toLowerCase()}. ${name} ne vaut que jusqu’à ${formatAmount(toCents(most))} par an.`,
      impact: askTaxOffice,
    },
  ];
}

/** For exercises that aren't calendar years the law doesn't say clearly when the yearly return ends. */
function endOfSimplifiedVat(
  { start_date, end_date, label }: PeriodRecord,
  { periods }: WorkFacts,
): Reminder[] {
  const isYearly = periods.some(
    (vat) => vat.type === "TVA" && vat.start_date === start_date && vat.end_date === end_date,
  );
  if (!isYearly || end_date < "2027") return [];
  return [
    {
      family: "regime.review_thresholds",
      stage: "declaration",
      subject: "regime.review_thresholds:simplified_vat",
      title: "Vérifier le régime simplifié de TVA",
      summary: `Ce régime prend fin avec l’année 2026, et l’${label.toLowerCase()} va au-delà. Demandez à votre service des impôts si une déclaration par trimestre est due dès avril 2027.`,
      impact:
        "Le régime se change dans les paramètres de la société\u00a0; un exercice qui a déjà des pièces garde ici sa déclaration annuelle.",
    },
  ];
}

/** A company without VAT owes it all the same on services and goods bought abroad. */
function foreignPurchases(exercise: PeriodRecord, { company, balances }: WorkFacts): Reminder[] {
  const vat = balances.filter(
    ({ exercise_id, account }) => exercise_id === exercise.id && /^44(52|551|571)/.test(account),
  );
  const isOwed = vat.some(({ account, amount }) => account !== "44551" && amount < 0);
  // Its payment goes to an account of its own.
  const owed = negate(total(vat.map(({ amount }) => amount)));
  if (company?.regime?.vat !== "FRANCHISE" || !isOwed || owed <= 0) return [];
  return [
    {
      family: "declaration.special_cases",
      stage: "declaration",
      subject: "declaration.special_cases:foreign_purchases",
      title: "Déclarer la TVA des achats à l’étranger",
      summary: `Vous devez ${formatAmount(owed)} de TVA sur des achats à l’étranger, même en franchise\u00a0: elle se déclare et se paie pour le mois de l’achat, sur le site des impôts.`,
      impact: "Demandez-y un numéro de TVA intracommunautaire si vous n’en avez pas.",
    },
  ];
}
