import { fieldLabels } from "./field-labels";
import { valueLabels } from "./value-labels";

/** Stand in the data of a piece, but are nothing to fill in. */
export const EXCLUDED_FIELDS: ReadonlySet<string> = new Set([
  "type",
  "filename",
  "engagement_hint",
  "confidence",
  "fiscal_dossier_facts",
  // Kept for the form that changes an own invoice: the other data say the same.
  "facture",
]);

/** French title of a field; one that is new reads "Like This". */
export const fieldTitle = (key: string): string =>
  fieldLabels[key] ??
  key
    .replaceAll("_", " ")
    .replace(/[A-Za-z0-9]+/g, (word) => word[0]?.toUpperCase() + word.slice(1));

/** Only texts are codes: the number 20 is no VAT rate. */
export function annotationValueLabel(value: unknown): string {
  if (value === undefined || value === null || value === "") return "—";
  return (typeof value === "string" && valueLabels[value]) || String(value);
}

export const enumLabelsFromValues = (
  values: readonly string[] | undefined,
): Readonly<Record<string, string>> | undefined =>
  values?.length
    ? Object.fromEntries(values.map((value) => [value, annotationValueLabel(value)]))
    : undefined;

export const uniqueValues = (groups: Readonly<Record<string, readonly string[]>>): string[] => [
  ...new Set(Object.values(groups).flat()),
];

const invoices = /^(FACTURE|AVOIR|ACOMPTE)_(FOURNISSEUR|CLIENT)$/;

/** The kind of data that a piece of this nature holds: all invoices have one. */
export function normalizeNature(nature: string): string {
  if (invoices.test(nature)) return "FACTURE";
  return nature === "NOTE_FRAIS" ? "FRAIS" : nature;
}
