import { readDay } from "../../../platform/accounting/records/days";
import { counted } from "../../foundation/plural";
import { type Fields, isRecord, isSame, listOf } from "../../foundation/values";
import {
  formatFigure,
  isDoubtful,
  parseTypedAmount,
  parseTypedNumber,
  parseUndoubted,
} from "../../tables/amount";
import { formatDisplay } from "../../tables/date-field/days";
import type { CompanySearchResult } from "../company-search/search";
import type { EntityFieldConfig } from "./entity-config";

/** Whether there is anything to show or to send; 0 and false are answers. */
export function hasEntityFieldValue(value: unknown): boolean {
  if (typeof value === "string") return value.trim() !== "";
  return Array.isArray(value) ? value.length > 0 : value !== undefined && value !== null;
}

/** A nested record by dotted keys, as forms hold it: "address.city". */
export const flattenInitial = (record: Fields, prefix = ""): Fields =>
  Object.fromEntries(
    Object.entries(record).flatMap(([key, value]) =>
      isRecord(value)
        ? Object.entries(flattenInitial(value, `${prefix}${key}.`))
        : [[`${prefix}${key}`, value]],
    ),
  );

/** The way back. */
export function nestData(flat: Fields): Fields {
  const groups = new Map<string, Record<string, unknown>>();
  const plain: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(flat)) {
    const dot = key.indexOf(".");
    if (dot < 0) plain[key] = value;
    else {
      const group = groups.get(key.slice(0, dot)) ?? {};
      groups.set(key.slice(0, dot), { ...group, [key.slice(dot + 1)]: value });
    }
  }
  for (const [key, group] of groups) plain[key] = nestData(group);
  return plain;
}

export const isEmptyLine = (row: Fields) => !Object.values(row).some(hasEntityFieldValue);

/** Last lines that were begun and left empty don't count. */
function countedLines({ min = 0 }: EntityFieldConfig, value: unknown): readonly Fields[] {
  const rows = listOf<Fields>(value);
  const last = rows.findLastIndex((row) => !isEmptyLine(row));
  return rows.slice(0, Math.max(min, last + 1));
}

export const emptyLine = ({ fields = [] }: EntityFieldConfig): Fields =>
  Object.fromEntries(fields.map(({ key }) => [key, null]));

/** What a form begins with: the record, and the least number of lines. */
export function buildInitialValues(fields: readonly EntityFieldConfig[], record: Fields): Fields {
  const values = flattenInitial(record);
  const lines = fields
    .filter(({ key, type }) => type === "lines" && !Array.isArray(values[key]))
    .map((field) => [field.key, Array.from({ length: field.min ?? 0 }, () => emptyLine(field))]);
  return { ...values, ...Object.fromEntries(lines) };
}

/** What is empty as "0,00" is filled as "60,00". */
export const isAmountField = ({ isAmount, placeholder }: EntityFieldConfig) =>
  isAmount || placeholder === "0.00";

/** What one piece or litre costs, how many there are, how far one drove. */
export const mayHaveThousandths = ({ key }: Pick<EntityFieldConfig, "key">) =>
  /^(unit_price|prix_unitaire|quantity|quantite|km)$/.test(key);

/** A typed number, as the books take it; nothing for what means none. */
export function readFigure(field: EntityFieldConfig, value: unknown): number | undefined {
  if (typeof value === "number") return value;
  if (mayHaveThousandths(field)) return parseUndoubted(String(value));
  return (isAmountField(field) ? parseTypedAmount : parseTypedNumber)(String(value));
}

export function isFieldVisible({ visibleWhen }: EntityFieldConfig, values: Fields): boolean {
  if (!visibleWhen) return true;
  const value = values[visibleWhen.key] ?? null;
  if ("equals" in visibleWhen) return value === visibleWhen.equals;
  return "in" in visibleWhen ? visibleWhen.in.includes(value) : !visibleWhen.except.includes(value);
}

/** Why a typed text can't be sent as it stands. */
export function unreadable(field: EntityFieldConfig, value: unknown): string | undefined {
  if (typeof value !== "string" || !hasEntityFieldValue(value)) return undefined;
  if (field.type === "number" && readFigure(field, value) === undefined) {
    if (!isDoubtful(value)) return "nombre invalide";
    return `écrivez ${value.replace(".", "")} ou ${value.replace(".", ",")}`;
  }
  return field.type === "date" && !readDay(value.slice(0, 10)) ? "date illisible" : undefined;
}

