/*
 * Turns the loosely typed data of a document into the facts that accounting works with. readFacts
 * picks a schema by document type, parses the data with it and maps the result; invoices go on
 * through amountLines, and statements have each operation signed and converted. Field schemas fall
 * back instead of failing, so a malformed value becomes undefined, zero, false or an empty list
 * rather than an error. Amounts turn into cents while parsing, so the code after it must not
 * convert them again.
 */
import { z } from "zod";
import { documentType } from "../annotation/documents";
import { boolean, day, number, optional, text } from "../core/fields";
import { countryCode } from "../records/country";
import { endOfMonth } from "../records/days";
import { type Nature, natureLabel } from "../records/labels";
import {
  abs,
  add,
  type Cents,
  negate,
  noCents,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import { type SourceKind, sourceKinds } from "../records/sales-sources";
import { isBalance, mainPoste } from "../records/statement-balances";
import { allOf, chargesFrenchVat } from "../records/third-parties";
import { contractTypes, frequencies } from "../records/told-contract";
import { amountLines, convert, isTaxedAbroad } from "./amount-lines";
import type {
  Data,
  Facts,
  InvoiceFacts,
  LoanInstalment,
  Operation,
  Party,
  StatementFacts,
} from "./facts";
import { withReceiptKeys, withSender } from "./receipt-keys";

/** A value of another type counts as missing; the check of the data tells it apart. */
function maybe<Schema extends z.ZodType>(schema: Schema) {
  // The catch has to wrap the optional schema, so that a value of the wrong type ends up as
  // undefined just like an absent one.
  return optional(schema).catch(undefined);
}

const texts = maybe(text);
const days = maybe(day);
const flags = maybe(boolean).transform((value) => value ?? false);
/**
 * Keeps a missing amount apart from zero. readInstalment and the foreign total of an invoice
 * depend on that difference; use amounts only where it doesn't matter.
 */
const cents = maybe(number.transform((value) => toCents(value)));
const amounts = cents.transform((value) => value ?? noCents);

function listOf<Schema extends z.ZodType>(item: Schema) {
  // One item that fails empties the whole list, so an item survives a bad value only if the field
  // concerned has its own fallback.
  return z.array(item).catch([]);
}

/**
 * The name is the one field required: without it the party fails as a whole, and maybe(party)
 * yields undefined. Spaces are taken out of both numbers, so "123 456 789" becomes "123456789",
 * and address entries that are blank or not text are dropped.
 */
const party = z
  .object({
    nom: text,
    registration_number: texts,
    tax_id: texts,
    country_code: texts,
    address: z.record(z.string(), z.unknown()).catch({}),
  })
  .transform(
    (given): Party => ({
      name: given.nom,
      registrationNumber: given.registration_number?.replace(/\s/g, ""),
      vatNumber: given.tax_id?.replace(/\s/g, ""),
      country: given.country_code && countryCode(given.country_code),
      address: Object.fromEntries(
        Object.entries(given.address).flatMap(([key, value]) =>
          typeof value === "string" && value.trim() ? [[key, value.trim()]] : [],
        ),
      ),
    }),
  );

const economicLine = z.object({
  description: texts,
  montant_ht: cents,
  montant_ttc: cents,
  taux_tva: maybe(number),
  accounting_category: texts,
  ordered_category: texts,
});

const printedAmounts = z.object({
  ttc: cents,
  has_taxes: flags,
  detail_ht: listOf(z.object({ montant_ht: amounts, taux_tva: maybe(number) })),
  montant_non_taxable: amounts,
  tva: cents,
});

const channel = z
  .enum(["bank", "company_cash_530", "manager_personal_455", "billed_later", "unknown"])
  .catch("unknown");

/**
 * Every field has a fallback, so even an empty object parses. If montants is unusable, parsing {}
 * in its place gives an undefined ttc, zero amounts and no detail lines, and the rest of the
 * invoice is kept.
 */
const invoice = z.object({
  description: texts,
  numero_facture: texts,
  numero_ticket: texts,
  date_facture: days,
  date_frais: days,
  date_echeance: days,
  emetteur: texts,
  sender: maybe(party),
  receiver: maybe(party),
  accounting_category: texts,
  expense_category: texts,
  reverse_charge: flags,
  intra_eu: flags,
  sales_source: maybe(z.enum(Object.keys(sourceKinds) as SourceKind[])),
  sales_source_name: texts,
  sold_from: days,
  sold_until: days,
  settlement_channel: channel,
  paid_in_cash: cents,
  paid_by_card: amounts,
  paid_in_vouchers: amounts,
  paid_by_cheque: amounts,
  paid_later: amounts,
  devise: texts,
  booking_rate: maybe(number),
  montants: printedAmounts.catch(() => printedAmounts.parse({})),
  lignes_economiques: listOf(economicLine),
  fiscal_categories: listOf(z.object({ category_type: text, value: text })),
});

const payslip = z.object({
  periode: days,
  employe: texts,
  employeur: texts,
  salaire_brut: amounts,
  cotisations_salariales: amounts,
  cotisations_patronales: amounts,
  prelevement_source: amounts,
  acomptes_verses: amounts,
  pourboires: amounts,
  net_a_payer: amounts,
});

const taxNotice = z.object({
  type_impot: texts,
  organisme_emetteur: texts,
  date_emission: days,
  date_limite: days,
  montant_a_payer: amounts,
  penalites: amounts,
});

/**
 * An instalment needs a readable date. Its capital and interest may stay undefined, because
 * readInstalment works them out from the total.
 */
const commitment = z.object({
  type_engagement: texts,
  organisme: texts,
  objet: texts,
  date_debut: days,
  date_fin: days,
  frequence: texts,
  montant_periode: amounts,
  echeances: listOf(
    z.object({
      date_echeance: day,
      montant_total: amounts,
      montant_capital: cents,
      montant_interets: cents,
      montant_assurance: amounts,
    }),
  ),
});

/**
 * The direction comes from sens alone, with CREDIT when it is missing or unreadable; readStatement
 * ignores the sign of montant.
 */
const statement = z.object({
  banque: texts,
  iban: texts,
  operations: listOf(
    z.object({
      type: texts,
      poste: texts,
      date_operation: days,
      libelle: texts,
      sens: z.enum(["DEBIT", "CREDIT"]).catch("CREDIT"),
      montant: amounts,
      currency: texts,
      taux_change: maybe(number),
    }),
  ),
});

const entry = z.object({
  type_od: texts,
  date_piece: days,
  libelle: texts,
  exercice: texts,
  lignes: listOf(
    z.object({
      compte: texts,
      libelle: texts,
      debit: amounts,
      credit: amounts,
      tiers_name: texts,
      document_id: texts,
    }),
  ),
});

/** In the currency that it prints, as its data are: books are in euros. */
export const readPrinted = (nature: Nature, data: Data | null | undefined): Facts =>
  readFacts(nature, { ...data, devise: "EUR" });

export function readFacts(nature: Nature, data: Data): Facts {
  switch (documentType(nature)) {
    case "FACTURE":
      // The nature is passed on because side and variant are read from its name, not from the
      // data.
      return readInvoice(nature, data);
    case "FRAIS":
      // withSender works on what withReceiptKeys returns, so the two can't be swapped freely.
      return readInvoice(nature, withSender(withReceiptKeys(data)));
    case "BULLETIN_PAIE": {
      const given = payslip.parse(data);
      // The label is built only if an employee was read; otherwise it would say "Paie undefined".
      return {
        kind: "payslip",
        // Many give its first day, or the month alone: wages are owed when it ends.
        date: given.periode && endOfMonth(given.periode),
        dueDate: undefined,
        label: given.employe && `Paie ${given.employe}`,
        employee: given.employe,
        employer: given.employeur,
        gross: given.salaire_brut,
        employeeContributions: given.cotisations_salariales,
        employerContributions: given.cotisations_patronales,
        withheldTax: given.prelevement_source,
        advances: given.acomptes_verses,
        tips: given.pourboires,
        net: given.net_a_payer,
      };
    }
    case "AVIS_FISCAL": {
      const given = taxNotice.parse(data);
      return {
        kind: "tax_notice",
        date: given.date_emission,
        dueDate: given.date_limite,
        label: given.type_impot,
        tax: given.type_impot,
        authority: given.organisme_emetteur,
        amount: given.montant_a_payer,
        penalties: given.penalites,
      };
    }
    case "ENGAGEMENT": {
      const given = commitment.parse(data);
      // An unknown type becomes OTHER and an unknown frequency null. A period amount of zero also
      // becomes null, since parsing has already turned a missing one into zero.
      return {
        kind: "commitment",
        date: given.date_debut,
        dueDate: undefined,
        label: given.objet,
        type: contractTypes[given.type_engagement ?? ""] ?? "OTHER",
        partner: given.organisme,
        terms: {
          end_date: given.date_fin ?? null,
          frequency: frequencies[given.frequence ?? ""] ?? null,
          period_amount: toEuros(given.montant_periode) || null,
        },
        instalments: given.echeances.map(readInstalment),
      };
    }
    case "RELEVE_BANCAIRE":
      return readStatement(data);
    case "OD":
    case "OPENING_BALANCES": {
      const given = entry.parse(data);
      // Only opening balances fall back on the account to find a third party, and an empty answer
      // becomes undefined. The first word of document_id is what a line settles: "a1 rest" gives
      // "a1".
      return {
        kind: "entry",
        date: given.date_piece,
        dueDate: undefined,
        label: given.libelle ?? (given.exercice && `${natureLabel(nature)} ${given.exercice}`),
        entryKind: given.type_od,
        lines: given.lignes.map((line) => ({
          account: line.compte ?? "",
          label: line.libelle,
          debit: line.debit,
          credit: line.credit,
          thirdParty:
            line.tiers_name ??
            ((nature === "OPENING_BALANCES" && allOf(line.compte ?? "")) || undefined),
          // Opening balances hold the debts of many: whose it is follows their id.
          settles: line.document_id?.split(" ")[0],
        })),
      };
    }
    default:
      return { kind: "none", date: undefined, dueDate: undefined, label: undefined };
  }
}

function readInstalment(given: z.output<typeof commitment>["echeances"][number]): LoanInstalment {
  const { date_echeance, montant_total: total, montant_assurance: insurance } = given;
  // Without a printed capital, the whole total counts as capital.
  const { montant_capital: capital = total, montant_interets: interest } = given;
  // A total of 1,000 with 800 of capital and 20 of insurance leaves 180 of interest. With no
  // capital given, the rest is -20, which the floor below turns into 0. Printed interest wins over
  // this figure, even when it is 0.
  const rest = subtract(total, add(capital, insurance));
  return {
    date: date_echeance,
    total,
    insurance,
    interest: interest ?? (Math.max(rest, 0) as Cents),
  };
}

function readInvoice(nature: Nature, data: Data): InvoiceFacts {
  const given = invoice.parse(data);
  // No currency means euros. readPrinted relies on this test: by forcing "EUR" it gets a rate of 1
  // and no foreign total.
  const currency = given.devise?.toUpperCase() ?? "EUR";
  const category = given.accounting_category ?? given.expense_category;
  const reverseCharge = given.reverse_charge;
  const side = nature.endsWith("_CLIENT") ? "sale" : "purchase";
  const fiscalCategories = given.fiscal_categories.map(({ category_type, value }) => ({
    type: category_type,
    value,
  }));
  // printedTotal is taken out here so that spreading amounts into the facts doesn't carry it
  // along. The rate may be undefined for a foreign currency without a booking rate.
  const { printedTotal, ...amounts } = amountLines({
    ...given.montants,
    economicLines: given.lignes_economiques,
    category,
    reverseCharge,
    side,
    taxedAbroad:
      side === "sale"
        ? isTaxedAbroad({ side, fiscalCategories })
        : given.montants.has_taxes && !chargesFrenchVat(given.sender),
    rate: currency === "EUR" ? 1 : given.booking_rate,
  });
  // Set only for another currency with a printed total, which is kept there without its sign; the
  // rate may still be unknown.
  const foreign =
    currency === "EUR" || given.montants.ttc === undefined
      ? undefined
      : { currency, total: abs(printedTotal), rate: given.booking_rate };
  // paidInCash stays undefined when no cash amount was read, whereas the other means are summed
  // with missing ones as zero: 30 by card and 20 in vouchers give 50.
  return {
    kind: "invoice",
    side,
    variant: variantOf(nature),
    date: given.date_facture ?? given.date_frais,
    dueDate: given.date_echeance,
    label: given.description,
    number: given.numero_facture ?? given.numero_ticket,
    sender: given.sender ?? (given.emetteur ? party.parse({ nom: given.emetteur }) : undefined),
    receiver: given.receiver,
    ...amounts,
    category,
    reverseCharge,
    intraEu: given.intra_eu,
    settlementChannel: given.settlement_channel,
    source: {
      kind: given.sales_source,
      name: given.sales_source_name,
      from: given.sold_from,
      until: given.sold_until,
    },
    paidInCash: given.paid_in_cash,
    paidOtherwise: add(
      given.paid_by_card,
      given.paid_in_vouchers,
      given.paid_by_cheque,
      given.paid_later,
    ),
    foreign,
    fiscalCategories,
  };
}

/**
 * Prefixes are tested so that the _CLIENT natures get the same variant as the others; side already
 * tells sales apart.
 */
function variantOf(nature: Nature): InvoiceFacts["variant"] {
  if (nature === "FRAIS") return "expense";
  if (nature.startsWith("AVOIR")) return "credit_note";
  return nature.startsWith("ACOMPTE") ? "advance" : "invoice";
}

/** No bank prints more of a movement. Each one is compared with all others, which takes minutes for a broken file's text. */
const LONGEST_TEXT = 1000;
/**
 * Spreading splits by code point, so the cut never halves a surrogate pair. Length counts UTF-16
 * units instead: 600 emoji of two units each pass the test but are kept whole.
 */
const cut = (text = "") =>
  text.length > LONGEST_TEXT ? [...text].slice(0, LONGEST_TEXT).join("") : text;

function readStatement(data: Data): StatementFacts {
  const given = statement.parse(data);
  const operations = given.operations.map((operation, index): Operation => {
    // The printed sign is dropped before sens sets it again, so 50 and -50 marked DEBIT both give
    // -50.
    const size = abs(operation.montant);
    const printed = operation.sens === "DEBIT" ? negate(size) : size;
    const { currency = "EUR", taux_change } = operation;
    // Without a rate, or with a rate of 0, the amount stays in the printed currency and converted
    // is false. Check that flag before treating amount as euros.
    const rate = currency.toUpperCase() === "EUR" ? 1 : taux_change;
    return {
      index,
      type: isBalance(operation) ? "balance" : "movement",
      date: operation.date_operation,
      label: cut(operation.libelle),
      amount: rate ? convert(printed, rate) : printed,
      printed,
      converted: Boolean(rate),
      poste: operation.poste || mainPoste,
    };
  });
  const movements = operations.filter(({ type }) => type === "movement");
  // Balances date the statement only when it has no movements. The sort compares days as text, so
  // it needs year-month-day order to put the latest last; with no dates the result is undefined.
  const dates = (movements.length > 0 ? movements : operations).flatMap(({ date }) => date ?? []);
  return {
    kind: "statement",
    date: dates.sort().at(-1),
    dueDate: undefined,
    label: given.banque,
    bank: given.banque,
    iban: given.iban?.replace(/\s/g, "").toUpperCase(),
    operations,
  };
}
