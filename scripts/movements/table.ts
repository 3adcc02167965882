import { groupBy } from "../../platform/accounting/records/group";
import type { Judged, Verdict } from "./judge";

const columns: Readonly<Record<string, Verdict>> = {
  "right %": "right",
  "asked, right %": "asked rightly",
  "asked, other %": "asked",
  "sure, wrong %": "wrong",
  "none %": "none",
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
  const width = Math.max(...rows.map(([name]) => name.length));
  const line = (name: string, cells: readonly string[]) =>
    [name.padEnd(width), ...cells.map((cell) => cell.padStart(14))].join(" ");
  return [
    line("", ["movements", ...Object.keys(columns)]),
    ...rows.map(([name, all]) => {
      const shares = Object.values(columns).map((verdict) => share(all, verdict) || "");
      return line(name, [`${all.length}`, ...shares.map(String)]);
    }),
  ].join("\n");
}

/** What wasn't right, the worst first: as the bank wrote it, what was proposed and what was true. */
export function listOf(judged: readonly Judged[]): string {
  return order
    .flatMap((verdict) => judged.filter((one) => one.verdict === verdict))
    .toSorted((one, other) =>
      one.verdict === other.verdict ? one.kind.localeCompare(other.kind) : 0,
    )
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
