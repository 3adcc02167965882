/** Names of the columns of official forms, in their order. */
const columnLabels: Readonly<Record<string, string>> = {
  BRUT: "Brut",
  AMORT: "Amort/Prov",
  NET_N: "Net",
  N: "Exercice\u00a0N",
  FRANCE: "France",
  EXPORT: "Export",
  TOTAL: "Total",
  BASE_HT: "Base\u00a0HT",
  TAXE: "Taxe",
  TAUX: "Taux",
  MONTANT: "Montant",
  NOMBRE: "Nombre",
  DEBUT: "Début",
  AUGMENT: "Augmentations",
  DOTATIONS: "Dotations",
  DIMINUT: "Diminutions",
  FIN: "Fin",
  BENEFICE: "Bénéfice",
  DEFICIT: "Déficit",
  CHECKBOX: "",
  TEXT: "",
};

/** Amounts of the year before stand under the code of their column and "_N1". */
export function columnLabel(code: string): string {
  const former = /^(.+)_N1$/.exec(code)?.[1];
  return former ? `${columnLabel(former)}\u00a0N-1` : (columnLabels[code] ?? code);
}

export function inPrintedOrder(columns: readonly string[]): string[] {
  const order = Object.keys(columnLabels);
  return [...columns].sort((one, other) => order.indexOf(one) - order.indexOf(other));
}

const whole = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 2 });

/** Amounts below zero stand in brackets on these forms. */
export function writtenAmount(amount: number | null | undefined): string {
  if (amount === null || amount === undefined) return "";
  return amount < 0 ? `(${whole.format(-amount)})` : whole.format(amount);
}
