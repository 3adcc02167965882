import type { CountsInvoices } from "../../../../platform/accounting/records/sales-sources";
import type { SalesSourceRow } from "../../company-sql";

export interface SourceAnswers {
  readonly id: string;
  readonly name: string;
  readonly says: string | undefined;
  readonly last: CountsInvoices;
  /** What held before the day of the last one. */
  readonly former: CountsInvoices | undefined;
}

/** Several sources may share "Clients de passage": each has answers of its own. */
export const answersBySource = (rows: readonly SalesSourceRow[]): readonly SourceAnswers[] =>
  rows.flatMap(({ id, name, told }) =>
    [...new Set(told.map(({ says }) => says))].flatMap((says) => {
      const own = told
        .filter((one) => one.says === says)
        .toSorted((one, other) => (one.since ?? "").localeCompare(other.since ?? ""));
      const last = own.at(-1);
      if (!last) return [];
      return { id, name: says ? `${name} (${says})` : name, says, last, former: own.at(-2) };
    }),
  );
