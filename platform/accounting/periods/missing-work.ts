import type { FiscalSettingsRecord } from "../records/company";
import { addDays, type Day, formatDay } from "../records/days";
import { isInstalment } from "../records/declarations";
import { groupBy } from "../records/group";
import { formatAmount, toCents } from "../records/money";
import { monthLabel, restOfMonthLabel } from "../records/months";
import type { PeriodType } from "../records/periods";
import type { Choice, IssueCode } from "../records/workflow-actions";

/** Something that happened, and that the books lack or hold as a proposal only. */
export interface MissingWork {
  /**
   * A piece that is not understood yet, an unexplained movement, an entry that nobody approved; a whole month
   * that somebody else kept, or that no statement of an account tells; what equipment lost, or that it left; cash that nobody explained.
   */
  readonly kind: "piece" | "movement" | "entry" | "month" | "statement" | "equipment" | "till";
  /** Of a month and of equipment that of its exercise, of a statement that of its account. */
  readonly id: string;
  /** The piece to open: of a movement its statement, of a till none where all of it holds too little. */
  readonly document_id: string | null;
  /** None for a piece that nobody has read: it may belong to any period. */
  readonly first_day: Day | null;
  readonly last_day: Day | null;
  /** False for what no VAT return ever counts. */
  readonly concerns_vat: boolean;
  readonly code: IssueCode;
  readonly name: string;
  readonly amount: number | null;
  /** What of it nobody has approved yet, where that is told. */
  readonly waiting?: number | null;
  /** What is asked about it, as its piece tells. */
  readonly question: string | null;
  /** The closed period that keeps a payment from being booked. */
  readonly locked_by?: string | null;
  /** What that payment would owe, or what the question is about: below zero where it is deducted. */
  readonly vat?: number | null;
  readonly choices?: readonly Choice[] | null;
  /** What other papers of a till or a service ask too: one answer is for all. */
  readonly asked_alike?: string | null;
}

/** Which part of the books has to be complete. */
type Completeness = "everything" | "receipts" | "vat" | "nothing";

/** How the profit of an exercise is declared, and whose income it is. */
export interface AnnualRegime {
  readonly corporate_tax: boolean;
  readonly annual_return: FiscalSettingsRecord["regime_fiscal"];
}

/** For a period to close, or to be declared as a whole. */
export function neededFor(type: PeriodType): Completeness {
  if (type === "TVA") return "vat";
  // An instalment follows from the tax of the last year.
  return type === "IS_ACOMPTE" ? "nothing" : "everything";
}

/**
 * For one form to be prepared: formalities stand alone, and instalments follow from the last year. But who is taxed on
 * the profit himself declares it by what his income paper says: a liberal profession files no other return from here,
 * and a micro business reports its receipts alone.
 */
export function neededForForm(
  form: { readonly code: string; readonly form_type: string },
  regime: AnnualRegime | undefined | null,
): Completeness {
  if (form.code === "REVENU_DIRIGEANT" && regime && !regime.corporate_tax) {
    return regime.annual_return === "MICRO" ? "receipts" : "everything";
  }
  if (isInstalment(form.code) || form.form_type === "FORMALITE") return "nothing";
  return form.form_type === "TVA" ? "vat" : "everything";
}

/** It counts what the exercise began with: without that, last year's debts would look prepaid. */
export function restsOnBalances(formCode: string): boolean {
  return /^(CA12|2572|LIASSE_.*|DEPOT_COMPTES)$/.test(formCode);
}

interface Days {
  readonly start_date: Day;
  readonly end_date: Day;
}

type Place = Pick<MissingWork, "first_day" | "last_day" | "concerns_vat"> &
  Partial<Pick<MissingWork, "kind" | "asked_alike">>;

/** Whether something is missing from these days. */
export function isMissingFrom({ start_date, end_date }: Days, needed: Completeness) {
  return ({ kind, first_day, last_day, concerns_vat }: Place): boolean => {
    if (needed === "receipts" && kind === "equipment") return false;
    if (needed === "nothing" || (needed === "vat" && !concerns_vat)) return false;
    return (first_day ?? start_date) <= end_date && (last_day ?? end_date) >= start_date;
  };
}

/** What several papers ask alike is one question, of the first of them. */
export function askedOnce<Missing extends Pick<MissingWork, "asked_alike">>(
  missing: readonly Missing[],
): Missing[] {
  const known = new Set<string>();
  return missing.filter(({ asked_alike: asked }) => {
    const isNew = !asked || !known.has(asked);
    if (asked) known.add(asked);
    return isNew;
  });
}

