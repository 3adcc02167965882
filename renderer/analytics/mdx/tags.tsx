/*
 * Turns the tags of a view file into what the page shows, by a map from each tag's name to a
 * function that draws it. Such a function gets the element, its attributes as text, a call that
 * draws what stands inside, and the view around it. It picks the attributes that its component
 * takes and adds what only the view can tell: filters, crud, numbers, the filled title. Sources
 * draw their children inside themselves, and tags wrapped in inSource look for such a source
 * before they draw anything.
 */
import { type Component, type JSX, type ParentProps, Show, splitProps } from "solid-js";
import { fill } from "../../../platform/accounting/records/source-sql";
import type { MdxElement } from "../../../platform/accounting/records/view-file";
import type { ViewTag } from "../../../platform/accounting/records/view-tags";
import { Alert } from "../../forms/alert";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { MdxBarChart, MdxLineChart, MdxPieChart, MdxWaterfallChart } from "../charts/charts";
import { MdxPivotTable } from "../charts/pivot-table";
import { MdxProgress } from "../charts/progress";
import { MdxTimeline } from "../charts/timeline";
import { MdxFormTable } from "../official-forms/form-table";
import { useCrud, useOptionalSource } from "../sources/contexts";
import { MdxSource, MdxStaticSource } from "../sources/source";
import { tableOf } from "../sources/source-table";
import { MdxAlert } from "./alert";
import type { ViewDrawing } from "./drawing";
import { MdxFilter } from "./filter";
import { MdxMetric } from "./metric";
import { MdxTable } from "./table/table";

interface TagUse {
  readonly element: MdxElement;
  /**
   * As text, numbers and flags too: a component that wants 3 or false has to read it out of "3" or
   * "false".
   */
  readonly attributes: Readonly<Record<string, string>>;
  /** Draws what stands inside. */
  readonly inner: () => JSX.Element;
  /**
   * Shared by all tags of the view: header, placeholder values and the counters that number
   * sources and tables.
   */
  readonly view: ViewDrawing;
}

type DrawTag = (use: TagUse) => JSX.Element;

/**
 * All optional, since a file may leave out any attribute; each component has to cope with
 * undefined.
 */
type Texts<Name extends string> = { readonly [Each in Name]?: string };

/**
 * A tag is its component with these attributes: nothing else that somebody wrote in a file reaches the
 * page.
 */
const component =
  <Name extends string>(Drawn: Component<ParentProps<Texts<Name>>>, ...names: Name[]): DrawTag =>
  ({ attributes, inner }) => {
    // The cast only tells the compiler; splitProps does the picking. For Progress, value="3" and
    // onclick="x" leave given with value alone, and the second part, which holds onclick, is
    // dropped.
    const [given] = splitProps(attributes as Texts<Name>, names);
    return <Drawn {...given}>{inner()}</Drawn>;
  };

/** Without rows there is nothing to draw: a misplaced tag stays out of sight. */
const inSource =
  (draw: DrawTag): DrawTag =>
  (use) => <Show when={useOptionalSource()}>{draw(use)}</Show>;

/**
 * For tags that are known but draw nothing. What stands inside them is not drawn either, as inner
 * is not called.
 */
const nothing: DrawTag = () => null;

const drawSource: DrawTag = ({ element, attributes, inner, view }) => {
  const [given] = splitProps(attributes as Texts<(typeof sourceAttributes)[number]>, [
    ...sourceAttributes,
  ]);
  // What comes from the view is set after the spread and is not among the picked attributes, so a
  // file cannot set its own crud or filters. The children are a getter in Solid: inner runs once
  // MdxSource reads them, not before it is created.
  return (
    <MdxSource
      {...given}
      crud={view.header.crud}
      initialFilters={view.initialFilters}
      agentSnapshot={view.agentSnapshot}
      sourceIndex={view.numberSource(element)}
    >
      {inner()}
    </MdxSource>
  );
};
/**
 * May stand below its user, because drawSource reads it only when a tag is drawn, after the module
 * has loaded.
 */
const sourceAttributes = [
  "sql",
  "view",
  "tool",
  "action",
  "params",
  "resultPath",
  "required",
  "exercice",
  "scope",
] as const;

