import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { Day } from "../records/days";
import type { PeriodType } from "../records/periods";
import { loadMissingWork } from "./load-missing-work";
import { type MissingWork, missingFrom, neededFor, refusalFor } from "./missing-work";

/**
 * The order in which a year ends. What the books lack comes first, then the entries that change the result
 * (depreciation, accruals), the tax on it, the returns that tell both, and the closing. Each step waits for
 * those before it, in the plan as for the tools.
 */
const steps = ["books", "adjustments", "tax", "returns", "closing"] as const;

export type YearEndStep = (typeof steps)[number];

export const isBefore = (one: YearEndStep, other: YearEndStep) =>
  steps.indexOf(one) < steps.indexOf(other);

export interface EndingPeriod {
  readonly id: string;
  readonly type: PeriodType;
  readonly start_date: Day;
  readonly end_date: Day;
  readonly label: string;
  /** Its books are kept elsewhere. */
  readonly managed_externally: boolean;
}

const unended = {
  adjustments: "ses amortissements se comptabilisent après sa fin.",
  tax: "son impôt se calcule après sa fin.",
  closing: "il pourra être clôturé après sa fin.",
} as const satisfies Partial<Record<YearEndStep, string>>;

/** What is made of a whole year would be made again once it has ended. */
export async function refuseUnended(
  tx: Reader,
  { type, end_date }: Pick<EndingPeriod, "type" | "end_date">,
  step: keyof typeof unended,
): Promise<void> {
  const running = await tx.first("SELECT 1 WHERE $1::date >= current_date", [end_date]);
  if (!running) return;
  const subject =
    type === "EXERCICE" ? "Cet exercice n’est pas terminé" : "Cette période n’est pas terminée";
  throw new Refusal(`${subject}\u00a0: ${unended[step]}`);
}

const actions = { tax: "Calcul de l’impôt", closing: "Clôture" } as const;

/**
 * Nothing may be missing when a period closes, since what is dated in it can't be booked any more, nor when the
 * tax on its profit is computed.
 */
export async function refuseIncomplete(
  tx: Reader,
  period: EndingPeriod,
  step: keyof typeof actions = "closing",
  concerns: (missing: MissingWork) => boolean = () => true,
): Promise<void> {
  const missing = missingFrom(period, neededFor(period.type), await loadMissingWork(tx));
  const counted = missing.filter(
    (one) => concerns(one) && (!period.managed_externally || one.kind === "entry"),
  );
  if (counted.length === 0) return;
  throw new Refusal(refusalFor(actions[step], counted), {
    suggested_alternative: `Réglez ces points, puis ${step === "tax" ? "calculez l’impôt" : "clôturez la période"}.`,
  });
}
