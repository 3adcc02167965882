import type { Database } from "../data/database";

/** A return with its period: there is one of the same name for each month. */
export function fullName(
  { workContextOptions }: Pick<Database, "workContextOptions">,
  label: string,
  periodId: string | null | undefined,
): string {
  const period = workContextOptions().find((one) => one.periodId === periodId)?.label;
  return period ? `${label} · ${period}` : label;
}
