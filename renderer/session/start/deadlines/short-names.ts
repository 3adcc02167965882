import { monthNames, shortMonthNames } from "../../../../platform/accounting/records/months";
import type { GanttBar } from "./bars";

/** A bar's whole name, then ever shorter ones: "TVA novembre 2026", …, "TVA nov.", "nov.". */
export function barNames({ group, label }: Pick<GanttBar, "group" | "label">): string[] {
  const short = monthNames.reduce(
    (text, name, month) => text.replace(name, shortMonthNames[month] ?? name),
    label,
  );
  // The chart's head tells the year, and nothing tells more of an exercise.
  const period = short.replace(/ ?(exercice )?\d{4}$/, "");
  const family = group.replace("Acompte ", "");
  const names = [label, short, period].map((text) => `${group} ${text}`.trim());
  return [...new Set([...names, `${family} ${period}`.trim(), period || family])];
}
