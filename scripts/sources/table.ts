/*
 * Reports how the books of many companies turned out, as a table with a line for each kind or as a
 * list of what went wrong. Both judge by the same tests: a month by its VAT, the end by sales and
 * VAT together, and customers by what they owe. A difference below one euro counts as right.
 * Nothing is changed in what is passed in.
 */
import { groupBy } from "../../platform/accounting/records/group";
import { inColumns } from "../lib/columns";
import type { Asked, Kept, Month } from "./keep-books";

/**
 * Matches the whole code, and without a global flag test keeps no state between calls.
 */
export const whoCounts =
  /^(invoices_counted|deposits_counted|sales_told_twice|sold_at_till|payment_counted|payout_billed|bills_listed|list_booked)$/;
const isOnWhoCounts = ({ code }: Asked) => whoCounts.test(code);

/** To the euro. */
const isNear = (one: number, other: number) => Math.abs(one - other) < 1;

/**
 * One match is enough: with 20 and 0 due, 20.40 is right and 10 is not.
 */
export const isRight = ({ vat, due }: Month) => due.some((one) => isNear(vat, one));
/**
 * The VAT is wrong and neither a refusal nor a remark warned of it.
 */
const isSilent = (month: Month) =>
  !isRight(month) && month.refused === undefined && month.remarks.length === 0;
/**
 * Sales and VAT must fit the same pair; one from each of two pairs is not right.
 */
export const isRightInTheEnd = ({ end, should }: Kept) =>
  should.some(({ sold, vat }) => isNear(end.sold, sold) && isNear(end.vat, vat));

/**
 * True for a company where nobody owes anything, which is why rowOf leaves those out of the
 * percentage.
 */
const owesRight = ({ owed }: Kept) => owed.every(({ told, truth }) => isNear(told, truth));

/**
 * In the order of the values that rowOf returns; the name of a row has no head.
 */
const heads = [
  "months",
  "VAT right %",
  "silent",
  "no return",
  "companies",
  "end right %",
  "owed right %",
  "who counts",
  "most",
  "other asked",
  "untrue",
  "by hand %",
];

/**
 * Keeps one decimal: 1 of 3 gives 33.3. A share of nothing is left blank.
 */
const percent = (part: number, whole: number) =>
  whole === 0 ? "" : `${Math.round((1000 * part) / whole) / 10}`;

/** Questions are those of three months, for one company. */
function rowOf(kept: readonly Kept[]): readonly string[] {
  // Needs at least one company, since averages divide by their number and the most is taken over
  // them.
  const months = kept.flatMap((one) => one.months);
  const asked = kept.map((one) => one.asked.filter(isOnWhoCounts).length);
  const all = kept.flatMap((one) => one.asked);
  const sum = asked.reduce((one, other) => one + other, 0);
  const onAccount = kept.filter(({ owed }) => owed.length > 0);
  // An average for one company, to one decimal: 7 questions at 3 companies give 2.3.
  const each = (count: number) => `${Math.round((10 * count) / kept.length) / 10}`;
  const moved = kept.reduce((count, one) => count + one.moved, 0);
  const byHand = kept.reduce((count, one) => count + one.byHand.length, 0);
  // Counts that are zero show as blanks, so that the others stand out.
  return [
    `${months.length}`,
    percent(months.filter(isRight).length, months.length),
    `${months.filter(isSilent).length || ""}`,
    `${months.filter(({ refused }) => refused !== undefined).length || ""}`,
    `${kept.length}`,
    percent(kept.filter(isRightInTheEnd).length, kept.length),
    percent(onAccount.filter(owesRight).length, onAccount.length),
    each(sum),
    `${Math.max(...asked)}`,
    each(all.length - sum),
    `${all.filter(({ isUntrue }) => isUntrue).length || ""}`,
    percent(byHand, moved),
  ];
}

/** A line for each kind of company. */
export function tableOf(kept: readonly Kept[]): string {
  const kinds = [...groupBy(kept, ({ kind }) => kind)].toSorted(([one], [other]) =>
    one.localeCompare(other),
  );
  // Added after sorting, so the line for all stays last.
  const rows: readonly (readonly [string, readonly Kept[]])[] = [...kinds, ["all", kept]];
  return inColumns(
    heads,
    rows.map(([name, own]) => [name, rowOf(own)]),
  );
}

const sum = (amount: number) => amount.toFixed(2);

/** What was wrong, company by company. */
export function listOf(kept: readonly Kept[]): string {
  return kept
    .toSorted((one, other) => one.kind.localeCompare(other.kind) || one.company - other.company)
    .flatMap((one) => {
      // Remarks are listed only under a month whose VAT is wrong, a refusal under any. Equal
      // amounts due are named once, so 40 and 40 read as 40.
      const months = one.months.flatMap((month) => [
        ...(isRight(month)
          ? []
          : [
              `  ${month.month.slice(0, 7)}  VAT ${sum(month.vat)} for ${[...new Set(month.due)].map(sum).join(" or ")}`,
              ...month.remarks.map((remark) => `    remark  ${remark}`),
            ]),
        ...(month.refused === undefined ? [] : [`  ${month.month.slice(0, 7)}  ${month.refused}`]),
      ]);
      const sales = isRightInTheEnd(one)
        ? []
        : [
            `  in the end: sold ${sum(one.end.sold)}, VAT ${sum(one.end.vat)} for ${one.should.map(({ sold, vat }) => `${sum(sold)} and ${sum(vat)}`).join(", or ")}`,
          ];
      const owed = one.owed
        .filter(({ told, truth }) => !isNear(told, truth))
        .map(({ party, told, truth }) => `  owes    ${party} ${sum(told)} for ${sum(truth)}`);
      const asked = one.asked.map(
        ({ question, answer, isUntrue }) =>
          `  asked   ${question}\n          ${answer}${isUntrue ? "  (no answer was true)" : ""}`,
      );
      const unanswered = one.unanswered.map((question) => `  open    ${question}`);
      const byHand = one.byHand.map((movement) => `  by hand ${movement}`);
      const left = one.left.map((movement) => `  left    ${movement}`);
      const wrong = [...months, ...sales, ...owed];
      const all = [...wrong, ...left, ...asked, ...unanswered, ...byHand];
      // Movements booked by hand do not bring a company into the list, but are shown if something
      // else does. With nothing to tell of any company the result is an empty text.
      if (wrong.length === 0 && asked.length + unanswered.length + left.length === 0) return [];
      return [
        `${one.kind.toUpperCase()}, company ${one.company} (${one.about.join(", ")})`,
        ...all,
      ];
    })
    .join("\n");
}
