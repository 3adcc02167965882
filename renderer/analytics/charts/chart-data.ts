import { isRecord, listOf, textOf } from "../../foundation/values";
import { formatDayOrMonth } from "../../tables/date-field/days";
import type { CellValue, SourceRow } from "../sources/contexts";
import { formatMetricValue } from "../sources/figures";

/** What a chart is written with. */
export interface ChartAttributes {
  readonly title?: string | undefined;
  /** Figures that stand in the view itself, as JSON; both or none. */
  readonly labels?: string | undefined;
  readonly datasets?: string | undefined;
  /** The column of the categories, and those of the series: "Ventes,Résultat:line". */
  readonly x?: string | undefined;
  readonly y?: string | undefined;
  /** Names the only series. */
  readonly label?: string | undefined;
}

export interface ChartSeries {
  readonly label: string;
  readonly data: readonly number[];
  /** "line" among bars. */
  readonly chartType?: string | undefined;
  /** Names of colours, one for each bar or one for all. */
  readonly backgroundColor?: unknown;
}

export interface ChartFigures {
  readonly labels: readonly string[];
  readonly series: readonly ChartSeries[];
}

/** Amounts that one compares all have their cents, or none has. */
export function figureText({ series }: ChartFigures, value: unknown): string {
  const hasCents = series.some(({ data }) => data.some((figure) => !Number.isInteger(figure)));
  return formatMetricValue(value, hasCents ? "cents" : undefined);
}

interface Rows {
  readonly columns: readonly string[];
  readonly rows: readonly SourceRow[];
}

const nothing: ChartFigures = { labels: [], series: [] };

const numberOf = (cell: unknown) => Number(cell) || 0;

function readWritten(labels: string, datasets: string): ChartFigures {
  try {
    const series = listOf(JSON.parse(datasets)).filter(isRecord);
    return {
      labels: listOf(JSON.parse(labels)).map(String),
      series: series.map((one) => ({
        ...one,
        label: textOf(one.label),
        data: listOf(one.data).map(numberOf),
      })),
    };
  } catch {
    return nothing;
  }
}

/** The figures of a chart: its own, or those of the source around it. */
export function chartFigures(attributes: ChartAttributes, source: Rows | undefined): ChartFigures {
  const { labels, datasets, label } = attributes;
  if (labels && datasets) return readWritten(labels, datasets);
  if (!source) return nothing;
  const { columns, rows } = source;
  const cellsOf = (column: string): readonly CellValue[] => {
    const index = columns.indexOf(column);
    return index < 0 ? [] : rows.map((row) => row[index] ?? null);
  };
  const categories = cellsOf(attributes.x || (columns[0] ?? ""));
  const series = (attributes.y ?? columns[1] ?? "")
    .split(",")
    .map((part) => part.split(":").map((word) => word.trim()))
    .flatMap(([column = "", chartType]): ChartSeries[] =>
      column ? [{ label: column, data: cellsOf(column).map(numberOf), chartType }] : [],
    );
  const [only] = series;
  return {
    labels: rows.map((_, index) => formatDayOrMonth(String(categories[index] ?? ""))),
    series: only && series.length === 1 && label ? [{ ...only, label }] : series,
  };
}

/** Where each bar of a cascade floats: from the total before its value to the one after it. */
export function cascade(values: readonly number[]): (readonly [low: number, high: number])[] {
  let total = 0;
  return values.map((value) => {
    const before = total;
    total += value;
    return [Math.min(before, total), Math.max(before, total)];
  });
}
