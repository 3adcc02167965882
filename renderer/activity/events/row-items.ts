/*
 * Tells changed rows as items when a call named no record itself. Each table is looked up in
 * `kinds`, which says how its rows are named and where they lead. Listed rows give one item each;
 * a table with counts alone gives one item for each sort of change.
 */
import type { RowMutation, TableMutations } from "../../../platform/accounting/records/changes";
import { counted } from "../../foundation/plural";
import type { Fields } from "../../foundation/values";
import { bookedImport, day, money, nature, text } from "./facts";
import type { ReadItem } from "./read-call";
import { joinParts, type Text } from "./text";

interface Kind {
  readonly domain: string;
  readonly noun: string;
  readonly isFeminine?: boolean;
  /** Its name first. */
  readonly parts: (row: Fields) => readonly Text[];
  readonly target?: (row: Fields) => Text;
}

/**
 * Without an id there is no target, rather than a link that ends in "undefined".
 */
const documentOf = (id: unknown, section = "") => (id ? `document://${id}${section}` : undefined);

/**
 * Keyed by table name; a table that isn't here yields no item, even if its rows changed.
 */
const kinds: Readonly<Record<string, Kind>> = {
  document: {
    domain: "documents",
    noun: "Pièce",
    isFeminine: true,
    parts: (row) => [text(row.label) ?? nature(row.nature), day(row.doc_date), money(row.amount)],
    target: ({ id }) => documentOf(id),
  },
  source_file: {
    domain: "documents",
    noun: "Fichier source",
    parts: (row) => [bookedImport(row) ?? text(row.filename)],
    target: ({ document_id }) => documentOf(document_id),
  },
  third_party: { domain: "tiers", noun: "Tiers", parts: ({ name }) => [text(name)] },
  bank_transaction: {
    domain: "banque",
    noun: "Transaction bancaire",
    isFeminine: true,
    parts: (row) => [text(row.label), day(row.value_date), money(row.amount)],
  },
  bank_account: { domain: "banque", noun: "Compte bancaire", parts: ({ label }) => [text(label)] },
  journal_entry_header: {
    domain: "comptabilite",
    noun: "Écriture",
    isFeminine: true,
    // The total stands in only for a missing amount; an amount of 0 is kept.
    parts: (row) => [text(row.label), day(row.entry_date), money(row.amount ?? row.total_debit)],
    target: ({ document_id }) => documentOf(document_id, "#comptabilisation"),
  },
  fiscal_declaration: {
    domain: "declarations",
    noun: "Déclaration",
    isFeminine: true,
    parts: ({ form_code }) => [text(form_code)],
    target: ({ period_id, form_code }) =>
      period_id && form_code ? `declaration://${period_id}/${form_code}` : undefined,
  },
};

/**
 * Masculine forms, to which `done` adds an "e" for a feminine noun: "Pièce" and "insert" give
 * "Pièce ajoutée".
 */
const verbs = { insert: "ajouté", update: "modifié", delete: "supprimé" };

/** What changed rows tell by themselves, where their call named no record. */
export const itemsOfRows = (mutations: readonly TableMutations[]): ReadItem[] =>
  mutations.flatMap(({ table, changes = [], ...counts }) => {
    const kind = kinds[table];
    if (!kind) return [];
    const done = (type: RowMutation["type"]) =>
      `${kind.noun} ${verbs[type]}${kind.isFeminine ? "e" : ""}`;
    // Listed rows win over the counts of the same table, so no change is told twice. `pieceDone`
    // reads the change from the middle of the key, as in "document:insert:12", so the order of its
    // parts matters.
    if (changes.length > 0) {
      return changes.map(({ type, data }) => ({
        domain: kind.domain,
        isAction: true,
        key: `${table}:${type}:${data.id ?? ""}`,
        label: done(type),
        detail: joinParts(kind.parts(data)),
        target: kind.target?.(data),
        status: type === "delete" ? "warning" : "ok",
      }));
    }
    const many = [
      [counts.inserts, "insert"],
      [counts.updates, "update"],
      [counts.deletes, "delete"],
    ] as const;
    // With 2 inserts, 0 updates and 1 delete this gives two items, as the empty list for 0 is
    // flattened away. They carry no key, detail or target, since no single row is known.
    return many.flatMap(([count, type]) =>
      count > 0
        ? {
            domain: kind.domain,
            isAction: true,
            status: "ok",
            label: counted(count, done(type).toLowerCase()),
          }
        : [],
    );
  });
