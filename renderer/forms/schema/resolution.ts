import type {
  Blocking,
  ResolutionField,
  ResolutionSchema,
} from "../../../platform/accounting/records/blockings";
import { natureLabels } from "../../../platform/accounting/records/labels";
import type { Sql } from "../../foundation/sql";
import { type Fields, isRecord, listOf, recordOf } from "../../foundation/values";
import { numberOrNull } from "../document-values";
import type {
  EntityConfig,
  EntityFieldConfig,
  FieldWidget,
  SelectOption,
} from "../entities/entity-config";
import { BANK_ACCOUNTS_SQL, THIRD_PARTIES_SQL } from "../entities/record-options-sql";

/** Where a question is answered. */
type BlockingContentSpec =
  | { readonly kind: "qualification" | "reconciliation" | "extraction_failed" | "generic_resolver" }
  | {
      readonly kind: "generic_form";
      readonly config: EntityConfig;
      readonly initialValues: Fields;
    };

export interface BlockedPiece {
  readonly blocking: Blocking;
  readonly entityType: "document" | "period";
  readonly nature?: string | undefined;
  readonly extractData?: Fields | undefined;
  readonly qualification?: unknown;
  readonly amount?: number | null | undefined;
}

/** Fields that name a record of the books, chosen from those that are there. */
const recordFields: Readonly<
  Record<string, { readonly label: string; readonly source: Sql<SelectOption> }>
> = {
  third_party_id: {
    label: "Tiers",
    source: THIRD_PARTIES_SQL,
  },
  bank_account_id: {
    label: "Compte bancaire",
    source: BANK_ACCOUNTS_SQL,
  },
};

export function resolveBlockingContentSpec(piece: BlockedPiece): BlockingContentSpec {
  const { blocking, entityType, nature, extractData, qualification, amount } = piece;
  const { code, resolution_schema: schema } = blocking;
  const ofDocument = entityType === "document";
  const isQualification =
    schema?.variant === "qualification_picker" ||
    (code === "qualification_pending" && ofDocument && isRecord(qualification));

  if (isQualification && schema?.layout !== "choice") return { kind: "qualification" };
  if (schema?.variant === "reconciliation_builder" || (code === "no_match" && ofDocument)) {
    return { kind: "reconciliation" };
  }
  if (
    schema?.variant === "annotation_patch" ||
    (code === "extraction_failed" && ofDocument && nature)
  ) {
    return { kind: "extraction_failed" };
  }
  const config = buildBlockingCrudConfig(blocking);
  if (!config) return { kind: "generic_resolver" };
  const initialValues = buildBlockingInitialValues(blocking, extractData, amount);
  return { kind: "generic_form", config, initialValues };
}

/** The answers that take one click each, where nothing else has to be told. */
export function plainChoices({ code, resolution_schema }: Blocking) {
  const { layout, choices = [], extra_fields = {} } = resolution_schema ?? {};
  const isPlain = code === "draft_pending_confirmation" || Object.keys(extra_fields).length === 0;
  return layout === "choice" && isPlain ? choices : [];
}

/** The form for questions that a confirmation, a few fields or a choice can settle. */
function buildBlockingCrudConfig(blocking: Blocking): EntityConfig | undefined {
  const { code, resolution_schema: schema } = blocking;
  if (!schema || code === "no_match") return undefined;
  const fields = fieldsOf(schema, code);
  return fields && { label: "Résolution", fields };
}

function fieldsOf(
  schema: ResolutionSchema,
  code: Blocking["code"],
): readonly EntityFieldConfig[] | undefined {
  const fields = (told: ResolutionSchema["fields"], choiceKey?: string) =>
    Object.entries(told ?? {})
      .toSorted(([a], [b]) => amounts.indexOf(a) - amounts.indexOf(b))
      .map(([key, field]) => mapResolutionField(key, field, code, choiceKey));
  if (
    schema.variant &&
    !(schema.variant === "qualification_picker" && schema.layout === "choice")
  ) {
    return undefined;
  }
  switch (schema.layout) {
    case "acknowledge":
      return [];
    case "fields":
      return fields(schema.fields);
    case "choice": {
      const key = schema.choice_key ?? "action";
      const options = schema.choices ?? [];
      return [
        { key, label: "Action", type: "select", required: true, options },
        ...fields(schema.extra_fields, key),
      ];
    }
    default:
      return undefined;
  }
}

