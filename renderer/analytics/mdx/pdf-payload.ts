/*
 * Turns a drawn view into the pages of sections that a PDF export is given. The tree of nodes is
 * walked from the top: each node answers with a flat list of pieces, sections or page breaks, and
 * a source hands its data down to the tags inside it. On the way up, at each level, lone figures
 * are joined into rows; at the end the breaks cut the list into pages. Data tables, pivots and
 * charts all become table sections, so nothing here draws a picture.
 */
import type { ColumnKind } from "../../../platform/accounting/records/table-page";
import {
  attributesOf,
  isElement,
  type MdxElement,
  type MdxNode,
  markersIn,
} from "../../../platform/accounting/records/view-file";
import type {
  PdfExportPayload,
  PdfSection,
} from "../../../platform/accounting/reports/pdf-payload";
import { formatAmount } from "../../tables/amount";
import { hasCellValue } from "../../tables/row";
import { type ChartAttributes, chartFigures } from "../charts/chart-data";
import { headText, keyText, pivotOf } from "../charts/pivot";
import { parseMdxBadgeSpec } from "../sources/badges";
import { countedOnce, parseTotals, shownColumns } from "../sources/column-spec";
import type { CellValue, MdxReportData } from "../sources/contexts";
import { formatMetricValue, resolveMdxMetricValue } from "../sources/figures";
import { holds } from "./alert";
import { type Drawing, textOf } from "./drawing";
import { formSection } from "./pdf-form";
import { formatTableValue, sumOf } from "./table/values";

interface ReportFacts {
  readonly title: string;
  readonly period: string;
  readonly company?: { readonly name: string | null; readonly siren: string | null } | undefined;
}

/** A view as the tool prints it: all that it says, with the rows that its sources have now. */
export function pdfPayload(drawing: Drawing, facts: ReportFacts): PdfExportPayload {
  const { title, period, company } = facts;
  return {
    title,
    company: { name: company?.name ?? "", siren: company?.siren ?? "" },
    period,
    generated_date: new Date().toISOString(),
    pages: toPages(createReader(drawing)(drawing.nodes)),
  };
}

type Piece = PdfSection | "page-break";

/**
 * Starts with one empty page, so a view without pieces still gives a page. A break only opens the
 * next page: [a, break, b] gives two pages of one section each.
 */
function toPages(pieces: readonly Piece[]): PdfExportPayload["pages"] {
  const pages: { sections: PdfSection[] }[] = [{ sections: [] }];
  for (const piece of pieces) {
    if (piece === "page-break") pages.push({ sections: [] });
    else pages.at(-1)?.sections.push(piece);
  }
  return pages;
}

/** Figures that follow one another stand side by side; a row of them begins anew. */
function joinFigures(pieces: readonly Piece[]): Piece[] {
  const joined: Piece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    // Only a section of one item joins the row before it. Lone A and B become one row; a pair C, D
    // that comes up from a nested source stays a row of its own, and a lone E after it joins C and
    // D.
    const isOne = typeof piece === "object" && piece.type === "metrics" && piece.items.length === 1;
    if (isOne && typeof last === "object" && last.type === "metrics") {
      // A new section takes the place of the last one, so the piece that was handed in keeps its
      // own items.
      joined[joined.length - 1] = { ...last, items: [...last.items, ...piece.items] };
    } else joined.push(piece);
  }
  return joined;
}

/**
 * Blank texts vanish here, so callers may pass an absent title as "" without leaving an empty
 * paragraph.
 */
const paragraphs = (...texts: readonly string[]): Piece[] =>
  texts.filter((text) => text.trim()).map((text) => ({ type: "paragraph", text: text.trim() }));

const figure = (label = "", value: string): Piece[] => [
  { type: "metrics", items: [{ label, value }] },
];

/** On paper an amount has its cents. */
const printedFigure = (value: CellValue, format?: string) => {
  // Null, the other formats and an amount that comes back as an empty string all fall through to
  // formatMetricValue.
  const amount = format === "euro" && value !== null ? formatAmount(value) : "";
  return amount ? `${amount}\u00a0€` : formatMetricValue(value, format);
};

type Data = MdxReportData | undefined;
type NodeOf<Type extends MdxNode["type"]> = Extract<MdxNode, { type: Type }>;

/**
 * The functions inside call one another and share this drawing. The data they pass along is that
 * of the nearest source around a node, or undefined outside of one.
 */
