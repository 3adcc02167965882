import type { Reader } from "../core/database";
import { loadMissingWork } from "../periods/load-missing-work";
import { type MissingWork, missingFrom, neededForForm } from "../periods/missing-work";
import type { Filing } from "./filing";
import { annualRegime } from "./owners-income";

/** What the books lack of all that a return has to count. */
export async function missingIn(tx: Reader, filing: Filing): Promise<readonly MissingWork[]> {
  const needed = neededForForm(filing, await annualRegime(tx, filing.period_id));
  return needed === "nothing" ? [] : missingFrom(filing, needed, await loadMissingWork(tx));
}
