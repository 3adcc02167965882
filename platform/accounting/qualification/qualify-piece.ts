import { noCents } from "../money";
import { type CompanyFacts, isCompany, isManager } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import type { Qualification } from "../records/qualification";
import { applyRule, type Purchase, qualify } from "./qualify";
import type { RuleBook } from "./rules";

/** How much of a piece is deductible; undefined for what is no purchase. */
export function qualifyPiece(
  piece: Piece,
  supplier: string | null,
  company: CompanyFacts | undefined,
  book: RuleBook,
): Qualification | undefined {
  const purchase = purchaseOf(piece, supplier, company);
  if (!purchase) return undefined;
  const chosen = piece.qualification;
  if (!chosen || !isChosen(chosen)) return qualify(purchase, book);
  // What someone chose stays; its amounts follow the piece.
  const rule = book.rules.find(({ key }) => key === chosen.rule_key);
  if (!rule) return chosen;
  const rate = chosen.rate === 0.01 ? 1 : (chosen.rate ?? rule.default_rate);
  const { deductible_amount, non_deductible_amount } = applyRule(
    { ...rule, deduction_mode: chosen.deduction_mode },
    purchase.amount,
    rate,
    chosen.source,
  );
  return { ...chosen, deductible_amount, non_deductible_amount };
}

function isChosen({ source, needs_qualification }: Qualification): boolean {
  return (source === "manual" || source === "agent") && !needs_qualification;
}

export function purchaseOf(
  { facts, data }: Piece,
  supplier: string | null,
  company: CompanyFacts | undefined,
): Purchase | undefined {
  if (facts.kind !== "invoice" || facts.side !== "purchase") return undefined;
  const { receiver } = facts;
  const toManager =
    company && receiver ? isManager(receiver, company) && !isCompany(receiver, company) : false;
  const category = text(data?.expense_category) ?? facts.category ?? null;
  return {
    expense: { ...data, expense_category: category, addressed_to_manager: toManager },
    amount: facts.total ?? noCents,
    supplier,
    category,
  };
}

function text(value: unknown): string | undefined {
  return typeof value === "string" && value ? value : undefined;
}
