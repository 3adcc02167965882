import type { RowMutation, TableMutations } from "../../../platform/accounting/records/changes";
import { formatDay, isDay } from "../../../platform/accounting/records/days";
import {
  isDeclarationFormGroup,
  isFormality,
} from "../../../platform/accounting/records/declarations";
import { FISCAL_FORM_DISPLAY } from "../../../platform/accounting/records/fiscal-forms";
import { natureLabels } from "../../../platform/accounting/records/labels";
import { counted } from "../../foundation/plural";
import { type Fields, groupBy, numberOf, recordOf } from "../../foundation/values";
import { formatAmount } from "../../tables/amount";
import type { ActivityFact } from "../records";
import { joinParts, type Text } from "./text";
import type { ActivityTypology } from "./typologies";

type Show = (value: unknown) => Text;

export const text: Show = (value) => (value ? String(value) : undefined);
export const day: Show = (value) => (isDay(String(value)) ? formatDay(String(value)) : undefined);
export const money: Show = (value) =>
  value === null || value === undefined ? undefined : `${formatAmount(value)}\u00a0€`;
const words =
  (labels: Fields): Show =>
  (code) =>
    text(labels[String(code)]);

const place: Show = (address) => {
  const { line1, line2, postal_code, city } = recordOf(address);
  const town = [postal_code, city].filter(Boolean).join(" ");
  return text([line1, line2, town].filter(Boolean).join(", "));
};

export const nature = words(natureLabels);
const stage = words({
  draft: "brouillon",
  pending: "à extraire",
  extracted: "extraite",
  qualified: "qualifiée",
  validated: "validée",
  accounting: "comptabilisée",
  reconciled: "rapprochée",
  posted: "comptabilisée",
  done: "validée",
  rejected: "rejetée",
  reversed: "annulée",
  cancelled: "annulée",
});

/** What people follow of each table. */
const followed: Readonly<
  Record<string, readonly (readonly [column: string, label: string, show: Show])[]>
> = {
  document: [
    ["label", "Libellé", text],
    ["nature", "Nature", nature],
    ["doc_date", "Date", day],
    ["due_date", "Échéance", day],
    ["amount", "Montant", money],
    ["stage", "Statut", stage],
  ],
  third_party: [
    ["name", "Nom", text],
    ["registration_number", "SIREN", text],
    ["vat_number", "N° de TVA", text],
    ["address", "Adresse", place],
    ["country_code", "Pays", text],
    ["email", "Email", text],
    ["phone", "Téléphone", text],
  ],
  bank_account: [
    ["label", "Libellé", text],
    ["iban", "IBAN", text],
  ],
  period: [
    ["stage", "Statut", words({ open: "ouverte", closing: "en clôture", closed: "clôturée" })],
  ],
  fiscal_declaration: [
    [
      "state",
      "Statut",
      words({
        PREPARED: "préparée",
        READY: "prête à déclarer",
        SUBMITTED: "télétransmise",
        NEEDS_REVISION: "à réviser",
        RECTIFIED: "rectifiée",
        ARCHIVED: "archivée",
      }),
    ],
  ],
};

function comparison(table: string, { type, before = {}, data }: RowMutation): Text {
  if (type !== "update") return undefined;
  const changed = followed[table]?.map(([column, label, show]) => {
    const [former, present] = [show(before[column]), show(data[column])];
    return former !== present && `${label}\u00a0: ${former ?? "vide"} → ${present ?? "vide"}`;
  });
  return joinParts(changed ?? []);
}

/** How a record that a call was not about was changed by it. */
const sideEffect = (table: string, change: RowMutation, name: Text): Text => {
  const changed = comparison(table, change);
  return changed && joinParts([name, changed]);
};

function entryVerb({ type, data }: RowMutation) {
  if (type === "delete") return "Écriture supprimée";
  if (data.decision === "APPROVED") return "Écriture validée";
  return type === "insert" ? "Écriture préparée" : "Écriture modifiée";
}

const rowsOf = (mutations: readonly TableMutations[], name: string) =>
  mutations.flatMap(({ table, changes = [] }) => (table === name ? changes : []));

/** Forms go by the number that is printed on them; whole returns and formalities have none. */
export const returnName = (code: string): string =>
  isDeclarationFormGroup(code) || isFormality(code)
    ? (FISCAL_FORM_DISPLAY[code]?.short ?? code)
    : code;

/** How a piece is called that nobody has read yet. */
export const fileNameIn = (mutations: readonly TableMutations[]): Text =>
  text(rowsOf(mutations, "source_file").at(-1)?.data.filename);

/** Where a VAT return says what credit the next one takes over. */
const carriedOn: Fields = { CA3: "27_TAXE", CA12: "51_TAXE" };

/** What a return asks for or gives back, as it was computed last. Filing it may change others too. */
export function amountDue(mutations: readonly TableMutations[], id: string): Text {
  const row = rowsOf(mutations, "fiscal_declaration").findLast(({ data }) => data.id === id)?.data;
  const { payable, form_code, payload_json } = row ?? {};
  const form = String(form_code);
  const cells = recordOf(recordOf(payload_json)[form]);
  const carried = numberOf(recordOf(cells[String(carriedOn[form])]).amount);
  const amount = numberOf(payable) || -carried;
  if (amount === 0) return undefined;
  const isVat = /^(?:CA|3310)/.test(form);
  if (amount > 0) return isVat ? `TVA à payer ${money(amount)}` : `${money(amount)} à payer`;
  return `Crédit ${isVat ? "de TVA " : "de "}${money(-amount)}`;
}

