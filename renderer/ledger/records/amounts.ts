import { formatAmount } from "../../tables/amount";

/** As banks print them: a rate that follows from two amounts has no end. */
const rates = new Intl.NumberFormat("fr-FR", { maximumSignificantDigits: 6 });

/** A currency's code; anything else is none. */
export function normalizeCurrency(value: string | null | undefined): string | undefined {
  const code = value?.trim().toUpperCase();
  return code?.length === 3 ? code : undefined;
}

/** "1 234,50 USD"; nothing without both. */
export function formatCurrencyAmount(
  amount: number | null | undefined,
  currency: string | null | undefined,
): string | undefined {
  const code = normalizeCurrency(currency);
  return typeof amount === "number" && code ? `${formatAmount(amount)} ${code}` : undefined;
}

/** "0,92"; nothing for what can't be a rate. */
export const formatFxRate = (rate: number | null | undefined) =>
  rate && rate > 0 ? rates.format(rate) : undefined;

/** An amount in its column of debits or credits; the other column stays empty. */
export const sideAmount = (amount: number | undefined) =>
  amount && amount > 0 ? formatAmount(amount) : "";

/** An amount as one would type it: "1234,50". */
export const amountToReconciliationInput = (amount: number | null | undefined) =>
  typeof amount === "number" ? amount.toFixed(2).replace(".", ",") : "";

/** Whole cents; sums of these are exact. */
export const amountCents = (amount: number) => Math.round(amount * 100);

/** "FR76•••4567", also of one that is written in groups. */
export function truncateIban(text: string): string {
  const iban = text.replace(/\s/g, "");
  return iban.length > 10 ? `${iban.slice(0, 4)}•••${iban.slice(-4)}` : iban;
}
