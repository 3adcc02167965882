import { amountToReconciliationInput } from "../../records/amounts";
import { type Movement, pieceChoice } from "../counterparts";
import type { PayablePiece } from "../reconciliation-sql";
import type { SettlementLine } from "../settlement-lines";

/** Lines that likely say where money went, with the reasons for it. */
export interface Suggestion {
  readonly label: string;
  readonly description: string;
  readonly lines: readonly SettlementLine[];
  /** So likely that it is filled in at once, unless others are too. */
  readonly isSure?: boolean;
  /** Its piece is paid already, or only its amount fits: another one may be missing. */
  readonly isDoubtful?: boolean;
  /** An invoice that isn't written yet is likelier. */
  readonly isLast?: boolean;
}

export const toldWords = { number: "Numéro reconnu", name: "Nom reconnu" } as const;

/** As much of a piece as the movement can be for. */
export const pieceLine = (piece: PayablePiece, movement: Movement): SettlementLine => ({
  kind: "PIECE",
  choice: piece.id,
  amount: amountToReconciliationInput(pieceChoice(piece, movement).amount),
});

/** What is open of a piece, whatever moved. */
export const wholePieceLine = ({ id, open }: PayablePiece): SettlementLine => ({
  kind: "PIECE",
  choice: id,
  amount: amountToReconciliationInput(open),
});

/** What was paid more or less than the pieces say. */
export const roundingLine = (amount: number): readonly SettlementLine[] =>
  amount === 0
    ? []
    : [{ kind: "ROUNDING", choice: "", amount: amountToReconciliationInput(amount) }];