/** What is wrong with a form, and in which field: ["lignes", "1", "compte"] is a cell of a line. */
export interface FieldProblem {
  readonly text: string;
  readonly place: readonly string[];
  /** The name of a field that nobody filled. */
  readonly missing?: string;
}

/** What is wrong with the first field that can't be sent so. */
export function validateFields(
  fields: readonly EntityFieldConfig[],
  values: Fields,
): FieldProblem | undefined {
  for (const field of fields) {
    const { key, label } = field;
    if (field.submit === false) continue;
    if (field.type === "lines") {
      const problem = lineProblem(field, countedLines(field, values[key]));
      if (problem) return problem;
    } else {
      const value = values[key];
      if (field.required && !hasEntityFieldValue(value)) {
        return { text: `Le champ "${label}" est requis`, place: [key], missing: label };
      }
      const reason = unreadable(field, value);
      if (reason) return { text: `"${label}"\u00a0: ${reason}`, place: [key] };
    }
  }
  return undefined;
}

function lineProblem(field: EntityFieldConfig, rows: readonly Fields[]): FieldProblem | undefined {
  if (rows.length < (field.min ?? 0)) {
    return {
      text: `"${field.label}"\u00a0: minimum ${counted(field.min ?? 0, "ligne")}`,
      place: [field.key],
    };
  }
  for (const column of field.fields ?? []) {
    for (const [index, row] of rows.entries()) {
      const value = row[column.key];
      const place = [field.key, String(index), column.key];
      if (column.required && !hasEntityFieldValue(value)) {
        return { text: `"${column.label}" requis (ligne ${index + 1})`, place };
      }
      const reason = unreadable(column, value);
      if (reason) return { text: `"${column.label}"\u00a0: ${reason} (ligne ${index + 1})`, place };
    }
  }
  return undefined;
}

/** A typed text as the books take it. */
export function sentValue(field: EntityFieldConfig, value: unknown): unknown {
  if (!hasEntityFieldValue(value)) return null;
  return field.type === "number" ? readFigure(field, value) : value;
}

/** A value as one reads it. */
export function formatEntityFieldValue(field: EntityFieldConfig, value: unknown): string {
  const { type, options, otherLabel = String } = field;
  if (!hasEntityFieldValue(value)) return "—";
  if (type === "boolean") return value ? "Oui" : "Non";
  if (type === "date")
    return unreadable(field, value) ? String(value) : formatDisplay(String(value).slice(0, 10));
  if (type === "number") return formatFigure(value);
  if (type === "lines") return counted(listOf(value).length, "ligne");
  return options?.find((option) => option.value === String(value))?.label ?? otherLabel(value);
}

/** What a line carries without showing it. */
const carried = ["bank_account_id", "third_party_id", "tiers_name"];

const sentLine = (field: EntityFieldConfig, row: Fields, values: Fields): Fields =>
  Object.fromEntries([
    ...carried.filter((key) => hasEntityFieldValue(row[key])).map((key) => [key, row[key]]),
    ...(field.fields ?? [])
      .filter((column) => isFieldVisible(column, values))
      .map((column) => {
        const value = row[column.key];
        const meant = hasEntityFieldValue(value) ? value : values[column.usual ?? ""];
        return [column.key, sentValue(column, meant)];
      }),
  ]);

/** As one compares it: "100,0" is 100, and an emptied field is none. */
function meant(field: EntityFieldConfig, value: unknown): unknown {
  if (field.type === "boolean") return Boolean(value);
  if (field.type === "lines") {
    const columns = field.fields ?? [];
    return countedLines(field, value).map((row) => columns.map((one) => meant(one, row[one.key])));
  }
  return hasEntityFieldValue(value) ? String(sentValue(field, value) ?? value) : null;
}

export const meansSame = (field: EntityFieldConfig, one: unknown, other: unknown) =>
  isSame(meant(field, one), meant(field, other));

/**
 * Lines that two changed at once, cell by cell; the first one's where both changed a cell. Nothing when one of
 * them added or took away lines.
 */
