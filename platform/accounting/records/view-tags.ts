/** Every tag of a view file, with the attributes in which it names columns of the source around it. */
export const viewTags = {
  Source: [],
  StaticSource: [],
  Filter: [],
  Metric: ["value", "compareValue"],
  Alert: ["value"],
  Table: ["columns"],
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
