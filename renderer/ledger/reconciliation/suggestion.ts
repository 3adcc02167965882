import type { Proposal } from "../../../platform/accounting/proposals/proposal";
import { amountToReconciliationInput } from "../records/amounts";
import type { SettlementLine } from "./settlement-lines";

/** A proposal, with its lines as one would fill them in. */
export interface Suggestion extends Omit<Proposal, "lines"> {
  readonly lines: readonly SettlementLine[];
}

export const suggestionOf = ({ lines, ...proposal }: Proposal): Suggestion => ({
  ...proposal,
  lines: lines.map((line) => ({ ...line, amount: amountToReconciliationInput(line.amount) })),
});
