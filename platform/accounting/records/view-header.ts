import { parse } from "yaml";
import { isRecord } from "../../unknown";
import type { ColumnKinds } from "./table-page";

/** What stands above the text of a view file. */
export interface ViewHeader {
  readonly title: string;
  /** In the words that one may look for it by. */
  readonly description?: string;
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
  /** How the books keep them: a number of an account is no amount. */
  readonly column_kinds?: ColumnKinds;
  readonly rows: readonly (readonly unknown[])[];
}

const fieldsOf = (value: unknown) => (isRecord(value) ? value : undefined);
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const textOf = (value: unknown): string | undefined =>
  value === undefined || value === null ? undefined : String(value);

/** The rows that a report keeps: a block of their own, and nearly all of its header. */
const dataPattern = /^data:.*(?:\n(?:[ \t].*)?)*/m;

/** Rows as `report_generate` writes them: a list in JSON on each line. */
const rowsPattern = /^( *)rows:\n((?:\1 +- \[.*\](?:\n|$))+)/gm;

function readData(source: string): readonly DataBlock[] {
  const known: unknown[][] = [];
  const rest = source.replace(rowsPattern, (written, indent: string, lines: string) => {
    try {
      const lists = lines.trim().split("\n");
      known.push(lists.map((line): unknown => JSON.parse(line.slice(line.indexOf("[")))));
      return `${indent}rows: ${known.length - 1}\n`;
    } catch {
      return written;
    }
  });
  return listOf(fieldsOf(parse(rest))?.data).flatMap((one) => {
    const block = fieldsOf(one);
    if (!block) return [];
    const kinds = fieldsOf(block.column_kinds);
    const rows = typeof block.rows === "number" ? known[block.rows] : block.rows;
    return [
      {
        id: textOf(block.id) ?? "",
        columns: listOf(block.columns).map(String),
        ...(kinds && { column_kinds: kinds as ColumnKinds }),
        rows: listOf(rows).map(listOf),
      },
    ];
  });
}

/** Nothing is missing in a header: whoever wrote the file may have left out all of it. */
export function readHeader(source: string): ViewHeader {
  const [written = ""] = dataPattern.exec(source) ?? [];
  const fields = fieldsOf(parse(source.replace(dataPattern, ""))) ?? {};
  let data: readonly DataBlock[] | undefined;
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
    ...text("description"),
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
    /** Lists of reports do without it. */
    get data() {
      data ??= readData(written);
      return data;
    },
    ...(crud && { crud }),
    requires: {
      period_type: listOf(requires?.period_type).map(String),
      period_stage: listOf(requires?.period_stage).map(String),
    },
  };
}
