import { isCountedApart } from "./counted-invoices";
import type { PayablePiece } from "./known";
import type { Proposal, ProposedLine } from "./proposal";

/** A part of a movement as `CREATE_GROUP` takes it. */
export interface ProposedItem {
  readonly role:
    | "PAYMENT"
    | "ADVANCE"
    | "CREDIT_NOTE"
    | "DIRECT"
    | "TXN_TO_TXN"
    | "FEE"
    | "ROUNDING";
  readonly amount_eur: number;
  readonly document_id?: string;
  readonly metadata?: {
    readonly direct_category?: string;
    readonly paired_txn_id?: string;
    readonly third_party_id?: string;
    readonly account?: string;
    readonly counts_apart?: true;
  };
}

/** As what a piece takes part in a payment, unless that was told otherwise. */
export function roleOf(piece: Pick<PayablePiece, "nature"> | undefined) {
  if (piece?.nature.startsWith("AVOIR")) return "CREDIT_NOTE";
  return piece?.nature.startsWith("ACOMPTE") ? "ADVANCE" : "PAYMENT";
}

/** Of former books the choice names the debt too, which has no piece of its own. */
export function itemOf(
  { kind, choice, amount: amount_eur }: ProposedLine,
  role: ReturnType<typeof roleOf> = "PAYMENT",
): ProposedItem {
  switch (kind) {
    case "PIECE": {
      const [document_id = "", third_party_id, account] = choice.split(" ");
      if (isCountedApart(choice)) {
        return { role, amount_eur, document_id, metadata: { counts_apart: true } };
      }
      const debt = third_party_id && { third_party_id, ...(account && { account }) };
      return { role, amount_eur, document_id, ...(debt && { metadata: debt }) };
    }
    case "DIRECT":
      return { role: kind, amount_eur, metadata: { direct_category: choice } };
    case "TXN_TO_TXN":
      return { role: kind, amount_eur, metadata: { paired_txn_id: choice } };
    default:
      return { role: kind, amount_eur };
  }
}

/** All items of a proposal; none where a part still has to be told. */
export function itemsOf(
  { lines }: Proposal,
  pieces: readonly PayablePiece[],
): readonly ProposedItem[] {
  if (lines.some(({ kind, choice }) => kind === "DIRECT" && !choice)) return [];
  return lines.map((line) => itemOf(line, roleOf(pieces.find(({ id }) => id === line.choice))));
}