function createReader({ dataOf, view }: Drawing) {
  const words = (node: MdxNode) => textOf(node, view.values());

  const readAll = (nodes: readonly MdxNode[], data?: Data): Piece[] =>
    joinFigures(nodes.flatMap((node) => read(node, data)));

  function read(node: MdxNode, data: Data): Piece[] {
    if (isElement(node)) return readTag(node, data);
    switch (node.type) {
      case "heading":
        // Print has two levels of heading: depths 1 and 2 become 2, anything deeper becomes 3.
        return [{ type: "heading", level: node.depth <= 2 ? 2 : 3, text: words(node) }];
      case "paragraph": {
        // Splits the children into tags and the rest. The words come out first as one paragraph
        // and the tags follow, so a figure in the middle of a sentence is printed after it.
        const [tags, texts] = [true, false].map((is) =>
          node.children.filter((child) => isElement(child) === is),
        );
        return [...paragraphs((texts ?? []).map(words).join("")), ...readAll(tags ?? [], data)];
      }
      case "text":
      case "code":
        return paragraphs(node.value);
      case "list":
        return paragraphs(...listItems(node));
      // The value is put back between braces for markersIn to search. An expression without a
      // marker prints nothing.
      case "mdxFlowExpression":
        // A title with nothing below would look finished.
        return markersIn(`{${node.value}}`).length > 0 ? paragraphs("À compléter") : [];
      case "table":
        return [textTable(node, words)];
      default:
        // A node without a case of its own gives what its children give, with the same data; one
        // without children gives nothing.
        return "children" in node ? readAll(node.children, data) : [];
    }
  }

  /** An item says where it stands: "2. – Relancer", and "· Relancer" below a dash. */
  function listItems({ ordered, start, children }: NodeOf<"list">, dash = "–"): string[] {
    // Nested lists are left out of the item's own words and follow as lines of their own. A list
    // that starts at 3 marks its items "3.", "4." and so on.
    return children.flatMap((item, index) => {
      const mark = ordered ? `${(start ?? 1) + index}.` : dash;
      const own = item.children.filter(({ type }) => type !== "list").map(words);
      const inner = item.children.flatMap((child) =>
        child.type === "list" ? listItems(child, ordered ? "–" : "·") : [],
      );
      // Nested numbers add up in front: under "2." an inner "1. Appeler" becomes "2. 1. Appeler".
      const below = ordered ? inner.map((text) => `${mark} ${text}`) : inner;
      return [`${mark} ${own.join(" ")}`, ...below];
    });
  }

  function readTag(tag: MdxElement, data: Data): Piece[] {
    const attributes = attributesOf(tag);
    const { value = "", label, format, row, col } = attributes;
    // Looked up for each tag before its name is known, since figures and alerts both need it; the
    // formatting waits until shown is called.
    const found = resolveMdxMetricValue({
      value,
      row,
      col,
      columns: data?.columns,
      rows: data?.rows,
    });
    const shown = () => printedFigure(found.value, format);
    switch (tag.name) {
      case "PageBreak":
        return ["page-break"];
      case "Source":
      case "StaticSource":
        // From here down the source's own data replaces that of the source around it, even when it
        // is undefined; tables inside then print nothing.
        return readAll(tag.children, dataOf(tag));
      case "Metric":
      case "Progress":
      case "Gauge":
        return figure(label, shown());
      case "Alert": {
        // An unresolved value reaches the condition as undefined. When the condition doesn't hold,
        // the children are dropped along with the title.
        if (!holds(attributes.when, found.resolved ? found.value : undefined)) return [];
        const title = [attributes.title, value && shown()].filter(Boolean).join("\u00a0: ");
        return [...paragraphs(title), ...readAll(tag.children, data)];
      }
      case "Table":
        return data ? [dataTable(attributes, data)] : [];
      case "PivotTable":
        return data ? [pivotTable(attributes, data)] : [];
      case "Timeline": {
        const { date = "", title, status } = attributes;
        // A timeline is printed as a table by writing the column spec for it: date "echeance" and
        // title "nom" give "echeance:Date:date,nom". Absent attributes leave no empty column.
        const columns = [`${date}:Date:date`, title, value, status].filter(Boolean).join(",");
        return data ? [dataTable({ columns }, data)] : [];
      }
      case "BarChart":
      case "WaterfallChart":
      case "LineChart":
      case "PieChart":
        return [...paragraphs(attributes.title ?? ""), ...chartTable(attributes, data)];
      case "FormTable":
        return data ? [formSection(attributes, data)] : [];
      default:
        return readAll(tag.children, data);
    }
  }
  return readAll;
}

function textTable(
  { children, align }: Extract<MdxNode, { type: "table" }>,
  words: (node: MdxNode) => string,
): PdfSection {
  // The first row gives the heads and sets the width: shorter rows are filled with "", and cells
  // beyond the last head are dropped.
  const [head = [], ...rows] = children.map((row) => row.children.map(words));
  return {
    type: "table",
    columns: head.map((label, index) => ({
      key: String(index),
      label,
      align: align?.[index] === "right" ? "R" : "L",
      // Its author's words: a year is no 2 025.
      kind: "text",
    })),
    rows: rows.map((row) => head.map((_, index) => row[index] ?? "")),
  };
}

