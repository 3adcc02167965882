/** The poste of lines that name none. */
export const mainPoste = "PRINCIPAL";

/** What a part of a statement starts and ends with; the bank's other balances stand between them. */
export function outerBalances<Balance extends { readonly label: string }>(
  balances: readonly Balance[],
) {
  const isFinal = ({ label }: Balance) => /final/i.test(label);
  const opening = balances.find((balance) => !isFinal(balance));
  const closing = balances.findLast(isFinal) ?? balances.findLast((one) => one !== opening);
  return { opening, closing };
}
