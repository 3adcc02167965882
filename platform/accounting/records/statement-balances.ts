/** The poste of lines that name none. */
export const mainPoste = "PRINCIPAL";

/** "Nouveau solde", "Solde au 31/12"; but "VIR SOLDE FA 12" pays an invoice. */
const balanceLabel = /^\W*((ancien|nouveau|dernier|premier|report) )?solde\b/i;

/** Whether a line tells a balance: not every reading says so. */
export function isBalance({ type, libelle }: Readonly<Record<string, unknown>>): boolean {
  const told = String(type ?? "").toUpperCase();
  return told === "SOLDE" || (told !== "MOUVEMENT" && balanceLabel.test(String(libelle ?? "")));
}

export const balancesIn = <Line extends { readonly label: string; readonly type: string }>(
  lines: readonly Line[],
) => outerBalances(lines.filter(({ type }) => type === "balance"));

/** What a part of a statement starts and ends with; the bank's other balances stand between them. */
export function outerBalances<Balance extends { readonly label: string }>(
  balances: readonly Balance[],
) {
  const isFinal = ({ label }: Balance) => /final/i.test(label);
  const opening = balances.find((balance) => !isFinal(balance));
  const closing = balances.findLast(isFinal) ?? balances.findLast((one) => one !== opening);
  return { opening, closing };
}
