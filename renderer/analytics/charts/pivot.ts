import { formatDayOrMonth } from "../../tables/date-field/days";
import type { CellValue, SourceRow } from "../sources/contexts";

/** Names of columns whose French needs an accent, or another word. */
const labels: ReadonlyMap<string, string> = new Map(
  Object.entries({
    categorie: "Catégorie",
    direction: "Sens",
    due_bucket: "Échéance",
    echeance: "Échéance",
    mois: "Mois",
    montant: "Montant",
    sens: "Sens",
    vehicule: "Véhicule",
  }),
);

export const headText = (column = "") => labels.get(column) ?? column.replaceAll("_", " ");
export const keyText = (key: string) => formatDayOrMonth(key.trim()) || "Non renseigné";

interface PivotAttributes {
  /** Columns of the source: their values become the rows and columns of the table. */
  readonly rows: string;
  readonly columns: string;
  readonly values: string;
  /** "avg" averages what falls together; otherwise it is summed. */
  readonly agg?: string | undefined;
}

interface Pivot {
  readonly columns: readonly string[];
  readonly rows: readonly {
    readonly key: string;
    readonly values: readonly number[];
    readonly total: number;
  }[];
}

/** Lays rows out by two of their columns, in the order in which these values come. */
export function pivotOf(
  attributes: PivotAttributes,
  columns: readonly string[],
  rows: readonly SourceRow[],
): Pivot {
  const [down, across, value] = [attributes.rows, attributes.columns, attributes.values].map(
    (name) => columns.indexOf(name),
  ) as [number, number, number];
  if (Math.min(down, across, value) < 0) return { columns: [], rows: [] };
  const text = (cell: CellValue | undefined) => String(cell ?? "");

  const heads = [...new Set(rows.map((row) => text(row[across])))];
  const found = new Map<string, Map<string, { sum: number; count: number }>>();
  for (const row of rows) {
    const line = found.get(text(row[down])) ?? new Map<string, { sum: number; count: number }>();
    found.set(text(row[down]), line);
    const { sum, count } = line.get(text(row[across])) ?? { sum: 0, count: 0 };
    line.set(text(row[across]), { sum: sum + (Number(row[value]) || 0), count: count + 1 });
  }
  return {
    columns: heads,
    rows: [...found].map(([key, line]) => {
      const values = heads.map((head) => {
        const { sum, count } = line.get(head) ?? { sum: 0, count: 1 };
        return attributes.agg === "avg" ? sum / count : sum;
      });
      return { key, values, total: values.reduce((total, one) => total + one, 0) };
    }),
  };
}
