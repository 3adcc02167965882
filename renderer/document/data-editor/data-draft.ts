import { countryCode } from "../../../platform/accounting/records/country";
import { chargesFrenchVat } from "../../../platform/accounting/records/third-parties";
import { hasEntityFieldValue } from "../../forms/entities/form-values";
import { draftPathKey, type FieldPath, hasPathOverlap } from "../../forms/schema/field-path";
import { type Fields, isRecord, listOf, recordOf, textOf } from "../../foundation/values";
import { parseTypedNumber } from "../../tables/amount";

/** One field that was changed and isn't saved yet. */
export interface Edit {
  readonly path: FieldPath;
  readonly value: unknown;
  /** What the books held when the change began: others may have changed it since. */
  readonly before: unknown;
}

/** All unsaved changes of a piece's data, by the key of their field. */
export type DataDraft = ReadonlyMap<string, Edit>;

const isSame = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

export const valueAt = (data: unknown, path: FieldPath): unknown =>
  path.reduce<unknown>((value, key) => (isRecord(value) ? value[key] : undefined), data);

function withValue(data: Fields, [key = "", ...rest]: FieldPath, value: unknown): Fields {
  return { ...data, [key]: rest.length > 0 ? withValue(recordOf(data[key]), rest, value) : value };
}

/** The data as they stand on screen: those of the books, with what was changed. */
export const draftData = (stored: Fields, draft: DataDraft): Fields =>
  [...draft.values()].reduce((data, { path, value }) => withValue(data, path, value), stored);

function withEdit(draft: DataDraft, stored: Fields, path: FieldPath, typed: unknown): DataDraft {
  const key = draftPathKey(path);
  const value = typed === "" ? null : typed;
  const begun = draft.get(key);
  // Most fields begin empty, and somebody else may fill them meanwhile.
  const before = begun ? begun.before : valueAt(stored, path);
  const next = new Map(draft);
  if (isSame(value, valueAt(stored, path))) next.delete(key);
  else next.set(key, { path, value, before });
  return next;
}

/** A list without the lines that were added and never filled. */
const filled = (value: unknown) =>
  Array.isArray(value)
    ? value.filter((line) => !isRecord(line) || Object.values(line).some(hasEntityFieldValue))
    : value;

const withoutRates = (lines: unknown) =>
  listOf(filled(lines)).map((line) => ({ ...recordOf(line), taux_tva: null }));

const detail = ["montants", "detail_ht"];
const total = ["montants", "ttc"];
const printedTax = ["montants", "tva"];
export const taxSwitch = ["montants", "has_taxes"];

/** A change; the total of an invoice follows its lines, unless it was typed before them. */
export function changeField(
  draft: DataDraft,
  stored: Fields,
  path: FieldPath,
  value: unknown,
): DataDraft {
  const next = withEdit(draft, stored, path, value);
  if (draftPathKey(path) !== draftPathKey(detail)) return next;
  const former = draftData(stored, draft);
  if (isSame(filled(valueAt(former, path)), filled(value))) return next;
  const sum = totalWithTax(draftData(stored, next));
  if (sum === undefined) return next;
  // Another rate doesn't change what the paper says is to be paid.
  const isTotalSaved = !draft.has(draftPathKey(total)) && number(valueAt(stored, total));
  if (isTotalSaved && isSame(withoutRates(valueAt(stored, path)), withoutRates(value))) return next;
  const typed = (place: FieldPath) => draft.get(draftPathKey(place))?.value ?? undefined;
  const told = typed(total);
  const followed =
    told === undefined || told === totalWithTax(former) ? withEdit(next, stored, total, sum) : next;
  // What was printed belonged to the former lines.
  return typed(printedTax) === undefined ? withEdit(followed, stored, printedTax, null) : followed;
}

const number = (value: unknown) =>
  value === undefined || value === null || value === "" ? 0 : parseTypedNumber(String(value));

/** What the lines add up to; whoever owes the VAT himself isn't billed for it. */
function totalWithTax(data: Fields): number | undefined {
  const { detail_ht, montant_non_taxable } = recordOf(data.montants);
  const lines = listOf(detail_ht).filter(isRecord);
  // The total may be there before its lines.
  if (!lines.some(({ montant_ht }) => montant_ht)) return undefined;
  const sum = lines.reduce((all, { montant_ht, taux_tva }) => {
    const [net, rate] = [number(montant_ht), data.reverse_charge ? 0 : number(taux_tva)];
    return net === undefined || rate === undefined ? all : all + net * (1 + rate / 100);
  }, number(montant_non_taxable) ?? 0);
  return Math.round((sum + Number.EPSILON) * 100) / 100;
}

const isAbroad = ({ country_code, tax_id }: Fields) =>
  !chargesFrenchVat({
    country: textOf(country_code) ? countryCode(textOf(country_code)) : undefined,
    vatNumber: textOf(tax_id),
  });

/**
 * Whether amounts bear VAT follows from what was typed of them, where nobody has said it. A total alone doesn't
 * tell: where it may hold VAT that counts, the question stays open.
 */
