/*
 * Picks the records that best stand for an action and turns each into a label with an optional
 * detail, amount, date and link. Candidates go through a chain of ever wider choices, are cut to a
 * maximum, get their rows, and then a table of describers keyed by record type shapes them. Names
 * and amounts kept in other tables are looked up beforehand for the whole batch, so the describers
 * stay synchronous. Actions taken back go another way: their subjects are read from what
 * audit_action stored.
 */
import type { Reader } from "../core/database";
import { entryAmount } from "../core/entry-amount";
import type { Row } from "../core/recorded";
import type { ActivityDomain } from "../records/changes";
import { natureLabel } from "../records/labels";
import { monthLabel } from "../records/months";
import { isStatement } from "../records/pieces";
import { type Entity, withRows } from "./entities";

/** A record that an action was about, as history and activity show it. */
export interface Subject {
  readonly entity_type: string;
  readonly entity_id: string;
  readonly label: string;
  /**
   * The describers fill this for documents alone, with the name of the third party.
   */
  readonly detail?: string;
  /** Signed decimal text. */
  readonly amount?: string;
  readonly date?: string;
  readonly target?: string;
}

/** The records that people think of in each domain; the others touched are consequences. */
const principal: Readonly<Record<ActivityDomain, readonly string[]>> = {
  banque: ["bank_transaction", "bank_account"],
  rapprochement: ["reconciliation_group"],
  documents: ["document"],
  tiers: ["third_party"],
  comptabilite: ["journal_entry_header"],
  fiscal: ["fiscal_declaration", "qualification_rule", "fiscal_settings", "company"],
  workflow: ["period"],
  engagements: ["commitment", "fixed_asset"],
  declarations: ["fiscal_declaration"],
};

/**
 * The cut comes before rows and names are loaded: of 400 touched records, the first 50 are
 * described and the others are dropped silently.
 */
const mostSubjects = 50;

/**
 * Each fallback applies only if the choice before it is empty: principal records that were
 * inserted or asked for, then all touched principal ones, then pieces of touched source files,
 * then whatever has a describer.
 */
export async function subjectsOf(
  tx: Reader,
  domain: ActivityDomain,
  params: object,
  entities: readonly Entity[],
): Promise<Subject[]> {
  const touched = entities.filter((entity) => principal[domain].includes(entity.type));
  // Searching the JSON text finds an id at any depth of the parameters, whatever their shape. If
  // three movements were updated and the parameters hold the id of one, that one alone is kept.
  const asked = JSON.stringify(params);
  // The others were only brought in line: a statement settles questions of many pieces.
  const meant = touched.filter(
    ({ id, op, row }) =>
      op === "insert" || asked.includes(id) || asked.includes(String(row?.source_file_id)),
  );
  // Parameters may name nothing, as when an action works on a whole period; then all touched
  // principal records stand.
  const main = meant.length > 0 ? meant : touched;
  const corrected = main.length > 0 ? main : await piecesRead(tx, entities);
  const named =
    corrected.length > 0 ? corrected : entities.filter((entity) => entity.type in describers);
  const chosen = await withRows(tx, named.slice(0, mostSubjects));
  const names = await namesBehind(tx, chosen);
  return chosen.flatMap((entity) => {
    // No row or no describer means no subject, so the result can be shorter than the list of
    // chosen records.
    const description = entity.row && describers[entity.type]?.(entity.row, names);
    if (!description) return [];
    return [{ entity_type: entity.type, entity_id: entity.id, ...description }];
  });
}

/** Data may be put right without a change to what is stored of their piece. */
async function piecesRead(tx: Reader, entities: readonly Entity[]): Promise<Entity[]> {
  const files = entities.flatMap(({ type, id }) => (type === "source_file" ? id : []));
  if (files.length === 0) return [];
  const sql = "SELECT to_jsonb(document) AS row FROM document WHERE source_file_id = ANY ($1)";
  const pieces = await tx.all<{ row: Row }>(sql, [files]);
  // Has the shape of a touched entity, with its row already filled, though the document itself was
  // not changed.
  return pieces.map(({ row }) => ({ type: "document", id: String(row.id), op: "update", row }));
}

/** A statement only has its bank's name, month after month. */
function pieceName({ label, nature, doc_date }: Row): string {
  // A blank label gives way to the label of the nature, and a statement without a label or date
  // keeps its plain name.
  const name = text(label) ?? natureLabel(nature);
  const month = text(doc_date);
  return isStatement(nature) && label && month ? `Relevé ${name}, ${monthLabel(month)}` : name;
}

/** What an action was about that is taken back; its records may be gone by now. */
export async function undoneSubjects(tx: Reader, correlationId: string): Promise<Subject[]> {
  const sql = "SELECT subjects FROM audit_action WHERE correlation_id = $1";
  return (await tx.first<{ subjects: Subject[] }>(sql, [correlationId]))?.subjects ?? [];
}

type Description = Omit<Subject, "entity_type" | "entity_id">;

/**
 * Rows by id, loaded once per batch. An id that is not found gives undefined, and the describers
 * then leave the value out or fall back.
 */