/** What these days still lack. */
export function missingFrom<Missing extends Place>(
  days: Days,
  needed: Completeness,
  missing: readonly Missing[],
): Missing[] {
  return askedOnce(missing.filter(isMissingFrom(days, needed)));
}

/** Depreciation, and what was sold or scrapped. */
export function equipmentText({ name, amount }: Pick<MissingWork, "name" | "amount">): string {
  const lost = amount
    ? `${formatAmount(toCents(amount))} d’amortissements ne sont pas encore comptabilisés.`
    : "";
  return [lost, name && `À sortir des comptes\u00a0: ${name}.`].filter(Boolean).join(" ");
}

/** What is asked may begin with a sale of before. */
export const ownDay = ({ asked_alike, first_day, last_day }: Place) =>
  asked_alike ? last_day : first_day;

/** One sentence that names it. */
function sentenceFor(missing: MissingWork): string {
  const { kind, document_id, name, first_day, amount, question } = missing;
  if (kind === "equipment") return equipmentText(missing);
  const own = ownDay(missing);
  const day = own ? ` du ${formatDay(own)}` : "";
  const sum = amount ? ` (${formatAmount(toCents(amount))})` : "";
  if (kind === "till" && !document_id) {
    return `La caisse est à ${formatAmount(toCents(amount ?? 0))}${first_day ? ` au ${formatDay(first_day)}` : ""}\u00a0: il manque des ventes en espèces, ou ce qui y a été mis.`;
  }
  const subject = `«\u00a0${name}\u00a0»${day}${sum}`;
  if (kind === "entry") return `L’écriture ${subject} attend votre validation.`;
  if (kind === "movement") return `Le mouvement ${subject} ${question ?? "reste à expliquer."}`;
  if (kind === "till") return `Comment la recette ${subject} a-t-elle été payée\u00a0?`;
  return question
    ? `La pièce ${subject} est à compléter\u00a0: ${question}`
    : `La pièce ${subject} n’a pas encore été lue.`;
}

/** "janvier à mars 2026", "mars 2026 et mai 2026" */
export function monthsText(months: readonly Place[]): string {
  const runs: { first: Day; last: Day }[] = [];
  for (const { first_day, last_day } of months) {
    if (!first_day || !last_day) continue;
    const run = runs.at(-1);
    if (run && addDays(run.last, 1) === first_day) run.last = last_day;
    else runs.push({ first: first_day, last: last_day });
  }
  const texts = runs.map(({ first, last }) => {
    const [begin, end] = [monthLabel(first), monthLabel(last)];
    if (begin === end) return end;
    return `${first.slice(0, 4) === last.slice(0, 4) ? begin.slice(0, -5) : begin} à ${end}`;
  });
  return new Intl.ListFormat("fr").format(texts);
}

/** What lacks as a whole is told first, with all of its months. */
function monthSentences(missing: readonly MissingWork[]): string[] {
  return [...groupBy(missing, ({ kind, id }) => `${kind} ${id}`).values()].flatMap((months) => {
    const [first, another] = months;
    const named = monthsText(months);
    if (first?.kind === "statement") {
      const rest = restOfMonthLabel(first.first_day ?? "", first.last_day ?? "");
      return `Les relevés de «\u00a0${first.name}\u00a0» manquent\u00a0: ${another ? named : rest}.`;
    }
    return `Les comptes tenus ailleurs manquent\u00a0: ${named}. Reprenez-les, ou importez leurs pièces.`;
  });
}

const isWhole = ({ kind }: MissingWork) => kind === "month" || kind === "statement";

const mostNamed = 3;

/** Why something can't be done yet. */
export const refusalFor = (action: string, missing: readonly MissingWork[]) =>
  `${action} impossible pour le moment. ${listMissing(missing)}`;

/** The first of it by name, the rest counted. */
export function listMissing(missing: readonly MissingWork[]): string {
  const sentences = [
    ...monthSentences(missing.filter(isWhole)),
    ...missing.filter((one) => !isWhole(one)).map(sentenceFor),
  ];
  const named = sentences.slice(0, mostNamed);
  const more = sentences.length - named.length;
  if (more > 0) named.push(more > 1 ? `Et ${more} autres points.` : "Et un autre point.");
  return named.join(" ");
}

/** The first thing that is missing. */
export function firstOf(missing: readonly MissingWork[]): string | undefined {
  return monthSentences(missing.filter(isWhole))[0] ?? missing.map(sentenceFor)[0];
}
