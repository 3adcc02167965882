import type { Tone } from "../../kit/tone";
import { frenchNumbers } from "../../tables/amount";
import type { CellValue, SourceRow } from "./contexts";

const formats = new Map([
  ["euro", frenchNumbers({ style: "currency", currency: "EUR", maximumFractionDigits: 0 })],
  [
    "percent",
    frenchNumbers({ style: "percent", minimumFractionDigits: 1, maximumFractionDigits: 1 }),
  ],
  ["cents", frenchNumbers({ minimumFractionDigits: 2, maximumFractionDigits: 3 })],
]);
const plain = frenchNumbers({ maximumFractionDigits: 3 });

/** A figure of a view: "1 235 €", "25,6 %", "1 234,568". Words stay what they are. */
export function formatMetricValue(value: unknown, format?: string): string {
  if (value === undefined || value === null || value === "") return "—";
  const number = Number(value);
  if (Number.isNaN(number)) return String(value);
  return (formats.get(format ?? "") ?? plain)(number);
}

const colorTones = new Map<string, Tone>([
  ["success", "success"],
  ["warning", "warning"],
  ["danger", "critical"],
]);

/** The tone of a figure's colour word; "auto" follows its sign. */
export function toneOfFigure(color: string | undefined, value: unknown): Tone | undefined {
  const number = Number(value);
  // Nothing late and nothing blocked is no alarm.
  if (color !== "auto") return number === 0 ? undefined : colorTones.get(color ?? "");
  if (Number.isNaN(number)) return undefined;
  return number >= 0 ? "success" : "critical";
}

export const toneStyle = (tone: Tone | undefined) =>
  tone && { color: `var(--charte-canon-tone-${tone})` };

type MetricResolution =
  | { readonly resolved: true; readonly value: CellValue }
  | {
      readonly resolved: false;
      readonly value: null;
      readonly reason: "missing-source" | "missing-column" | "missing-row" | "missing-cell";
    };

interface MetricPlace {
  /** A column of the first row. */
  readonly value: string;
  /** Both: a place in the rows, counted from 0, in place of the column. */
  readonly row?: string | undefined;
  readonly col?: string | undefined;
  readonly columns: readonly string[] | undefined;
  readonly rows: readonly SourceRow[] | undefined;
}

const missing = (reason: `missing-${"source" | "column" | "row" | "cell"}`): MetricResolution => ({
  resolved: false,
  value: null,
  reason,
});

/** Finds the one value that a figure shows of its source's rows. */
export function resolveMdxMetricValue(place: MetricPlace): MetricResolution {
  const { value, columns, rows, row, col } = place;
  if (!columns || !rows) return missing("missing-source");
  const isPlaced = Boolean(row && col);
  if (isPlaced && !(/^\d+$/.test(row ?? "") && /^\d+$/.test(col ?? ""))) {
    return missing("missing-cell");
  }
  const column = isPlaced ? Number(col) : columns.indexOf(value);
  if (column < 0) return missing("missing-column");
  const cells = rows[isPlaced ? Number(row) : 0];
  if (!cells) return missing("missing-row");
  if (column >= cells.length) return missing("missing-cell");
  return { resolved: true, value: cells[column] ?? null };
}
