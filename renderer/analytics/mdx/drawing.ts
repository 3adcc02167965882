import { createSignal } from "solid-js";
import { fill, type Values } from "../../../platform/accounting/records/source-sql";
import {
  isElement,
  type MdxDocument,
  type MdxElement,
  type MdxNode,
} from "../../../platform/accounting/records/view-file";
import type { ViewHeader } from "../../../platform/accounting/records/view-header";
import type { ViewStepSnapshot } from "../../data/agent-views";
import type { Fields } from "../../foundation/values";
import type {
  MdxReportData,
  MdxSourceStatus,
  ReportDataRegistry,
  SourceStatusRegistry,
} from "../sources/contexts";
import { createMdxSourceScopeRegistry } from "../sources/scope-registry";

/** What whoever shows a view wants of it. */
export interface ViewWishes {
  readonly initialFilters?: Fields | undefined;
  /** Opens a tab of the side panel by its id. */
  readonly openTab?: ((tab: string) => void) | undefined;
  /** Under which its tables remember how they were left. */
  readonly viewKey?: string | undefined;
  /** Rows that the agent received, shown in place of the books. */
  readonly agentSnapshot?: ViewStepSnapshot | undefined;
}

/** What tags know of the view around them. */
export interface ViewDrawing extends ViewWishes {
  readonly header: ViewHeader;
  /** What `{{name}}` stands for. */
  readonly values: () => Values;
  readonly numberSource: (element: MdxElement) => number;
  readonly numberTable: () => number;
}

/** One drawing of a view, with what its sources tell of themselves. */
export function createDrawing(
  { ast, frontmatter: header }: MdxDocument,
  wishes: ViewWishes & Pick<ViewDrawing, "values">,
) {
  const numbers = new Map<MdxElement, number>();
  const rows = new Map<number, MdxReportData>();
  const [statuses, setStatuses] = createSignal<ReadonlyMap<number, MdxSourceStatus>>(new Map());
  const change = (index: number, status?: MdxSourceStatus) =>
    setStatuses((before) => {
      const after = new Map(before);
      if (status) after.set(index, status);
      else after.delete(index);
      return after;
    });
  let tables = 0;
  const view: ViewDrawing = {
    ...wishes,
    header,
    numberSource(element) {
      const number = numbers.size;
      numbers.set(element, number);
      return number;
    },
    numberTable: () => tables++,
  };
  const registries = {
    reportData: {
      register: (index, data) => void (data ? rows.set(index, data) : rows.delete(index)),
    } satisfies ReportDataRegistry,
    statuses: {
      setSourceStatus: change,
      removeSourceStatus: change,
    } satisfies SourceStatusRegistry,
    scopes: createMdxSourceScopeRegistry(),
  };
  const expected = countOf(ast.children, isSource);
  // Whoever filters or writes the records has to go on seeing with what, and a month without business
  // has its report too.
  const isFixed =
    !header.crud &&
    countOf(ast.children, isNamed("Filter")) === 0 &&
    !(header.type === "report" && ast.children.some(isWritten));
  return {
    nodes: ast.children,
    view,
    registries,
    dataOf: (element: MdxElement) => rows.get(numbers.get(element) ?? -1),
    /** Until then, tables may show the rows of another period. */
    isReading: () => [...statuses().values()].some(({ loading }) => loading),
    /** Resolves when all rows are read that a change of the books has outdated. */
    arrived: () => Promise.all([...statuses().values()].map((status) => status.arrived())),
    hasFailed: () => [...statuses().values()].some(({ error }) => error !== undefined),
    /** Whether no source has anything to show. */
    isEmpty: () =>
      isFixed &&
      expected > 0 &&
      statuses().size >= expected &&
      [...statuses().values()].every(({ empty }) => empty),
  };
}

export type Drawing = ReturnType<typeof createDrawing>;

/** The texts below a node, in their order, with the values that they name. */
export function textOf(node: MdxNode, values: Values = {}): string {
  if (node.type === "text" || node.type === "inlineCode") return node.value;
  if (node.type === "break") return " ";
  if (node.type === "mdxTextExpression") return valueNamed(node.value, values);
  return childrenOf(node)
    .map((child) => textOf(child, values))
    .join("");
}

/** What the expression `{{name}}` stands for; any other says nothing. */
export function valueNamed(expression: string, values: Values): string {
  const written = `{${expression}}`;
  const text = fill(written, values);
  return text === written ? "" : text;
}

const childrenOf = (node: MdxNode): readonly MdxNode[] => ("children" in node ? node.children : []);

const isNamed =
  (...names: readonly string[]) =>
  (node: MdxNode): boolean =>
    isElement(node) && names.includes(node.name ?? "");

const isSource = isNamed("Source", "StaticSource");

/** Texts of an author, as the agent writes them into a report. */
const isWritten = (node: MdxNode) =>
  node.type === "paragraph" ? !node.children.every(isElement) : /^(list|table)$/.test(node.type);

export const countOf = (nodes: readonly MdxNode[], counts: (node: MdxNode) => boolean): number =>
  nodes.reduce((sum, node) => sum + Number(counts(node)) + countOf(childrenOf(node), counts), 0);

/** What stands above a table without taking much of its height. */
const isSmall = isNamed(
  "Source",
  "StaticSource",
  "Row",
  "Metric",
  "Alert",
  "Progress",
  "Filter",
  "Info",
  "CreateButton",
  "OdButton",
);

const lastOf = (nodes: readonly MdxNode[]): MdxNode | undefined => {
  const last = nodes.findLast(({ type }) => type !== "mdxFlowExpression");
  return last && isSource(last) ? lastOf(childrenOf(last)) : last;
};

/** Whether a view ends in a table below a few figures at most: then that takes the height that is left. */
export function endsInTable(nodes: readonly MdxNode[]): boolean {
  const last = lastOf(nodes);
  const isLarge = (node: MdxNode) => isElement(node) && node !== last && !isSmall(node);
  return last !== undefined && isNamed("Table")(last) && countOf(nodes, isLarge) === 0;
}
