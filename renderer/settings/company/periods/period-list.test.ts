/*
 * Checks the rules by which periods are grouped, ordered, described and found closable, on plain
 * rows without any books or rendering. The two builders give a neutral row, open and not closable,
 * and each case overrides only the fields that matter to it. Rows go through readPeriodRows first,
 * because the other functions expect the goesWithExercise flag that it adds.
 */
import { expect, test } from "vitest";
import {
  canClose,
  closeHint,
  groupPeriodsByExercise,
  missingForClosing,
  periodListDescription,
  readPeriodRows,
} from "./period-list";

/**
 * Taken from the parameter of readPeriodRows, as the row type itself isn't exported.
 */
type Row = Parameters<typeof readPeriodRows>[0][number];

/**
 * The overrides are spread last and win over the defaults. year(2024) runs from 2024-01-01 to
 * 2024-12-31 under the id "2024".
 */
const year = (start: number, more: Partial<Row> = {}): Row => ({
  id: String(start),
  type: "EXERCICE",
  label: `Exercice ${start}`,
  start_date: `${start}-01-01`,
  end_date: `${start}-12-31`,
  due_date: null,
  stage: "open",
  managed_externally: false,
  is_undecided: false,
  blocking_count: 0,
  reopen_count: 0,
  closable: false,
  ...more,
});
/**
 * Built on the row of 2025, so the label stays "Exercice 2025" whatever the dates; the cases below
 * tell rows apart by id.
 */
const month = (id: string, start: string, end: string, more: Partial<Row> = {}) =>
  year(2025, { id, type: "TVA", start_date: start, end_date: end, ...more });

// A due date counts before an end date: in 2025 the order is 24 February, 15 March, then 31 March
// for the undated row, which falls back to its end. The exercise of 2024 ends before its last
// quarter is due on 24 January 2025, so it stands above it. "founding" begins before 2024 but ends
// within it and is expected there, while "across" ends after 2025 and stays outside.
test("periods stand below their exercise in the order in which they are due", () => {
  const march = ["2025-03-01", "2025-03-31"] as const;
  const rows = [
    year(2024),
    year(2025),
    month("undated", ...march),
    month("instalment", ...march, { type: "IS_ACOMPTE", due_date: "2025-03-15" }),
    month("january", "2025-01-01", "2025-01-31", { due_date: "2025-02-24" }),
    month("last quarter", "2024-10-01", "2024-12-31", { due_date: "2025-01-24" }),
    month("across", "2025-12-15", "2026-01-14"),
    month("before", "2023-01-01", "2023-01-31"),
    month("founding", "2023-12-01", "2024-02-29"),
  ];
  const groups = groupPeriodsByExercise(readPeriodRows(rows));
  expect(groups.map(({ title, periods }) => [title, periods.map(({ id }) => id)])).toEqual([
    ["Périodes hors exercice", ["across"]],
    ["Périodes hors exercice", ["before"]],
    ["Exercice 2025", ["january", "instalment", "undated", "2025"]],
    ["Exercice 2024", ["founding", "2024", "last quarter"]],
  ]);
});

// Each case gives the overrides, whether closing is allowed, the hint and the state part of the
// description. The last one shows that being managed elsewhere outweighs closable.
test.each([
  [{ closable: true }, true, "", "Ouverte, gérée par Tolvo"],
  [
    { closable: true, reopen_count: 2, blocking_count: 1 },
    true,
    "Points actifs (1) — ils resteront visibles après clôture.",
    "Ouverte, gérée par Tolvo · 2 réouvertures · 1 point",
  ],
  [{}, false, "La période n'est pas encore clôturable.", "Ouverte, gérée par Tolvo"],
  [{ stage: "closed" } as const, false, "Déjà clôturée.", "Clôturée, gérée par Tolvo"],
  [
    { managed_externally: true, closable: true },
    false,
    "Période gérée ailleurs.",
    "Écartée du workflow, gérée ailleurs",
  ],
])("an exercise with %j can be closed: %s", (more, closable, hint, state) => {
  const [period] = readPeriodRows([year(2025, more)]);
  // Narrows the type, as the first element of an array may be undefined.
  if (!period) throw new Error("no period");
  expect([canClose(period), closeHint(period)]).toEqual([closable, hint]);
  expect(periodListDescription(period)).toBe(`01/01/2025 → 31/12/2025 · ${state}`);
});

// Only the telling part of each sentence is matched. Undefined stands for no message: open points
// or a closable period leave nothing to explain here.
test.each<[Partial<Row>, told: RegExp | undefined]>([
  [{ phase: "ready_to_declare" }, /déclaration/],
  [{ phase: "ready_to_declare", blocking_count: 2 }, undefined],
  [{ phase: "ready_to_close", closable: true }, undefined],
  [{ phase: "in_progress" }, /31\/12\/2025/],
])("an exercise with %j says what it lacks before its closing: %s", (more, told) => {
  const [period] = readPeriodRows([year(2025, more)]);
  const missing = period && missingForClosing(period);
  // An undefined expectation passes through the && as it is, while a pattern becomes a matcher.
  expect(missing).toEqual(told && expect.stringMatching(told));
});

test("a period of an exercise that is kept elsewhere is kept there too", () => {
  // The row of May says nothing of being managed elsewhere itself; both flags must come from the
  // exercise that contains it.
  const rows = [year(2025, { managed_externally: true }), month("may", "2025-05-01", "2025-05-31")];
  expect(readPeriodRows(rows)[1]).toMatchObject({
    managed_externally: true,
    goesWithExercise: true,
  });
});
