/*
 * Compares the tables' own sorting and filtering with plain array methods on the same 100,000
 * rows. Each figure is a ratio of two shortest times, so 1 means that the table costs no more than
 * the bare array. The ratios are returned without being judged.
 */
import { applyColumnFilters, type ColumnFilterValue } from "../../renderer/tables/filters/filters";
import { sortRows } from "../../renderer/tables/sort";

const RUNS = 15;

/** The same entries at each start, spread over a year. */
const rows = Array.from({ length: 100_000 }, (_, index) => {
  // The two numbers share no factor, so all rows get a different spread, in a mixed but repeatable
  // order. Index 1 gives 7919: 3 October, account 420000, label number 2919 and amount 79.19.
  const spread = (index * 7919) % 100_003;
  return {
    date: new Date(Date.UTC(2026, 0, 1 + (spread % 364))).toISOString().slice(0, 10),
    account: String(401_000 + (spread % 50) * 1_000),
    label: `Facture ${spread % 5_000} de la coopérative`,
    amount: (spread % 250_000) / 100,
  };
});
type Row = (typeof rows)[number];

const french = new Intl.Collator("fr-FR", { numeric: true });
const accounts = new Set(["401000", "411000"]);

/**
 * Each filter stands beside a bare test meant to keep the same rows; change both together, or the
 * ratio compares different work. Dates compare as text because they are written year first.
 */
const filters: readonly [keyof Row, ColumnFilterValue, bare: (row: Row) => boolean][] = [
  ["amount", { type: "number", min: 500 }, ({ amount }) => amount >= 500],
  ["date", { type: "date", from: "2026-03-01" }, ({ date }) => date >= "2026-03-01"],
  ["account", { type: "select", selected: accounts }, ({ account }) => accounts.has(account)],
  [
    ...(["label", { type: "text", value: "facture 12" }] as const),
    ({ label }) => label.toLowerCase().includes("facture 12"),
  ],
];

/** How many times as long as a plain array tables take for their 100,000 rows. */
export const measureRows = () => ({
  "sorted by amount": ratio(
    () => sortRows(rows, "amount", "asc"),
    () => rows.toSorted((a, b) => a.amount - b.amount),
  ),
  "sorted by label": ratio(
    () => sortRows(rows, "label", "asc"),
    () => rows.toSorted((a, b) => french.compare(a.label, b.label)),
  ),
  "filtered by each column": ratio(
    () => filters.map(([key, filter]) => applyColumnFilters(rows, { [key]: filter })),
    () => filters.map(([, , bare]) => rows.filter(bare)),
  ),
});

/** In turns; the machine's other work only ever adds, so the shortest times tell the cost. */
function ratio(whole: () => unknown, bare: () => unknown): number {
  // Infinity gives way to whatever the first run takes.
  const shortest = [whole, bare].map(() => Number.POSITIVE_INFINITY);
  for (let run = 0; run < RUNS; run += 1) {
    for (const [index, work] of [whole, bare].entries()) {
      const start = performance.now();
      work();
      shortest[index] = Math.min(shortest[index] ?? 0, performance.now() - start);
    }
  }
  return (shortest[0] ?? Number.NaN) / (shortest[1] ?? Number.NaN);
}
