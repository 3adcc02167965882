import type { Fields } from "../../foundation/values";
import { plainText } from "../../kit/plain-text";
import type { Movement } from "./counterparts";

/** "VIR LE PHARE ACOMPTE 30%" */
export const saysAdvance = (text: string) => /\b(acomptes?|arrhes)\b/.test(plainText(text));

/** What the form of the invoice begins with that a client's advance asks for. */
export function advanceInvoice({ amount }: Pick<Movement, "amount">, vat_rate: number): Fields {
  const unit_price = Number((amount / (1 + vat_rate / 100)).toFixed(4));
  return {
    is_deposit: true,
    lines: [{ description: "Acompte", quantity: 1, unit_price, vat_rate }],
  };
}
