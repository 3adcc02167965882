import { advanceCategory } from "../pieces/amount-lines";
import type { InvoiceFacts } from "../pieces/facts";
import { countedOf } from "../pieces/qualification";
import { add, type Cents, noCents, share, subtract, toEuros } from "../records/money";
import type { Qualification, QualifiedPart } from "../records/qualification";
import { type Purchase, qualify } from "./qualify";
import type { RuleBook } from "./rules";

interface Part {
  /** As its lines bear it. */
  readonly category: string;
  readonly purchase: Purchase;
}

/** The lines of a bill by their kind of expense; none when all are of the bill's own. */
export function partsOf(purchase: Purchase, facts: InvoiceFacts): Part[] {
  const main = facts.category ?? "";
  const amounts = new Map<string, Cents>();
  for (const { category = main, net, vat } of facts.lines) {
    // What was paid ahead goes by the rules of what it was paid for.
    if (category !== advanceCategory) {
      amounts.set(category, add(amounts.get(category) ?? noCents, net, vat));
    }
  }
  if ([...amounts.keys()].every((category) => category === main)) return [];
  return [...amounts].map(([category, amount]) => {
    const kind = category === main ? purchase.category : category;
    const montants = { ...Object(purchase.expense.montants), ttc: toEuros(amount) };
    return {
      category,
      purchase: {
        ...purchase,
        category: kind,
        amount,
        expense: { ...purchase.expense, expense_category: kind, montants },
      },
    };
  });
}

/**
 * Judges each kind of expense by the rules of its own: a car on a garage bill stays a car. `whole`
 * is what was found or chosen for the bill; a rate that someone chose holds for all of it, but
 * brings no VAT back that a part's own rule refuses.
 */
export function qualifyParts(
  whole: Qualification,
  isChosen: boolean,
  parts: readonly Part[],
  book: RuleBook,
): Qualification {
  const judged = parts.map((part) => ({ ...part, own: qualify(part.purchase, book) }));
  const unclear = judged.find(({ own }) => own.needs_qualification);
  if (unclear && !isChosen) {
    return { ...unclear.own, category: unclear.category, category_only: true };
  }
  const qualified = judged.map(({ category, own }): QualifiedPart => {
    const isAsked = whole.category_only ? category === whole.category : own.needs_qualification;
    if (isAsked) return { category, ...countedOf(whole, undefined) };
    if (!isChosen || whole.category_only) return { category, ...countedOf(own, undefined) };
    const vat_share = Math.min(whole.vat_share, own.vat_share);
    return { category, ...countedOf(whole, undefined), vat_share };
  });
  const total = add(...parts.map(({ purchase }) => purchase.amount));
  const deductible = add(
    ...parts.map(({ purchase }, index) => share(purchase.amount, qualified[index]?.rate ?? 100)),
  );
  return {
    ...whole,
    parts: qualified,
    deductible_amount: toEuros(deductible),
    non_deductible_amount: toEuros(subtract(total, deductible)),
  };
}
