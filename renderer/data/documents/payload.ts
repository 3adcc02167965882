/*
 * Checks that the detail of a piece has the shape screens draw, and puts empty lists where
 * optional ones are missing. The small checks hand a value on or throw through `refuse`,
 * lengthening the path on their way down so that the message names the exact spot. Only records
 * and lists are looked at; texts and amounts inside them pass as they came.
 */
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { type Fields, isRecord, recordOf } from "../../foundation/values";

/**
 * Returns `never`, so it can stand where a value is expected and the checks keep their narrow
 * types.
 */
function refuse(path: string, form: "objet" | "tableau"): never {
  throw new Error(`Réponse document invalide: ${path} doit être un ${form}.`);
}

/**
 * 0, "" and false aren't absent: they go on to the check and are refused there.
 */
const absent = (value: unknown) => value === undefined || value === null;

const checkRecord = (value: unknown, path: string): Fields =>
  isRecord(value) ? value : refuse(path, "objet");

const checkOptionalRecord = (value: unknown, path: string) =>
  absent(value) ? undefined : checkRecord(value, path);

/**
 * For lists that must be there: a missing one is refused like any other value that isn't a list.
 * [{}, 3] at "lines" fails at "lines[1]".
 */
function checkRecords(value: unknown, path: string): Fields[] {
  if (!Array.isArray(value)) return refuse(path, "tableau");
  return value.map((item, index) => checkRecord(item, `${path}[${index}]`));
}

const recordsOrNone = (value: unknown, path: string) =>
  absent(value) ? [] : checkRecords(value, path);

/** Checks each record of a list, which may be missing as a whole. */
function checkEach(value: unknown, path: string, check: (item: Fields, path: string) => Fields) {
  // All items are known to be records before the first `check` runs; both passes number them
  // alike.
  return recordsOrNone(value, path).map((item, index) => check(item, `${path}[${index}]`));
}

/**
 * Header and lines are both required. Nothing is filled in, so the entry itself goes back.
 */
function checkEntry(entry: Fields, path: string): Fields {
  checkRecord(entry.header, `${path}.header`);
  checkRecords(entry.lines, `${path}.lines`);
  return entry;
}

function checkMovement(movement: Fields, path: string): Fields {
  checkOptionalRecord(movement.clearing_doc, `${path}.clearing_doc`);
  return movement;
}

/**
 * The schedule is required here, even though the list around it may be missing.
 */
const checkSchedule = (item: Fields, path: string): Fields => ({
  ...item,
  schedule: checkRecords(item.schedule, `${path}.schedule`),
});

function checkGroup(group: Fields, path: string): Fields {
  const items = checkRecords(group.items, `${path}.items`);
  checkOptionalRecord(group.transaction, `${path}.transaction`);
  checkOptionalRecord(group.bank_account, `${path}.bank_account`);
  const clearing = checkOptionalRecord(group.clearing_doc, `${path}.clearing_doc`);
  // Null or missing, `clearing_doc` stays as it came; once there, it must have its `lignes`.
  if (!clearing) return { ...group, items };
  const lignes = checkRecords(clearing.lignes, `${path}.clearing_doc.lignes`);
  return { ...group, items, clearing_doc: { ...clearing, lignes } };
}

function checkLinked(value: unknown) {
  const linked = checkOptionalRecord(value, "linked_ods");
  // Spreading undefined adds nothing, so a missing `linked_ods` becomes one with two empty lists.
  return {
    ...linked,
    parents: recordsOrNone(linked?.parents, "linked_ods.parents"),
    children: recordsOrNone(linked?.children, "linked_ods.children"),
  };
}

/** The detail of a piece, with every list in place; fails where screens couldn't draw it. */
export function normalizeDocumentDetailPayload(payload: unknown): DocumentDetail {
  const detail = recordOf(payload);
  checkRecord(detail.document, "document");
  // These three are checked but not replaced: a null stays null in the result.
  checkOptionalRecord(detail.source_file, "source_file");
  checkOptionalRecord(detail.third_party, "third_party");
  checkOptionalRecord(detail.bank_account, "bank_account");
  const checked = {
    ...detail,
    journal_entries: checkEach(detail.journal_entries, "journal_entries", checkEntry),
    bank_transactions: checkEach(detail.bank_transactions, "bank_transactions", checkMovement),
    commitments: checkEach(detail.commitments, "commitments", checkSchedule),
    fixed_assets: checkEach(detail.fixed_assets, "fixed_assets", checkSchedule),
    sold_assets: recordsOrNone(detail.sold_assets, "sold_assets"),
    reconciliation_groups: checkEach(
      detail.reconciliation_groups,
      "reconciliation_groups",
      checkGroup,
    ),
    source_attachments: recordsOrNone(detail.source_attachments, "source_attachments"),
    linked_ods: checkLinked(detail.linked_ods),
  };
  // Their fields are held to these types by the tests of the accounting tools.
  return checked as unknown as DocumentDetail;
}
