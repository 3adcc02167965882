import {
  type CompanyFacts,
  chargedVatOn,
  companyOn,
  isManager,
  isOwnSide,
} from "../pieces/company-facts";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { percentOf } from "../pieces/qualification";
import { noCents } from "../records/money";
import type { Qualification } from "../records/qualification";
import { countryOf } from "../records/third-parties";
import { isForDwelling } from "./dwelling-words";
import { partsOf, qualifyParts } from "./parts";
import { applyRule, type Purchase, qualify } from "./qualify";
import type { RuleBook } from "./rules";
import { travelKind } from "./travel-words";
import { namesVan, rentsVehicle, repairedVehicle } from "./vehicle-words";

/** How much of a piece is deductible; undefined for what is no purchase. */
export function qualifyPiece(
  piece: Piece,
  supplier: string | null,
  company: CompanyFacts | undefined,
  book: RuleBook,
): Qualification | undefined {
  const purchase = purchaseOf(piece, supplier, company, book);
  if (!purchase || piece.facts.kind !== "invoice") return undefined;
  const parts = partsOf(purchase, piece.facts);
  const chosen = choiceFor(piece.qualification, purchase, parts);
  const whole = chosen ? renewed(chosen, purchase, book) : qualify(purchase, book);
  return parts.length > 0 ? qualifyParts(whole, chosen !== undefined, parts, book) : whole;
}

/** What someone chose stays; its amounts and its supplier follow the piece. */
function renewed(
  { parts: _, ...chosen }: Qualification,
  purchase: Purchase,
  { rules }: RuleBook,
): Qualification {
  const { supplier } = purchase;
  const rule = rules.find(({ key }) => key === chosen.rule_key);
  if (!rule) return { ...chosen, supplier };
  const { rate, deductible_amount, non_deductible_amount } = applyRule(
    { ...rule, deduction_mode: chosen.deduction_mode },
    purchase.amount,
    chosen.deduction_mode === "rate" ? percentOf(chosen) : rule.default_rate,
    chosen.source,
  );
  return { ...chosen, supplier, rate, deductible_amount, non_deductible_amount };
}

/** What someone chose counts for the kind of expense that he was asked about. */
function choiceFor(
  stored: Qualification | undefined,
  purchase: Purchase,
  parts: readonly { readonly category: string }[],
): Qualification | undefined {
  if (!stored || !isChosen(stored)) return undefined;
  const asked = stored.category_only ? parts : [purchase];
  return asked.some(({ category }) => category === stored.category) ? stored : undefined;
}

export function isChosen({ source, needs_qualification }: Qualification): boolean {
  return ["manual", "agent"].includes(source) && !needs_qualification;
}

export function purchaseOf(
  { facts, data }: Piece,
  supplier: string | null,
  company: CompanyFacts | undefined,
  { ownVehicles, tenants }: RuleBook,
): Purchase | undefined {
  if (facts.kind !== "invoice" || facts.side !== "purchase") return undefined;
  const { receiver } = facts;
  const owner = companyOn(company, facts.date);
  // A sole trader's business mostly bears his own name.
  const toManager =
    owner && receiver
      ? isManager(receiver, owner) && (owner.soleTrader || !isOwnSide(receiver, owner))
      : false;
  const told = text(data?.expense_category) ?? facts.category ?? null;
  const trade = company?.vehicleTrade;
  // Who drives people for a living works with the car that he rents.
  const category =
    trade === "carriage" && told === "deplacements" && rentsVehicle(facts, data)
      ? "credit_bail_vehicule"
      : told;
  return {
    expense: {
      ...data,
      expense_category: category,
      addressed_to_manager: toManager,
      // Parts for customers' cars are bought to be sold.
      repaired_vehicle: trade === "repair" ? undefined : repairedVehicle(facts, data, ownVehicles),
      travel_kind: travelKind(facts),
      for_let_dwelling:
        owner?.letsProperty === true && isForDwelling(facts, owner.standardVat, tenants),
    },
    amount: facts.total ?? noCents,
    supplier,
    category,
    hasVatToDeduct: hasVatToDeduct(facts, company),
    isVan: trade === "carriage" || namesVan(facts),
  };
}

/** What comes from abroad bears none, and yet it is owed and deducted here. */
function hasVatToDeduct(facts: InvoiceFacts, company: CompanyFacts | undefined): boolean {
  if (!chargedVatOn(company, facts.date)) return false;
  const isFrench = !facts.sender || countryOf(facts.sender) === "FR";
  return !isFrench || facts.reverseCharge || facts.lines.some(({ vat }) => vat !== 0);
}

function text(value: unknown): string | undefined {
  return typeof value === "string" && value ? value : undefined;
}
