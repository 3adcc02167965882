import { toCents } from "../records/money";
import type { PayablePiece } from "./known";

/** In days: the same shop's next receipt may be of nearly this sum. */
const HALF_A_MONTH = 15;

/** "383,04" paid as 383,00, or a cent more than its VAT comes to. Another purchase may have nearly the same price. */
export function roundingOf(
  { nature, open, is_foreign }: Pick<PayablePiece, "nature" | "open" | "is_foreign">,
  amount: number,
  apart: number,
): number {
  const cents = toCents(Math.abs(amount)) - toCents(open);
  const most = amount > 0 || Number.isInteger(amount) ? 99 : 2;
  const isOther = nature === "FRAIS" && apart > HALF_A_MONTH;
  const isRounded = open > 0 && cents !== 0 && Math.abs(cents) <= most && !isOther;
  return isRounded && !is_foreign ? cents / 100 : 0;
}

/** No bank's rate is a tenth beside that of the invoice: another one was paid, or several at once. */
export const isBesideRate = (
  { is_foreign, open }: Pick<PayablePiece, "is_foreign" | "open">,
  moved: number,
) => is_foreign && open > 0 && Math.abs(moved - open) > open / 10;
