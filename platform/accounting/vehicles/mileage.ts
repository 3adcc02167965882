import { type Cents, toCents } from "../records/money";
import type { Vehicle } from "../records/vehicles";

/** A bracket of the official scale, for one kind of vehicle. */
export interface Bracket {
  readonly km_from: number;
  /** None above the last limit. */
  readonly km_to: number | null;
  readonly rate: number;
  readonly fixed_amount: number;
}

/** What the scale adds for electric vehicles. */
const electricShare = 1.2;

/** The allowance for all kilometres of a calendar year. */
export function yearlyAllowance(
  km: number,
  { is_electric }: Pick<Vehicle, "is_electric">,
  scale: readonly Bracket[],
): Cents {
  const bracket = scale.find(({ km_to }) => km_to === null || km <= km_to);
  if (!bracket || km === 0) return toCents(0);
  const amount = km * bracket.rate + bracket.fixed_amount;
  return toCents(is_electric ? amount * electricShare : amount);
}