function pivotTable(
  { rows = "", columns = "", values = "", agg, format }: Readonly<Record<string, string>>,
  data: MdxReportData,
): PdfSection {
  const pivot = pivotOf({ rows, columns, values, agg }, data.columns, data.rows);
  // Cells go by position, so "Total" must come last here just as row.total does below. With two
  // pivot columns the keys are "rows", "0", "1" and "2", the last being the total.
  const heads = [...pivot.columns.map(keyText), "Total"];
  return {
    type: "table",
    columns: [
      { key: "rows", label: headText(rows), align: "L" },
      ...heads.map((label, index) => ({ key: String(index), label, align: "R" }) as const),
    ],
    rows: pivot.rows.map((row) => [
      keyText(row.key),
      ...[...row.values, row.total].map((value) => formatMetricValue(value, format)),
    ]),
  };
}

/** On paper the figures of a chart say more than its picture. */
function chartTable(attributes: ChartAttributes, source: Data): PdfSection[] {
  // Turns the series on their side: one row per label, one column per series, and "" where a
  // series has no figure for a label.
  const { labels, series } = chartFigures(attributes, source);
  if (labels.length === 0) return [];
  const columns = series.map(
    ({ label }, index) => ({ key: String(index), label, align: "R" }) as const,
  );
  return [
    {
      type: "table",
      columns: [{ key: "label", label: "", align: "L" }, ...columns],
      rows: labels.map((label, row) => [
        label,
        ...series.map(({ data }) => String(data[row] ?? "")),
      ]),
    },
  ];
}

/** All rows in the source's order; the tool writes amounts and days as readers know them. */
function dataTable(
  { columns, footer, badges = "" }: Readonly<Record<string, string>>,
  data: MdxReportData,
): PdfSection {
  // A column without a value in any row is left out. Without rows all columns stay, so that the
  // table keeps its heads.
  const says = ({ key }: { readonly key: string }) => {
    const place = data.columns.indexOf(key);
    return data.rows.length === 0 || data.rows.some((row) => hasCellValue(row[place]));
  };
  const shown = shownColumns(columns, data.columns).filter(says);
  const labels = parseMdxBadgeSpec(badges);
  const shares = shown.flatMap(({ key, type }) => (type === "percent" ? [key] : []));
  // The tool can't add up what it gets as text.
  const totals = [...parseTotals(footer)].filter(([key]) => !shares.includes(key));
  const cellIn = (row: readonly CellValue[], key: string) => row[data.columns.indexOf(key)];
  // Only totals with a holder are added up here, over the rows that countedOnce keeps. The others
  // are passed on by key alone.
  const sums = totals
    .filter(([, holder]) => holder)
    .map(([key, holder]) => {
      const rows = countedOnce(data.rows, holder, cellIn);
      return [key, sumOf(rows.map((row) => cellIn(row, key)))];
    });
  const places = shown.map(({ key }) => data.columns.indexOf(key));
  // The index counts within the shown columns, not the source's; places maps one to the other. A
  // badge without a label keeps its raw text, and an empty cell stays empty.
  const written = (cell: unknown, index: number): string => {
    const { key = "", type } = shown[index] ?? {};
    const text = String(cell ?? "");
    if (type === "badge") return labels.get(key)?.get(text)?.label ?? text;
    // It knows neither shares nor months.
    return text && (type === "percent" || type === "date") ? formatTableValue(cell, type) : text;
  };
  return {
    type: "table",
    columns: shown.map(({ key, label, type }) => {
      const kind = printedKind(type, data.kinds?.[key]);
      // The side follows the type that the view declares, never the kind from the books. An
      // unknown kind is left out of the object altogether.
      return { key, label, align: type && numeric.has(type) ? "R" : "L", ...(kind && { kind }) };
    }),
    rows: data.rows.map((row) => places.map((place, index) => written(row[place], index))),
    ...(totals.length > 0 && {
      footer: {
        type: "sum",
        columns: totals.map(([key]) => key),
        ...(sums.length > 0 && { sums: Object.fromEntries(sums) }),
      },
    }),
  };
}

type PrintedKind = Exclude<ColumnKind, "date">;

/**
 * Read in two ways: having an entry puts a column on the right, and the entry itself gives its
 * kind. That is how a percentage stands on the right though it is sent as text.
 */
const numeric: ReadonlyMap<string, PrintedKind> = new Map([
  ["euro", "amount"],
  ["currency", "amount"],
  ["number", "number"],
  ["integer", "number"],
  ["days", "number"],
  ["km", "number"],
  ["percent", "text"],
]);

/** What the view says of a column counts, then how the books keep it. */
function printedKind(type = "", kind?: ColumnKind): PrintedKind | undefined {
  // "euro" gives "amount" whatever the books say, and "badge" gives "text" even over an amount.
  // Without a type, a date of the books becomes "text" and other kinds pass as they are.
  const isText = ["text", "id", "badge", "date"].includes(type) || kind === "date";
  return numeric.get(type) ?? (isText ? "text" : kind);
}
