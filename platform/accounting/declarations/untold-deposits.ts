/**
 * Accounts of deposits on the side where they don't belong: invoices take off what nobody billed, or what counts by
 * itself. The return of its month names it by party, the year's end by account.
 */
export const untoldDeposits = {
  bought: { accounts: ["4091", "237", "238"], side: "credit" },
  sold: { accounts: ["4191"], side: "debit" },
} as const;

export type UntoldDeposits = (typeof untoldDeposits)[keyof typeof untoldDeposits];

export const untoldDepositsMean = "dont la facture manque ou compte déjà à part";

/** Debits count up. */
export const isUntoldDeposit = (account: string, amount: number): boolean =>
  Object.values(untoldDeposits).some(
    ({ accounts, side }) =>
      (side === "debit" ? amount > 0 : amount < 0) &&
      accounts.some((code) => account.startsWith(code)),
  );
