import { sql } from "../foundation/sql";

/** The return may be prepared anew while somebody notes it as filed. */
export const leftToPaySql = (id: string) => sql<{ readonly left_to_pay: number | null }>`
  SELECT left_to_pay(declaration) FROM fiscal_declaration declaration WHERE id = '${id}'`;