export function mergeLines(
  { fields: columns = [] }: EntityFieldConfig,
  before: unknown,
  first: unknown,
  second: unknown,
): readonly Fields[] | undefined {
  const [known, own, others] = [before, first, second].map((lines) => listOf<Fields>(lines));
  if (!known || own?.length !== known.length || others?.length !== known.length) return undefined;
  return others.map((line, place) => {
    const isOwn = (column: EntityFieldConfig) =>
      !meansSame(column, own[place]?.[column.key], known[place]?.[column.key]);
    const typed = columns.filter(isOwn).map(({ key }) => [key, own[place]?.[key]]);
    return { ...line, ...Object.fromEntries(typed) };
  });
}

const proposedAccounts = ["compte_debit", "compte_credit"];

/**
 * The lines of an entry as its type proposes them, in place of what the type before it proposed: what somebody
 * wrote stays, and amounts are always theirs.
 */
export function proposedLines(
  lines: readonly Fields[],
  before: Fields,
  next: Fields,
): readonly Fields[] {
  const isProposed = [before, next].some((one) => proposedAccounts.some((key) => one[key]));
  // More lines than are proposed were written by the user.
  if (!isProposed || lines.length > proposedAccounts.length) return lines;
  return proposedAccounts.map((account, place) => {
    const { compte, libelle, debit = null, credit = null } = lines[place] ?? {};
    const isOpen = (value: unknown, former: unknown) =>
      !hasEntityFieldValue(value) || value === former;
    const line = isOpen(compte, before[account])
      ? { compte: next[account] ?? "", debit, credit }
      : lines[place];
    return { ...line, libelle: isOpen(libelle, before.label) ? (next.label ?? "") : libelle };
  });
}

/** What a form sends: nothing for fields that nobody filled. A list without lines was emptied on purpose. */
export function collectData(fields: readonly EntityFieldConfig[], values: Fields): Fields {
  const given = fields.filter(
    ({ key, type, submit }) =>
      submit !== false && (type === "lines" || hasEntityFieldValue(values[key])),
  );
  return Object.fromEntries(
    given.map((field) => [
      field.key,
      field.type === "lines"
        ? countedLines(field, values[field.key]).map((row) => sentLine(field, row, values))
        : sentValue(field, values[field.key]),
    ]),
  );
}

/** What was typed, in words: "Montant TTC 120". A choice is made again in a click. */
export const typedText = (fields: readonly EntityFieldConfig[], values: Fields): string =>
  fields
    .flatMap((field): readonly string[] => {
      const { key, label, type, fields: columns = [] } = field;
      const value = values[key];
      if (!hasEntityFieldValue(value)) return [];
      if (type === "lines") return listOf<Fields>(value).map((row) => typedText(columns, row));
      if (type === "number") {
        return [`${label} ${typeof value === "number" ? String(value).replace(".", ",") : value}`];
      }
      if (type === "date") return [`${label} ${formatEntityFieldValue(field, value)}`];
      return type === "text" ? [`${label} ${value}`] : [];
    })
    .filter(Boolean)
    .join("\u00a0; ");

const address = /^(.*?)\s+(\d{5})\s+(.*)$/;

/** What the public register tells of a company, as the record of a third party holds it. */
export const thirdPartyFields = ({
  denomination,
  siret,
  tvaIntra,
  adresse,
}: CompanySearchResult): Fields => ({
  name: denomination,
  ...(siret && { registration_number: siret }),
  ...(tvaIntra && { vat_number: tvaIntra }),
  country_code: "FR",
  ...(adresse && addressFields(adresse)),
});

/** A second choice takes back what the first one filled in, but for what was corrected since. */
export function choiceAfter(former: Fields, chosen: Fields, values: Fields): Fields {
  const stale = Object.keys(former).filter((key) => isSame(values[key], former[key]));
  return { ...Object.fromEntries(stale.map((key) => [key, null])), ...chosen };
}

/** "12 rue de la Paix 75001 Paris", by its parts. */
export function addressFields(text: string): Fields {
  const [, line1 = text, postalCode, city] = address.exec(text) ?? [];
  return {
    "address.line1": line1,
    ...(postalCode && { "address.postal_code": postalCode, "address.city": city }),
  };
}
