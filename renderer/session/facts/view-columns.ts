/*
 * Decides how the raw columns of a view are presented: which are kept, what they are called and
 * how their text values read. Titles and codes are looked up in fixed tables, with a general rule
 * for names and values that aren't listed. The functions hold no state and don't depend on one
 * another's order.
 */
import {
  activityLabels,
  decisionLabels,
  natureLabel,
  roleLabels,
  stageLabels,
} from "../../../platform/accounting/records/labels";
import { capitalise, type Fields } from "../../foundation/values";
import { formatDisplay } from "../../tables/date-field/days";
import { hasCellValue } from "../../tables/row";

/** Columns under names that an owner knows. */
const titles: Readonly<Record<string, string>> = {
  account_code: "Compte",
  account_label: "Libellé du compte",
  accounting_category_label: "Catégorie",
  achats_fournisseur: "Achats fournisseur",
  activity_status: "Statut",
  address: "Adresse",
  amount: "Montant",
  avg_payment_delay_days: "Délai moyen (jours)",
  blocking_reasons_label: "À traiter",
  ca_client: "CA client",
  country_code: "Pays",
  credit: "Crédit",
  debit: "Débit",
  decision: "État",
  doc_count: "Documents",
  doc_date: "Date",
  due_date: "Échéance",
  ecriture_num: "N° d’écriture",
  effective_stage: "Étape",
  email: "E-mail",
  filename: "Fichier",
  invoice_number: "N° de facture",
  last_document_date: "Dernier doc",
  libelle: "Libellé",
  libelle_compte: "Libellé du compte",
  name: "Nom",
  observed_role: "Rôle observé",
  open_balance: "Solde ouvert",
  phone: "Téléphone",
  piece: "Pièce",
  piece_nature: "Nature",
  registration_number: "SIREN",
  risk_labels: "À vérifier",
  role: "Rôle",
  third_party_name: "Tiers",
  vat_number: "N° de TVA",
};

/**
 * A name without a title of its own is made readable: "total_pages" goes to capitalise as "total
 * pages".
 */
export const titleOf = (name: string) => titles[name] ?? capitalise(name.replaceAll("_", " "));

/**
 * Keyed by column first, then by code, since the same code could mean different things in two
 * columns.
 */
const codes: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  role: roleLabels,
  observed_role: roleLabels,
  activity_status: activityLabels,
  decision: decisionLabels,
  stage: stageLabels,
  effective_stage: stageLabels,
};

/** A value that is no amount, as people read it. */
export function textOf(name: string, value: unknown): string {
  // Matches by ending, so "piece_nature" is covered as well as "nature".
  if (/nature$/.test(name)) return natureLabel(value);
  // A column without codes, or a code that isn't listed, falls through to the date formatter as
  // text.
  return codes[name]?.[String(value)] ?? formatDisplay(String(value));
}

/** For programs only, or told better by another column. */
const isInternal = (name: string) =>
  /(^|_)id$/.test(name) || ["created_at", "storage_url"].includes(name);

/** The columns that tell something: ids and those without any value are left out. */
export function readableColumns(columns: readonly string[], rows: readonly Fields[]): string[] {
  // The raw stage gives way only where effective_stage is also a column; alone, it is kept.
  const named = columns.filter(
    (name) => !isInternal(name) && !(name === "stage" && columns.includes("effective_stage")),
  );
  // Records inside a row are for programs too.
  const isFilled = (value: unknown) => hasCellValue(value) && typeof value !== "object";
  // One filled row is enough to keep a column.
  const filled = named.filter((name) => rows.some((row) => isFilled(row[name])));
  // Falls back in two steps so that the table keeps some columns: with no rows at all nothing is
  // filled and the named ones are used, and if those are all internal, every column is.
  return filled.length > 0 ? filled : named.length > 0 ? named : [...columns];
}
