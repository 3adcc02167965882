import { createMemo, type JSX, Show } from "solid-js";
import { createTask } from "../../../forms/task";
import { usePlatform } from "../../../foundation/platform/context";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../../kit/icons/outline-icon";
import type { OutlineIconName } from "../../../kit/icons/outline-icons";
import { createMeasuredWidth } from "../../../kit/measured-width";
import type { Tone } from "../../../kit/tone";
import { cellContent } from "../../../tables/data-table/cell";
import type { DataTableColumn } from "../../../tables/data-table/columns";
import { TolvoDataTable } from "../../../tables/data-table/data-table";
import { TableToolbar } from "../../../tables/local-table/toolbar";
import { cellOf, hasCellValue, type TableRow } from "../../../tables/row";
import { type MdxCrudContext, useCrud, useSource } from "../../sources/contexts";
import { toneStyle } from "../../sources/figures";
import { SourceContent } from "../../sources/source-content";
import { keptAmount } from "./columns";
import { csvName, tableCsv } from "./csv";
import { linkOf, openLink } from "./link";
import { parseTableRules, toneOfRow } from "./row-rules";
import {
  createTableDesk,
  type TableAttributes,
  type TableDesk,
  type TablePlace,
} from "./table-desk";
import { formatTableValue } from "./values";
import "./table.css";

interface MdxTableProps extends TableAttributes, TablePlace {
  /** Of the view, for the name of an export. */
  readonly title?: string | undefined;
  /** Opens a tab of the side panel by its id. */
  readonly openTab?: ((tab: string) => void) | undefined;
}

/** The rows of a source as a table that one searches, sorts, filters, opens and takes along. */
export function MdxTable(props: MdxTableProps) {
  const source = useSource();
  const crud = useCrud();
  const desk = createTableDesk(props, source, props);
  const rules = parseTableRules(props.rules);

  const keptKey = createMemo(() => keptAmount(desk.columns(), desk.typeOf));
  // A group is several records: each is changed in its own line.
  const hasPencils = createMemo(() => !desk.isGrouped && desk.rows().some(isEditable));
  const pencils = () => (crud && hasPencils() ? [pencilColumn(crud)] : []);
  const { width, ref } = createMeasuredWidth();
  const hasSentences = createMemo(() => {
    if (!props.about) return false;
    const texts = desk.columns().filter(({ key, grow }) => grow && key !== props.about);
    const isSentence = (cell: unknown) => String(cell ?? "").length > LONGEST_NAME;
    return desk.rows().some((row) => texts.some(({ key }) => isSentence(cellOf(row, key))));
  });
  /** Whose a row is stands below its first column where his own may be out of sight. */
  const owner = createMemo(() => {
    const place = desk.columns().findIndex(({ key }) => key === props.about);
    const before = Math.max(ROOM_FOR_OWNER, ROOM_FOR_COLUMN * (place + 1));
    const needed = before + (hasSentences() ? ROOM_FOR_SENTENCES : 0);
    return width() > 0 && width() < needed ? props.about : undefined;
  });
  const columns = createMemo(() => [
    ...desk
      .columns()
      .filter(({ key }) => key !== owner() || desk.state.columnFilters[key])
      .map((column) => (column.key === desk.treeColumn ? indented(column, desk) : column))
      .map((column) => (column.key === keptKey() ? { ...column, kept: true } : column))
      .map((column, index) => {
        const about = index === 0 && owner();
        return about ? withOwner(column, about) : column;
      }),
    ...pencils(),
  ]);
  const hasLinks = () => Boolean(props.link && props.openTab);
  function follow(row: TableRow) {
    const link = linkOf(props.link ?? "", row);
    if (link && props.openTab) openLink(link, props.openTab);
  }
  const expansion = () => {
    const groups = desk.expansion();
    if (!groups || !(crud || hasLinks())) return groups;
    const renderChildAction = (row: TableRow) => (
      <>
        <Show when={hasLinks()}>
          <PieceButton row={row} />
        </Show>
        <Show when={crud}>{(records) => <Pencil crud={records()} row={row} />}</Show>
      </>
    );
    return { ...groups, renderChildAction };
  };
  const PieceButton = (button: { readonly row: TableRow }) => (
    <Show when={linkOf(props.link ?? "", button.row)}>
      <ToolButton icon="paperclip" title="Ouvrir la pièce" onClick={() => follow(button.row)} />
    </Show>
  );

  function totalOf(column: DataTableColumn, index: number): JSX.Element {
    if (!desk.summed.has(column.key)) return index === 0 ? "Total" : undefined;
    const sum = desk.sumOf(column.key);
    const tone: Tone | undefined = sum > 0 ? "success" : sum < 0 ? "critical" : undefined;
    return <span style={toneStyle(tone)}>{formatTableValue(sum, desk.typeOf(column.key))}</span>;
  }

  return (
    <div
      ref={ref}
      class="mdx-table"
      data-long={desk.shownRows().length > LONG || undefined}
      data-about={owner()}
      data-pencils={pencils().length > 0 || undefined}
    >
      <SourceContent source={source}>
        <Show when={props.search !== "false" && (crud || desk.rows().length > 0)}>
          <TableToolbar
            search={desk.state.searchQuery}
            onSearch={desk.search}
            count={`${desk.count()} ligne${desk.count() === 1 ? "" : "s"}`}
            isNarrowed={desk.isNarrowed()}
            onReset={desk.reset}
          >
            <Show when={desk.isGrouped}>
              <ToolButton
                icon="list-chevrons-up-down"
                title="Tout déplier"
                onClick={desk.openAll}
              />
              <ToolButton
                icon="list-chevrons-down-up"
                title="Tout replier"
                onClick={desk.closeAll}
              />
            </Show>
            <ExportButton desk={desk} title={props.title} />
            <Show when={crud}>
              {(records) => (
                <TolvoButton variant="primary" size="small" onClick={() => records().openCreate()}>
                  <OutlineIcon name="plus" size={14} />
                  <span class="sr-only">Ajouter&nbsp;: </span>
                  {records().config.label}
                </TolvoButton>
              )}
            </Show>
          </TableToolbar>
        </Show>
        <TolvoDataTable
          columns={columns()}
          rows={desk.shownRows()}
          allRows={desk.rows()}
          lineOf={desk.lineOf}
          emptyMessage="Aucune donnée"
          sort={desk.state.sortCol}
          order={desk.state.sortOrder}
          onSort={desk.sort}
          columnFilters={desk.state.columnFilters}
          onColumnFilter={desk.filter}
          page={desk.page()}
          totalPages={desk.totalPages()}
          onPageChange={desk.setPage}
          onRowClick={hasLinks() ? follow : undefined}
          rowClass={(row) => {
            const tone = toneOfRow(row, rules);
            return tone && `mdx-table-row-${tone}`;
          }}
          expansion={expansion()}
          totalOf={desk.summed.size > 0 && desk.filtered().length > 0 ? totalOf : undefined}
        />
      </SourceContent>
    </div>
  );
}

