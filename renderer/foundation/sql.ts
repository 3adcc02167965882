export { type Sql, sql } from "../../platform/accounting/records/sql";
