import { z } from "zod";
import { natureLabels } from "../records/labels";

/** What screens read of the answers, by name and type. Answers may hold more. */
const text = z.string();
const id = z.string().min(1);
const day = z.iso.date();
const instant = z.iso.datetime({ precision: 3 });
const number = z.number();
const flag = z.boolean();
const orNull = <Schema extends z.ZodType>(schema: Schema) => schema.nullable();
const some = <Schema extends z.ZodType>(schema: Schema) => z.array(schema).min(1);
const anything = z.record(z.string(), z.unknown());
const row = z.looseObject({ created_at: instant.optional(), updated_at: instant.optional() });

const phase = z.enum([
  "managed_externally",
  "prerequisites_pending",
  "in_progress",
  "ready_to_declare",
  "declared",
  "ready_to_close",
  "closed",
]);
const section = z.enum([
  "annotation",
  "tiers",
  "commitment",
  "qualification",
  "immobilisation",
  "reconciliation",
  "accounting",
]);
const nature = z.enum(Object.keys(natureLabels));
const stage = z.enum([
  "draft",
  "pending",
  "extracted",
  "validated",
  "qualified",
  "reconciled",
  "posted",
  "done",
  "rejected",
  "reversed",
  "cancelled",
]);

const formField = z.object({
  type: text,
  label: text,
  required: flag.optional(),
  options: z.array(text).optional(),
});
const blocking = z.object({
  code: text,
  kind: z.enum(["hard", "soft"]),
  section,
  description: text,
  created_at: instant,
  skip_consequence: text.optional(),
  details: z
    .object({
      display: z.array(z.object({ label: text, value: text })).optional(),
      context: z.looseObject({ errors: z.array(text).optional() }).optional(),
      targets: z.array(z.array(text)).optional(),
    })
    .optional(),
  resolution_schema: z
    .object({
      variant: z
        .enum(["qualification_picker", "reconciliation_builder", "annotation_patch"])
        .optional(),
      layout: z.enum(["acknowledge", "fields", "choice"]).optional(),
      fields: z.record(text, formField).optional(),
      extra_fields: z.record(text, formField).optional(),
      choices: some(z.object({ value: text, label: text })).optional(),
      prefill: anything.optional(),
    })
    .optional(),
});

const qualification = z.object({
  source: z.enum(["auto_rule", "auto_no_rule", "pattern", "proposal", "manual", "agent"]),
  needs_qualification: flag,
  supplier: orNull(text),
  category: orNull(text),
  applicable_rules: z.array(text),
  applied_rules: z.array(text),
  suggested_rate: orNull(number),
  suggested_rule_key: orNull(text),
  suggested_rule_label: orNull(text),
  default_memo: flag,
  rule_key: orNull(text),
  rule_label: orNull(text),
  tva_deductible: flag,
  reason: orNull(text),
  risk_flags: z.array(text),
  deduction_mode: z.enum(["rate", "bracket"]),
  rate: orNull(number),
  deductible_amount: orNull(number),
  non_deductible_amount: orNull(number),
});

const document = z.object({
  id,
  nature,
  stage,
  label: orNull(text),
  doc_date: orNull(day),
  due_date: orNull(day),
  third_party_id: orNull(id),
  amount: orNull(number),
  amount_eur: orNull(number),
  amount_currency: text,
  original_amount: orNull(number),
  original_currency: orNull(text),
  booking_rate: orNull(number),
  booking_rate_date: orNull(day),
  booking_rate_source: orNull(text),
  settlement_rate: orNull(number),
  settlement_rate_date: orNull(day),
  settlement_rate_source: orNull(text),
  blocking_reasons: z.array(blocking),
  metadata: z.object({
    qualification: qualification.optional(),
    skipped_blockings: z.array(z.object({ code: text, reason: text })).optional(),
    rejection_reason: text.optional(),
  }),
});

const sourceFile = z.object({
  id,
  filename: text,
  type: z.enum(["PDF", "CSV", "IMAGE", "FEC", "OTHER"]),
  storage_url: orNull(text),
  page_count: orNull(number),
  metadata: row,
  extract_json: orNull(anything),
});

const thirdParty = z.object({
  id,
  name: text,
  role: z.enum(["CLIENT", "SUPPLIER", "BOTH"]),
  registration_number: orNull(text),
  vat_number: orNull(text),
  address: anything,
  country_code: text,
  email: orNull(text),
  phone: orNull(text),
});

