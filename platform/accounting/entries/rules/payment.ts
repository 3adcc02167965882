import { accounts } from "../../core/accounts";
import { abs, type Cents, negate, subtract } from "../../records/money";
import type { Chart } from "./chart";
import { balanceOf, credit, debit, type Line } from "./entry";

/** Money that came in, above zero, or went out, with what it was for. */
interface Payment {
  readonly amount: Cents;
  /** Where the money lies: a bank account, the cash box, the manager's account. */
  readonly account: string;
  readonly bankAccountId?: string | null;
  readonly items: readonly PaymentItem[];
}

export type PaymentItem =
  | {
      readonly kind: "piece";
      readonly amount: Cents;
      /** Account on which the piece waits for its payment. */
      readonly account: string;
      readonly thirdPartyId: string | null;
      readonly label: string;
      /** The piece asks for money the other way round, as a credit note netted in a payment. */
      readonly opposite: boolean;
      /** VAT that falls due with this payment. */
      readonly vat: readonly Line[];
    }
  | {
      readonly kind: "fee" | "rounding" | "exchange" | "transfer" | "waiting" | "lost";
      readonly amount: Cents;
    }
  | {
      readonly kind: "direct";
      readonly amount: Cents;
      readonly category: string | undefined;
      /** The part of it that comes back. */
      readonly vat?: Cents | undefined;
    }
  /** Its account follows from more than a category. */
  | { readonly kind: "account"; readonly amount: Cents; readonly account: string };

export function bookPayment(payment: Payment, chart: Chart): Line[] {
  const { amount, account, bankAccountId, items } = payment;
  const out = amount < 0;
  const lines: Line[] = [debit(account, amount, bankAccountId ? { bankAccountId } : {})];
  for (const item of items) {
    const opposite = item.kind === "piece" && item.opposite;
    const against = out === opposite ? negate(item.amount) : item.amount;
    lines.push(...bookItem(item, against, chart));
  }
  const open = balanceOf(lines);
  if (open === 0) return lines;
  // What was paid too much or too little stays open with whoever is paid.
  const first = items.find((item) => item.kind === "piece");
  return [
    ...lines,
    first
      ? credit(first.account, open, { thirdPartyId: first.thirdPartyId })
      : credit(accounts.waiting, open),
  ];
}

/** `amount` counts up on the debit side. */
function bookItem(item: PaymentItem, amount: Cents, chart: Chart): Line[] {
  const cost = amount > 0;
  switch (item.kind) {
    case "piece":
      return [
        debit(item.account, amount, { thirdPartyId: item.thirdPartyId, label: item.label }),
        ...item.vat,
      ];
    case "fee":
      // A cost, whether it was taken off or added.
      return [debit(accounts.bankFees, abs(amount))];
    case "rounding":
      return [debit(cost ? accounts.otherCharges : accounts.otherIncome, amount)];
    case "exchange":
      return [debit(cost ? accounts.exchangeLoss : accounts.exchangeGain, amount)];
    case "transfer":
      return [debit(accounts.transfers, amount)];
    case "waiting":
      return [debit(accounts.waiting, amount)];
    case "lost":
      return [debit(accounts.unproven, amount)];
    case "account":
      return [debit(item.account, amount)];
    case "direct": {
      const account = chart.accountOf(item.category, cost ? "out" : "in");
      const { vat } = item;
      if (!vat || !cost) return [debit(account, amount)];
      return [debit(account, subtract(amount, vat)), debit(accounts.vatOnPurchases, vat)];
    }
  }
}
