/*
 * Builds the SQL that lists the files of pieces, once by document date and once by the date under
 * which the navigator files them. Both queries share their joins and descriptive columns, keep
 * only paths inside a "pieces" folder, and narrow to a period through during. The navigator's date
 * is computed, so its query wraps the rows in a WITH, where the condition can use that date by
 * name.
 */
import { isDay } from "../../../platform/accounting/records/days";
import type { Nature } from "../../../platform/accounting/records/labels";
import { type Sql, sql } from "../../foundation/sql";
import type { WorkContext } from "../work-context/work-context";

/** The slash of either system, so that folders compare. */
const slashed = (column: string) => String.raw`replace(${column}, E'\\', '/')`;

/**
 * Needs forward slashes, so it is given what slashed returns. "C:/b/pieces/a.pdf" matches,
 * "/books/mespieces/a.pdf" doesn't. The brackets keep the OR together when a period is put before
 * it with AND.
 */
const inPiecesFolder = (path: string) => `(${path} LIKE 'pieces/%' OR ${path} LIKE '%/pieces/%')`;

const TOLVO_PIECES_STORAGE_URL_EXPR = slashed("sf.storage_url");
const TOLVO_PIECES_STORAGE_PREDICATE = inPiecesFolder(TOLVO_PIECES_STORAGE_URL_EXPR);
/** What people know a piece by, beside its file's name. */
const KNOWN_BY = `tp.name AS third_party, d.label, d.amount,
  COALESCE(sf.extract_json->>'numero_facture', sf.extract_json->>'numero_ticket') AS number`;
/**
 * A file without a document isn't listed, and one with several comes once for each. A piece
 * without a third party stays.
 */
const TOLVO_PIECES_FROM = `FROM source_file sf JOIN document d ON d.source_file_id = sf.id
  LEFT JOIN third_party tp ON tp.id = d.third_party_id`;
const TOLVO_PIECES_SELECT = `SELECT sf.storage_url, sf.filename, d.nature, d.doc_date::text AS day, ${KNOWN_BY} ${TOLVO_PIECES_FROM}`;

/** A bank statement belongs to the month of its last movement. */
const TOLVO_PIECES_NAVIGATOR_DATE_EXPR = `COALESCE(
  CASE WHEN d.nature = 'RELEVE_BANCAIRE' THEN (
    SELECT MAX((op->>'date_operation')::date)
    FROM jsonb_array_elements(
      CASE
        WHEN jsonb_typeof(sf.extract_json->'operations') = 'array' THEN sf.extract_json->'operations'
        ELSE '[]'::jsonb
      END
    ) AS op
    WHERE upper(COALESCE(op->>'type', '')) = 'MOUVEMENT'
      AND COALESCE(op->>'date_operation', '') ~ '^[0-9]{4}-[0-9]{2}-[0-9]{2}$'
  ) END,
  d.doc_date
)`;
/**
 * A statement with movements on 2024-03-02 and 2024-03-28 and a document date of 2024-04-03 gets
 * 2024-03-28. Without a dated movement MAX gives null, and the document date counts.
 */
const TOLVO_PIECES_NAVIGATOR_BASE = `SELECT sf.storage_url, sf.filename, d.nature, ${TOLVO_PIECES_NAVIGATOR_DATE_EXPR} AS navigator_date, ${KNOWN_BY} ${TOLVO_PIECES_FROM}`;
/**
 * Without "sf.", since outside the WITH only its own columns can be named.
 */
const TOLVO_PIECES_NAVIGATOR_STORAGE_EXPR = slashed("storage_url");
const TOLVO_PIECES_NAVIGATOR_STORAGE_PREDICATE = inPiecesFolder(
  TOLVO_PIECES_NAVIGATOR_STORAGE_EXPR,
);

/** Keeps what is dated in the period; a context without days keeps all. */
function during(context: WorkContext, column: string): string | undefined {
  if (context.kind !== "period") return undefined;
  const { startDate, endDate } = context;
  // No other text may reach the SQL.
  if (!startDate || !endDate || !isDay(startDate) || !isDay(endDate)) return undefined;
  // Both days are included. A piece without a date matches no period, so it shows only when
  // nothing narrows the list.
  return `${column} BETWEEN '${startDate}' AND '${endDate}'`;
}

/**
 * The names are those of the SELECT lists above: a column renamed there must be renamed here too.
 */
interface StoredFile {
  readonly storage_url: string | null;
  readonly filename: string;
  readonly nature: Nature;
  readonly third_party: string | null;
  readonly label: string | null;
  readonly amount: number | null;
  readonly number: string | null;
}

interface DatedFile extends StoredFile {
  readonly day: string | null;
}

interface NavigatorFile extends StoredFile {
  /** The day by which the piece is filed. */
  readonly navigator_date: string | null;
}

/** The latest first: they are what one looks for most. */
export function buildTolvoPiecesQuery(context: WorkContext): Sql<DatedFile> {
  const period = during(context, "d.doc_date");
  const condition = `${period ? `${period} AND ` : ""}${TOLVO_PIECES_STORAGE_PREDICATE}`;
  // PostgreSQL puts nulls first when sorting downwards, hence NULLS LAST. The path settles the
  // order within a day.
  return sql`${TOLVO_PIECES_SELECT} WHERE ${condition} ORDER BY d.doc_date DESC NULLS LAST, sf.storage_url`;
}

export function buildTolvoPiecesNavigatorQuery(context: WorkContext): Sql<NavigatorFile> {
  const pieces = `WITH tolvo_pieces AS (${TOLVO_PIECES_NAVIGATOR_BASE}) SELECT storage_url, filename, nature, navigator_date::text AS navigator_date, third_party, label, amount, number FROM tolvo_pieces`;
  const period = during(context, "navigator_date");
  return period
    ? sql`${pieces} WHERE ${period} AND ${TOLVO_PIECES_NAVIGATOR_STORAGE_PREDICATE} ORDER BY navigator_date NULLS LAST, storage_url`
    : sql`${pieces} WHERE ${TOLVO_PIECES_NAVIGATOR_STORAGE_PREDICATE} ORDER BY storage_url`;
}
