import type { KnownPeriod } from "../../../platform/accounting/records/source-request";
import { sql } from "../../foundation/sql";

/** All periods, closed ones too: lists of periods to work on may lack these. */
export const PERIODS_SQL = sql<KnownPeriod>`SELECT id AS "periodId",
  metadata->>'label' AS label, type AS "periodType", stage,
  CASE WHEN type = 'EXERCICE' THEN id END AS "exerciseId",
  start_date::text AS "startDate", end_date::text AS "endDate",
  id = (SELECT exercise_on_show()) AS "isOnShow"
  FROM period`;