const drawStaticSource: DrawTag = ({ element, attributes: { id = "" }, inner, view }) => {
  // Asked for before the block is looked up, so a source whose data is missing is numbered as
  // well.
  const number = view.numberSource(element);
  // The first block of that id wins; a later one with the same id is not reached.
  const block = view.header.data.find((one) => one.id === id);
  // The alert takes the place of the whole source: its children are not drawn, as they would have
  // no rows to read.
  if (!block) {
    return (
      <Alert icon="triangle-alert" tone="critical" title="Données introuvables">{`"${id}"`}</Alert>
    );
  }
  return (
    <MdxStaticSource data={tableOf(block)} scopeInfo={view.header.scope} sourceIndex={number}>
      {inner()}
    </MdxStaticSource>
  );
};

const drawTable: DrawTag = ({ attributes, view }) => {
  const [given] = splitProps(attributes as Texts<(typeof tableAttributes)[number]>, [
    ...tableAttributes,
  ]);
  const { viewKey, openTab } = view;
  // No inner here: text between the tags of a table is not drawn. The title is filled when it is
  // read, and the export reads it at the click, so the file's name follows the values of that
  // moment.
  return (
    <MdxTable
      {...given}
      tableIndex={view.numberTable()}
      viewKey={viewKey}
      openTab={openTab}
      title={fill(view.header.title, view.values())}
    />
  );
};
/**
 * Title, viewKey, tableIndex and openTab are missing on purpose of the picking: they come from the
 * view, and a title written on the tag is dropped. MdxTable compares search with the text "false",
 * so search="0" does not hide the toolbar.
 */
const tableAttributes = [
  "columns",
  "about",
  "sort",
  "footer",
  "pageSize",
  "search",
  "link",
  "badges",
  "rules",
  "groupBy",
  "groupAgg",
  "childColumns",
  "childLayout",
] as const;

const Row = (props: ParentProps) => <div data-slot="mdx-row">{props.children}</div>;
const Col = (props: ParentProps<{ readonly size?: string }>) => (
  <div data-slot="mdx-col" data-size={props.size}>
    {props.children}
  </div>
);
const Center = (props: ParentProps) => <div data-slot="mdx-center">{props.children}</div>;
const PageBreak = () => <hr data-slot="mdx-page-break" />;

/**
 * Shows nothing where no crud is given, and so needs no inSource around it. An empty label falls
 * back to "Créer" too, because of the ||.
 */
function CreateButton(props: { readonly label?: string }) {
  const crud = useCrud();
  return (
    <Show when={crud}>
      {(records) => (
        <TolvoButton variant="primary" icon="plus-small" onClick={() => records().openCreate()}>
          {props.label || "Créer"}
        </TolvoButton>
      )}
    </Show>
  );
}

/**
 * What the four chart tags have in common. They are not wrapped in inSource, so they are drawn
 * outside a source as well.
 */
const chart = ["title", "labels", "datasets", "x", "y", "label"] as const;
const progress = inSource(component(MdxProgress, "value", "max", "label", "format"));

/**
 * A name added to ViewTag without an entry here does not compile. The entries are built while the
 * module loads, so constants they use, such as Row or chart, have to stand above.
 */
const drawn: Readonly<Record<ViewTag, DrawTag>> = {
  Source: drawSource,
  StaticSource: drawStaticSource,
  Filter: inSource(
    component(MdxFilter, "type", "name", "label", "options", "default", "sql", "placeholder"),
  ),
  Metric: component(
    MdxMetric,
    "value",
    "label",
    "format",
    "color",
    "row",
    "col",
    "icon",
    "compareValue",
    "compareLabel",
    "deltaFormat",
  ),
  Alert: component(MdxAlert, "level", "title", "value", "format", "when"),
  Table: inSource(drawTable),
  PivotTable: inSource(component(MdxPivotTable, "rows", "columns", "values", "agg", "format")),
  BarChart: component(MdxBarChart, ...chart, "colors", "stacked"),
  WaterfallChart: component(MdxWaterfallChart, ...chart),
  LineChart: component(MdxLineChart, ...chart, "fill"),
  PieChart: component(MdxPieChart, ...chart),
  Progress: progress,
  Gauge: progress,
  Timeline: inSource(component(MdxTimeline, "date", "title", "value", "status", "format")),
  FormTable: inSource(
    component(MdxFormTable, "search", "intent", "showCases", "hideEmpty", "includeComparison"),
  ),
  Row: component(Row),
  Col: component(Col, "size"),
  Center: component(Center),
  PageBreak: component(PageBreak),
  CreateButton: component(CreateButton, "label"),
  OdButton: nothing,
  Info: nothing,
};

/** What each tag of a view becomes. A Map, since files may name anything. */
export const tags: ReadonlyMap<string, DrawTag> = new Map(Object.entries(drawn));
