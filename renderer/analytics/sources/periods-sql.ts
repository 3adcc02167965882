import type { KnownPeriod } from "../../../platform/accounting/records/source-request";
import { sql } from "../../foundation/sql";

export const EXERCISES_SQL = sql<KnownPeriod>`SELECT id AS "periodId",
  metadata->>'label' AS label, type AS "periodType", id AS "exerciseId", stage,
  start_date::text AS "startDate", end_date::text AS "endDate"
  FROM period WHERE type = 'EXERCICE'`;
