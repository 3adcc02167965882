import { createEffect, createSignal, onCleanup, type ParentProps } from "solid-js";
import type { SourceAttributes } from "../../../platform/accounting/records/source-request";
import type { ViewStepSnapshot } from "../../data/agent-views";
import { counted } from "../../foundation/plural";
import type { Fields } from "../../foundation/values";
import {
  CrudCtx,
  type MdxCrudContext,
  type MdxSourceData,
  SourceCtx,
  useOptionalReportData,
  useOptionalSourceStatus,
} from "./contexts";
import { createCrud } from "./crud";
import { createLiveSource } from "./live-source";
import { ScopeBanner } from "./scope-banner";
import type { MdxScopeInfo } from "./scope-registry";
import { SourceError } from "./source-content";
import { isMeaningfulCell, rowsOf, type SourceTable, tableOf } from "./source-table";

interface SourceProps extends SourceAttributes {
  /** The part of a tool's answer that holds the rows. */
  readonly resultPath?: string;
  /** How the records below are written, by the view's header. */
  readonly crud?: Fields;
  /** What whoever opened the view wants to see of it. */
  readonly initialFilters?: Fields;
  /** What the agent received: shown in place of the books. */
  readonly agentSnapshot?: ViewStepSnapshot;
  /** Its place among the sources of the view. */
  readonly sourceIndex?: number;
}

/** Rows of the books for the tags inside. What it is written with stays as it is. */
export function MdxSource(props: ParentProps<SourceProps>) {
  const { agentSnapshot: snapshot } = props;
  if (snapshot) {
    const scope = { kind: "agent-snapshot", label: agentSnapshotCaption(snapshot) };
    return (
      <MdxStaticSource
        data={tableOf({ ...snapshot, column_kinds: snapshot.kinds })}
        scopeInfo={scope}
        sourceIndex={props.sourceIndex}
        isSnapshot
      >
        {props.children}
      </MdxStaticSource>
    );
  }
  const source = createLiveSource(props);
  const crud = createCrud(props.crud, source);
  return (
    <SourceFrame {...source} crud={crud} sourceIndex={props.sourceIndex}>
      {props.children}
    </SourceFrame>
  );
}

interface StaticSourceProps {
  readonly data: SourceTable;
  readonly scopeInfo?: MdxScopeInfo;
  readonly sourceIndex?: number;
  /** Rows that someone received are worth showing, whatever they hold. */
  readonly isSnapshot?: boolean;
}

/** Rows that stand in the view itself. */
export function MdxStaticSource(props: ParentProps<StaticSourceProps>) {
  const [filters, setFilters] = createSignal<Readonly<Record<string, string>>>({});
  const data: MdxSourceData = {
    columns: () => props.data.columns,
    cells: () => props.data.cells,
    rows: () => rowsOf(props.data.cells),
    kinds: () => props.data.kinds,
    loading: () => false,
    error: () => undefined,
    scopeInfo: () => props.scopeInfo,
    filters,
    setFilter: (name, value) => void setFilters((now) => ({ ...now, [name]: value })),
    refresh: () => {},
  };
  return (
    <SourceFrame data={data} isSnapshot={props.isSnapshot} sourceIndex={props.sourceIndex}>
      {props.children}
    </SourceFrame>
  );
}

interface FrameProps {
  readonly data: MdxSourceData;
  readonly sourceIndex: number | undefined;
  readonly isReady?: () => boolean;
  readonly canShowAll?: () => boolean;
  readonly isSnapshot?: boolean | undefined;
  readonly crud?: MdxCrudContext | undefined;
}

function SourceFrame(props: ParentProps<FrameProps>) {
  const { data, crud } = props;
  publish(props);
  return (
    <CrudCtx.Provider value={crud}>
      <SourceCtx.Provider value={data}>
        <ScopeBanner scope={data.scopeInfo()} canShowAll={props.canShowAll?.() ?? false} />
        <SourceError source={data} />
        {props.children}
      </SourceCtx.Provider>
    </CrudCtx.Provider>
  );
}

/** Tells the view how the source is doing, and leaves its rows for a PDF. */
function publish({ data, sourceIndex: index, isReady = () => true, isSnapshot }: FrameProps) {
  const report = useOptionalReportData();
  const statuses = useOptionalSourceStatus();
  if (index === undefined) return;
  createEffect(() => {
    const [columns, cells] = [data.columns(), data.cells()];
    const told = {
      columns,
      kinds: data.kinds(),
      get rows() {
        return rowsOf(cells);
      },
    };
    report?.register(index, columns.length > 0 ? told : undefined);
  });
  createEffect(() => {
    const [loading, ready, error] = [data.loading(), isReady(), data.error()];
    const isEmpty = () => !data.cells().some(({ values }) => values.some(isMeaningfulCell));
    statuses?.setSourceStatus(index, {
      loading,
      ready,
      empty: !isSnapshot && !loading && !error && ready && isEmpty(),
      ...(error && { error }),
      arrived: () => data.arrived?.(),
    });
  });
  onCleanup(() => statuses?.removeSourceStatus(index));
}

/** "Extrait : 50 lignes sur 120" */
function agentSnapshotCaption({ rows, total, hasMore }: ViewStepSnapshot): string {
  if (!hasMore && (total ?? 0) <= rows.length) return counted(rows.length, "ligne reçue");
  return `Extrait\u00a0: ${counted(rows.length, "ligne")}${total === undefined ? "" : ` sur ${total}`}`;
}
