/*
 * Describes with Zod schemas what the tools must answer: the detail of a document, the effects of
 * a change, settlement candidates, deductibility rules, work contexts and direct categories. Small
 * schemas for texts, days, ids and lists are put together into records, and these into the
 * exported forms. `Form` ties them to the record types when compiling, while the schemas check
 * real answers when the tests run. `detail` and `change` are plain maps of fields rather than
 * schemas, so they have to be wrapped, or joined with other fields, before they can parse
 * anything.
 */
import { z } from "zod";
import { sectionNames } from "../pieces/progress";
import type { BankAccountReference, BankTransactionRecord } from "../records/bank";
import {
  type Blocking,
  type BlockingDetails,
  blockingCodes,
  type ResolutionField,
  type ResolutionSchema,
} from "../records/blockings";
import type * as changes from "../records/changes";
import type { CommitmentRecord, Instalment } from "../records/commitments";
import type { DocumentDetail } from "../records/document-detail";
import type { EntryHeader, EntryLine, JournalEntry } from "../records/entries";
import type { DepreciationShare, FixedAssetRecord } from "../records/fixed-assets";
import { type Nature, natureLabels } from "../records/labels";
import type { WorkContextRecord } from "../records/periods";
import type * as pieces from "../records/pieces";
import type * as qualifications from "../records/qualification";
import type * as reconciliation from "../records/reconciliation";
import { stages } from "../records/stages";
import type { ThirdPartyRecord } from "../records/third-parties";

/** A schema for each field of a record: none may be missing or misspelt. Answers may hold more. */
type Form<Fields> = { readonly [Field in keyof Fields]-?: z.ZodType<Fields[Field]> };

const text = z.string();
/**
 * An id must hold at least one character, whereas `text` lets an empty string pass.
 */
const id = z.string().min(1);
const day = z.iso.date();
/**
 * Exactly three decimals and a final Z are needed: 2026-03-12T08:30:00.000Z passes, the same
 * without its milliseconds or with an offset such as +01:00 doesn't.
 */
const instant = z.iso.datetime({ precision: 3 });
const number = z.number();
const flag = z.boolean();
/**
 * The field must still be there: null passes, a missing key fails. `optional()` is the reverse, so
 * the two can't be swapped.
 */
const orNull = <Schema extends z.ZodType>(schema: Schema) => schema.nullable();
/**
 * An empty list would pass `z.array` without its element schema ever being tried. This asks for
 * one element at least, so the form of the elements is really tested.
 */
const some = <Schema extends z.ZodType>(schema: Schema) => z.array(schema).min(1);
const anything = z.record(z.string(), z.unknown());
/**
 * A row of whatever table: other columns are let through unchecked, and the two instants are
 * checked only where the row has them.
 */
const row = z.looseObject({ created_at: instant.optional(), updated_at: instant.optional() });

/**
 * `satisfies` finds a value the record type doesn't know, but an enum that lacks one of its values
 * may still compile. Such a gap shows only when an answer holds that value.
 */
const phase = z.enum([
  "managed_externally",
  "prerequisites_pending",
  "in_progress",
  "ready_to_declare",
  "declared",
  "ready_to_close",
  "closed",
]);
const section = z.enum(sectionNames);
/**
 * Built from the list the records use, as are sections, natures and stages, so a code added there
 * is accepted here at once.
 */
const code = z.enum(blockingCodes);
/**
 * `Object.keys` is typed as plain strings, hence the cast; without it the enum would no longer fit
 * the `Nature` fields of the records.
 */
const nature = z.enum(Object.keys(natureLabels) as Nature[]);
const stage = z.enum(stages);

/**
 * Used in two ways: whole in a document's metadata, and with each field optional in the details of
 * a blocking. A field made required here is therefore required only in the metadata.
 */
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
  vat_share: number,
  reason: orNull(text),
  risk_flags: z.array(text),
  deduction_mode: z.enum(["rate", "bracket"]),
  rate: orNull(number),
  deductible_amount: orNull(number),
  non_deductible_amount: orNull(number),
  parts: z
    .array(
      z.object({
        category: text,
        deduction_mode: z.enum(["rate", "bracket"]),
        rate: number,
        vat_share: number,
      }),
    )
    .optional(),
  category_only: flag.optional(),
} satisfies Form<qualifications.Qualification>);

