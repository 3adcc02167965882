import { namedAmong } from "../records/bank-texts";
import { abs, add, toCents, toEuros } from "../records/money";
import type { CountedInvoice, Movement, PayablePiece } from "./known";
import { summingUpTo } from "./summing-up";

/** Whose customers the bank names for a movement. */
export function namedInvoices(
  counted: readonly CountedInvoice[],
  { label }: Pick<Movement, "label">,
  company?: string,
) {
  const nameOf = ({ party, number }: CountedInvoice) => ({ thirdParty: party, number });
  const toldOf = namedAmong(label, counted.map(nameOf), company);
  const told = counted.map((invoice) => ({ invoice, by: toldOf(nameOf(invoice)) }));
  // Who tells a number means that one.
  return (["number", "name"] as const).flatMap((by) =>
    told.flatMap((one) => (one.by === by ? one.invoice : [])),
  );
}

/** A customer owes what a till counts as he owes any other invoice. */
function asPiece({ id, nature, date, due, party, number, amount, unpaid }: CountedInvoice) {
  const way = nature === "AVOIR_CLIENT" ? -1 : 1;
  const left = unpaid * way;
  return {
    id,
    nature,
    date,
    due,
    party,
    number,
    file: null,
    category: null,
    open: Math.abs(left),
    paid: left < 0 ? 0 : toEuros(add(abs(toCents(amount)), toCents(-left))),
    is_overpaid: left < 0,
    is_foreign: false,
    sign: left < 0 ? -way : way,
    items: [],
  } satisfies PayablePiece;
}

/**
 * What a customer may pay of the invoices that a till counts too. Those with a term come first: who paid where he bought
 * pays only what nothing else explains.
 */
export function owedByPayer(
  counted: readonly CountedInvoice[],
  movement: Movement,
  company: string,
): readonly PayablePiece[] {
  const own = namedInvoices(counted, movement, company);
  const notThere = own.filter((one) => one.is_paid_there !== true);
  const sets = [
    own.filter((one) => one.is_paid_there === false),
    notThere,
    own.filter(({ amount }) => amount === movement.amount),
  ].map((some) => some.map(asPiece));
  const cents = abs(toCents(movement.amount));
  const isFor = (some: readonly PayablePiece[]) =>
    summingUpTo(
      some.filter(({ open }) => open > 0),
      cents,
      Math.sign(movement.amount),
    );
  return (sets.find(isFor) ?? notThere.map(asPiece)).filter(
    ({ is_overpaid, sign }) => !is_overpaid || sign * movement.amount > 0,
  );
}
