import type { Day } from "../records/days";
import type { Law } from "../records/law";
import { euros } from "./remark";

/**
 * Dividends of companies whose shares it holds are exempt but for a small part. Only the owner knows for how long he
 * keeps these shares. Interest on what it lent them (7617) isn't.
 */
export const dividendAccounts = "^761(?!7)";

/** Where their exempt part is told. */
export const exemptDividendsPlace = (annualReturn: string) =>
  annualReturn === "LIASSE_RN"
    ? { cell_ref: "XA", form_code: "2058A", box: "XA" }
    : { cell_ref: "filiales", form_code: "2033B", box: "350" };

/** In SQL, of the id of an exercise: somebody has told it, be it that there is none. */
export const tellsExemptDividends = (exercise: string) => `EXISTS (
  SELECT FROM fiscal_input exempt WHERE exempt.period_id = ${exercise}
    AND (exempt.form_code, exempt.cell_ref) IN (('2033B', 'filiales'), ('2058A', 'XA')))`;

/** In whole euros, as the law is on that day. */
export const exemptDividends = (dividends: number, law: Law, day: Day) =>
  Math.round((dividends * law("subsidiary_dividends", day)) / 100);

export const exemptionText = (dividends: number, law: Law, day: Day) =>
  `Vous avez reçu ${euros(dividends)} de dividendes. Ceux de sociétés dont vous détenez au moins 5\u00a0% sont exonérés à ${String(law("subsidiary_dividends", day)).replace(".", ",")}\u00a0%, si vous gardez ces titres au moins deux ans`;
