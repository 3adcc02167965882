/*
 * Turns kept mistakes into two texts: a table of counts by kind of company, and a list that goes
 * through the companies one by one. Both rest on the same two judgements, whether a text of a
 * return leads to the place where answers are changed, and whether a wrong answer moves the VAT
 * enough to matter. For the table, companies are grouped by kind and rowOf counts each group.
 * Nothing is stored between calls.
 */
import { groupBy } from "../../../platform/accounting/records/group";
import { inColumns } from "../../lib/columns";
import type { Kept, Month } from "../keep-books";
import type { Mistakes } from "./keep-mistakes";

/** Where such answers are changed. */
const leadsThere = (text: string) => text.includes("Caisse et encaissements");
const isNamed = ({ read }: Month) => read.some(leadsThere);

/**
 * Sums over all months, so VAT that only moves from one month to another makes no difference to
 * isLarge.
 */
const vatOf = ({ months }: Kept) => months.reduce((sum, { vat }) => sum + vat, 0);

type Wrong = Mistakes["wrong"][0] & Pick<Mistakes, "right">;

/** Changes VAT by 15 % or more. */
const isLarge = ({ right, kept }: Wrong) =>
  Math.abs(vatOf(kept) - vatOf(right)) >= 0.15 * vatOf(right);

/** Which return names it, counted from the answer on. */
function namedWith({ asked, kept }: Wrong): number | undefined {
  // Earlier returns can't name an answer not yet given. Months compare as text, which works
  // because year and month come first.
  const since = kept.months.filter(({ month }) => month >= asked.month);
  const place = since.findIndex(isNamed);
  // Counts from 1, so a named answer is never 0 and rowOf can test for it by truth. An answer of
  // April named in the April return gives 1.
  return place < 0 ? undefined : place + 1;
}

/**
 * Same order as the figures in rowOf; the column of kinds has no head here.
 */
const heads = ["right", "doubted", "wrong", "large", "first", "second", "never", "small", "named"];

function rowOf(kept: readonly Mistakes[]): readonly string[] {
  const returns = kept.flatMap(({ right }) => right.months);
  // Each wrong answer takes along the right result of its own company, since isLarge needs it once
  // the companies are flattened into one list.
  const wrong = kept.flatMap((one) => one.wrong.map((own) => ({ ...own, right: one.right })));
  const large = wrong.filter(isLarge);
  const small = wrong.filter((one) => !isLarge(one));
  // Passing undefined counts the large ones that no return names.
  const count = (place: number | undefined) =>
    large.filter((one) => namedWith(one) === place).length;
  // Zeros become empty cells.
  return [
    ...[returns.length, returns.filter(isNamed).length, wrong.length],
    ...[large.length, count(1), count(2), count(undefined)],
    ...[small.length, small.filter((one) => namedWith(one)).length],
  ].map((figure) => `${figure || ""}`);
}

/**
 * Returns with right answers, and how many of them doubt one; wrong answers, and with which return the large ones are
 * named.
 */
export function tableOf(kept: readonly Mistakes[]): string {
  const kinds = [...groupBy(kept, ({ kind }) => kind)].toSorted(([one], [other]) =>
    one.localeCompare(other),
  );
  // Added after the sorting, so the total stays last whatever the kinds are called.
  const rows: readonly (readonly [string, readonly Mistakes[]])[] = [...kinds, ["all", kept]];
  return inColumns(
    heads,
    rows.map(([name, own]) => [name, rowOf(own)]),
  );
}

const sum = (amount: number) => amount.toFixed(2);

/** What was doubted though it is right, and what each wrong answer came to. */
export function listOf(kept: readonly Mistakes[]): string {
  return kept
    .toSorted((one, other) => one.company - other.company)
    .flatMap(({ kind, company, about, right, wrong }) => [
      `${kind.toUpperCase()}, company ${company} (${about.join(", ")})`,
      ...right.months.flatMap(({ month, read }) =>
        read.filter(leadsThere).map((text) => `  doubted ${month.slice(0, 7)}  ${text}`),
      ),
      ...wrong.flatMap(({ asked, value, kept }) => [
        `  ${value} for ${asked.answer}  (${asked.question})`,
        `    VAT ${sum(vatOf(kept))} for ${sum(vatOf(right))}${isLarge({ asked, value, kept, right }) ? "" : ", small"}, named with return ${namedWith({ asked, value, kept, right }) ?? "none"}`,
        ...kept.months.flatMap(({ month, read }) =>
          read.map((text) => `      ${month.slice(0, 7)}  ${text}`),
        ),
      ]),
    ])
    .join("\n");
}
