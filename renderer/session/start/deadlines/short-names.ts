import { monthNames, shortMonthNames } from "../../../../platform/accounting/records/months";
import type { GanttBar } from "./bars";

/** A bar's whole name, then ever shorter ones: "TVA novembre 2026", …, "TVA nov.", "TVA". */
export function barNames({ group, label }: Pick<GanttBar, "group" | "label">): string[] {
  const short = monthNames.reduce(
    (text, name, month) => text.replace(name, shortMonthNames[month] ?? name),
    label,
  );
  // The chart's head tells the year, and nothing tells more of an exercise.
  const period = short.replace(/ ?(exercice )?\d{4}/, "").trim();
  const family = group.replace("Acompte ", "");
  const names = [label, short, period].map((text) => `${group} ${text}`.trim());
  return [...names, `${family} ${period}`.trim(), family];
}

/** The place of the shortest name, which tells no period. */
export const BARE_NAME = 4;

/** Bars of one lane are called alike: how short, if each is to have room for its name. */
export function commonForm(
  bars: readonly { readonly names: readonly string[]; readonly room: number }[],
  widthOf: (text: string) => number,
): number {
  const forms = bars.map(({ names, room }) => names.findIndex((name) => widthOf(name) <= room));
  return Math.max(0, ...forms);
}
