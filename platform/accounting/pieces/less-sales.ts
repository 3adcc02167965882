import { add, type Cents, subtract, toEuros } from "../records/money";
import { lineData, netByRate } from "./amount-lines";
import type { AmountLine, Data, InvoiceFacts } from "./facts";

/** A part of what a piece sold, with VAT. */
interface Part {
  readonly amount: Cents;
  /** In percent, where that is known. */
  readonly vatRate?: number;
}

const grossOf = ({ net, vat }: Pick<AmountLine, "net" | "vat">) => add(net, vat);

/** Takes off as much of a line as it has, from its net amount and its VAT alike. */
function lessOf(line: AmountLine, amount: Cents): AmountLine {
  const gross = subtract(grossOf(line), amount);
  const net = Math.round((line.net * gross) / grossOf(line)) as Cents;
  return { ...line, net, vat: subtract(gross, net) };
}

/** Without this part: from what bears its rate, else from what sold most. */
function lessPart(lines: readonly AmountLine[], { amount, vatRate }: Part): readonly AmountLine[] {
  const isOfRate = (line: AmountLine) => Number(line.vatRate === vatRate);
  let left = amount;
  const taken = new Map<AmountLine, AmountLine>();
  for (const line of lines.toSorted(
    (one, other) => isOfRate(other) - isOfRate(one) || grossOf(other) - grossOf(one),
  )) {
    const part = Math.min(left, Math.max(0, grossOf(line))) as Cents;
    if (part > 0) taken.set(line, lessOf(line, part));
    left = subtract(left, part);
  }
  return lines.map((line) => taken.get(line) ?? line);
}

/** What a piece says of its sales without those that others count, or that were sent back. */
export function lessSales({ lines }: InvoiceFacts, parts: readonly Part[]): Data {
  const left = parts.reduce(lessPart, lines).filter((line) => grossOf(line) !== 0);
  return {
    montants: {
      ttc: toEuros(add(...left.map(grossOf))),
      has_taxes: left.some(({ vat }) => vat !== 0),
      ...netByRate(left),
    },
    lignes_economiques: left.map(lineData),
  };
}