const entry = z.object({
  header: z.object({
    id,
    decision: orNull(z.enum(["APPROVED", "REJECTED"])),
    source_txn_id: orNull(id),
    journal_code: text,
    label: text,
    entry_date: day,
    ecriture_num: orNull(text),
    total_debit: number,
    total_credit: number,
  }),
  lines: some(
    z.object({
      id,
      account_code: text,
      account_label: text,
      label: text,
      debit: number,
      credit: number,
      third_party_name: orNull(text),
    }),
  ),
});

const movement = z.object({
  id,
  header_id: orNull(id),
  accounting_header_id: orNull(id),
  accounting_workflow_status: z.enum([
    "unposted",
    "direct_posted_pending_approval",
    "waiting_471_pending_repostable",
    "waiting_471_approved_clearable",
    "approved",
    "rejected",
  ]),
  amount: number,
  label: text,
  reference: orNull(text),
  category: orNull(text),
  operation_date: orNull(day),
  value_date: orNull(day),
  extract_index: number,
  group_id: orNull(id),
  metadata: z.object({
    poste: text.optional(),
    unreconciled_inflow: z.object({ status: text }).optional(),
  }),
  clearing_doc: orNull(z.object({ id, nature })),
});

const instalments = z.array(z.object({ due_date: day, amount: number, paid_at: orNull(instant) }));
const commitment = z.object({
  id,
  type: z.enum(["LEASE", "LOAN", "GUARANTEE", "OTHER"]),
  label: text,
  start_date: day,
  end_date: orNull(day),
  third_party_id: orNull(id),
  source_doc_id: orNull(id),
  frequency: orNull(text),
  period_amount: orNull(number),
  total_amount: number,
  status: z.enum(["ACTIVE", "COMPLETED", "CANCELLED"]),
  schedule: instalments.min(1),
  echeances: instalments.min(1),
});

const fixedAsset = z.object({
  id,
  label: text,
  acquisition_date: day,
  acquisition_amount: number,
  account_code: text,
  useful_life_months: number,
  depreciation_method: z.enum(["LINEAR", "DECLINING"]),
  residual_value: number,
  source_doc_id: orNull(id),
  status: z.enum(["ACTIVE", "DISPOSED", "FULLY_DEPRECIATED"]),
  disposal_date: orNull(day),
  disposal_amount: orNull(number),
  schedule: some(
    z.object({ period_start: day, period_end: day, amount: number, posted_header_id: orNull(id) }),
  ),
});

const group = z.object({
  id,
  txn_id: orNull(id),
  source_kind: z.enum(["BANK", "CASH", "CCA"]),
  decision: z.enum(["APPROVED", "PROPOSED"]),
  transaction: orNull(
    z.object({
      date: orNull(day),
      label: text,
      amount: number,
      reference: orNull(text),
      statement_id: id,
      statement_label: text,
    }),
  ),
  bank_account: orNull(z.object({ bank_name: orNull(text), iban: orNull(text) })),
  items: some(
    z.object({
      id,
      item_no: number,
      role: text,
      amount: number,
      doc_id: orNull(id),
      doc_label: orNull(text),
      is_current_document: flag,
      original_amount: orNull(number),
      original_currency: orNull(text),
      exchange_rate: orNull(number),
      metadata: row,
    }),
  ),
  metadata: z.object({
    mode: text.optional(),
    direct_category: text.optional(),
    is_direct: flag.optional(),
    lost_document: flag.optional(),
    paired_txn_id: id.optional(),
    justification: text.optional(),
  }),
  clearing_doc: orNull(
    z.object({
      id,
      nature,
      stage,
      blocking_reasons: z.array(z.object({ code: text })),
      lignes: some(z.object({ account_code: text, label: text, debit: number, credit: number })),
    }),
  ),
  clearing_doc_id: orNull(id),
  adjustment_doc_id: orNull(id),
});

const linked = z.object({
  id,
  nature,
  kind: z.enum(["ATTACHMENT", "CLEARING", "REVERSAL", "ADJUSTMENT"]),
  stage,
  decision: orNull(z.enum(["APPROVED", "REJECTED"])),
  doc_date: orNull(day),
  amount: orNull(number),
  reversal_of_header_id: orNull(id),
});

const sectionState = z.object({
  status: z.enum(["applicable", "not_yet", "not_applicable"]),
  has_data: flag,
  skipped: flag,
  skipped_codes: z.array(text),
});

