import { entriesToComplete } from "../manual-entries/proposed-entries";
import { isMissingFrom, neededForForm, restsOnBalances } from "../periods/missing-work";
import { isSettled, type ObligationState } from "../periods/status";
import type { Day } from "../records/days";
import { isInstalment } from "../records/declarations";
import { formTarget } from "../records/fiscal-forms";
import type { WorkflowFamily } from "../records/workflow-actions";
import { changesResult, comesBefore, keepsBalances } from "./closing-actions";
import type { Draft } from "./draft";
import { companyIn, type Form, type PeriodWork, type WorkFacts } from "./facts";
import { declarationStatus, newestDeclaration } from "./filings";
import { billedLate } from "./year-end-entries";

/** Formalities beside the tax returns, with what each is for. */
const formalities: Readonly<
  Record<string, { family: WorkflowFamily; title: string; impact: string }>
> = {
  DAS2: {
    family: "declaration.service_backed.das2",
    title: "Déclarer les honoraires versés (DAS2)",
    impact: "Elle indique à l’administration les honoraires et commissions que la société a payés.",
  },
  DECLOYER: {
    family: "declaration.service_backed.decloyer",
    title: "Déclarer les loyers des locaux professionnels",
    impact: "La déclaration des loyers sert au calcul de la valeur locative.",
  },
  DEPOT_COMPTES: {
    family: "declaration.service_backed.depot_comptes",
    title: "Déposer les comptes annuels au greffe",
    impact: "Le dépôt est obligatoire après l’approbation des comptes.",
  },
  REVENU_DIRIGEANT: {
    family: "declaration.service_backed.revenu_dirigeant",
    title: "Déclarer les revenus du dirigeant",
    impact: "Le dirigeant reporte ces montants dans sa déclaration de revenus.",
  },
};

/** What a period still has to file, as far as its forms can be prepared. */
export function declarationActions({ period }: PeriodWork, facts: WorkFacts): Draft[] {
  const due = period.obligations.filter((one) => !isSettled(one));
  return [
    ...annualReturnChoice(period, facts),
    ...due.flatMap((obligation) => filing(obligation, { period }, facts)),
  ];
}

function filing(
  obligation: ObligationState,
  { period }: Pick<PeriodWork, "period">,
  facts: WorkFacts,
): Draft[] {
  const { form_code, due_date, ready_on } = obligation;
  const form = facts.forms.get(form_code) ?? { code: form_code, label: form_code, form_type: "" };
  const declaration = newestDeclaration(facts.declarations, period.id, form_code);
  const formality = formalities[form_code];
  const common = {
    stage: "declaration",
    period,
    form: form_code,
    dueDate: period.was_due_before_company ? undefined : due_date,
    impact: "Un dépôt après l’échéance peut entraîner une majoration.",
  } as const;
  switch (declaration?.state) {
    case "PREPARED":
      return [
        {
          ...common,
          family: "declaration.submit",
          subject: `declaration.submit:${form_code}`,
          // What came since it was prepared may change it.
          waitsFor: (other) => holdsUp(other, form, period, facts),
          ...(declarationStatus(obligation, declaration) === "not_due"
            ? {
                title: `Classer ${formTarget(form_code)}`,
                summary: "Rien n’est à payer\u00a0: il suffit de le noter ici.",
              }
            : {
                title: formality ? formality.title : `Déposer ${formTarget(form_code)}`,
                summary:
                  isInstalment(form_code) && declaration.payable === null
                    ? "Son montant n’est pas connu\u00a0: indiquez-le avant de payer."
                    : "La déclaration est prête. Déposez-la, puis notez-le ici.",
              }),
        },
      ];
    case "NEEDS_REVISION":
      return [
        {
          ...common,
          family: "declaration.revise",
          subject: `declaration.revise:${form_code}`,
          ...(declaration.submitted_at
            ? {
                title: `Corriger ${formTarget(form_code)}`,
                summary: "Les comptes ont changé depuis son dépôt.",
              }
            : {
                title: `Préparer à nouveau ${formTarget(form_code)}`,
                summary: "Les comptes ont changé depuis sa préparation.",
              }),
          waitsFor: (other) =>
            holdsUp(other, form, period, facts) ||
            (restsOnBalances(form_code) && closesBefore(other, period, facts)),
        },
      ];
    case undefined:
      break;
    default:
      return [];
  }
  if (ready_on > facts.today) return [];
  if (formality) {
    return [
      {
        ...common,
        ...formality,
        subject: formality.family,
        summary: `Formalité de l’${period.label.toLowerCase()}.`,
        waitsFor: (other) =>
          holdsUp(other, form, period, facts) ||
          // The court gets the accounts that the tax returns were made from.
          (form_code === "DEPOT_COMPTES" &&
            other.period?.id === period.id &&
            !formalities[other.form ?? ""] &&
            /^declaration\.(prepare|submit|revise|special)/.test(other.family)),
      },
    ];
  }
  return [
    {
      ...common,
      family: "declaration.prepare",
      subject: `declaration.prepare:${form_code}`,
      title: `Préparer ${formTarget(form_code)}`,
      summary: basisOf(obligation, period, facts),
      ...(/^LIASSE/.test(form_code) && entriesBefore(period, facts)),
      waitsFor: (other) =>
        holdsUp(other, form, period, facts) ||
        (form_code === "2571" && tellsTaxBefore(other, due_date)) ||
        (restsOnBalances(form_code) && closesBefore(other, period, facts)),
    },
  ];
}