const targets = z.array(z.array(text)).optional();
/**
 * Already optional, as `targets` is, because both are placed as they stand in more than one spot.
 * The keys are free names, and an empty record passes.
 */
const fields = z
  .record(
    text,
    z.object({
      type: text,
      label: text,
      required: flag.optional(),
      options: z.array(text).optional(),
      besides: z.object({ value: text, label: text }).optional(),
    } satisfies Form<ResolutionField>),
  )
  .optional();
/**
 * The details mix the fields of a qualification, all optional here, with some of their own. `Omit`
 * takes the qualification's keys out of the type, so that `Form` asks only for the fields added by
 * `extend`. Where choices are offered there must be at least one.
 */
const blocking = z.object({
  code,
  kind: z.enum(["hard", "soft"]),
  section,
  description: text,
  message: text.optional(),
  created_at: instant,
  skip_consequence: text.optional(),
  resolution_type: z.literal("acknowledgment").optional(),
  about: z.array(text).optional(),
  details: qualification
    .partial()
    .extend({
      display: z.array(z.object({ label: text, value: text })).optional(),
      context: z.looseObject({ errors: z.array(text).optional() }).optional(),
      targets,
      expected: z.unknown().optional(),
      actual: z.unknown().optional(),
    } satisfies Form<Omit<BlockingDetails, keyof qualifications.Qualification>>)
    .optional(),
  resolution_schema: z
    .object({
      variant: z
        .enum(["qualification_picker", "reconciliation_builder", "annotation_patch"])
        .optional(),
      layout: z.enum(["acknowledge", "fields", "choice"]).optional(),
      fields,
      extra_fields: fields,
      choices: some(z.object({ value: text, label: text })).optional(),
      choice_key: text.optional(),
      prefill: anything.optional(),
      targets,
    } satisfies Form<ResolutionSchema>)
    .optional(),
} satisfies Form<Blocking>);

/**
 * Most fields can be null but must be told: a document without a due date answers `due_date:
 * null`. In the metadata it is the other way round, where a key that doesn't apply is left out and
 * null fails.
 */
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
  left_to_pay: orNull(number),
  counts_elsewhere: z.boolean(),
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
    skipped_blockings: z
      .array(z.object({ code, reason: text, about: z.array(text).optional() }))
      .optional(),
    rejection_reason: text.optional(),
    settles: text.optional(),
    mirrors: text.optional(),
    removes: text.optional(),
    vehicle_id: text.optional(),
    answers: z.record(text, z.unknown()).optional(),
    fec_ecriture_num: text.optional(),
    fec_journal: text.optional(),
    journal_code: text.optional(),
  } satisfies Form<pieces.DocumentMetadata>),
} satisfies Form<pieces.DocumentRecord>);

/**
 * What was extracted can be any object, or null; its shape depends on the piece and isn't checked
 * here.
 */
const sourceFile = z.object({
  id,
  filename: text,
  type: z.enum(["PDF", "CSV", "IMAGE", "FEC", "OTHER"]),
  storage_url: orNull(text),
  page_count: orNull(number),
  metadata: z.object({
    generated: flag.optional(),
    segmentation_plan: z.object({ total_pages: number }).optional(),
    fec_piece_ref: text.optional(),
    fec_journal: text.optional(),
    journal_code: text.optional(),
  } satisfies Form<pieces.SourceFileMetadata>),
  extract_json: orNull(anything),
} satisfies Form<pieces.SourceFileRecord>);

/**
 * The address has to be an object but may be empty, and null fails. The other contact fields are
 * null when unknown.
 */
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
  piece_count: number,
} satisfies Form<ThirdPartyRecord>);

const bankAccount = z.object({
  id,
  label: text,
  bank_name: orNull(text),
  iban: orNull(text),
} satisfies Form<BankAccountReference>);

/**
 * An entry without lines fails. Debits and credits are only checked to be numbers: that they
 * balance has to be tested elsewhere. A null decision is an entry neither approved nor rejected.
 */
const entry = z.object({
  header: z.object({
    id,
    decision: orNull(z.enum(["APPROVED", "REJECTED"])),
    source_txn_id: orNull(id),
    journal_code: text,
    label: text,
    entry_date: day,
    reversal_of_header_id: orNull(id),
    ecriture_num: orNull(text),
    total_debit: number,
    total_credit: number,
  } satisfies Form<EntryHeader>),
  lines: some(
    z.object({
      id,
      account_code: text,
      account_label: text,
      label: text,
      debit: number,
      credit: number,
      third_party_name: orNull(text),
    } satisfies Form<EntryLine>),
  ),
} satisfies Form<JournalEntry>);