interface Names {
  readonly thirdParties: ReadonlyMap<unknown, string>;
  readonly transactions: ReadonlyMap<unknown, Row>;
  readonly entryAmounts: ReadonlyMap<unknown, number>;
}

/**
 * Every type listed in principal needs an entry here, or its records would vanish from the
 * history.
 */
const describers: Readonly<Record<string, (row: Row, names: Names) => Description>> = {
  document: (row, { thirdParties }) => ({
    label: pieceName(row),
    ...optional("detail", thirdParties.get(row.third_party_id)),
    ...optional("amount", decimal(row.amount)),
    ...optional("date", text(row.doc_date)),
    target: `document://${row.id}`,
  }),
  bank_transaction: movement,
  // A reconciliation shows as the bank movement it settles. Without a transaction, or when its row
  // is not found, the fixed label stands.
  reconciliation_group: (row, { transactions }) => {
    const transaction = transactions.get(row.txn_id);
    return transaction ? movement(transaction) : { label: "Règlement hors banque" };
  },
  // The computed amount wins over total_debit, which serves only when the lookup gave none.
  journal_entry_header: (row, { entryAmounts }) => ({
    label: text(row.label) ?? "Écriture",
    ...optional("amount", decimal(entryAmounts.get(row.id) ?? row.total_debit)),
    ...optional("date", text(row.entry_date)),
    ...optional("target", row.source_doc_id && `document://${row.source_doc_id}#comptabilisation`),
  }),
  period: (row) => ({
    label: text((row.metadata as Row | undefined)?.label) ?? "Période",
    ...optional("date", text(row.end_date)),
  }),
  third_party: (row) => ({ label: text(row.name) ?? "Tiers" }),
  bank_account: (row) => ({ label: text(row.label) ?? "Compte bancaire" }),
  commitment: (row) => ({
    label: text(row.label) ?? "Engagement",
    ...optional("amount", decimal(row.total_amount)),
  }),
  fixed_asset: (row) => ({
    label: text(row.label) ?? "Immobilisation",
    ...optional("amount", decimal(row.acquisition_amount)),
    ...optional("date", text(row.acquisition_date)),
  }),
  fiscal_declaration: (row) => ({
    label: text(row.form_code) ?? "Déclaration",
    target: `declaration://${row.period_id}/${row.form_code}`,
  }),
  qualification_rule: (row) => ({ label: text(row.title) ?? "Règle" }),
  company: (row) => ({ label: text(row.name) ?? "Société" }),
  fiscal_settings: () => ({ label: "Régime fiscal" }),
};

function movement(row: Row): Description {
  return {
    label: text(row.label) ?? "Mouvement bancaire",
    ...optional("amount", decimal(row.amount)),
    ...optional("date", text(row.value_date)),
    ...optional("target", row.document_id && `document://${row.document_id}`),
  };
}

/**
 * The lookups run one after the other on the same transaction. Empty ids are left out, and
 * duplicates do no harm because ANY returns a row once.
 */
async function namesBehind(tx: Reader, entities: readonly Entity[]): Promise<Names> {
  const ids = (column: string) =>
    entities.flatMap((entity) => (entity.row?.[column] ? [entity.row[column]] : []));
  return {
    thirdParties: await lookUp(
      tx,
      "SELECT id, name AS value FROM third_party WHERE id = ANY ($1)",
      ids("third_party_id"),
    ),
    transactions: await lookUp(
      tx,
      "SELECT id, to_jsonb(txn) AS value FROM bank_transaction txn WHERE id = ANY ($1)",
      ids("txn_id"),
    ),
    entryAmounts: await lookUp(
      tx,
      `SELECT id, ${entryAmount("header")} AS value FROM journal_entry_header header
       WHERE id = ANY ($1)`,
      entities.flatMap(({ type, id }) => (type === "journal_entry_header" ? id : [])),
    ),
  };
}

async function lookUp<Value>(
  tx: Reader,
  sql: string,
  ids: readonly unknown[],
): Promise<ReadonlyMap<unknown, Value>> {
  // Spares a query that could find nothing, which is common as most batches hold one type of
  // record.
  if (ids.length === 0) return new Map();
  const found = await tx.all<{ id: string; value: Value }>(sql, [ids]);
  return new Map(found.map(({ id, value }) => [id, value]));
}

/**
 * Blank text counts as missing, so that the fallback labels after ?? take effect; other text comes
 * back untrimmed.
 */
function text(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() ? value : undefined;
}

/**
 * Numbers only: 12.5 becomes "12.50". Zero becomes "0.00", a non-empty string, so optional keeps
 * it.
 */
function decimal(value: unknown): string | undefined {
  return typeof value === "number" ? value.toFixed(2) : undefined;
}

/**
 * Leaves the key out altogether instead of setting it to undefined, so spreading the result adds
 * nothing for an empty value.
 */
function optional<Key extends string>(key: Key, value: unknown): { [name in Key]?: string } {
  return (value ? { [key]: String(value) } : {}) as { [name in Key]?: string };
}
