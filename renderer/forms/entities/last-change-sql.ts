import { lastChangeSql } from "../../../platform/accounting/records/changes";
import { sql } from "../../foundation/sql";

export const LAST_CHANGE_SQL = sql<{ readonly id: number }>`${lastChangeSql}`;
