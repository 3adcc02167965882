import { isSelfAssessed } from "../entries/rules/vat";
import { lastDeduction } from "../periods/locks";
import { rateOf } from "../pieces/amount-lines";
import { acknowledge, choices, type Raised, raise } from "../pieces/blocking";
import {
  type CompanyFacts,
  chargedVatOn,
  isCompany,
  isEmployer,
  isManager,
  isOwnSide,
} from "../pieces/company-facts";
import type { Facts, InvoiceFacts, PayslipFacts, Piece } from "../pieces/facts";
import { type Day, endOfMonth, formatDay } from "../records/days";
import { natureLabels } from "../records/labels";
import { abs, add, type Cents, formatAmount, noCents, subtract, toEuros } from "../records/money";
import { sirenIn } from "../records/names";
import { isOfFormerBooks } from "../records/pieces";
import type { ValidationError } from "../records/refusals";
import { type StatementPlace, statementDataQuestions } from "./statement-questions";

/** What the data of a piece are compared with. */
export interface Surroundings {
  readonly today: Day;
  readonly company: CompanyFacts | undefined;
  /** Required fields without value. */
  readonly missing: readonly ValidationError[];
  /** State of the books at the piece's date. */
  readonly period: "open" | "closed" | "closed_year" | "elsewhere" | "before" | "none";
  /** What an exercise that takes nothing more counted of this bill before it came. */
  readonly awaited: Cents | undefined;
  readonly statement: StatementPlace;
  /** The reader's own doubts. */
  readonly classification: "sure" | "unsure" | "not_accounting";
}

/** Open questions on what was read from a piece. */
export function dataQuestions(piece: Piece, around: Surroundings): Raised[] {
  const { facts } = piece;
  if (around.classification === "not_accounting") return [notAccounting()];
  return [
    ...missingData(around.missing),
    ...(around.classification === "unsure" ? [uncertainNature(piece)] : []),
    ...(facts.kind === "invoice" ? invoiceQuestions(facts, around) : []),
    ...(facts.kind === "payslip" ? employerQuestion(facts, around) : []),
    ...(facts.kind === "statement" ? statementDataQuestions(facts, around.statement) : []),
    ...(facts.kind === "entry" ? entryQuestions(facts) : []),
    ...dateQuestions(piece, around),
  ];
}

/** Without these answers nobody knows who stands on the other side. */
export function isReadable(questions: readonly Raised[]): boolean {
  const unclear = ["extraction_failed", "classification_autre", "orientation_undetermined"];
  return !questions.some(({ code }) => unclear.includes(code));
}

function missingData(missing: readonly ValidationError[]): Raised[] {
  if (missing.length === 0) return [];
  return [
    raise("extraction_failed", "Des informations obligatoires manquent sur cette pièce.", {
      details: { context: { errors: missing.map(({ loc, msg }) => `${pathText(loc)}: ${msg}`) } },
      resolution_schema: { variant: "annotation_patch" },
    }),
  ];
}

/** "montants.detail_ht[0].taux_tva" */
function pathText(path: readonly (string | number)[]): string {
  return path
    .map((step, index) => (typeof step === "number" ? `[${step}]` : index > 0 ? `.${step}` : step))
    .join("");
}

function notAccounting(): Raised {
  return raise("classification_autre", "Ce document ne semble pas être une pièce comptable.", {
    resolution_schema: {
      layout: "choice",
      choice_key: "action",
      choices: [
        { value: "reject", label: "Écarter" },
        { value: "reclassify", label: "Reclasser" },
      ],
      extra_fields: {
        new_type: {
          type: "enum",
          label: "Nature",
          required: true,
          // Where the books begin isn't told in passing.
          options: Object.keys(natureLabels).filter(
            (nature) => !isOfFormerBooks(nature) && nature !== "OPENING_BALANCES",
          ),
        },
      },
    },
  });
}

function uncertainNature({ nature }: Piece): Raised {
  return raise(
    "classification_needs_review",
    `La nature de cette pièce est incertaine\u00a0: «\u00a0${natureLabels[nature]}\u00a0» est-il exact\u00a0?`,
    acknowledge,
  );
}

/** What the manager's wife earns elsewhere comes in the same heap of papers. */
function employerQuestion({ employer }: PayslipFacts, { company }: Surroundings): Raised[] {
  if (!employer || !company || isEmployer(employer, company)) return [];
  return [
    raise(
      "classification_needs_review",
      `Ce bulletin de paie vient de «\u00a0${employer}\u00a0». Est-ce un salaire de votre société\u00a0?`,
      choices({ value: "reject", label: "Non, l’écarter" }, { value: "keep", label: "Oui" }),
    ),
  ];
}

