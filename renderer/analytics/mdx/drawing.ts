import type { Values } from "../../../platform/accounting/records/source-sql";
import {
  isElement,
  type MdxElement,
  type MdxNode,
} from "../../../platform/accounting/records/view-file";
import type { ViewHeader } from "../../../platform/accounting/records/view-header";
import type { ViewStepSnapshot } from "../../data/agent-views";
import type { Fields } from "../../foundation/values";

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

/** One drawing of a view: its sources and tables count anew with each. */
export interface ViewDrawing extends ViewWishes {
  readonly header: ViewHeader;
  /** What `{{name}}` stands for. */
  readonly values: () => Values;
  readonly numberSource: (element: MdxElement) => number;
  readonly numberTable: () => number;
}

/** The texts below a node, in their order. */
export const textOf = (node: MdxNode): string =>
  node.type === "text" ? node.value : childrenOf(node).map(textOf).join("");

const childrenOf = (node: MdxNode): readonly MdxNode[] => ("children" in node ? node.children : []);

const isSource = (node: MdxNode): boolean =>
  isElement(node) && (node.name === "Source" || node.name === "StaticSource");

export const countSources = (nodes: readonly MdxNode[]): number =>
  nodes.reduce((sum, node) => sum + Number(isSource(node)) + countSources(childrenOf(node)), 0);

/** Whether one table is all that a view holds: then it takes the height that there is. */
export function isOneTable(nodes: readonly MdxNode[]): boolean {
  const shown = nodes.filter(({ type }) => type !== "yaml" && type !== "mdxFlowExpression");
  const [only] = shown;
  if (!only || shown.length > 1 || !isElement(only)) return false;
  return isSource(only) ? isOneTable(only.children) : only.name === "Table";
}
