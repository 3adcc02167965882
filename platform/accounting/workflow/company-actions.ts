import { accounts } from "../core/accounts";
import { firstMoneyEntry } from "../manual-entries/proposed-entries";
import { openingKind } from "../manual-entries/written-entry";
import type { PeriodRecord } from "../periods/load";
import { monthsText } from "../periods/missing-work";
import { counted } from "../records/counted";
import { addDays, type Day, endOfMonth, formatDay } from "../records/days";
import { add, formatAmount, toCents } from "../records/money";
import type { ProposedEntry } from "../records/workflow-actions";
import type { Draft } from "./draft";
import { companyIn, type WorkFacts } from "./facts";

const MOST_NAMED = 3;

/** What the company has to tell before its books can be kept. */
export function companyActions(facts: WorkFacts): Draft[] {
  const isEmpty = !facts.hasOwnPieces && facts.accounts.length === 0;
  return [
    ...identity(facts),
    ...taxSetup(facts),
    ...(isEmpty ? firstImport(facts) : bankSetup(facts)),
    ...openingBalances(facts),
  ];
}

/**
 * When the first return is due: it rests on all that the books begin with. That of a running exercise is a year away,
 * and nobody brings his papers for that day.
 */
const firstDueDate = ({ periods, today }: WorkFacts) =>
  periods
    .filter(({ type, end_date }) => type !== "EXERCICE" || end_date < today)
    .flatMap((period) => (period.managed_externally ? [] : (period.due_date ?? [])))
    .sort()[0];

/** The bank account follows from the first statement. */
function firstImport(facts: WorkFacts): Draft[] {
  return [
    {
      family: "document.import",
      stage: "bank",
      subject: "document.import",
      title: "Importer vos premières pièces",
      summary:
        "Déposez factures, reçus et relevés bancaires dans la conversation\u00a0: l’agent les lit et les range.",
      impact: "Les écritures, la TVA et les déclarations en découlent.",
      dueDate: firstDueDate(facts),
    },
  ];
}

function identity({ company }: WorkFacts): Draft[] {
  const missing = [
    ...(company?.has_address ? [] : ["l’adresse"]),
    ...(company?.legal_form ? [] : ["la forme juridique"]),
    ...(company?.is_nameless ? ["le nom du dirigeant"] : []),
    ...(company?.creation_date ? [] : ["la date de création"]),
  ];
  if (missing.length === 0) return [];
  return [
    {
      family: "company.identity",
      stage: "documents",
      subject: "company.identity",
      title: "Compléter la fiche de la société",
      summary: `Il manque ${new Intl.ListFormat("fr").format(missing)}.`,
      impact:
        "Ces informations figurent sur les déclarations et sur vos factures, et décident des premiers acomptes.",
    },
  ];
}

function taxSetup({ company }: WorkFacts): Draft[] {
  if (company?.regime) return [];
  return [
    {
      family: "company.tax_setup",
      stage: "documents",
      subject: "company.tax_setup",
      title: "Renseigner le régime fiscal",
      summary: "Le régime fiscal de la société n’est pas encore connu.",
      impact: "Il décide des exercices, des déclarations et de leurs échéances.",
      blocking: true,
    },
  ];
}

function bankSetup({ accounts }: WorkFacts): Draft[] {
  if (accounts.length > 0) return [];
  return [
    {
      family: "bank.setup",
      stage: "bank",
      subject: "bank.setup",
      title: "Ajouter le compte bancaire",
      summary: "Aucun compte bancaire avec IBAN n’est enregistré.",
      impact: "Les relevés importés sont rattachés au compte par son IBAN.",
    },
  ];
}

