import { groupBy } from "../../platform/accounting/records/group";
import { inColumns } from "../lib/columns";
import type { Judged, Verdict } from "./judge";

/** A question may propose what is true, or something else. */
const columns: Readonly<Record<string, Verdict>> = {
  "right %": "right",
  "rightly asked %": "asked rightly",
  "otherwise asked %": "asked",
  "sure, but wrong %": "wrong",
  "nothing %": "none",
};
const order: readonly Verdict[] = ["wrong", "asked", "none"];

/** How many of a hundred got this verdict. */
export function share(all: readonly Judged[], verdict: Verdict): number {
  const found = all.filter((one) => one.verdict === verdict);
  return Math.round((1000 * found.length) / all.length) / 10;
}

/** A line for each kind of movement. */
export function tableOf(judged: readonly Judged[]): string {
  const kinds = [...groupBy(judged, ({ kind }) => kind)];
  const byName = kinds.toSorted(([one], [other]) => one.localeCompare(other));
  const rows: readonly (readonly [string, readonly Judged[]])[] = [...byName, ["all", judged]];
  return inColumns(
    ["movements", ...Object.keys(columns)],
    rows.map(([name, all]) => {
      const shares = Object.values(columns).map((verdict) => `${share(all, verdict) || ""}`);
      return [name, [`${all.length}`, ...shares]];
    }),
  );
}

const byKind = (one: Judged, other: Judged) =>
  one.kind.localeCompare(other.kind) || one.company - other.company;

/** What wasn't right, the worst first: as the bank wrote it, what was proposed and what was true. */
export function listOf(judged: readonly Judged[]): string {
  return order
    .flatMap((verdict) => judged.filter((one) => one.verdict === verdict).toSorted(byKind))
    .map(({ verdict, kind, company, movement: { day, label, amount }, proposed, truth }) =>
      [
        `${verdict.toUpperCase()}  ${kind}, company ${company}`,
        `  bank      ${day}  ${amount.toFixed(2)}  ${label}`,
        ...(proposed ? [`  proposed  ${proposed}`] : []),
        `  true      ${truth}`,
      ].join("\n"),
    )
    .join("\n");
}
