import type { ColumnKind } from "../../../../platform/accounting/records/table-page";
import { TolvoTag } from "../../../kit/tag/tag";
import { MissingValue } from "../../../tables/data-table/cell";
import type { DataTableColumn } from "../../../tables/data-table/columns";
import { withHyphens } from "../../../tables/long-words";
import { cellOf, hasCellValue, type TableRow } from "../../../tables/row";
import { searchTextOf } from "../../../tables/search";
import { type MdxBadge, mdxBadgeColorToVariant } from "../../sources/badges";
import type { ColumnSpec } from "../../sources/column-spec";
import { formatTableValue, isDate, isNumberType, toNumber } from "./values";

/** What a column is, from its view or else from its cells. Other rows seldom change it. */
export interface ColumnShape extends ColumnSpec {
  readonly type: string;
  /** Too many texts to choose from a list. */
  readonly isVaried: boolean;
  /** Takes the width that is left. */
  readonly grows: boolean;
  /** Nothing is gained by cutting or breaking its texts. */
  readonly isShort: boolean;
  /** Of accounts and the like: texts that only look like numbers. */
  readonly holdsCodes: boolean;
}

/** From more values on, one types what one looks for. */
const MOST_CHOICES = 20;

function isVaried(values: readonly unknown[]): boolean {
  const choices = new Set<unknown>();
  return values.some((value) => hasCellValue(value) && choices.add(value).size > MOST_CHOICES);
}

const isCode = (text: string) => /^\d+$/.test(text);

/** Words, and the numbers of invoices. */
const isShortText = (text: string) => text.length <= (text.includes(" ") ? 12 : 16);

/** Numbers of pieces, which say nothing when they are cut; some are a little longer, as "Z novembre 2026". */
function arePieceNumbers(texts: readonly string[]): boolean {
  const numbers = texts.filter((text) => isShortText(text) && /\d/.test(text));
  return numbers.length * 2 > texts.length && texts.every((text) => text.length <= 20);
}

/** Codes that look like numbers are texts where the books keep them as such. */
function typeIn(values: readonly unknown[], kind: ColumnKind | undefined): string {
  const filled = values.filter(hasCellValue);
  if (filled.length === 0) return "empty";
  const isNumeric = kind !== "text" && filled.every((value) => !Number.isNaN(toNumber(value)));
  if (isNumeric) return kind === "number" ? "number" : "amount";
  return filled.every(isDate) ? "date" : "text";
}

export function columnShape(
  spec: ColumnSpec,
  /** Asked only for what the view doesn't tell: there may be tens of thousands. */
  readCells: () => readonly unknown[],
  known: { readonly hasBadges?: boolean; readonly kind?: ColumnKind | undefined } = {},
): ColumnShape {
  const told = spec.type ?? "";
  const isTold =
    isNumberType(told) ||
    ["text", "id", "date"].includes(told) ||
    (told === "badge" && Boolean(known.hasBadges));
  const isTextType = (name: string) => ["text", "id"].includes(name);
  const values = isTold && !isTextType(told) ? [] : readCells();
  const type = isTold ? told : typeIn(values, known.kind);
  const isText = isTextType(type);
  const texts = isText ? values.filter(hasCellValue).map(String) : [];
  const holds = (test: (text: string) => boolean) => texts.some(test);
  const isShort = texts.every(isShortText) || arePieceNumbers(texts);
  return {
    ...spec,
    type,
    isVaried: isText && isVaried(values),
    grows: !isTold && !isShort,
    isShort,
    holdsCodes: holds(isCode) && !holds((text) => !isCode(text)),
  };
}

/** The column that stays in sight: one looks for what is left, or else for the last amount. */
export function keptAmount(
  columns: readonly { readonly key: string }[],
  typeOf: (key: string) => string | undefined,
): string | undefined {
  const amounts = columns
    .map(({ key }) => key)
    .filter((key) => ["euro", "currency", "amount"].includes(typeOf(key) ?? ""));
  const kept = amounts.findLast((key) => /balance|remaining|to_pay/.test(key)) ?? amounts.at(-1);
  // A credit says nothing without its debit.
  return kept?.includes("credit") ? undefined : kept;
}

type Badges = ReadonlyMap<string, MdxBadge> | undefined;

/** What one reads in a cell, for the search; amounts are found with and without their spaces. */
export function searchTextOfCell({ key, type }: ColumnShape, badges: Badges, row: TableRow) {
  const value = cellOf(row, key);
  if (!hasCellValue(value)) return "";
  switch (type) {
    case "badge":
      return badges?.get(String(value))?.label ?? String(value);
    case "date":
      return `${value} ${formatTableValue(value, type)}`;
    case "percent":
    case "days":
    case "km":
      return formatTableValue(value, type).replace(/\s/g, " ");
    case "euro":
    case "currency":
      return `${searchTextOf(value)} €`;
    default:
      return searchTextOf(value);
  }
}

export function buildColumn(shape: ColumnShape, badges?: Badges): DataTableColumn {
  const { key, label, type, grows, isShort, holdsCodes } = shape;
  const common = { key, label, sortable: true };
  if (type === "empty") return { ...common, filter: { type: "text" } };
  if (type === "badge") return badgeColumn(common, badges);
  if (isNumberType(type)) {
    return {
      ...common,
      align: "right",
      class: "tabular-nums",
      filter: { type: "number" },
      render: (row) => {
        const value = cellOf(row, key);
        if (!hasCellValue(value)) return <MissingValue />;
        const text = formatTableValue(value, type);
        return toNumber(value) === 0 ? <span class="tolvo-table-zero">{text}</span> : text;
      },
    };
  }
  const filter = type === "date" ? "date" : shape.isVaried ? "text" : "select-auto";
  return {
    ...common,
    ...(type === "text" && (isShort ? { whole: true } : { shrink: true })),
    ...(type === "id" && { class: "font-mono" }),
    // A code that is cut is another code: its column keeps its width as amounts do.
    ...(type === "text" && holdsCodes && { class: "tabular-nums" }),
    ...(grows && { grow: true }),
    filter: { type: filter },
    render: (row) => {
      const value = cellOf(row, key);
      if (!hasCellValue(value)) return <MissingValue />;
      if (type === "date") return formatTableValue(value, type);
      return grows ? <Words text={String(value)} /> : String(value);
    },
  };
}

/** In a narrow column a long word goes to the next line as a whole before it is parted. */
const Words = (props: { text: string }) => (
  <span class="mdx-table-words">
    {withHyphens(props.text)
      .split(/(\S*\u00ad\S*)/)
      .map((part, index) => (index % 2 === 0 ? part : <span>{part}</span>))}
  </span>
);

function badgeColumn(
  common: Pick<DataTableColumn, "key" | "label" | "sortable">,
  badges: Badges,
): DataTableColumn {
  const badgeOf = (value: unknown) => badges?.get(String(value));
  const labelOf = (value: unknown) => badgeOf(value)?.label ?? String(value);
  return {
    ...common,
    tag: true,
    class: "mdx-table-tag",
    filter: {
      type: "select-auto",
      format: (value) => (hasCellValue(value) ? labelOf(value) : undefined),
    },
    render: (row) => {
      const value = cellOf(row, common.key);
      if (!hasCellValue(value)) return <MissingValue />;
      const { color = "gray" } = badgeOf(value) ?? {};
      return <TolvoTag variant={mdxBadgeColorToVariant(color)}>{labelOf(value)}</TolvoTag>;
    },
  };
}
