/*
 * Turns a source's stored answers into the questions its page shows, each with its wording, its
 * options and what was said so far. Which questions appear depends on the kind of the source, on
 * the other sources and on earlier answers. Names and labels for the lists come from here too, so
 * that they read alike wherever they are shown.
 */
import type { Day } from "../../../../platform/accounting/records/days";
import {
  depositsCounted,
  heldBy,
  invoicesCounted,
  isDesk,
  type SourceAnswer,
  salesShared,
  sourceKinds,
} from "../../../../platform/accounting/records/sales-sources";
import type { SalesSourceRow } from "../../company-sql";

export type Answer = SourceAnswer["answer"];

/**
 * The `Record` type demands a label for each possible answer, so a new one doesn't compile until
 * it is worded here.
 */
const labels: Readonly<Record<Answer, string>> = {
  all: "Toutes",
  paid: "Celles payées sur place ou par carte",
  none: "Aucune",
  counted: "Comptés le jour de leur paiement",
  apart: "Comptés à part",
  same: "Oui, les mêmes ventes",
  other: "Non, d’autres ventes",
};

const optionsOf = (values: readonly Answer[]) =>
  values.map((value) => ({ value, label: labels[value] }));

/** What a source can be asked, with what was said. */
export interface ToldOfSource {
  readonly about: string;
  readonly title: string;
  readonly description: string;
  readonly options: ReturnType<typeof optionsOf>;
  /** The last one holds. */
  readonly answers: readonly SourceAnswer[];
}

/** Two that are called alike are told apart by their papers. */
export function nameOf(source: SalesSourceRow, all: readonly SalesSourceRow[]): string {
  // A source without a name goes by the label of its kind, so two unnamed ones of the same kind
  // count as alike.
  const name = ({ name, kind }: SalesSourceRow) => name || sourceKinds[kind];
  // The source is told from the others by identity, so it must be an element of `all`: a copy of
  // it would count as a namesake. Two called "Caisse" become "Caisse (mars.pdf)" and "Caisse
  // (avril.pdf)", and one without a paper keeps the bare name.
  const isOnly = all.every((one) => one === source || name(one) !== name(source));
  return isOnly || !source.paper ? name(source) : `${name(source)} (${source.paper.name})`;
}

/**
 * Days written as year, month, day sort rightly as text, and an answer without a day comes first.
 * `answerBefore` relies on this order: with "none" since ever and "all" since 2025-03-01, it gives
 * "none" for 2025-03-01 itself and "all" from the day after.
 */
const byDay = (one: SourceAnswer, other: SourceAnswer) =>
  (one.since ?? "").localeCompare(other.since ?? "");

export function toldOfSource(
  source: SalesSourceRow,
  all: readonly SalesSourceRow[],
): readonly ToldOfSource[] {
  const { id, kind } = source;
  // The stored answers stay as they are, since filtering makes a new array. Answers of the same
  // day keep their order, so the later entry holds.
  const about = (subject: string) =>
    source.answers.filter((one) => one.about === subject).toSorted(byDay);
  const invoices = {
    about: "invoices",
    title: "Vos factures",
    description: "Celles qui sont aussi dans ses totaux",
    options: optionsOf(invoicesCounted),
    answers: about("invoices"),
  };
  const deposits = {
    about: "deposits",
    title: "Vos acomptes",
    description: "Ceux que vos clients paient sur place",
    options: optionsOf(depositsCounted),
    answers: about("deposits"),
  };
  // Who has no invoices there has no deposits either.
  const hasInvoices = !["none", undefined].includes(invoices.answers.at(-1)?.answer);
  // The source itself is in this list too, but is never asked about: its own row appears only if
  // it has answers. Others are asked about if `heldBy` names their kind for this one.
  const others = all.map((other) => ({
    about: other.id,
    title:
      other.id === id
        ? "Déjà dans ses autres relevés\u00a0?"
        : `Déjà dans «\u00a0${nameOf(other, all)}\u00a0»\u00a0?`,
    description: "Les mêmes ventes ne comptent qu’une fois",
    options: optionsOf(salesShared),
    answers: about(other.id),
    isAsked: other.id !== id && heldBy[kind].includes(other.kind),
  }));
  // A question that has answers stays in sight even when it would no longer be asked, so that what
  // was said can still be seen and changed. Deposits without answers need a desk whose last answer
  // on invoices is neither missing nor "none".
  return [
    invoices,
    ...(deposits.answers.length > 0 || (isDesk(kind) && hasInvoices) ? [deposits] : []),
    ...others.filter(({ answers, isAsked }) => isAsked || answers.length > 0),
  ];
}

/** What holds right before a day, by what was said so far. */
export const answerBefore = ({ answers }: ToldOfSource, day: Day): Answer | undefined =>
  answers.findLast(({ since = "" }) => since < day)?.answer;

export const labelOf = (answer: Answer) => labels[answer];
