import { type Accessor, createContext, useContext } from "solid-js";
import type { PackedColumn } from "../../../platform/accounting/records/packed-table";
import type { SourceContext } from "../../../platform/accounting/records/source-request";
import type { ColumnKinds } from "../../../platform/accounting/records/table-page";
import type { EntityConfig } from "../../forms/entities/entity-config";
import type { Fields } from "../../foundation/values";
import type { MdxScopeInfo, SourceScopeRegistry } from "./scope-registry";

export type CellValue = string | number | boolean | null;
export type SourceRow = readonly CellValue[];
/** What stands below each column. */
export type SourceCells = readonly PackedColumn<CellValue>[];

/** What the tags inside a source draw. */
export interface MdxSourceData {
  readonly columns: Accessor<readonly string[]>;
  /** Former ones stay until the new ones are there. */
  readonly cells: Accessor<SourceCells>;
  /** The same row by row, for tags that draw a few. */
  readonly rows: Accessor<readonly SourceRow[]>;
  /** How the books keep each column; nothing for columns that don't come from them. */
  readonly kinds: Accessor<ColumnKinds>;
  /** True for every run, and before the first one has ended: then there are no columns yet. */
  readonly loading: Accessor<boolean>;
  /** Why it couldn't be read; the source says so itself, above its tags. */
  readonly error: Accessor<string | undefined>;
  readonly scopeInfo: Accessor<MdxScopeInfo | undefined>;
  readonly filters: Accessor<Readonly<Record<string, string>>>;
  setFilter(name: string, value: string): void;
  refresh(): void;
  /** Resolves when the rows are those of the books as they are now; without it they never change. */
  arrived?(): Promise<void>;
  /** What whoever opened the view wants to see of it. */
  readonly initialFilters?: Readonly<Record<string, string>>;
}

export interface MdxReportData {
  readonly columns: readonly string[];
  readonly kinds?: ColumnKinds;
  readonly rows: readonly SourceRow[];
}

export interface MdxSourceStatus {
  readonly loading: boolean;
  /** False while a filter that it needs is empty. */
  readonly ready: boolean;
  /** It has ended well, and holds nothing worth showing. */
  readonly empty: boolean;
  readonly error?: string;
  arrived(): Promise<void> | undefined;
}

/** Where sources leave what a PDF of the view needs, under their numbers. */
export interface ReportDataRegistry {
  /** Without data, a source takes back what it left. */
  register(sourceIndex: number, data: MdxReportData | undefined): void;
}

export interface SourceStatusRegistry {
  setSourceStatus(sourceIndex: number, status: MdxSourceStatus): void;
  removeSourceStatus(sourceIndex: number): void;
}

/** How the records of a source are made and changed. */
export interface MdxCrudContext {
  readonly config: EntityConfig;
  openCreate(): void;
  /** The row under the names of its columns. */
  openEdit(row: Fields): void;
  refresh(): void;
}

export const SourceCtx = createContext<MdxSourceData>();
export const ReportDataCtx = createContext<ReportDataRegistry>();
export const SourceStatusCtx = createContext<SourceStatusRegistry>();
export const SourceScopeCtx = createContext<SourceScopeRegistry>();
export const CrudCtx = createContext<MdxCrudContext>();
/** What a template tells of, where that isn't what the session works on. */
export const SourceWorkCtx = createContext<Accessor<SourceContext>>();

export const useOptionalSource = () => useContext(SourceCtx);
export const useOptionalReportData = () => useContext(ReportDataCtx);
export const useOptionalSourceStatus = () => useContext(SourceStatusCtx);
export const useOptionalSourceScope = () => useContext(SourceScopeCtx);
/** Only below a source whose view says how its records are written. */
export const useCrud = () => useContext(CrudCtx);

export function useSource(): MdxSourceData {
  const source = useOptionalSource();
  if (!source) throw new Error("MdxSource context missing");
  return source;
}
