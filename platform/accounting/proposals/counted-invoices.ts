import { namedAmong } from "../records/bank-texts";
import { add, type Cents, noCents, subtract, toCents, toEuros } from "../records/money";
import { inEuros, inFewWords, joined } from "../records/texts";
import { pieceName } from "./known";
import type { Likely } from "./likely";
import { byDate, type Proposal } from "./proposal";

/**
 * A customer pays his invoice by transfer, though a till counts its sale: the money is for the till's papers, the oldest
 * first.
 */
export function proposeCounted({
  counted,
  movement,
  moved,
  closings,
  company,
}: Likely): readonly Proposal[] {
  if (movement.amount <= 0 || counted.length === 0) return [];
  const nameOf = ({ party, number }: (typeof counted)[number]) => ({ thirdParty: party, number });
  const toldOf = namedAmong(movement.label, counted.map(nameOf), company);
  const own = counted.filter((one) => toldOf(nameOf(one)) !== undefined);
  const paid = toCents(moved);
  const invoice = own.find(({ amount }) => toCents(amount) === paid);
  const invoices = invoice ? [invoice] : own;
  if (!invoice && add(...own.map(({ amount }) => toCents(amount))) !== paid) return [];
  const papers = new Set(invoices.flatMap((one) => one.papers));
  const series = new Set(invoices.map((one) => one.source));
  const isNear = ({ id }: { readonly id: string }) => (papers.has(id) ? 0 : 1);
  const open = closings
    .filter(({ id, party }) => papers.has(id) || series.has(party))
    .toSorted((one, other) => isNear(one) - isNear(other) || byDate(one, other));
  let left = paid;
  const lines = open.flatMap((closing) => {
    const part = Math.min(left, toCents(closing.open)) as Cents;
    left = subtract(left, part);
    return part > 0 ? [{ kind: "PIECE" as const, choice: closing.id, amount: toEuros(part) }] : [];
  });
  const [first] = open;
  if (!first || left !== noCents) return [];
  return [
    {
      label: joined(invoices.map(({ party, number }) => joined(party, number)).join(", ")),
      description: joined(
        `Compris dans «\u00a0${pieceName(first)}\u00a0»`,
        first.date && inFewWords(first.date),
        inEuros(moved),
      ),
      lines,
      state: "sure",
    },
  ];
}
