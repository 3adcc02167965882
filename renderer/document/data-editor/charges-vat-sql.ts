/*
 * Asks the database whether VAT is charged on a given day.
 */
import { sql } from "../../foundation/sql";

export const chargesVatSql = (day: string) =>
  sql<{ readonly charges_vat: boolean }>`SELECT charges_vat('${day}')`;