/** Longer tables scroll inside themselves, so that only what is in view is drawn. */
const LONG = 200;

/** What number, dates, name, amount and a row's pencil take side by side. */
const ROOM_FOR_OWNER = 520;
/** A name behind many columns needs that of each. */
const ROOM_FOR_COLUMN = 115;

/** For three lines of them beside a name: "Aucune transaction bancaire ne correspond à cette pièce." */
const ROOM_FOR_SENTENCES = 400;
const LONGEST_NAME = 60;

interface ToolButtonProps {
  readonly icon: OutlineIconName;
  readonly title: string;
  readonly onClick: () => void;
}

const ToolButton = (props: ToolButtonProps) => (
  <TolvoIconButton
    icon={props.icon}
    title={props.title}
    aria-label={props.title}
    onClick={(event) => {
      event.stopPropagation();
      props.onClick();
    }}
  />
);

function ExportButton(props: { readonly desk: TableDesk; readonly title: string | undefined }) {
  const platform = usePlatform();
  // The file of that name may be open in another program, which then goes on showing the former rows.
  const exporting = createTask("Export impossible");
  const save = () =>
    platform.saveTextFile(
      tableCsv(props.desk.allColumns(), props.desk.filtered()),
      csvName(props.title),
    );
  return (
    <ToolButton icon="download" title="Exporter CSV" onClick={() => void exporting.start(save)} />
  );
}

/** Codes stand further in the more of them is told; the chevrons stay in the margin. */
const indented = (column: DataTableColumn, desk: TableDesk): DataTableColumn => ({
  ...column,
  render: (row) => (
    <span style={{ "padding-left": `${12 * desk.levelOf(row)}px` }}>
      {String(cellOf(row, column.key) ?? "")}
    </span>
  ),
});

const withOwner = (column: DataTableColumn, about: string): DataTableColumn => ({
  ...column,
  render: (row) => (
    <>
      {cellContent(column, row)}
      <small class="mdx-table-about">{String(cellOf(row, about) ?? "")}</small>
    </>
  ),
});

/** Some rows follow from other work: their view says that nobody writes them by hand. */
const isEditable = (row: TableRow) =>
  hasCellValue(cellOf(row, "id")) && cellOf(row, "is_editable") !== false;

const Pencil = (props: { readonly crud: MdxCrudContext; readonly row: TableRow }) => (
  <Show when={isEditable(props.row)}>
    <ToolButton icon="pencil" title="Modifier" onClick={() => props.crud.openEdit(props.row)} />
  </Show>
);

/** The style sheet knows it too. Each pixel more may push a column out of sight. */
const PENCIL_COLUMN_WIDTH = 34;

const pencilColumn = (crud: MdxCrudContext): DataTableColumn => ({
  key: "__actions",
  label: "",
  sortable: false,
  width: PENCIL_COLUMN_WIDTH,
  kept: true,
  class: "mdx-table-pencil",
  render: (row) => <Pencil crud={crud} row={row} />,
});
