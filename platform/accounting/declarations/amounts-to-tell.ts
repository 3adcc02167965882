import type { AmountToTell } from "../records/declarations";
import { amountIn, isUnknown } from "./cells";
import { unpaidBefore } from "./remark";
import type { ReturnFacts } from "./return-facts";
import { exemptDividendsPlace } from "./subsidiary-dividends";
import { shareCells } from "./vat-share";

interface MissingTax {
  readonly cell_ref: string;
  readonly year: number | undefined;
}

/** An instalment rests on the tax of the year before; until that is declared, on that of the one before it. */
export function missingTaxes({ cells, taxed_years }: ReturnFacts): readonly MissingTax[] {
  const rank = amountIn(cells, "rang");
  const [last, former] = taxed_years ?? [];
  const taxes = [
    { cell_ref: "impot_reference", year: last, isNeeded: rank > 1 },
    { cell_ref: "impot_precedent", year: former, isNeeded: rank < 3 },
  ];
  return taxes.filter(({ cell_ref, isNeeded }) => isNeeded && isUnknown(cells, cell_ref));
}

/** Where the losses of the years before the books belong, until somebody has told them. */
export const lossesPlace = (annualReturn: string) =>
  annualReturn === "LIASSE_RN"
    ? { cell_ref: "deficits_anterieurs", form_code: "2058A" }
    : { cell_ref: "982", form_code: "2033D" };

export function untoldLosses({ form_code, cells, income_category, history_unknown }: ReturnFacts) {
  const place = lossesPlace(form_code);
  const isAsked = income_category === null && history_unknown;
  return isAsked && isUnknown(cells, place.cell_ref, place.form_code) ? place : undefined;
}

/** Where the tax on company cars is declared. */
export const vehicleTaxLines: Readonly<Record<string, string | undefined>> = {
  CA3: "29",
  CA12: "55",
};

export function asksVehicleTax({ form_code, cells, owes_vehicle_tax }: ReturnFacts): boolean {
  const line = vehicleTaxLines[form_code];
  return owes_vehicle_tax && line !== undefined && isUnknown(cells, `${line}_TAXE`);
}

/**
 * Customs tell the tax office what was imported: its bases hold duties and transport too, at the goods' own rate, and
 * they count in the month in which the goods arrived.
 */
export const asksImports = ({ cells, imports_told, imports_under_way }: ReturnFacts): boolean =>
  !imports_told && (imports_under_way || amountIn(cells, "A4_BASE_HT") !== 0);

const importLines = [
  { cell_ref: "I1_BASE_HT", label: "Ligne I1, base à 20\u00a0%" },
  { cell_ref: "I2_BASE_HT", label: "Ligne I2, base à 10\u00a0%" },
  { cell_ref: "I4_BASE_HT", label: "Ligne I4, base à 5,5\u00a0%" },
];

/** By the form: the profit that bears the reduced rate. */
const reducedBases: Readonly<Record<string, string | undefined>> = {
  2065: "benefice_15",
  2572: "103",
};

export const takesReducedRate = ({ form_code, cells }: ReturnFacts): boolean =>
  amountIn(cells, reducedBases[form_code] ?? "") > 0;

/** A slip costs a tenth of the profit: what was said of this year can be changed until its return is filed. */
export const refusesReducedRate = ({
  cells,
  reduced_rate_refused,
  unpaid_capital,
}: ReturnFacts): boolean =>
  reduced_rate_refused &&
  unpaid_capital <= 0 &&
  amountIn(cells, "benefice_25") + amountIn(cells, "base_25") > 0;

/** Until the company has told whether it has a right to it, and where its books say otherwise. */
export const asksReducedRate = (facts: ReturnFacts): boolean =>
  refusesReducedRate(facts) ||
  (takesReducedRate(facts) && (!facts.reduced_rate_told || facts.unpaid_capital > 0));

/** Under income tax their owners are taxed on all of them. */
export const asksExemptDividends = ({ income_category, untold_dividends }: ReturnFacts): boolean =>
  income_category === null && untold_dividends > 0;

/** Where sales that no year has taxed are added to the result, until that is done. */
export function untaxedSales({ form_code, cells, sales_across: across }: ReturnFacts) {
  const place =
    form_code === "LIASSE_RN"
      ? { cell_ref: "WQ", form_code: "2058A" }
      : // Part of box 330, which is a total.
        { cell_ref: "divers", form_code: "2033B" };
  const missing = Math.floor(across?.never_taxed ?? 0);
  return missing > 0 && amountIn(cells, place.cell_ref, place.form_code) < missing
    ? place
    : undefined;
}

