import { sql } from "../foundation/sql";

/** What is to be paid with a return, less what was paid with the one that it corrects. */
export const payableSql = (id: string) => sql<{ readonly payable: number }>`SELECT
    coalesce(own.payable, 0) - coalesce(former.payable, 0) AS payable
  FROM fiscal_declaration own LEFT JOIN fiscal_declaration former ON former.id = own.replaces_id
  WHERE own.id = '${id}'`;