function invoiceQuestions(facts: InvoiceFacts, around: Surroundings): Raised[] {
  const questions: Raised[] = [];
  if (facts.gap !== 0 && around.missing.length === 0) questions.push(wrongTotal(facts));
  const { company } = around;
  if (company && !isOriented(facts, company)) questions.push(orientationQuestion(facts, company));
  return questions;
}

/** A paper with the number of another company most likely is that one's, and came here by mistake. */
function orientationQuestion({ side, sender, receiver }: InvoiceFacts, company: CompanyFacts) {
  const [own, other] = side === "sale" ? [sender, receiver] : [receiver, sender];
  const stranger = other && isCompany(other, company) ? undefined : own;
  const siren = sirenIn(stranger?.registrationNumber) ?? sirenIn(stranger?.vatNumber);
  const name = stranger?.name
    ? `, au nom de «\u00a0${stranger.name}\u00a0»${siren ? ` (SIREN ${siren})` : ""}`
    : "";
  const sides = [
    { value: "FACTURE_FOURNISSEUR", label: "Reçue d’un fournisseur" },
    { value: "FACTURE_CLIENT", label: "Émise pour un client" },
  ];
  const neither = { value: "reject", label: "Ni l’un ni l’autre\u00a0: l’écarter" };
  return raise(
    "orientation_undetermined",
    `La société n’apparaît pas à sa place sur cette pièce${name}\u00a0: l’a-t-elle reçue ou émise\u00a0?`,
    choices(...(siren ? [neither, ...sides] : [...sides, neither])),
  );
}

function wrongTotal(facts: InvoiceFacts): Raised {
  const { gap, isOverbilled, side, lines } = facts;
  const size = formatAmount(abs(gap));
  // Totals alone would put all of it under one rate, and into the wrong boxes of the return.
  const hasSeveralRates =
    side === "sale" &&
    gap > 0 &&
    lines.every(({ vatRate }) => vatRate === 0) &&
    !rateOf(add(...lines.map(({ net }) => net)), gap);
  return raise(
    "tva_mismatch",
    isOverbilled
      ? `La TVA facturée dépasse de ${size} celle que donnent les taux : ce surplus n’est pas déductible. Demandez une facture corrigée, ou comptez-le en montant non taxable.`
      : `Le total TTC ${gap > 0 ? "dépasse de" : "est inférieur de"} ${size} ${gap > 0 ? "" : "à "}la somme des montants HT, de la TVA et du non taxable${hasSeveralRates ? "\u00a0: indiquez le montant HT de chaque taux" : ""}.`,
    {
      details: {
        targets: [
          ["montants", "ttc"],
          ["montants", "detail_ht"],
        ],
      },
      ...(!hasSeveralRates && {
        resolution_schema: {
          layout: "fields",
          fields: {
            montant_ht: { type: "number", label: "Montant HT", required: true },
            montant_tva: { type: "number", label: "Montant de TVA", required: true },
            montant_ttc: { type: "number", label: "Montant TTC", required: true },
            montant_non_taxable: { type: "number", label: "Montant non taxable" },
          },
          ...(isOverbilled && !facts.foreign && { prefill: withoutSurplus(facts) }),
        },
      }),
    },
  );
}

/** The amounts of an invoice whose VAT is too high, with what is too much as a part of the price. */
function withoutSurplus({ total = noCents, lines }: InvoiceFacts) {
  const taxed = lines.filter(({ vatRate }) => vatRate > 0);
  const [net, vat] = [add(...taxed.map((line) => line.net)), add(...taxed.map((line) => line.vat))];
  return {
    montant_ht: toEuros(net),
    montant_tva: toEuros(vat),
    montant_ttc: toEuros(total),
    montant_non_taxable: toEuros(subtract(total, add(net, vat))),
  };
}

/** Purchases reach the company or its manager; sales come from the company. */
export function isOriented(facts: InvoiceFacts, company: CompanyFacts): boolean {
  const { sender, receiver, side } = facts;
  // Tickets name no buyer, and the data of an invoice without parties are incomplete anyway.
  if (facts.variant === "expense" || !sender || !receiver) return true;
  if (side === "sale") return isOwnSide(sender, company) && !isCompany(receiver, company);
  return (
    (isOwnSide(receiver, company) || isManager(receiver, company)) && !isCompany(sender, company)
  );
}

function entryQuestions({ lines }: Extract<Facts, { kind: "entry" }>): Raised[] {
  const gap = subtract(
    add(...lines.map(({ debit }) => debit)),
    add(...lines.map(({ credit }) => credit)),
  );
  if (gap === 0) return [];
  return [
    raise(
      "desequilibre_comptable",
      `Les débits et les crédits diffèrent de ${formatAmount(abs(gap))}.`,
      { details: { targets: [["lignes"]] } },
    ),
  ];
}