/**
 * The status is told for each movement, even one without an entry, whose header ids are then null.
 * `clearing_doc` is either null or has both its id and its nature.
 */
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
  } satisfies Form<BankTransactionRecord["metadata"]>),
  unfinished_doc_id: orNull(id),
  clearing_doc: orNull(z.object({ id, nature })),
} satisfies Form<BankTransactionRecord>);

/**
 * Shared by the two lists of a commitment, neither of which may be empty. The due date is a day,
 * while the payment is an instant, or null.
 */
const instalments = z
  .array(
    z.object({
      due_date: day,
      amount: number,
      paid_at: orNull(instant),
    } satisfies Form<Instalment>),
  )
  .min(1);
/**
 * The total is needed even where the frequency and the amount of a period are null.
 */
const commitment = z.object({
  id,
  type: z.enum(["LEASE", "LOAN", "GUARANTEE", "OTHER"]),
  label: text,
  start_date: day,
  end_date: orNull(day),
  third_party_id: orNull(id),
  source_doc_id: orNull(id),
  frequency: orNull(z.enum(["MONTHLY", "QUARTERLY", "SEMIANNUAL", "ANNUAL", "ONE_TIME"])),
  period_amount: orNull(number),
  total_amount: number,
  status: z.enum(["ACTIVE", "COMPLETED", "CANCELLED"]),
  schedule: instalments,
  echeances: instalments,
} satisfies Form<CommitmentRecord>);

/**
 * Disposal date and amount may be null whatever the status, as the schema doesn't link them. The
 * depreciation schedule needs at least one share, each with an entry's id or null.
 */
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
    z.object({
      period_start: day,
      period_end: day,
      amount: number,
      posted_header_id: orNull(id),
    } satisfies Form<DepreciationShare>),
  ),
} satisfies Form<FixedAssetRecord>);

/**
 * Some inner objects, such as the metadata of an item, have no `Form` of their own. The outer one
 * still checks the types they tell, but an optional field forgotten there isn't noticed when
 * compiling. Transaction and bank account may be null, yet a group without items fails.
 */
const group = z.object({
  id,
  txn_id: orNull(id),
  source_kind: z.enum(["BANK", "CASH", "CCA", "INSURER"]),
  decision: z.enum(["APPROVED", "PROPOSED"]),
  transaction: orNull(
    z.object({
      date: orNull(day),
      label: text,
      amount: number,
      reference: orNull(text),
      statement_id: id,
      statement_label: text,
    } satisfies Form<NonNullable<reconciliation.ReconciliationGroup["transaction"]>>),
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
      gives_back: flag,
      untold: number,
      is_taken_off: flag,
      original_amount: orNull(number),
      original_currency: orNull(text),
      exchange_rate: orNull(number),
      metadata: z.object({
        direct_category: text.optional(),
        paired_txn_id: id.optional(),
        third_party_id: id.optional(),
      }),
    } satisfies Form<reconciliation.ReconciliationItem>),
  ),
  paired_bank: orNull(text),
  owner_account: z.enum(["455", "108"]),
  metadata: z.object({
    mode: z
      .enum([
        "TXN_TO_TXN",
        "SETTLEMENT_455",
        "CASH_530",
        "PAYMENT_455",
        "PAID_BY_INSURER",
        "LOST_DOC",
        "PERSONAL_455",
        "WAITING_471",
        "ENGAGEMENT",
      ])
      .optional(),
    direct_category: text.optional(),
    settlement_type: text.optional(),
    engagement_type: text.optional(),
    is_direct: flag.optional(),
    lost_document: flag.optional(),
    paired_txn_id: id.optional(),
    justification: text.optional(),
    paid_on: text.optional(),
  } satisfies Form<reconciliation.ReconciliationGroup["metadata"]>),
  clearing_doc: orNull(
    z.object({
      id,
      nature,
      stage,
      blocking_reasons: z.array(z.object({ code })),
      lignes: some(z.object({ account_code: text, label: text, debit: number, credit: number })),
    } satisfies Form<reconciliation.ClearingDocument>),
  ),
  clearing_doc_id: orNull(id),
  adjustment_doc_id: orNull(id),
  booked: orNull(z.object({ header_id: id, count: number })),
} satisfies Form<reconciliation.ReconciliationGroup>);

