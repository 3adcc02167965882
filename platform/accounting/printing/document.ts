/** What a printed document holds, before anybody knows where its pages end. */
export interface PrintedDocument {
  readonly title: string;
  readonly company: { readonly name: string; readonly siren: string };
  /** "Exercice 2025", at the foot of each page. */
  readonly period: string;
  /** "23/12/2026" */
  readonly madeOn: string;
  /** Each part begins on a page of its own. */
  readonly parts: readonly (readonly Section[])[];
}

export type Section =
  | { readonly kind: "heading"; readonly level: 1 | 2 | 3; readonly text: string }
  | { readonly kind: "paragraph"; readonly text: string; readonly tone?: "notice" }
  | {
      readonly kind: "figures";
      readonly items: readonly { readonly label: string; readonly value: string }[];
    }
  | { readonly kind: "parties"; readonly parties: readonly PrintedParty[] }
  | Table;

export const paragraph = (text: string): Section => ({ kind: "paragraph", text });

/** Of those that there is something to say in. */
export const paragraphs = (...texts: readonly (string | false)[]): Section[] =>
  texts.flatMap((text) => (text ? paragraph(text) : []));

/** Who writes and who is written to, side by side. */
export interface PrintedParty {
  readonly label: string;
  readonly name: string;
  readonly lines: readonly string[];
}

export interface Table {
  readonly kind: "table";
  readonly columns: readonly TableColumn[];
  readonly rows: readonly TableRow[];
}

interface TableColumn {
  readonly label: string;
  readonly align: "left" | "right";
  /** Small grey text, as the codes of boxes. */
  readonly quiet?: boolean;
}

export interface TableRow {
  /** One text for each column. */
  readonly cells: readonly string[];
  readonly style?: "heading" | "total";
  /** How deep the first text is set in. */
  readonly depth?: number;
}
