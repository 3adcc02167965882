import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import type { Day } from "../records/days";
import type { PeriodType } from "../records/periods";
import { loadMissingWork } from "./load-missing-work";
import { missingFrom, neededFor, refusalFor } from "./missing-work";

export interface EndingPeriod {
  readonly id: string;
  readonly type: PeriodType;
  readonly start_date: Day;
  readonly end_date: Day;
  readonly label: string;
  /** Its books are kept elsewhere. */
  readonly managed_externally: boolean;
}

/** What is dated in a period can't be booked once it is closed, so nothing may be missing then. */
export async function refuseIncomplete(tx: Transaction, period: EndingPeriod): Promise<void> {
  const missing = missingFrom(period, neededFor(period.type), await loadMissingWork(tx));
  const counted = period.managed_externally
    ? missing.filter(({ kind }) => kind === "entry")
    : missing;
  if (counted.length === 0) return;
  throw new Refusal(refusalFor("Clôture", counted), {
    suggested_alternative: "Réglez ces points, puis clôturez la période.",
  });
}
