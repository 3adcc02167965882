import type { JSX } from "solid-js";
import type { EntityName, NamedAction } from "../../../platform/accounting/calls";
import type { Sql } from "../../foundation/sql";
import type { Fields } from "../../foundation/values";

/** What a form asks for, and where its answers go: to a kind of record, or to a tool of their own. */
export type EntityConfig = FormConfig &
  (NamedAction | { readonly action?: undefined; readonly method?: undefined });

/** Of records that have a kind of their own. */
export type RecordConfig = EntityConfig & { readonly entityType: EntityName };

interface FormConfig {
  readonly entityType?: EntityName;
  /** "Tiers", "Engagement": in titles and notices. */
  readonly label: string;
  readonly fields: readonly EntityFieldConfig[];
  readonly deletable?: boolean;
  /** Offers the public register of companies. */
  readonly searchCompany?: boolean;
  readonly searchExisting?: ExistingSource;
  /** What follows from the fields, shown while they are filled in. */
  readonly preview?: "depreciation" | "invoice";
  /** Query whose first row fills what is empty in a new record. */
  readonly defaultsQuery?: Sql;
}

/** Records to begin from: one column for each field, "address.city" for nested ones. */
interface ExistingSource {
  readonly source: Sql;
  readonly displayColumn?: string;
  readonly descriptionColumn?: string;
  readonly placeholder?: string;
}

export type FieldWidget =
  "text" | "number" | "date" | "select" | "select-dynamic" | "boolean" | "lines";

export interface SelectOption {
  readonly value: string;
  readonly label: string;
}

export interface EntityFieldConfig {
  /** "address.city" is one field of a nested record. */
  readonly key: string;
  readonly label: string;
  readonly type: FieldWidget;
  readonly required?: boolean;
  readonly placeholder?: string;
  readonly mono?: boolean;
  /** A text of several lines, where Enter begins the next one. */
  readonly multiline?: boolean;
  /** Written with its cents: "60,00". */
  readonly isAmount?: boolean;
  /** Written after the value: "%". */
  readonly unit?: string;
  readonly options?: readonly SelectOption[];
  /** The words for a stored value that is none of the options. */
  readonly otherLabel?: (value: unknown) => string;
  /** Options that depend on the rest of a line. */
  readonly optionsFor?: (row: Fields) => readonly SelectOption[];
  /** Query for the options of a "select-dynamic": columns `value` and `label`. */
  readonly source?: Sql<SelectOption>;
  /** What a "select-dynamic" offers below its records. */
  readonly besides?: SelectOption;
  /** A "select-dynamic" takes texts that the books don't know yet. */
  readonly takesNew?: boolean;
  /** What a company without any such record is told. */
  readonly none?: string;
  /** Tab of the settings where such records are made. */
  readonly settings?: string;
  /** Query for what a text may be already: a column for each field that a choice fills, and a `hint`. */
  readonly known?: Sql<Fields>;
  /** The field that names the record which this one tells of: a customer's address goes with his name. */
  readonly partOf?: string;
  /** Of a column of "lines": the value of the form that its empty cells stand for. */
  readonly usual?: string;
  /** Least number of rows of "lines". */
  readonly min?: number;
  /** Columns of "lines". */
  readonly fields?: readonly EntityFieldConfig[];
  /** Tool that proposes the rest once this field has a value. */
  readonly suggest?: NamedAction & { readonly paramKey?: string };
  readonly visibleWhen?: FieldCondition;
  /** False for what only helps to fill in the others. */
  readonly submit?: boolean;
  readonly render?: (context: FieldContext) => JSX.Element;
}

/** Holds while another field has this value, or one of these, or none of these. */
type FieldCondition = { readonly key: string } & (
  | { readonly equals: unknown }
  | { readonly in: readonly unknown[] }
  | { readonly except: readonly unknown[] }
);

/** What a field that draws itself gets. */
interface FieldContext {
  readonly field: EntityFieldConfig;
  readonly value: unknown;
  readonly setValue: (value: unknown) => void;
  readonly disabled: boolean;
}
