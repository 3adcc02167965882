import type { Database } from "../data/database";

/** For where its form stands beside it. */
export const nameWithoutForm = (label: string) => label.replace(/ \(.+\)$/, "");

/** Most periods bear the name of their return: "T1 2025" is what "TVA T1 2025" says beside "TVA (CA3)". */
export function partOfPeriod(label: string, period: string): string | undefined {
  const name = `${nameWithoutForm(label)} `;
  return period.startsWith(name) ? period.slice(name.length) : undefined;
}

/** A return with its period: there is one of the same name for each month. */
export function fullName(
  { periodLabel }: Pick<Database, "periodLabel">,
  label: string,
  periodId: string | null | undefined,
): string {
  const period = periodLabel(periodId);
  return period ? `${label} · ${partOfPeriod(label, period) ?? period}` : label;
}