/** What the simplified return asks of the whole year's VAT. */
const boxesOfVat = [
  { cell_ref: "374", what: "TVA collectée" },
  { cell_ref: "378", what: "TVA déductible hors immobilisations" },
];

/** Those of them that lack the months before the books. */
export const partialVat = ({ vat_before_balances: before }: ReturnFacts) =>
  before ? boxesOfVat.filter(({ cell_ref }) => !before.told.includes(cell_ref)) : [];

const isOfPartners = ({ form_code, has_partners }: ReturnFacts) =>
  form_code === "LIASSE_RSI" && has_partners;

export const asksHoldings = (facts: ReturnFacts): boolean =>
  isOfPartners(facts) && isUnknown(facts.cells, "905", "2033G");

const partners = [
  {
    holders: { cell_ref: "903", label: "Associés, personnes physiques" },
    shares: { cell_ref: "904", label: "Leurs parts" },
  },
  {
    holders: { cell_ref: "901", label: "Associés, sociétés" },
    shares: { cell_ref: "902", label: "Parts de ces sociétés" },
  },
];

/** Told once, the answers hold for the next years too. Holders without their shares are half an answer. */
export function untoldPartners(facts: ReturnFacts): readonly AmountToTell[] {
  if (!isOfPartners(facts)) return [];
  const { cells } = facts;
  const form_code = "2033F";
  const isNew = partners.every(({ holders }) => isUnknown(cells, holders.cell_ref, form_code));
  const asked = partners.flatMap(({ holders, shares }) => {
    if (isNew) return [holders, shares];
    const isHalf =
      amountIn(cells, holders.cell_ref, form_code) > 0 &&
      isUnknown(cells, shares.cell_ref, form_code);
    return isHalf ? [shares] : [];
  });
  return asked.map((one) => ({ ...one, form_code }));
}

/** Boxes of the annual return that its remarks lead to. */
function amountsOfYear(facts: ReturnFacts): readonly AmountToTell[] {
  const [losses, sales] = [untoldLosses(facts), untaxedSales(facts)];
  const { cell_ref, form_code } = exemptDividendsPlace(facts.form_code);
  return [
    ...(asksExemptDividends(facts) ? [{ cell_ref, form_code, label: "Dividendes exonérés" }] : []),
    ...(losses ? [{ ...losses, label: "Pertes encore à déduire" }] : []),
    ...(sales ? [{ ...sales, label: "Réintégrations diverses" }] : []),
    ...partialVat(facts).map(({ cell_ref, what }) => ({
      cell_ref,
      form_code: "2033D",
      label: `${what}, tout l’exercice`,
    })),
    ...untoldPartners(facts),
    ...(asksHoldings(facts)
      ? [{ cell_ref: "905", form_code: "2033G", label: "Sociétés détenues à 10\u00a0% ou plus" }]
      : []),
  ];
}

/** What the books can't know, and papers from before them tell. */
export function amountsToTell(facts: ReturnFacts): readonly AmountToTell[] {
  const { form_code, cells, history_unknown, precedes_books } = facts;
  if (form_code === "2571" && isUnknown(cells, "acompte")) {
    return missingTaxes(facts).map(({ cell_ref, year }) => ({
      cell_ref,
      label: `Impôt de ${year} (2572, case 15)`,
    }));
  }
  if (/^LIASSE/.test(form_code)) return amountsOfYear(facts);
  if (asksReducedRate(facts)) {
    const label =
      "Capital entièrement versé, et détenu à 75\u00a0% au moins par des personnes physiques\u00a0?";
    return [{ cell_ref: "taux_reduit", label, isQuestion: true }];
  }
  if (form_code === "2572" && unpaidBefore(facts, amountIn(cells, "deja_verse"))) {
    return [{ cell_ref: "deja_verse", label: "Versé avec la déclaration que celle-ci corrige" }];
  }
  const share = shareCells[form_code];
  const ofVat = [
    ...(facts.asks_vat_share && share
      ? [{ cell_ref: share, label: "Part déduite", unit: "%" as const }]
      : []),
    ...(asksVehicleTax(facts)
      ? [{ cell_ref: `${vehicleTaxLines[form_code]}_TAXE`, label: "Taxe sur les véhicules" }]
      : []),
    ...(asksImports(facts) ? importLines : []),
  ];
  if (ofVat.length > 0) return ofVat;
  if (form_code !== "3514" || !isUnknown(cells, "a_payer") || precedes_books) return [];
  return history_unknown
    ? [{ cell_ref: "base", label: "Ligne 57 de la dernière CA12" }]
    : [{ cell_ref: "a_payer", label: "Montant à payer" }];
}
