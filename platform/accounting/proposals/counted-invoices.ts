import { namedAmong } from "../records/bank-texts";
import { add, type Cents, noCents, subtract, toCents, toEuros } from "../records/money";
import { inEuros, inFewWords, joined } from "../records/texts";
import { type CountedInvoice, type Movement, pieceName } from "./known";
import type { Likely } from "./likely";
import { byDate, type Proposal, type ProposedLine } from "./proposal";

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

/**
 * A customer pays his invoice by transfer, though a till counts its sale: the money is for the till's papers, the oldest
 * first. Whoever said so may have been wrong: where it is told for the invoice itself, that one counts again.
 */
export function proposeCounted(likely: Likely): readonly Proposal[] {
  const { counted, movement, moved, company } = likely;
  if (movement.amount <= 0 || counted.length === 0) return [];
  const own = namedInvoices(counted, movement, company);
  const paid = toCents(moved);
  const invoice = own.find(({ amount }) => toCents(amount) === paid);
  const invoices = invoice ? [invoice] : own;
  if (!invoice && add(...own.map(({ amount }) => toCents(amount))) !== paid) return [];
  const label = invoices.map(({ party, number }) => joined(party, number)).join(", ");
  return [
    ...inTakings(likely, invoices).map((one) => ({ ...one, label })),
    {
      label,
      description: joined(
        "Pas comprise dans vos recettes\u00a0: elle compte à part",
        inEuros(moved),
      ),
      lines: invoices.map(({ id, amount }) => ({ kind: "PIECE", choice: id, amount })),
      state: "doubtful",
    },
  ];
}

/** The papers that count these invoices, as far as they have room for what their customer pays. */
function inTakings(
  { closings, moved }: Likely,
  invoices: readonly CountedInvoice[],
): readonly Omit<Proposal, "label">[] {
  const papers = new Set(invoices.map((one) => one.paper));
  const series = new Set(invoices.map((one) => one.source));
  /** What was sold since is for others. */
  const last =
    invoices
      .map(({ date }) => date ?? "9999")
      .toSorted()
      .at(-1) ?? "9999";
  const isNear = ({ id }: { readonly id: string }) => (papers.has(id) ? 0 : 1);
  const open = closings
    .filter(({ id, party, date }) => papers.has(id) || (series.has(party) && (date ?? "") <= last))
    .toSorted((one, other) => isNear(one) - isNear(other) || byDate(one, other));
  let left = toCents(moved);
  const lines = open.flatMap((closing): readonly ProposedLine[] => {
    const part = Math.min(left, toCents(closing.open)) as Cents;
    left = subtract(left, part);
    return part > 0 ? [{ kind: "PIECE", choice: closing.id, amount: toEuros(part) }] : [];
  });
  const [first] = open;
  if (!first || left !== noCents) return [];
  const description = joined(
    `Compris dans «\u00a0${pieceName(first)}\u00a0»`,
    first.date && inFewWords(first.date),
    inEuros(moved),
  );
  return [{ description, lines, state: "sure" }];
}
