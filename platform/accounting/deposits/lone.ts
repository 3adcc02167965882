import { advanceCategory, lineData } from "../pieces/amount-lines";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Data, Piece } from "../pieces/facts";
import { readPrinted } from "../pieces/read-facts";
import { add, formatAmount, negate, noCents, subtract } from "../records/money";
import { isOfTill } from "../records/settling";

/**
 * Some final invoices print their totals before the deposit, others only what it leaves. Where nothing else was read of
 * them, both look the same, and the deposit would come off twice.
 */
export function loneDepositQuestions({ read }: Pick<Piece, "read">): Raised[] {
  if (read.kind !== "invoice" || !read.isDepositAlone || read.total === undefined) return [];
  // A till adds up what it sold, however that was paid.
  if (isOfTill(read.receiver?.name)) return [];
  const deposits = read.lines.filter(({ category }) => category === advanceCategory);
  const deposit = negate(add(...deposits.flatMap(({ net, vat }) => [net, vat])));
  const [left, printed] = [formatAmount(read.total), formatAmount(add(read.total, deposit))];
  const before = { value: "before", label: `Non, il reste ${left} à payer` };
  const after = { value: "after", label: `Oui, il reste ${printed} à payer` };
  return [
    raise(
      "deposit_included",
      `L’acompte de ${formatAmount(deposit)} est-il déjà déduit du total de ${printed}\u00a0?`,
      choices(...(read.total > noCents ? [before, after] : [after, before])),
    ),
  ];
}

/** The lines of an invoice whose totals are what its deposit leaves: it sold as much more. */
export function soldBefore({ nature, data }: Pick<Piece, "nature" | "data">): Data {
  const printed = readPrinted(nature, data);
  if (printed.kind !== "invoice") return {};
  const sold = printed.lines.map((line) =>
    line.category === advanceCategory
      ? { ...line, category: line.ordered ?? printed.category, net: subtract(noCents, line.net) }
      : line,
  );
  const deposits = printed.lines.filter(({ category }) => category === advanceCategory);
  return { lignes_economiques: [...sold, ...deposits].map(lineData) };
}
