/*
 * Turns a source element of a view file into a block of columns, column kinds and rows. `workOn`
 * first loads the period and its exercise; `readSource` hands them with the starting filter values
 * to `sourceRequest` and follows the kind that comes back. Queries and saved views both end in
 * `blockOf`, a waiting source gives undefined, and the other kinds are thrown as refusals.
 */
import type { Reader } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import type { Call } from "../core/tool";
import { findPeriod, resolveScope } from "../periods/scope";
import { type KnownPeriod, type SourceContext, sourceRequest } from "../records/source-request";
import { filtersIn } from "../records/source-sql";
import type { ColumnKinds } from "../records/table-page";
import { attributesOf, isElement, type MdxElement, type MdxNode } from "../records/view-file";
import type { DataBlock } from "../records/view-header";
import { savedViews } from "./index";
import { inOrder } from "./saved-view";

/** What the sources of a view file look at, as the pages know it when they show the file. */
export interface SourceWork {
  readonly context: SourceContext & KnownPeriod;
  readonly periods: readonly KnownPeriod[];
}

export async function workOn(tx: Reader, periodId: string): Promise<SourceWork> {
  const { end_date } = await findPeriod(tx, periodId);
  // For a month this gives two rows, the month and the exercise that holds its last day; for an
  // exercise asked for itself, one. If no exercise holds that day, the left join still keeps the
  // asked period, with a null `exerciseId`.
  const periods = await tx.all<KnownPeriod>(
    `SELECT period.id AS "periodId", period.metadata->>'label' AS label, period.stage,
       period.type AS "periodType", period.start_date AS "startDate", period.end_date AS "endDate",
       exercise.id AS "exerciseId"
     FROM period LEFT JOIN period exercise
       ON exercise.type = 'EXERCICE' AND $2 BETWEEN exercise.start_date AND exercise.end_date
     WHERE period.id IN ($1, exercise.id)`,
    [periodId, end_date],
  );
  const asked = periods.find((period) => period.periodId === periodId);
  return { context: { kind: "period", periodId, ...asked }, periods };
}

/** The filters of a source with the values that its page would begin with. */
function filtersOf(source: MdxElement): Record<string, string> {
  // Every filter that the SQL names starts out empty. These pairs stand first because
  // `Object.fromEntries` lets a later pair win, so a default found among the children replaces the
  // empty value.
  const names = filtersIn(attributesOf(source).sql ?? "").map((name) => [name, ""]);
  const visit = (nodes: readonly MdxNode[]): string[][] =>
    nodes.flatMap((node) => {
      if (!isElement(node)) return "children" in node ? visit(node.children) : [];
      // A nested source has filters of its own, which mustn't leak into this one.
      if (node.name === "Source") return [];
      const { name, default: value } = attributesOf(node);
      // A filter without a default adds no pair; its name keeps the empty value if the SQL uses
      // it.
      return node.name === "Filter" && name && value ? [[name, value]] : visit(node.children);
    });
  return Object.fromEntries([...names, ...visit(source.children)]);
}

/** What a source shows; nothing for one that waits for its reader. */
export async function readSource(
  call: Call,
  source: MdxElement,
  work: SourceWork,
  limit?: number,
): Promise<Omit<DataBlock, "id"> | undefined> {
  const filters = filtersOf(source);
  const request = sourceRequest(attributesOf(source), { ...work, filters });
  switch (request.kind) {
    case "waiting":
      return undefined;
    case "refused":
      throw new Refusal(request.reason);
    case "tool":
      // Calls of tools are turned down here, so a report is filled from queries and saved views
      // alone.
      throw new Refusal("Un rapport ne peut garder que des requêtes et des vues enregistrées.");
    case "query":
      return blockOf(await call.company.queries.select(request.sql, { limit }));
    case "view": {
      const { name, params } = request;
      const saved = savedViews.find((one) => one.name === name);
      if (!saved) throw notFound(`La vue «\u00a0${name}\u00a0» n’existe pas.`);
      const { period_id, period_mode } = params;
      // The scope is resolved and the rows are read with the same `tx`, inside one read. `prepare`
      // parses the parameters before the statement is built, so bad ones throw before the view's
      // SQL runs.
      return call.company.database.read(async (tx) => {
        const scope = await resolveScope(tx, { period_id, period_mode }, call);
        const statement = saved.prepare(params)(scope);
        return blockOf(await tx.select(inOrder(statement), statement.values));
      });
    }
  }
}

/**
 * The shape that `queries.select` and `tx.select` have in common, which lets one function serve
 * both.
 */
interface Rows {
  readonly columns: readonly string[];
  readonly column_kinds: ColumnKinds;
  readonly rows: readonly Readonly<Record<string, unknown>>[];
}

/**
 * Cells follow the order of `columns`, since a row becomes a plain array and loses its names. A
 * column missing from a row gives null, so each row keeps its full width.
 */
const blockOf = ({ columns, column_kinds, rows }: Rows): Omit<DataBlock, "id"> => ({
  columns,
  column_kinds,
  rows: rows.map((row) => columns.map((name) => cell(row[name]))),
});

/** Records and lists stand as their JSON text, as the pages read them. */
const cell = (value: unknown) =>
  typeof value === "object" && value !== null ? JSON.stringify(value) : (value ?? null);
