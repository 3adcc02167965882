import type { Day } from "../../../../platform/accounting/records/days";

interface Told {
  /** Several sources may share "Clients de passage": each has answers of its own. */
  readonly says?: string | undefined;
  readonly since?: Day | undefined;
}

export interface SourceAnswers<One extends Told> {
  readonly id: string;
  readonly name: string;
  readonly last: One;
  /** What held before the day of the last one. */
  readonly former: One | undefined;
}

export const answersOf = <One extends Told>(
  { id, name }: { readonly id: string; readonly name: string },
  told: readonly One[],
): readonly SourceAnswers<One>[] =>
  [...new Set(told.map(({ says }) => says))].flatMap((says) => {
    const own = told
      .filter((one) => one.says === says)
      .toSorted((one, other) => (one.since ?? "").localeCompare(other.since ?? ""));
    const last = own.at(-1);
    return last ? { id, name, last, former: own.at(-2) } : [];
  });