/** What somebody else kept comes into the books: whole years as balances, months of a running one too. */
function openingBalances(facts: WorkFacts): Draft[] {
  const { company, periods, opening, matters } = facts;
  const unkept = periods
    .filter(({ id }) => matters.some((matter) => matter.kind === "month" && matter.id === id))
    .at(-1);
  if (unkept) return missingMonths(unkept, facts);
  const first = periods
    .filter(
      (period) => period.type === "EXERCICE" && !period.managed_externally && !period.is_unclaimed,
    )
    .at(-1);
  if (!first || first.stage === "closed") return [];
  if (opening.there) {
    const { unsettled } = opening;
    if (unsettled.length === 0) return [];
    const named = unsettled
      .slice(0, MOST_NAMED)
      .map(({ name, amount }) => `${name} (${formatAmount(toCents(amount))})`);
    const more = unsettled.length - named.length;
    const names = [...named, ...(more > 0 ? [counted(more, "autre")] : [])].join(", ");
    return [
      {
        stage: "entries",
        period: first,
        family: "opening_balances.review_open_items",
        subject: "opening_balances.review_open_items",
        title: "Suivre les factures reprises à l’ouverture",
        summary:
          unsettled.length > 1
            ? `${unsettled.length} montants repris ne sont pas encore réglés\u00a0: ${names}.`
            : `1 montant repris n’est pas encore réglé\u00a0: ${names}.`,
        impact: "Rapprochez leur règlement lorsqu’il arrive sur le compte bancaire.",
        watched: true,
      },
    ];
  }
  const { creation_date } = company ?? {};
  if (!creation_date || creation_date >= first.start_date) return [];
  // It has neither a balance sheet nor books to take over: its income paper asks for what came in before.
  if (companyIn(first, facts)?.regime?.annual_return === "MICRO") return [];
  const money = firstMoney(first, facts);
  const isKnown = money.length > 0;
  const why = {
    period: first,
    summary: isKnown
      ? `D’après vos relevés, ${formatAmount(add(...money.map(({ amount }) => amount)))} se trouvaient déjà en banque le ${formatDay(first.start_date)}.`
      : `La société existait avant le début de l’${first.label.toLowerCase()}.`,
    impact: isKnown
      ? "Sans cette somme, les comptes et la banque ne disent pas la même chose."
      : "Sans les soldes de départ, le bilan est incomplet.",
    // Whoever keeps the former year here too has them from its closing.
    waitsFor: (other: Draft) => other.family === "period.close_previous",
  };
  return takeOver(
    facts,
    first.start_date,
    why,
    isKnown ? firstMoneyEntry(first.start_date, money, true) : undefined,
  );
}

/**
 * What lay in the bank is all that a liberal profession has to take over: it never had a balance sheet. Others need all
 * their accounts.
 */
function firstMoney(first: PeriodRecord, facts: WorkFacts) {
  const { legal_form, regime } = companyIn(first, facts) ?? {};
  const hasBalances = regime?.activity !== "BNC" || regime.corporate_tax;
  if (hasBalances || legal_form !== "Entrepreneur individuel") return [];
  return facts.accounts.flatMap(({ code = accounts.bank, statements: [statement] }) => {
    const { first: day = "", opens_with: amount } = statement ?? {};
    // What a later one opens with came by months that are missing.
    const isOfStart = day >= first.start_date && day <= endOfMonth(first.start_date);
    return isOfStart && amount ? { account: code, amount: toCents(amount) } : [];
  });
}

/** Until they are there, the returns of the whole exercise would be made of the other months. */
function missingMonths(exercise: PeriodRecord, facts: WorkFacts): Draft[] {
  const months = facts.matters.filter(({ kind, id }) => kind === "month" && id === exercise.id);
  const last = months.at(-1)?.last_day ?? exercise.end_date;
  const { there, from_file } = facts.opening;
  const replaced = there
    ? " Le fichier de l’ancien logiciel complète les soldes de départ. Sans lui, contrepassez-les, puis saisissez-les de nouveau, avec les ventes et les charges compte par compte."
    : "";
  const added = " Un nouveau fichier de l’ancien logiciel ajoute les écritures qui manquent.";
  const absent = `Tenu ailleurs, et absent des comptes\u00a0: ${monthsText(months)}.${from_file ? added : replaced}`;
  const inOneSum = `Les soldes de départ ne donnent que le résultat de ${monthsText(months)}, sans ses ventes ni ses charges. Le fichier des écritures de ces mois les remplace. À défaut, contrepassez-les et saisissez-les de nouveau avec les comptes 6 et 7 de la balance, sans le résultat.`;
  const ways = takeOver(facts, addDays(last, 1), {
    period: exercise,
    summary: there && !from_file && facts.booksBegin > last ? inOneSum : absent,
    impact:
      "Les déclarations de l’exercice comptent toute l’année\u00a0: elles attendent ces mois. Importer leurs pièces et leurs relevés convient aussi.",
    matters: months,
    blocking: true,
  });
  // Balances would count twice what the first file brought.
  return from_file ? ways.filter(({ family }) => family === "opening_balances.import_fec") : ways;
}

/** Both ways: the file of the former program, or its balance on the day before. */
function takeOver(
  facts: WorkFacts,
  day: Day,
  why: Pick<Draft, "period" | "summary" | "impact" | "matters" | "blocking" | "waitsFor">,
  known?: ProposedEntry,
): Draft[] {
  const way = {
    ...why,
    stage: "entries",
    subject: "opening_balances",
    alternatives: "opening_balances",
    dueDate: firstDueDate(facts),
  } as const;
  return [
    {
      ...way,
      family: "opening_balances.import_fec",
      title: "Importer les comptes de l’ancien logiciel",
    },
    {
      ...way,
      family: "opening_balances.manual",
      title: "Saisir les soldes de départ",
      entry: {
        type_od: openingKind,
        date_piece: day,
        libelle: "Soldes de départ",
        // True of whichever day the form gets.
        justification: known?.justification ?? "Balance des anciens comptes, arrêtée la veille",
        ...(known?.lignes && { lignes: known.lignes }),
      },
    },
  ];
}
