import { isNameCorrected } from "../../../platform/accounting/records/names";
import { type Fields, isSame, textOf } from "../../foundation/values";
import type { EntityFieldConfig } from "./entity-config";
import { hasEntityFieldValue } from "./form-values";

/** What came along with the record that a field names: a customer's address, the name of a type of entry. */
interface Companions {
  /** The field, and what it said. */
  readonly by: string;
  readonly name: unknown;
  readonly row: Fields;
}

/** All that a form holds, by who brought it. What it shows follows from that, so that nothing outdated can stay. */
export interface Held {
  /** The company's habits. */
  readonly usual: Fields;
  /** What the form began with: the record as it is stored, or as it was proposed. */
  readonly begun: Fields;
  /** Which of that came along with a record, by the field that names it. */
  readonly begunWith: Readonly<Record<string, string>>;
  /** They count while their field says what it said. */
  readonly companions: readonly Companions[];
  /** Taken from the public register or from another record, until the next one is taken. */
  readonly copied: Fields;
  readonly typed: Fields;
}

/** What somebody has made of a form, whatever it begins with. */
export type Entered = Pick<Held, "companions" | "copied" | "typed">;

const withValue = (record: Fields, isMeant: (key: string) => boolean = () => true): Fields =>
  Object.fromEntries(
    Object.entries(record).filter(([key, value]) => hasEntityFieldValue(value) && isMeant(key)),
  );

export const beginWith = (fields: readonly EntityFieldConfig[], begun: Fields): Held => ({
  usual: {},
  begun,
  companions: [],
  copied: {},
  typed: {},
  begunWith: Object.fromEntries(
    fields.flatMap(({ key, partOf }) => (partOf ? [[key, partOf]] : [])),
  ),
});

/** Before anybody entered something. */
export const knownValues = ({ usual, begun }: Held): Fields => ({ ...usual, ...withValue(begun) });

const isSameName = (one: unknown, other: unknown) => textOf(one).trim() === textOf(other).trim();

export function heldValues(held: Held): Fields {
  const { usual, begun, begunWith, companions, copied, typed } = held;
  const names: Fields = { ...begun, ...copied, ...typed };
  const present = companions.filter(({ by, name }) => isSameName(name, names[by]));
  const isStill = (key: string) => {
    const by = begunWith[key];
    if (!by || !hasEntityFieldValue(begun[by]) || isSameName(begun[by], names[by])) return true;
    // A customer whose name was misspelt is still the same, unless another one is known by that name.
    const isKnown = present.some((one) => one.by === by);
    return !isKnown && isNameCorrected(textOf(begun[by]), textOf(names[by]));
  };
  return {
    ...usual,
    ...Object.assign({}, ...present.map(({ row }) => row)),
    ...withValue(begun, isStill),
    ...copied,
    ...typed,
  };
}

/** Of what the form began with, this came with the record that a field names, unless somebody changed it. */
export function cameWith(held: Held, by: string, row: Fields): Held {
  const own = Object.keys(withValue(row)).filter((key) => isSame(held.begun[key], row[key]));
  const begunWith = Object.fromEntries(own.map((key) => [key, by]));
  return { ...held, begunWith: { ...held.begunWith, ...begunWith } };
}

/** Who emptied a field typed nothing that the next record could hide. */
const withoutEmptied = (typed: Fields) => withValue(typed);

export const typeIn = (held: Held, more: Fields): Held => ({
  ...held,
  typed: { ...held.typed, ...more },
});

/** A record was chosen in the field that names it, or changed since: then what was emptied stays so. */
export function chooseRecord(held: Held, by: string, { [by]: name, ...row }: Fields): Held {
  const isChange = isSameName(heldValues(held)[by], name);
  const others = held.companions.filter((one) => one.by !== by || !isSameName(one.name, name));
  return {
    ...held,
    companions: [...others, { by, name, row }],
    typed: { ...(isChange ? held.typed : withoutEmptied(held.typed)), [by]: name },
  };
}

/** Another record was taken as a model; `name` is the field that says whose record it is. */
export function copyRecord(held: Held, row: Fields, name?: string): Held {
  const { [name ?? ""]: _, ...typed } = withoutEmptied(held.typed);
  return { ...held, copied: withValue(row), typed };
}