/**
 * Used for both parents and children of a piece, so a field that only one side tells would have to
 * be optional.
 */
const linked = z.object({
  id,
  nature,
  kind: z.enum(["ATTACHMENT", "CLEARING", "REVERSAL", "ADJUSTMENT"]),
  stage,
  decision: orNull(z.enum(["APPROVED", "REJECTED"])),
  doc_date: orNull(day),
  amount: orNull(number),
  reversal_of_header_id: orNull(id),
} satisfies Form<pieces.LinkedPiece>);

const attachment = z.object({
  filename: text,
  storage_url: text,
  kind: text,
  type: text,
  created_at: instant,
} satisfies Form<pieces.SourceAttachment>);

/**
 * The skipped codes are plain texts, not held to the list of blocking codes as elsewhere.
 */
const sectionState = z.object({
  status: z.enum(["applicable", "not_yet", "not_applicable"]),
  has_data: flag,
  skipped: flag,
  skipped_codes: z.array(text),
} satisfies Form<pieces.SectionState>);

/**
 * Empty lists pass here, since a piece may have no entries or movements at all. For `sections` the
 * keys come from an enum, and such a record must hold each of its keys: leaving out a section
 * fails, even one that is not applicable.
 */
export const detail = {
  document,
  source_file: orNull(sourceFile),
  third_party: orNull(thirdParty),
  bank_account: orNull(bankAccount),
  journal_entries: z.array(entry),
  bank_transactions: z.array(movement),
  commitments: z.array(commitment),
  fixed_assets: z.array(fixedAsset),
  sold_assets: z.array(z.object({ id, label: text })),
  reconciliation_groups: z.array(group),
  source_attachments: z.array(attachment),
  linked_ods: z.object({ parents: z.array(linked), children: z.array(linked) }),
  sections: z.record(section, sectionState),
} satisfies Form<DocumentDetail>;

const blockingReference = z.object({
  entity_type: z.enum(["document", "period"]),
  entity_id: id,
  code,
} satisfies Form<changes.BlockingReference>);

/**
 * Whole in the effects on a period, but partial in the summary of a change, where a transition
 * that did not happen can be left out.
 */
const transitions = z.object({
  phase_before: orNull(phase),
  phase_after: orNull(phase),
  declarable_changed: flag,
  closable_changed: flag,
  submitted: flag,
  final_entry_generated: flag,
  period_finalized: flag,
  declaration_states_changed: z.array(text),
} satisfies Form<changes.PeriodTransitions>);

/**
 * The type decides the form: an update must also tell the row as it was before, while an insert or
 * a delete has `data` alone.
 */
const rows = z.discriminatedUnion("type", [
  z.object({ type: z.enum(["insert", "delete"]), data: row }),
  z.object({ type: z.literal("update"), data: row, before: row }),
]) satisfies z.ZodType<changes.RowMutation>;

/**
 * Open or closed, or null where there is no stage to tell. The stages of a document are another
 * list.
 */
const periodStage = orNull(z.enum(["open", "closed"]));

const periodEffects = z.object({
  period_id: orNull(id),
  messages: z.array(text),
  resolved_blockings: z.array(blockingReference),
  added_blockings: z.array(blockingReference),
  stage_before: periodStage,
  stage_after: periodStage,
  transitions,
} satisfies Form<changes.PeriodEffects>);

/**
 * A key begins with a name in small letters and one in capitals, as in `document_action:IMPORT:`.
 * The detail is meant for people, so a prefix followed by 32 hexadecimal digits, the look of an
 * internal id, makes it fail. A target must point to a document or a declaration.
 */
