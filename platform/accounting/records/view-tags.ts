/** Every tag of a view file, with the attributes in which it names columns of the source around it. */
export const viewTags = {
  Source: [],
  StaticSource: [],
  Filter: [],
  Metric: ["value", "compareValue"],
  Alert: ["value"],
  Table: ["columns", "about"],
  PivotTable: ["rows", "columns", "values"],
  BarChart: ["x", "y"],
  WaterfallChart: ["x", "y"],
  LineChart: ["x", "y"],
  PieChart: ["x", "y"],
  Progress: ["value", "max"],
  Gauge: ["value", "max"],
  Timeline: ["date", "title", "value", "status"],
  FormTable: [],
  Row: [],
  Col: [],
  Center: [],
  PageBreak: [],
  CreateButton: [],
  OdButton: [],
  Info: [],
} as const satisfies Readonly<Record<string, readonly string[]>>;

export type ViewTag = keyof typeof viewTags;

/** What is wrong with the columns that a tag names, when its source has these. */
export function columnFault(
  tag: string | null,
  attributes: Readonly<Record<string, string>>,
  columns: readonly string[],
): string | undefined {
  if (!tag || !Object.hasOwn(viewTags, tag)) return undefined;
  const missing = viewTags[tag as ViewTag].flatMap((name) => missingIn(attributes[name], columns));
  if (missing.length === 0) return undefined;
  const named = missing.map((name) => `«\u00a0${name}\u00a0»`).join(", ");
  return `la source n’a pas de colonne ${named}. Elle a ${columns.join(", ")}.`;
}

/** "code:Compte:text, solde"; a figure may also be a number. */
const missingIn = (named = "", columns: readonly string[]) =>
  named
    .split(",")
    .map((part) => part.split(":")[0]?.trim() ?? "")
    .filter((name) => name && Number.isNaN(Number(name)) && !columns.includes(name));
