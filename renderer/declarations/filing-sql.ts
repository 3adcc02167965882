import { sql } from "../foundation/sql";

interface PreparedReturn {
  /** Less what was paid with the return that it corrects. */
  readonly payable: number;
  readonly to_check: readonly string[];
}

/** What whoever files a return needs to know. */
export const preparedReturnSql = (id: string) => sql<PreparedReturn>`SELECT
    coalesce(own.payable, 0) - coalesce(former.payable, 0) AS payable, own.to_check
  FROM fiscal_declaration own LEFT JOIN fiscal_declaration former ON former.id = own.replaces_id
  WHERE own.id = '${id}'`;