const importModes = words({
  OPENING_ONLY: "À-nouveaux uniquement",
  FULL: "Reprise complète",
  DIFF: "Import incrémental",
});

/** What a file brought that holds the entries of other books. */
export function bookedImport({ metadata }: Fields): Text {
  const { fec_import: isBooked, mode, imported_lines: lines } = recordOf(metadata);
  if (String(isBooked) !== "true") return undefined;
  const count = numberOf(lines);
  return joinParts([
    "Import FEC",
    importModes(mode),
    count > 0 && counted(count, "ligne importée"),
  ]);
}

/** The record that calls were about. */
interface Own {
  readonly recordId: string;
  readonly typology: ActivityTypology;
  /** Its name first. */
  readonly parts: readonly string[];
  readonly target: Text;
}

interface Table {
  /** For rows that were too many to be listed. */
  readonly added?: string;
  tell?(change: RowMutation, isOwn: boolean, own: Own): Text;
  target?(row: Fields): Text;
}

/** The tables that people think of; what happened in the others follows from these. */
const tables: Readonly<Record<string, Table>> = {
  document: {
    added: "pièce ajoutée",
    tell: (change, isOwn, { typology }) => {
      const { label, nature: code } = change.data;
      const changed = comparison("document", change);
      if (isOwn) return changed;
      // What a payment pays is named in any case.
      const isNamed = changed || typology === "reconciliation";
      return isNamed ? joinParts([text(label) ?? nature(code), changed]) : undefined;
    },
    target: ({ id }) => `document://${id}`,
  },
  source_file: { tell: ({ data }) => bookedImport(data) },
  bank_transaction: { added: "mouvement bancaire ajouté" },
  journal_entry_header: {
    added: "écriture enregistrée",
    // Without the entry's total, which may count VAT twice: the piece above tells the amount.
    tell: (change, isOwn, { parts }) => {
      const label = text(change.data.label);
      return isOwn ? undefined : joinParts([entryVerb(change), label !== parts[0] && label]);
    },
    target: ({ document_id: id }) => (id ? `document://${id}#comptabilisation` : undefined),
  },
  third_party: {
    added: "tiers ajouté",
    tell: (change, isOwn) => {
      const { name } = change.data;
      if (change.type !== "insert")
        return sideEffect("third_party", change, isOwn ? "" : text(name));
      return isOwn ? undefined : `Tiers ajouté · ${name}`;
    },
  },
  bank_account: { tell: (change) => sideEffect("bank_account", change, "") },
  period: {
    tell: (change, isOwn) =>
      isOwn ? undefined : sideEffect("period", change, text(recordOf(change.data.metadata).label)),
  },
  fiscal_declaration: {
    tell: (change, isOwn) =>
      isOwn
        ? undefined
        : sideEffect("fiscal_declaration", change, returnName(String(change.data.form_code))),
    target: ({ period_id, form_code }) => `declaration://${period_id}/${form_code}`,
  },
};

/** From the first state of a row to its last one, over several calls. */
function netChange(changes: readonly RowMutation[]): RowMutation | undefined {
  const [first, last] = [changes[0], changes.at(-1)];
  if (!first || !last || (first.type === "insert" && last.type === "delete")) return undefined;
  if (first.type === "insert") return { type: "insert", data: last.data };
  return { ...last, ...(first.before && { before: first.before }) };
}

const rootOf = (target: Text) => target?.split("#")[0];

/** Whether a piece came into the books or left them: where it isn't, nothing opens it. */
export function fateOf(mutations: readonly TableMutations[], id: string) {
  const rows = rowsOf(mutations, "document").filter(({ data }) => data.id === id);
  return { isCreated: rows[0]?.type === "insert", isDeleted: rows.at(-1)?.type === "delete" };
}

/** What became of the rows that calls changed, beside the record that they were about. */
export function factsOf(mutations: readonly TableMutations[], own: Own): ActivityFact[] {
  const byTable = groupBy(mutations, ({ table }) => table);
  return Object.entries(tables).flatMap(([name, { added, tell, target }]) => {
    const told = byTable.get(name) ?? [];
    const many = told.reduce((sum, { inserts, changes }) => sum + (changes ? 0 : inserts), 0);
    const rows = groupBy(
      told.flatMap(({ changes = [] }) => changes),
      ({ data }) => String(data.id),
    );
    const facts = [...rows].flatMap(([id, changes]): ActivityFact[] => {
      const change = netChange(changes);
      const place = change && change.type !== "delete" ? target?.(change.data) : undefined;
      // A payment opens its statement, which needn't be named again.
      const isNamed = name === "document" && place === rootOf(own.target);
      if (!change || (id !== own.recordId && isNamed)) return [];
      const line = tell?.(change, id === own.recordId, own);
      return line ? [{ text: line, target: place === own.target ? undefined : place }] : [];
    });
    return added && many > 0 ? [{ text: counted(many, added) }, ...facts] : facts;
  });
}