const activityItem = z.object({
  key: z.string().regex(/^[a-z_]+:[A-Z_0-9]+:/),
  label: text,
  detail: z
    .string()
    .regex(/^(?!.*[a-z]{2,4}_[0-9a-f]{32})/)
    .optional(),
  status: z.enum(["ok", "warning", "blocked", "error"]),
  target: z
    .string()
    .regex(/^(document|declaration):\/\//)
    .optional(),
  mandate: z.object({ reason: text, basisKind: text, basisRef: text.optional() }).optional(),
} satisfies Form<changes.ActivityItem>);

/**
 * A domain with nothing to tell has to be left out rather than sent with an empty list.
 */
const activity = z.object({
  domain: z.enum([
    "banque",
    "rapprochement",
    "documents",
    "tiers",
    "comptabilite",
    "fiscal",
    "workflow",
    "engagements",
    "declarations",
  ]),
  label: text,
  items: some(activityItem),
} satisfies Form<changes.Activity>);

/**
 * Audit tables must not be told. At most six changed rows are shown, while the counts have no
 * limit: 40 updates with six rows pass, a seventh row fails.
 */
const mutations = z.object({
  table: z.string().regex(/^(?!audit_)/),
  inserts: number,
  updates: number,
  deletes: number,
  changes: z.array(rows).max(6).optional(),
} satisfies Form<changes.TableMutations>);

/** Beside the fields of its own, every change answers this. */
export const change = {
  effects: z.object({
    scope: z.enum(["period", "global"]),
    period_id: orNull(id),
    remaining: number,
    messages: z.array(text),
    resolved_blockings: z.array(blockingReference),
    transitions: transitions.partial(),
    returns_to_correct: some(
      z.object({
        period_id: id,
        form_code: text,
        label: text,
      } satisfies Form<changes.ReturnToCorrect>),
    ).optional(),
  } satisfies Form<changes.EffectsSummary>),
  presentation: z.object({
    label: text,
    _correlation_id: id,
    _is_final: z.literal(true).optional(),
    _workflow_effects: z.array(periodEffects),
    _tolvo_activity: some(activity),
    _db_mutations: some(mutations),
  } satisfies Form<changes.ChangeAnswer["presentation"]>),
} satisfies Form<changes.ChangeAnswer>;

/**
 * At least one candidate is needed for the test to pass. Fields that take only `true` are left out
 * when they don't hold, so an explicit false fails; `credit_items` likewise is absent rather than
 * empty.
 */
export const candidates = some(
  z.object({
    txn_id: id,
    label: text,
    value_date: day,
    amount_eur: number,
    diff: number,
    exact: flag,
    evidence_ok: flag,
    told_by: z.enum(["number", "name"]).optional(),
    names_another: z.literal(true).optional(),
    credit_items: some(id).optional(),
    regularizable_group_id: id.optional(),
    regularizable_mode: z.literal("WAITING_471").optional(),
  } satisfies Form<reconciliation.SettlementCandidate>),
);

/**
 * Shared by the conditions of rules and the operators that a field offers, so both know the same
 * ones.
 */
const operator = z.enum(["eq", "any", "gt", "gte", "lt", "lte", "is_null"]);

/**
 * Each part may be missing, so even an empty condition passes, and the value can be of any type.
 */
const condition = z.object({
  field: text.optional(),
  op: operator.optional(),
  value: z.unknown().optional(),
} satisfies Form<qualifications.RuleCondition>);

const pattern = z.object({
  pattern_id: id,
  supplier: text,
  rate: number,
  category: text,
} satisfies Form<qualifications.RatePattern>);

/**
 * Floor and ceiling must be told and may be null in either mode: the schema doesn't tie them to
 * `bracket`. A rule may have no conditions or patterns, but the list of rules can't be empty.
 */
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
    conditions: z.array(condition),
    patterns: z.array(pattern),
  } satisfies Form<qualifications.DeductibilityRule>),
);

/**
 * A field may offer no values, as a number would, but needs at least one operator. Values can be
 * plain texts, pairs of value and label, or both in one list.
 */
export const conditionFields = some(
  z.object({
    field: text,
    label: text,
    type: z.enum(["list", "boolean", "number"]),
    values: z.array(z.union([text, z.object({ value: text, label: text })])),
    ops: some(operator),
  } satisfies Form<qualifications.ConditionField>),
);

/**
 * The exercise is null or told by id and label, each checked on its own. `closed_at` isn't
 * compared with the stage.
 */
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
  } satisfies Form<WorkContextRecord>),
);

/**
 * The floor of 20 makes a list that was cut short fail, which asking for a single entry would not.
 * The side is left out where a category isn't bound to money coming in or going out.
 */
export const directCategories = z
  .array(
    z.object({
      category: text,
      label: text,
      side: z.enum(["IN", "OUT"]).optional(),
      meaning: text.optional(),
    } satisfies Form<reconciliation.DirectCategory>),
  )
  .min(20);