/** Companies are reminded of them before their tax is computed; of owners who pay it themselves the return is all. */
function entriesBefore(
  period: PeriodWork["period"],
  facts: WorkFacts,
): Pick<Draft, "impact" | "entryChoices"> | undefined {
  const setsAside = facts.stock.some(({ exercise_id }) => exercise_id === period.id);
  if (!setsAside || companyIn(period, facts)?.regime?.corporate_tax) return undefined;
  const balances = facts.balances.filter(({ exercise_id }) => exercise_id === period.id);
  const late = billedLate(period, facts);
  return {
    impact: `Saisissez avant elle ${changesResult({ exercise: period, facts, balances })}${late.text}`,
    entryChoices: entriesToComplete(period.end_date, balances, late.parts),
  };
}

/** What the amounts of a return follow from. */
function basisOf(
  { form_code, due_date }: ObligationState,
  { label, start_date, end_date }: PeriodWork["period"],
  { company, periods }: WorkFacts,
): string {
  if (form_code === "2571")
    return "Un quart de l’impôt du dernier exercice déclaré, et ce qui manquait aux acomptes précédents.";
  if (form_code !== "3514") {
    return `${label}\u00a0: la déclaration est calculée à partir des écritures validées.`;
  }
  const taxedSince = company?.vat_since ?? company?.creation_date;
  if (taxedSince && taxedSince >= start_date) {
    return "La première année, la société fixe elle-même cet acompte.";
  }
  if (!periods.some((former) => former.type === "EXERCICE" && former.end_date < start_date)) {
    return "Indiquez la ligne 57 de votre dernière déclaration annuelle.";
  }
  // The first of both follows the last yearly return, which comes within three months.
  const closing = Number(end_date.slice(5, 7));
  const isFirst = (due_date.slice(5, 7) === "12") === (closing >= 3 && closing <= 7);
  const former = Number(end_date.slice(0, 4)) - 1;
  return `${isFirst ? 55 : 40}\u00a0% de la TVA de ${former}, d’après sa déclaration annuelle.`;
}

/** From the second instalment on, each is a quarter of the tax that was due in between. */
const tellsTaxBefore = ({ form, dueDate }: Draft, day: Day) =>
  form === "2572" && Boolean(dueDate) && (dueDate ?? "") < day;

/** The closing of a former exercise that still keeps its balances. */
function closesBefore(
  { family, period: former }: Draft,
  period: PeriodWork["period"],
  facts: WorkFacts,
): boolean {
  return (
    family === "closing_operations.generate_closing" &&
    former !== undefined &&
    keepsBalances(former, period, facts)
  );
}

/** A return needs complete books, an annual one also the entries that close the year. */
function holdsUp(
  other: Draft,
  form: Form,
  period: PeriodWork["period"],
  facts: WorkFacts,
): boolean {
  const { blocking, matters = [], family } = other;
  const needed = neededForForm(form, companyIn(period, facts)?.regime);
  if (needed === "nothing") return false;
  // Without its statement a month looks as if nothing had been paid in it.
  const isFirst = blocking || family === "bank.import_statements";
  // What several papers ask alike stands in the month of the first, and the returns of all wait.
  const asked = new Set(matters.flatMap(({ asked_alike }) => asked_alike ?? []));
  const alike = facts.matters.filter(({ asked_alike }) => asked_alike && asked.has(asked_alike));
  if (isFirst && [...matters, ...alike].some(isMissingFrom(period, needed))) return true;
  // What has days of its own holds up no others.
  const isElsewhere = blocking && matters.length > 0;
  return needed === "everything" && !isElsewhere && comesBefore(other, "returns", period);
}

/** Neither the settings nor the exercise say which annual return applies. */
function annualReturnChoice(period: PeriodWork["period"], { questions }: WorkFacts): Draft[] {
  const asked = questions.some(
    ({ period_id, code }) => period_id === period.id && code === "liasse_regime_choice",
  );
  if (!asked) return [];
  return [
    {
      family: "declaration.special_cases",
      stage: "declaration",
      subject: "declaration.special_cases:liasse_regime_choice",
      title: "Choisir le régime de la liasse fiscale",
      summary: `Le régime réel, normal ou simplifié, de l’${period.label.toLowerCase()} n’est pas encore choisi.`,
      impact: "Il décide des formulaires de la déclaration de résultat.",
      period,
      dueDate: period.due_date,
      blocking: true,
      issues: () => [{ code: "liasse_regime_choice", entity_ids: [period.id] }],
    },
  ];
}
