/*
 * Turns what was found for each company into text: tableOf groups the results by kind and counts
 * them, and listOf writes out the finds themselves.
 */
import { groupBy } from "../../../platform/accounting/records/group";
import { inColumns } from "../../lib/columns";
import type { Unasked } from "./busy-owner";

const heads = ["companies", "returns", "unasked"];

function rowOf(kept: readonly Unasked[]): readonly string[] {
  const returns = kept.reduce((sum, one) => sum + one.returns, 0);
  const unasked = kept.flatMap((one) => one.unasked).length;
  // Without finds the last cell stays blank instead of showing 0.
  return [`${kept.length}`, `${returns}`, `${unasked || ""}`];
}

/** A line for each kind of company. */
export function tableOf(kept: readonly Unasked[]): string {
  const kinds = [...groupBy(kept, ({ kind }) => kind)].toSorted(([one], [other]) =>
    one.localeCompare(other),
  );
  // The total over all companies is added after sorting, so that it stays last.
  const rows: readonly (readonly [string, readonly Unasked[]])[] = [...kinds, ["all", kept]];
  return inColumns(
    heads,
    rows.map(([name, own]) => [name, rowOf(own)]),
  );
}

/**
 * A company without finds adds no line.
 */
export const listOf = (kept: readonly Unasked[]) =>
  kept
    .toSorted((one, other) => one.company - other.company)
    .flatMap(({ kind, company, unasked }) =>
      unasked.map((month) => `${kind}, company ${company}: ${month}`),
    )
    .join("\n");
