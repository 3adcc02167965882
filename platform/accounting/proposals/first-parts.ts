import { saysCheques } from "../records/bank-texts";
import { toCents } from "../records/money";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";

/** In percent: what craftsmen ask for before they begin. */
const usual = [30, 40, 50];

/** "CHEQUE 2054051" names nobody, but comes to the cent to such a share of a bill that was there. */
export const firstParts = ({ movement, moved, payable }: Likely): readonly LikelyPiece[] =>
  movement.amount < 0 && saysCheques(movement.label)
    ? payable.filter(
        ({ nature, isBefore, is_foreign, open, paid }) =>
          nature === "FACTURE_FOURNISSEUR" &&
          isBefore &&
          !is_foreign &&
          paid === 0 &&
          usual.some((share) => Math.round((toCents(open) * share) / 100) === toCents(moved)),
      )
    : [];