export const detail = {
  document,
  source_file: orNull(sourceFile),
  third_party: orNull(thirdParty),
  bank_account: orNull(z.object({ id, label: text, bank_name: orNull(text), iban: orNull(text) })),
  journal_entries: z.array(entry),
  bank_transactions: z.array(movement),
  commitments: z.array(commitment),
  fixed_assets: z.array(fixedAsset),
  reconciliation_groups: z.array(group),
  source_attachments: z.array(
    z.object({ filename: text, storage_url: text, kind: text, type: text, created_at: instant }),
  ),
  linked_ods: z.object({ parents: z.array(linked), children: z.array(linked) }),
  sections: z.record(section, sectionState),
};

const blockingReference = z.object({
  entity_type: z.enum(["document", "period"]),
  entity_id: id,
  code: text,
});

const transitions = z.object({
  phase_before: orNull(phase),
  phase_after: orNull(phase),
  declarable_changed: flag,
  closable_changed: flag,
  submitted: flag,
  final_entry_generated: flag,
  period_finalized: flag,
  declaration_states_changed: z.array(text),
});

const rows = z.discriminatedUnion("type", [
  z.object({ type: z.enum(["insert", "delete"]), data: row }),
  z.object({ type: z.literal("update"), data: row, before: row }),
]);

/** Beside the fields of its own, every change answers this. */
export const change = {
  effects: z.object({
    scope: z.enum(["period", "global"]),
    period_id: orNull(id),
    remaining: number,
    messages: z.array(text),
    resolved_blockings: z.array(blockingReference),
    transitions: transitions.partial(),
  }),
  presentation: z.object({
    label: text,
    _correlation_id: id,
    _workflow_effects: z.array(
      z.object({
        period_id: id,
        messages: z.array(text),
        resolved_blockings: z.array(blockingReference),
        added_blockings: z.array(blockingReference),
        stage_before: orNull(text),
        stage_after: orNull(text),
        transitions,
      }),
    ),
    _tolvo_activity: some(
      z.object({
        domain: text,
        label: text,
        items: some(
          z.object({
            key: z.string().regex(/^[a-z_]+:[A-Z_0-9]+:/),
            label: text,
            detail: z
              .string()
              .regex(/^(?!.*(?:[a-z]{2,4}_[0-9a-f]{32}|\d[ \u00a0\u202f]\d{3},))/)
              .optional(),
            status: z.enum(["ok", "warning", "blocked", "error"]),
            target: z
              .string()
              .regex(/^(document|declaration):\/\//)
              .optional(),
            mandate: z
              .object({ reason: text, basisKind: text, basisRef: text.optional() })
              .optional(),
          }),
        ),
      }),
    ),
    _db_mutations: some(
      z.object({
        table: z.string().regex(/^(?!audit_)/),
        inserts: number,
        updates: number,
        deletes: number,
        changes: z.array(rows).max(6).optional(),
      }),
    ),
  }),
};

export const candidates = some(
  z.object({
    txn_id: id,
    label: text,
    value_date: day,
    amount_eur: number,
    diff: number,
    exact: flag,
    evidence_ok: flag,
    regularizable_group_id: id.optional(),
    regularizable_mode: z.literal("WAITING_471").optional(),
  }),
);

const operator = z.enum(["eq", "any", "gt", "gte", "lt", "lte", "is_null"]);

export const deductibilityRules = some(
  z.object({
    key: text,
    title: text,
    description: text,
    source: z.enum(["factory", "user"]),
    enabled: flag,
    priority: number,
    deduction_mode: z.enum(["rate", "bracket"]),
    default_rate: number,
    bracket_floor: orNull(number),
    bracket_ceiling: orNull(number),
    tva_deductible: flag,
    requires_validation: flag,
    default_memo: flag,
    conditions: z.array(
      z.object({ field: text.optional(), op: operator.optional(), value: z.unknown().optional() }),
    ),
    patterns: z.array(z.object({ pattern_id: id, supplier: text, rate: number, category: text })),
  }),
);

export const conditionFields = some(
  z.object({
    field: text,
    label: text,
    type: z.enum(["list", "boolean", "number"]),
    values: z.array(z.union([text, z.object({ value: text, label: text })])),
    ops: some(operator),
  }),
);

export const workContexts = some(
  z.object({
    period_id: id,
    label: text,
    period_type: z.enum(["EXERCICE", "TVA", "IS_ACOMPTE", "IS_SOLDE"]),
    exercise_id: orNull(id),
    exercise_label: orNull(text),
    start_date: day,
    end_date: day,
    due_date: orNull(day),
    stage: z.enum(["open", "closed"]),
    closed_at: orNull(instant),
    declarable: flag,
    closable: flag,
    phase,
  }),
);

export const directCategories = z.array(z.object({ category: text, label: text })).length(20);
