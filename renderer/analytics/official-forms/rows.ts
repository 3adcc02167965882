/** What the books say of other cells: the line that one is part of, how often a line is printed. */
export interface CellLinks {
  readonly contained_in?: string | undefined;
  readonly value_unit?: string | undefined;
  readonly repeatable_count?: number | string | undefined;
  readonly repeatable_start?: number | string | undefined;
  readonly repeatable_label_mode?: string | undefined;
  readonly repeatable_group?: string | undefined;
}

/** One printed box. */
export interface FormCell {
  readonly ref: string | null;
  /** The code printed beside it. */
  readonly code: string | null;
  readonly amount: number;
  readonly text: string | null;
  readonly isComputed: boolean;
  /** Whether the user copies it to the tax office's own form. */
  readonly isToReport: boolean;
  readonly isNotApplicable: boolean;
  readonly links: CellLinks | null;
  /** The heading over several columns; ">" parts its levels. */
  readonly parent: string | null;
}

export const emptyCell: FormCell = {
  ref: null,
  code: null,
  amount: 0,
  text: null,
  isComputed: false,
  isToReport: false,
  isNotApplicable: false,
  links: null,
  parent: null,
};

/** By the code of their column. */
export type ByColumn<Value> = Readonly<Record<string, Value>>;

/** A cell printed as part of another line: "dont …". */
export interface FormPart extends FormCell {
  readonly label: string;
  readonly column: string;
}

/** One printed line with its boxes side by side. */
export interface FormLine {
  readonly kind: "line";
  readonly label: string;
  readonly depth: number;
  /** That of the heading above it, -1 without one. */
  readonly sectionDepth: number;
  readonly cells: ByColumn<FormCell>;
  readonly parts: readonly FormPart[];
  /** Its answers in words or by a cross, which need no column. */
  readonly checkbox?: FormCell | undefined;
  readonly textField?: FormCell | undefined;
  readonly footnote?: string | undefined;
  readonly isRepeated?: boolean | undefined;
}

export interface FormHeading {
  readonly kind: "heading";
  readonly label: string;
  readonly depth: number;
}

/** Stands above the lines that share its columns. */
export interface FormColumns {
  readonly kind: "columns";
  readonly columns: readonly string[];
  readonly parents: ByColumn<string | null>;
}

export type FormRow = FormHeading | FormColumns | FormLine;

export const columnsOf = (line: FormLine) => Object.keys(line.cells);

export const isRate = (column: string, cell: FormCell | undefined) =>
  column === "TAUX" || cell?.links?.value_unit === "percent";
