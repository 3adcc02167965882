import { distance, isFormerDebt, isOfAll } from "./known";
import type { Likely } from "./likely";

/** In days: marketplaces pay in the next month, and suppliers are paid after 30 days and their month's end. */
export const FIRST_WEEKS = 61;

/** In the first weeks, cards and cheques, which name nobody, may pay what a customer owed when the books began. */
export const mayBeOwedBefore = ({ begun, movement, moved, payable }: Likely) =>
  distance(begun, movement.operation_date) <= FIRST_WEEKS &&
  payable.some((piece) => isFormerDebt(piece) && !isOfAll(piece) && piece.open >= moved);
