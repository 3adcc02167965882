import { toCents, toEuros } from "../../../platform/accounting/records/money";
import { numberOrNull } from "../../forms/document-values";
import { type Fields, recordOf, textOf } from "../../foundation/values";
import { formatFxRate, normalizeCurrency } from "../../ledger/records/amounts";
import { formatAmount } from "../../tables/amount";

/** Many rates are printed the other way round: the total in euros shows whether the typed one is right. */
export function rateMeaning({ devise, booking_rate, montants }: Fields): string | undefined {
  const currency = normalizeCurrency(textOf(devise));
  if (!currency) return undefined;
  const rate = numberOrNull(booking_rate);
  const told = formatFxRate(rate);
  if (!rate || !told) return `Combien d’euros vaut 1\u00a0${currency}\u00a0?`;
  const total = numberOrNull(recordOf(montants).ttc);
  const euros = total !== null && formatAmount(toEuros(toCents(total * rate)));
  return `1\u00a0${currency} = ${told}\u00a0€${euros ? `, soit ${euros}\u00a0€ au total` : ""}`;
}
