import { type Cents, toCents, toEuros } from "../records/money";
import { effectOf } from "../records/settling";
import type { Movement, PayablePiece } from "./known";
import type { LikelyPiece } from "./likely-piece";

/** What a part of a movement was for: a piece, a category, another movement, or what it lacks to them. */
export interface ProposedLine {
  readonly kind: "PIECE" | "DIRECT" | "TXN_TO_TXN" | "FEE" | "ROUNDING";
  /** The id of the piece or movement, or the category. */
  readonly choice: string;
  readonly amount: number;
}

/** Lines that likely say where money went, with the reasons for it. */
export interface Proposal {
  readonly label: string;
  readonly description: string;
  readonly lines: readonly ProposedLine[];
  readonly state: ProposalState;
  /** Nobody has said yet which sales this payer pays out: his next payouts go by what is told here. */
  readonly isFirst?: boolean;
}

/**
 * - sure: it is filled in at once, unless others are sure too.
 * - doubtful: its piece is paid already, or only its amount fits. Another one may be missing.
 * - last: doubtful, and an invoice that isn't written yet is likelier.
 */
export type ProposalState = "sure" | "likely" | "doubtful" | "last";

/** Said of the first one. */
export const isItForThese = "Premier versement\u00a0: est-ce bien pour ces ventes\u00a0?";

/** Its owner is asked whether it is so. */
export const isDoubtful = ({ state }: Pick<Proposal, "state">) =>
  state === "doubtful" || state === "last";

/** By what speaks for a proposal, then by what speaks against it. */
export function stateBy(isSure: boolean, isDoubted: boolean): ProposalState {
  if (isSure) return "sure";
  return isDoubted ? "doubtful" : "likely";
}

export const toldWords = { number: "Numéro reconnu", name: "Nom reconnu" } as const;

/** The pieces, movements and categories that some proposals tell. */
export const choicesOf = (proposals: readonly Proposal[]): ReadonlySet<string> =>
  new Set(proposals.flatMap(({ lines }) => lines.map(({ choice }) => choice)));

/** What a piece gets of a movement at most. What a foreign one comes to is only known from its payment. */
export function partOf(piece: PayablePiece, { amount }: Pick<Movement, "amount">): number {
  const moved = Math.abs(amount);
  const takesAll = piece.is_foreign || piece.open === 0 || effectOf(piece, amount) === "refund";
  return takesAll ? moved : Math.min(piece.open, moved);
}

export const directLine = (choice: string, amount: number): ProposedLine => ({
  kind: "DIRECT",
  choice,
  amount,
});

/** As much of a piece as the movement can be for. */
export const pieceLine = (piece: PayablePiece, movement: Movement): ProposedLine => ({
  kind: "PIECE",
  choice: piece.id,
  amount: partOf(piece, movement),
});

/** What is open of a piece, whatever moved. */
export const wholePieceLine = ({ id, open }: PayablePiece): ProposedLine => ({
  kind: "PIECE",
  choice: id,
  amount: open,
});

/** What was paid more or less than the pieces say. */
export const roundingLine = (amount: number): readonly ProposedLine[] =>
  amount === 0 ? [] : [{ kind: "ROUNDING", choice: "", amount }];

/** What was kept of money that came in. */
export const feeLine = (fee: number): ProposedLine => ({ kind: "FEE", choice: "", amount: -fee });

/** In cents: bills round their VAT. */
const OF_ROUNDING = 2;

/**
 * What was kept, as it is billed: it counts there already, and this part of the bill is paid by it. The last payout of a
 * month may close two bills.
 */
export function billedFee(fee: Cents, open: readonly LikelyPiece[]): readonly ProposedLine[] {
  if (fee <= 0) return [];
  // A platform's subscription is debited, whatever it keeps of payments.
  const bills = open.filter(
    (one) => one.sign < 0 && one.isNamed && one.category !== "abonnement_logiciel",
  );
  const enough = bills.filter((one) => toCents(one.open) >= fee);
  // Each week may have its own, and that of the next one be nearer.
  const whole = enough.find((one) => toCents(one.open) - fee <= OF_ROUNDING) ?? enough[0];
  let left: number = fee;
  const parts = (whole ? [whole] : bills.toSorted(byDate)).flatMap((bill) => {
    const amount = Math.min(left, toCents(bill.open)) as Cents;
    left -= amount;
    return amount > 0 ? [{ ...wholePieceLine(bill), amount: toEuros(amount) }] : [];
  });
  return left === 0 ? parts : [];
}

export const byDate = (one: PayablePiece, other: PayablePiece) =>
  (one.date ?? "").localeCompare(other.date ?? "");

/** All of a movement, which had no piece. */
export const wholeLine = (
  kind: ProposedLine["kind"],
  choice: string,
  { amount }: Pick<Movement, "amount">,
): readonly ProposedLine[] => [{ kind, choice, amount: Math.abs(amount) }];