export function withTaxSwitch(draft: DataDraft, stored: Fields, chargesVat: boolean): DataDraft {
  const data = draftData(stored, draft);
  const { montants, lignes_economiques } = data;
  if (draft.size === 0 || !isRecord(montants)) return draft;
  const { has_taxes, ttc, montant_non_taxable } = montants;
  if (typeof has_taxes === "string") return withRate(draft, stored, has_taxes);
  if (has_taxes === false && draft.has(draftPathKey(taxSwitch))) return withoutTax(draft, stored);
  if (typeof has_taxes === "boolean") return draft;
  const lines = [...listOf(montants.detail_ht), ...listOf(lignes_economiques)];
  const taxes = [montants.tva, ...lines.map((line) => recordOf(line).taux_tva)];
  const isTold =
    taxes.some(hasEntityFieldValue) ||
    (number(ttc) && number(ttc) === number(montant_non_taxable)) ||
    [data, data.sender, data.receiver].map(recordOf).some(isAbroad);
  return chargesVat && !isTold ? draft : withEdit(draft, stored, taxSwitch, taxes.some(number));
}

/** The answer may be a rate: then the total alone tells the net amount, unless that was typed too. */
function withRate(draft: DataDraft, stored: Fields, taux_tva: string): DataDraft {
  const data = draftData(stored, draft);
  const { ttc, montant_non_taxable, detail_ht } = recordOf(data.montants);
  const told = withEdit(draft, stored, taxSwitch, true);
  const total = number(ttc);
  const lines = [...listOf(filled(detail_ht)), ...listOf(data.lignes_economiques)];
  if (!total || lines.length > 0) return told;
  const taxed = total - (number(montant_non_taxable) ?? 0);
  // Whoever owes the VAT himself isn't billed for it.
  const within = data.reverse_charge ? 0 : Number(taux_tva);
  const montant_ht = Math.round((taxed / (1 + within / 100)) * 100) / 100;
  return withEdit(told, stored, detail, [{ montant_ht, taux_tva }]);
}

/** Where an amount bore VAT until somebody said that there is none, that VAT is a part of the price. */
function withoutTax(draft: DataDraft, stored: Fields): DataDraft {
  const { montants, lignes_economiques, reverse_charge } = draftData(stored, draft);
  const { ttc, tva, detail_ht } = recordOf(montants);
  const lines = listOf(lignes_economiques).map(recordOf);
  const isTaxed = ({ taux_tva }: Fields) => Boolean(number(taux_tva));
  const bearsTax = number(tva) || [...listOf(detail_ht).map(recordOf), ...lines].some(isTaxed);
  if (!number(ttc) || !bearsTax || reverse_charge) return draft;
  const parts = [detail, printedTax, ["montants", "montant_non_taxable"]];
  const whole = parts.reduce((next, path) => withEdit(next, stored, path, null), draft);
  if (!lines.some(isTaxed)) return whole;
  const priced = lines.map((line) => {
    const [net, rate] = [number(line.montant_ht) ?? 0, number(line.taux_tva) ?? 0];
    return {
      ...line,
      montant_ht: Math.round(net * (100 + rate)) / 100,
      taux_tva: null,
      montant_tva: null,
    };
  });
  return withEdit(whole, stored, ["lignes_economiques"], priced);
}

/** Without changes that the books hold by now, whoever made them. */
export const unsaved = (draft: DataDraft, stored: Fields): DataDraft =>
  new Map([...draft].filter(([, { path, value }]) => !isSame(value, valueAt(stored, path))));

/** What a save sends: changed fields alone, nested as the data are. */
export const patchOf = (draft: DataDraft): Fields =>
  draftData(
    {},
    new Map([...draft].map(([key, edit]) => [key, { ...edit, value: filled(edit.value) }])),
  );

/** What these fields held when they were changed, for the books to compare. */
export const knownOf = (draft: DataDraft): Fields =>
  draftData(
    {},
    new Map([...draft].map(([key, edit]) => [key, { ...edit, value: edit.before ?? null }])),
  );

/** Changes of fields that somebody else has changed meanwhile. */
export const conflictsOf = (draft: DataDraft, stored: Fields): readonly Edit[] =>
  [...draft.values()].filter(({ path, before }) => !isSame(before, valueAt(stored, path)));

/** From now on these changes are meant although the books hold something else. */
export const insisted = (draft: DataDraft, stored: Fields): DataDraft =>
  new Map([...draft].map(([key, edit]) => [key, { ...edit, before: valueAt(stored, edit.path) }]));

/** What is left once these changes were saved: what was typed since, on top of them. */
export const withoutSaved = (draft: DataDraft, saved: DataDraft): DataDraft =>
  new Map(
    [...draft].flatMap(([key, edit]) => {
      const sent = saved.get(key);
      if (isSame(edit.value, sent?.value)) return [];
      return [[key, sent ? { ...edit, before: sent.value } : edit]];
    }),
  );

/** Messages without those of a field that is being corrected. */
export const withoutMessages = <Message>(
  messages: ReadonlyMap<string, Message>,
  path: FieldPath,
): ReadonlyMap<string, Message> =>
  new Map([...messages].filter(([key]) => !hasPathOverlap(key.split("."), path)));