/** As they stand on an invoice: the books keep no order. */
const amounts = ["montant_ht", "montant_tva", "montant_ttc", "montant_non_taxable"];

const widgets: Readonly<Record<string, FieldWidget>> = {
  enum: "select",
  number: "number",
  date: "date",
  boolean: "boolean",
};

/** Further fields that only one of the choices needs. */
const neededBy: Readonly<Record<string, string>> = {
  "classification_autre:new_type": "reclassify",
  "bought_before:value": "own",
};

function mapResolutionField(
  key: string,
  field: ResolutionField,
  code: Blocking["code"],
  choiceKey?: string,
): EntityFieldConfig {
  const required = field.required === true;
  const record = recordFields[key];
  const { besides } = field;
  if (record) {
    return { key, type: "select-dynamic", required, ...record, ...(besides && { besides }) };
  }
  const choice = neededBy[`${code}:${key}`];
  const labels: Readonly<Record<string, string>> = natureLabels;
  return {
    key,
    label: field.label,
    type: widgets[field.type] ?? "text",
    required,
    isAmount: field.type === "number",
    ...(field.options && {
      options: field.options.map((value) => ({ value, label: labels[value] ?? value })),
    }),
    ...(choice && choiceKey && { visibleWhen: { key: choiceKey, equals: choice } }),
  };
}

/** What the form begins with: the tool's proposal, else what the question or the piece knows. */
function buildBlockingInitialValues(
  { code, details, resolution_schema: schema }: Blocking,
  extractData: Fields | undefined,
  amount: number | null | undefined,
): Fields {
  if (schema?.prefill) return schema.prefill;
  if (schema?.layout !== "fields") return {};
  const known = recordOf(details?.context ?? details);
  const found = Object.keys(schema.fields ?? {}).flatMap((key) =>
    known[key] === undefined || known[key] === null ? [] : [[key, known[key]] as const],
  );
  if (found.length > 0) return Object.fromEntries(found);
  return code === "tva_mismatch" ? deriveTvaMismatchValues(extractData, amount) : {};
}

const cents = (amount: number) => Math.round(amount * 100) / 100;
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** By this part of it the VAT of many tickets, each rounded for itself, may differ from its rates. */
const mostRounded = 0.001;

/** The amounts of an invoice whose totals disagree, as far as its lines tell them. */
function deriveTvaMismatchValues(
  extractData: Fields | undefined,
  amount: number | null | undefined,
): Fields {
  const montants = extractData?.montants;
  if (!isRecord(montants)) return amount ? { montant_ttc: amount } : {};
  const lines = listOf(montants.detail_ht)
    .filter(isRecord)
    .map((line) => ({
      ht: numberOrNull(line.montant_ht) ?? 0,
      // Whoever owes the VAT himself isn't billed for it.
      rate: extractData?.reverse_charge ? 0 : (numberOrNull(line.taux_tva) ?? 0),
    }));
  const told = (...keys: string[]) =>
    keys.map((key) => numberOrNull(montants[key])).find((value) => value !== null) ?? null;
  const vat = cents(sum(lines.map(({ ht, rate }) => ht * rate)) / 100);
  const net = cents(sum(lines.map(({ ht }) => ht)));
  const total = told("ttc", "TTC") ?? amount ?? null;
  const untaxed = told("montant_non_taxable");
  const rest = cents((total ?? 0) - net - (untaxed ?? 0));
  const values = {
    montant_ht: lines.length > 0 ? net : told("ht", "HT"),
    montant_tva:
      told("tva", "TVA") ??
      (lines.length === 0 ? null : Math.abs(rest - vat) <= mostRounded * vat ? rest : vat),
    montant_ttc: total,
    montant_non_taxable: untaxed,
  };
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null));
}
