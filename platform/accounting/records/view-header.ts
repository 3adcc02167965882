import { parse } from "yaml";

/** What stands above the text of a view file. */
export interface ViewHeader {
  readonly title: string;
  readonly type: "view" | "report" | "template";
  readonly folder?: string;
  readonly icon?: string;
  readonly pdf: boolean;
  /** Of a report: what it tells of. */
  readonly period?: string;
  readonly scope?: {
    readonly kind: string;
    readonly label: string;
    readonly dateFrom?: string;
    readonly dateTo?: string;
    readonly fallbackFromLabel?: string;
  };
  /** The rows that a report keeps, for its `<StaticSource>`s. */
  readonly data: readonly DataBlock[];
  /** What the records of a view's table are made and changed by, as its author wrote it. */
  readonly crud?: Readonly<Record<string, unknown>>;
  /** The periods that a template can be filled for. */
  readonly requires: {
    readonly period_type: readonly string[];
    readonly period_stage: readonly string[];
  };
}

export interface DataBlock {
  readonly id: string;
  readonly columns: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
}

type Fields = Readonly<Record<string, unknown>>;
const fieldsOf = (value: unknown): Fields | undefined =>
  typeof value === "object" && value !== null && !Array.isArray(value)
    ? (value as Fields)
    : undefined;
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const textOf = (value: unknown): string | undefined =>
  value === undefined || value === null ? undefined : String(value);

/** Nothing is missing in a header: whoever wrote the file may have left out all of it. */
export function readHeader(source: string): ViewHeader {
  const fields = fieldsOf(parse(source)) ?? {};
  const text = (name: string) => {
    const value = textOf(fields[name]);
    return value === undefined ? {} : { [name]: value };
  };
  const { type } = fields;
  const requires = fieldsOf(fields.requires);
  const crud = fieldsOf(fields.crud);
  const label = textOf(fields.scope_label ?? fields.period);
  return {
    title: textOf(fields.title) ?? "Sans titre",
    type: type === "report" || type === "template" ? type : "view",
    ...text("folder"),
    ...text("icon"),
    ...text("period"),
    pdf: fields.pdf === true,
    ...(label && {
      scope: {
        kind: textOf(fields.scope_kind) ?? "period",
        label,
        ...(fields.scope_date_from ? { dateFrom: String(fields.scope_date_from) } : {}),
        ...(fields.scope_date_to ? { dateTo: String(fields.scope_date_to) } : {}),
        ...(fields.scope_fallback_from_label
          ? { fallbackFromLabel: String(fields.scope_fallback_from_label) }
          : {}),
      },
    }),
    data: listOf(fields.data).flatMap((one) => {
      const block = fieldsOf(one);
      return block
        ? [
            {
              id: textOf(block.id) ?? "",
              columns: listOf(block.columns).map(String),
              rows: listOf(block.rows).map(listOf),
            },
          ]
        : [];
    }),
    ...(crud && { crud }),
    requires: {
      period_type: listOf(requires?.period_type).map(String),
      period_stage: listOf(requires?.period_stage).map(String),
    },
  };
}
