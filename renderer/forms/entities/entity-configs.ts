/*
 * Describes the forms for commitments, fixed assets and third parties as plain data: which fields
 * they ask for, where options come from and which helpers they offer. The code that draws and
 * saves a form reads these objects. A field's `key` is what ties it together, since the queries
 * for defaults and existing records name their columns by the same keys, so both sides must change
 * at once.
 */
import {
  commitmentTypeLabels,
  depreciationMethodLabels,
  frequencyLabels,
  roleLabels,
} from "../../../platform/accounting/records/labels";
import { lifeChoices, lifeLabel } from "./depreciation-rows";
import type { RecordConfig, SelectOption } from "./entity-config";
import {
  COMMITMENT_SOURCES_SQL,
  EXISTING_COMMITMENTS_SQL,
  EXISTING_THIRD_PARTIES_SQL,
  FIXED_ASSET_ACCOUNTS_SQL,
  FIXED_ASSET_DEFAULTS_SQL,
  FIXED_ASSET_SOURCES_SQL,
} from "./entity-configs-sql";
import { THIRD_PARTIES_SQL } from "./record-options-sql";

/**
 * Turns a table of labels into options, in the order of its entries: the key is the stored value,
 * the label what the user reads.
 */
const choices = (labels: Readonly<Record<string, string>>): readonly SelectOption[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

/**
 * Type, label and start date are required. An existing commitment can fill most of the form, but
 * its query has no column for `source_doc_id` or `echeances`. Instalments are optional as a whole,
 * as no `min` is set, while each one that is entered asks for both a date and an amount.
 */
export const COMMITMENT_CONFIG: RecordConfig = {
  entityType: "commitment",
  label: "Engagement",
  deletable: true,
  searchExisting: {
    source: EXISTING_COMMITMENTS_SQL,
    displayColumn: "label",
    descriptionColumn: "type",
    placeholder: "Pré-remplir depuis un engagement existant...",
  },
  fields: [
    {
      key: "type",
      label: "Type",
      type: "select",
      required: true,
      options: choices(commitmentTypeLabels),
    },
    {
      key: "label",
      label: "Libellé",
      type: "text",
      required: true,
      placeholder: "Description de l'engagement",
    },
    { key: "third_party_id", label: "Tiers", type: "select-dynamic", source: THIRD_PARTIES_SQL },
    {
      key: "source_doc_id",
      label: "Document source",
      type: "select-dynamic",
      source: COMMITMENT_SOURCES_SQL,
    },
    { key: "start_date", label: "Date de début", type: "date", required: true },
    { key: "end_date", label: "Date de fin", type: "date" },
    {
      key: "frequency",
      label: "Fréquence",
      type: "select",
      options: choices(frequencyLabels),
    },
    { key: "period_amount", label: "Montant périodique", type: "number", placeholder: "0.00" },
    {
      key: "echeances",
      label: "Échéances",
      type: "lines",
      fields: [
        { key: "due_date", label: "Date", type: "date", required: true },
        { key: "amount", label: "Montant", type: "number", required: true, placeholder: "0.00" },
      ],
    },
  ],
};

/**
 * The depreciation preview reads the dates, amounts, duration and method by their keys, so
 * renaming one here would make it count as missing or zero there. Durations are stored in months:
 * "60" is among the choices, while a stored 18 is not and is worded by `lifeLabel` as "1 an 6
 * mois". `disposal_date` depends on `status`, which is no field of this form and has to come with
 * the record.
 */
export const FIXED_ASSET_CONFIG: RecordConfig = {
  entityType: "fixed_asset",
  label: "Immobilisation",
  deletable: true,
  preview: "depreciation",
  defaultsQuery: FIXED_ASSET_DEFAULTS_SQL,
  fields: [
    {
      key: "source_doc_id",
      label: "Document source",
      type: "select-dynamic",
      required: true,
      source: FIXED_ASSET_SOURCES_SQL,
    },
    {
      key: "label",
      label: "Libellé",
      type: "text",
      required: true,
      placeholder: "Matériel informatique, mobilier...",
    },
    { key: "acquisition_date", label: "Date d'acquisition", type: "date", required: true },
    {
      key: "acquisition_amount",
      label: "Montant d'acquisition",
      type: "number",
      required: true,
      placeholder: "0.00",
    },
    { key: "residual_value", label: "Valeur résiduelle", type: "number", placeholder: "0.00" },
    {
      key: "account_code",
      label: "Compte d'immo",
      type: "select-dynamic",
      required: true,
      source: FIXED_ASSET_ACCOUNTS_SQL,
    },
    {
      key: "depreciation_method",
      label: "Méthode",
      type: "select",
      options: choices(depreciationMethodLabels),
    },
    {
      key: "useful_life_months",
      label: "Durée",
      type: "select",
      required: true,
      options: lifeChoices,
      otherLabel: lifeLabel,
    },
    // Nothing leaves before it is there.
    {
      key: "disposal_date",
      label: "Date de sortie",
      type: "date",
      visibleWhen: { key: "status", in: ["ACTIVE", "DISPOSED", "FULLY_DEPRECIATED"] },
    },
  ],
};

/**
 * The one config here that offers the company search. Keys such as `address.city` stand for a
 * nested record and match the quoted aliases of the query for existing third parties.
 * `displayColumn` and `descriptionColumn` must also be columns of that query. Only the name and
 * the role are required.
 */
export const THIRD_PARTY_CONFIG: RecordConfig = {
  entityType: "third_party",
  label: "Tiers",
  deletable: true,
  searchCompany: true,
  searchExisting: {
    source: EXISTING_THIRD_PARTIES_SQL,
    displayColumn: "name",
    descriptionColumn: "role",
    placeholder: "Pré-remplir depuis un tiers existant...",
  },
  fields: [
    { key: "name", label: "Nom", type: "text", required: true, placeholder: "Nom du tiers" },
    {
      key: "role",
      label: "Rôle",
      type: "select",
      required: true,
      options: choices(roleLabels),
    },
    {
      key: "registration_number",
      label: "SIRET",
      type: "text",
      mono: true,
      placeholder: "N° SIRET",
    },
    { key: "vat_number", label: "N° TVA", type: "text", mono: true, placeholder: "FR12345678901" },
    { key: "address.line1", label: "Adresse", type: "text", placeholder: "12 rue de la Paix" },
    { key: "address.line2", label: "Complément", type: "text", placeholder: "Bât. A, 2e étage" },
    {
      key: "address.postal_code",
      label: "Code postal",
      type: "text",
      mono: true,
      placeholder: "75001",
    },
    { key: "address.city", label: "Ville", type: "text", placeholder: "Paris" },
    { key: "country_code", label: "Pays", type: "text", placeholder: "FR" },
    { key: "email", label: "Email", type: "text", placeholder: "contact@exemple.fr" },
    { key: "phone", label: "Téléphone", type: "text", placeholder: "+33 1 23 45 67 89" },
  ],
};
