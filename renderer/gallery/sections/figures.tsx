/*
 * Shows key figures in two layouts, then a chart of tax deadlines. One list of figures feeds both
 * strips, which differ in order, tone and the change shown below. The deadlines are built by a
 * helper that turns a period and a tone into a bar, and the chart gets them grouped in rows with a
 * fixed current day, so the picture does not shift with the clock.
 */
import { For } from "solid-js";
import { addDays } from "../../../platform/accounting/records/days";
import type { BarTone, GanttBar, GanttRow } from "../../session/start/deadlines/bars";
import { FiscalGantt } from "../../session/start/deadlines/chart";
import type { Section } from "../section";

/**
 * "—" marks a figure that is not known yet: the first strip compares with it to set data-empty.
 * The grid below skips that test and gives all three the success tone.
 */
const year = [
  ["412,6 k€", "CA exercice"],
  ["371,9 k€", "Charges exercice"],
  ["—", "Résultat provisoire"],
] as const;

/**
 * Preparation starts the day after the period ends, so a period ending 2026-08-31 has prepDate
 * 2026-09-01. The label also serves as prompt and periodId, and the group as formCode. For other
 * tones the condition is false, and spreading false adds no action key at all.
 */
const deadline = (
  group: string,
  label: string,
  [periodStart, periodEnd, dueDate]: readonly [string, string, string],
  tone: BarTone,
): GanttBar => ({
  ...{ group, label, periodStart, periodEnd, dueDate, tone },
  prepDate: addDays(periodEnd, 1),
  // Only these can be pressed.
  ...(["critical", "warning"].includes(tone) && {
    action: { prompt: label, periodId: label, formCode: group },
  }),
});

/**
 * Tones are chosen by hand and not worked out from today, which is 2026-11-03 in the chart.
 * August, due 2026-09-21, is critical and October, due 2026-11-21, is a warning; moving today
 * means choosing the tones again.
 */
const deadlines: readonly GanttRow[] = [
  {
    group: "TVA",
    bars: [
      deadline("TVA", "août 2026", ["2026-08-01", "2026-08-31", "2026-09-21"], "critical"),
      deadline("TVA", "septembre 2026", ["2026-09-01", "2026-09-30", "2026-10-21"], "done"),
      deadline("TVA", "octobre 2026", ["2026-10-01", "2026-10-31", "2026-11-21"], "warning"),
      deadline("TVA", "novembre 2026", ["2026-11-01", "2026-11-30", "2026-12-21"], "upcoming"),
    ],
  },
  {
    group: "Liasse",
    bars: [
      deadline("Liasse", "exercice 2026", ["2026-01-01", "2026-12-31", "2027-05-18"], "planned"),
    ],
  },
];

const Figures = () => (
  <>
    <h2>Figures side by side</h2>
    <div class="tolvo-canon-statstrip">
      <For each={year}>
        {([value, label]) => (
          <div class="tolvo-canon-statstrip-cell">
            <span
              class="tolvo-canon-statstrip-value"
              data-empty={value === "—" ? "true" : undefined}
            >
              {value}
            </span>
            <span class="tolvo-canon-statstrip-label">{label}</span>
          </div>
        )}
      </For>
    </div>
    <h2>In columns, with what changed</h2>
    <div class="tolvo-canon-statstrip" data-layout="grid">
      <For each={year}>
        {([value, label]) => (
          <div class="tolvo-canon-statstrip-cell">
            <span class="tolvo-canon-statstrip-label">{label}</span>
            <span class="tolvo-canon-statstrip-value" data-tone="success">
              {value}
            </span>
            <span class="tolvo-canon-statstrip-delta">
              <span data-tone="success" class="tolvo-canon-statstrip-delta">
                +3,6 %
              </span>
              vs N-1
            </span>
          </div>
        )}
      </For>
    </div>
    <h2>Deadlines</h2>
    <FiscalGantt rows={deadlines} today="2026-11-03" sending={undefined} onBarClick={() => {}} />
  </>
);

export default { title: "Figures and deadlines", component: Figures } satisfies Section;
