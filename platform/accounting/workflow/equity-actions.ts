import {
  allocationEntry,
  capitalEntry,
  dividendEntry,
  legalReserve,
  missingCapital,
  undecidedDividends,
} from "../manual-entries/proposed-entries";
import { periodLabel } from "../periods/calendar";
import type { PeriodRecord } from "../periods/load";
import { ownersOf } from "../records/company";
import { addDays, addMonths } from "../records/days";
import { type Cents, formatAmount, negate, subtract, toCents } from "../records/money";
import { type Operation, sizeOf, sum, type Year } from "./closing-year";
import { type CompanyRecord, companyIn, type WorkFacts } from "./facts";

/** What owners decide on: the capital, and the result of the year before. */
export const equityActions = (year: Year): Operation[] => [
  ...capital(year),
  ...allocation(year),
  ...dividends(year),
];

/** Who is taxed on the profit itself owes nothing more when he takes it. */
const taxOnDividends = (regime: CompanyRecord["regime"] | undefined) =>
  regime?.corporate_tax === false
    ? "Ce bénéfice est déjà imposé comme revenu\u00a0: ce qui en est retiré ne l’est pas une seconde fois."
    : "Les dividendes se déclarent, avec leurs prélèvements\u00a0: formulaire 2777, au plus tard le 15 du mois qui suit leur paiement.";

/** Paid out of former profits before anybody noted the decision: the balance sheet would show them as lent. */
function dividends({ exercise, ended, facts, balances }: Year): Operation[] {
  const amount = undecidedDividends(balances);
  if (amount === 0) return [];
  const { legal_form: form, regime } = companyIn(exercise, facts) ?? {};
  return [
    {
      family: "closing_operations.post_dividends",
      subject: "closing_operations.post_dividends",
      title: "Noter la décision de distribuer des dividendes",
      summary: `${formatAmount(amount)} de dividendes sont payés, mais la décision ${ownersOf(form)} manque dans les comptes.`,
      impact: `Sans elle, le bilan les montre comme dus à la société. ${taxOnDividends(regime)}`,
      // The levies on them can't wait for the year's end.
      dueDate: ended ? exercise.due_date : undefined,
      entry: dividendEntry(ended ? exercise.end_date : facts.today, amount, form),
    },
  ];
}

/** A year that was opened again after its owners decided leaves the difference alone; a loss counts up. */
export const leftToAllocate = (result: Cents) =>
  `${sizeOf(result)} de ${result < 0 ? "plus" : "moins"} à répartir\u00a0: le résultat a changé depuis son affectation, n’était pas affecté en entier, ou l’était deux fois.`;

/** Once it is over. Books that begin with an exercise have none before it: their balances tell its result. */
function yearBefore(
  exercise: PeriodRecord,
  { periods, booksBegin }: WorkFacts,
): Pick<PeriodRecord, "id" | "label" | "end_date"> | undefined {
  const former = periods.find(
    ({ type, end_date }) => type === "EXERCICE" && end_date < exercise.start_date,
  );
  if (former) {
    const isOver = former.stage === "closed" || former.managed_externally || former.is_unclaimed;
    return isOver ? former : undefined;
  }
  if (booksBegin > exercise.start_date) return undefined;
  const end_date = addDays(exercise.start_date, -1);
  const label = periodLabel({ type: "EXERCICE", start: end_date, end: end_date });
  return { id: exercise.id, label, end_date };
}

/** The result of the year before stays apart until its owners have decided on it. */
function allocation(year: Year): Operation[] {
  const { exercise, facts, written } = year;
  const result = sum(year, /^12/);
  const former = yearBefore(exercise, facts);
  if (!former || result === 0 || written.has("cloture_resultat")) return [];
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
          : `Il va en réserve, se reporte ou se distribue. ${taxOnDividends(regime)}`,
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

/** Of a company whose own capital nobody told: what is paid in is all that is known of it. */
const untold = { told: null, subscribed: 0, uncalled: 0, called: 0 };

/** What partners paid in stays on 4561 until somebody says that it is the capital of the statutes (101). */
function capital(year: Year): Operation[] {
  const { exercise, ended, facts, balances } = year;
  const known = facts.company?.capital ?? untold;
  const paid = negate(sum(year, /^4561/));
  const missing = missingCapital(known);
  const earlier = facts.periods.filter(
    ({ type, stage, managed_externally, end_date }) =>
      type === "EXERCICE" &&
      stage === "open" &&
      !managed_externally &&
      end_date < exercise.start_date,
  );
  const isPaidBefore = facts.balances.some(
    ({ exercise_id, account, amount }) =>
      account.startsWith("4561") && amount < 0 && earlier.some(({ id }) => id === exercise_id),
  );
  // Each entry tells how much the next one still lacks.
  if (isPaidBefore) return [];
  // Books that were taken over in part may lack the capital.
  const isIncomplete = missing > 0 && known.subscribed > 0 && earlier.length === 0;
  if (paid <= 0 && !(paid === 0 && isIncomplete)) return [];
  const owed = subtract(missing, paid);
  const waits =
    paid > 0
      ? `${formatAmount(paid)} versés par les associés ne comptent pas encore dans le capital (compte 4561).`
      : `Les comptes montrent ${formatAmount(toCents(known.subscribed))} de capital.`;
  const day = ended ? exercise.end_date : facts.today;
  const entry = capitalEntry(balances, known, day);
  const asLoan = capitalEntry(balances, known, day, "loan");
  const isBeyond = entry.lignes?.some(({ compte }) => compte === "104");
  const capitalTold = formatAmount(toCents(known.told ?? 0));
  const rest =
    owed > 0
      ? ` Sur les ${capitalTold} des statuts, il manque ${formatAmount(owed)}\u00a0: ce qui reste à verser va au compte 109, ou 4562 si la société l’a déjà appelé.`
      : isBeyond
        ? ` Ce qui dépasse les ${capitalTold} des statuts est une prime d’émission si l’acte en prévoit une (compte 104), sinon un prêt des associés (compte 455).`
        : "";
  return [
    {
      family: "closing_operations.pass_capital",
      subject: "closing_operations.pass_capital",
      title: paid > 0 ? "Passer les apports au capital" : "Compléter le capital",
      summary: `${waits}${rest}`,
      impact: "Le bilan montre le capital inscrit dans les statuts.",
      dueDate: exercise.due_date,
      // Only they know which of both it is: founders seldom agree on a premium.
      ...(isBeyond
        ? { entryChoices: known.subscribed > 0 ? [entry, asLoan] : [asLoan, entry] }
        : { entry }),
    },
  ];
}
