import type { AmountToTell, Named } from "../../platform/accounting/records/declarations";
import { sql } from "../foundation/sql";

interface PreparedReturn {
  readonly left_to_pay: number | null;
  readonly to_check: readonly string[];
  readonly named: readonly Named[];
  readonly to_tell: readonly AmountToTell[];
}

/** What whoever files a return needs to know. */
export const preparedReturnSql = (id: string) => sql<PreparedReturn>`
  SELECT left_to_pay(declaration), to_check, named, to_tell FROM fiscal_declaration declaration WHERE id = '${id}'`;
