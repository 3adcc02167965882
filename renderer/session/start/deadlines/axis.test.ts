/*
 * Checks the scale of the time axis and the hints for bars scrolled out of sight, using bars that
 * differ only in their dates and tone.
 */
import { expect, test } from "vitest";
import { createAxis, foldedBarIndicators } from "./axis";
import type { BarTone, GanttBar } from "./bars";

const bar = (prepDate: string, dueDate: string, tone: BarTone = "warning"): GanttBar => ({
  group: "TVA",
  label: dueDate,
  periodStart: "",
  periodEnd: "",
  prepDate,
  dueDate,
  tone,
});

test("the axis has whole months, and as many as can be seen at once when there is little", () => {
  const axis = createAxis([bar("2026-12-05", "2026-12-20")], "2026-11-16");
  expect(axis.months.map(({ label }) => label)).toEqual([
    "Novembre",
    "Décembre",
    "Janvier",
    "Février",
  ]);
  expect(axis.years.map(({ label }) => label)).toEqual(["2026", "2027"]);
  // Four months fill the view exactly, hence 100. They have 30 + 31 + 31 + 28 = 120 days, and 15
  // of them are over on 16 November: 12.5 percent.
  expect([axis.width, axis.today]).toEqual([100, 12.5]);
});

test("pressing bars out of sight are told at their side, the nearest one first", () => {
  const bars = [
    bar("2026-01-01", "2026-01-20"),
    bar("2026-02-01", "2026-02-20", "critical"),
    bar("2026-03-01", "2026-03-20", "done"),
    bar("2026-06-01", "2026-06-20"),
    bar("2026-12-01", "2026-12-20"),
  ];
  const axis = createAxis(bars, "2026-06-10");
  // The year is 1200 pixels long and 400 to 800 are seen. February's bar ends near 164 and
  // December's starts near 1098, while June's starts near 496 and is in sight. March's is done, so
  // it isn't counted.
  const seen = { left: 400, width: 400, inner: 1200 };
  const rows = [{ group: "TVA", bars }];
  const told = foldedBarIndicators(rows, axis, seen).map(({ side, bar, count }) => [
    ...[side, bar.dueDate, count],
  ]);
  expect(told).toEqual([
    ["left", "2026-02-20", 2],
    ["right", "2026-12-20", 1],
  ]);
});
