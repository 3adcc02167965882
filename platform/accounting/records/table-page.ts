/** How a column is written: money with its cents, other numbers as they are. */
export type ColumnKind = "amount" | "number" | "date" | "text";
export type ColumnKinds = Readonly<Record<string, ColumnKind>>;

/** Which rows of a view a table shows: cut, sorted and filtered where they are stored. */
export interface TablePage {
  /** 0 or absent: all rows. */
  readonly limit?: number;
  readonly offset?: number;
  /** Name of a column; rows of equal value keep the view's order, missing values come last. */
  readonly sort?: string;
  readonly order?: "asc" | "desc";
  /** Text that one of the columns holds. */
  readonly search?: string;
  /** By column; rows without a value there are left out. */
  readonly filters?: Readonly<Record<string, ColumnFilter>>;
}

export type ColumnFilter =
  | { readonly type: "text"; readonly value: string }
  | {
      readonly type: "number";
      readonly min?: number;
      readonly max?: number;
      readonly sign?: "positive" | "negative";
    }
  | {
      readonly type: "date";
      /** As "2026-11". */
      readonly months?: readonly string[];
      readonly from?: string;
      readonly to?: string;
    }
  | { readonly type: "select"; readonly selected: readonly string[] };