/** Fields that may date a piece. */
const datingFields = ["date_facture", "date_frais", "periode", "date_emission", "date_piece"];

const outsideBooks = {
  closed: (day: string) =>
    `La date du ${day} appartient à une période clôturée. Corrigez la date ou rouvrez la période.`,
  closed_year: (day: string) =>
    `La date du ${day} appartient à une période clôturée. Corrigez la date, rouvrez la période ou comptez cette pièce dans l’exercice en cours.`,
  // What was still owed then stands in the opening balances: it would count twice.
  elsewhere: (day: string) =>
    `L’exercice du ${day} est tenu ailleurs, avec cette pièce. Supprimez-la ici ou corrigez sa date.`,
  before: (day: string) =>
    `Ce qui date du ${day} est tenu ailleurs, avec cette pièce. Supprimez-la ici ou corrigez sa date.`,
  none: (day: string) =>
    `Aucun exercice ne contient la date du ${day}. Corrigez la date ou ajoutez l’exercice.`,
};

/**
 * A purchase may come to light after its year was closed, with the right date on it, and a tax weeks after its notice.
 * What a buyer owes himself, or gets back, belongs to the return of then.
 */
export const maySlipLater = (facts: Facts): boolean =>
  facts.kind === "tax_notice" ||
  (facts.kind === "invoice" &&
    facts.side === "purchase" &&
    facts.variant !== "credit_note" &&
    !isSelfAssessed(facts));

/** A sale slips into the next year only where its own had counted it before it was billed. */
export const mayCountLater = (facts: Facts): boolean =>
  maySlipLater(facts) ||
  (facts.kind === "invoice" && facts.side === "sale" && facts.variant === "invoice");

function countLater({ facts }: Piece, { company, today, awaited }: Surroundings) {
  const { date = today } = facts;
  const hasVat =
    facts.kind === "invoice" &&
    facts.side === "purchase" &&
    facts.lines.some(({ vat }) => vat !== 0) &&
    chargedVatOn(company, date);
  const last = lastDeduction(date);
  const vat =
    today > last
      ? "Sa TVA n’est plus déductible"
      : `Sa TVA reste déductible jusqu’au 31 décembre ${last.slice(0, 4)}`;
  const unsure = hasVat
    ? `${vat}\u00a0; demandez à un comptable si la charge l’est encore.`
    : "Demandez à un comptable si la charge est encore déductible.";
  return {
    advice: awaited ? hasVat && `${vat}.` : facts.kind === "invoice" && unsure,
    ...choices({
      value: "current_exercise",
      label: `La compter dans l’exercice ${awaited ? "suivant" : "en cours"}`,
    }),
  };
}

/** It has no entry that any year could lack. */
const isGift = (facts: Facts) =>
  facts.kind === "invoice" &&
  facts.total === 0 &&
  facts.lines.every(({ net, vat }) => net === 0 && vat === 0);

function dateQuestions(piece: Piece, around: Surroundings): Raised[] {
  const { facts, data } = piece;
  const { today, period } = around;
  const { kind, date } = facts;
  // A lease may begin long before the books, or next year.
  if (!date || kind === "commitment" || kind === "none") return [];
  const field = kind === "statement" ? "operations" : datingFields.find((key) => data?.[key]);
  const details = field ? { details: { targets: [[field]] } } : {};
  const questions: Raised[] = [];
  // Payslips bear the last day of their month and come before it.
  if (date > (kind === "payslip" ? endOfMonth(today) : today)) {
    questions.push(
      raise("date_future", `Cette pièce est datée du ${formatDay(date)}, dans le futur.`, {
        ...acknowledge,
        ...details,
      }),
    );
  }
  if (period !== "open" && !isGift(facts)) {
    const isFormer = (period === "elsewhere" || period === "before") && maySlipLater(facts);
    const { advice, ...answer } =
      around.awaited || isFormer || period === "closed_year"
        ? countLater(piece, around)
        : { advice: "" };
    const unless = isFormer
      ? "Si votre ancien comptable ne l’a pas comptée, comptez-la dans l’exercice en cours."
      : "";
    const why = around.awaited
      ? [
          `Est-ce la facture attendue de ${formatAmount(around.awaited)}\u00a0? Les comptes de son exercice la comptent déjà, et le suivant reprend ce montant\u00a0: comptez-la dans celui-ci.`,
          period !== "closed_year" && "Sinon, supprimez-la ici ou corrigez sa date.",
        ]
      : [outsideBooks[period](formatDay(date)), unless];
    const text = [...why, advice].filter(Boolean).join(" ");
    questions.push(raise("period_mismatch", text, { ...details, ...answer }));
  }
  return questions;
}
