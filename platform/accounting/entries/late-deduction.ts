import { accounts } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import {
  closedPeriod,
  firstOpenDay,
  isInClosedExercise,
  isVatDeclared,
  isVatOver,
  laterDeduction,
  ofLaterReturn,
} from "../periods/locks";
import type { Day } from "../records/days";
import { type Cents, negate, subtract } from "../records/money";
import { balanceOf, bearsVat, type Entry, type Line, mergeLines, mirrored } from "./rules/entry";
import { readLine, type StoredEntry, savePending } from "./store";

/** What has a box of its own on the return has an account of its own below these. */
const isDeducted = ({ account }: Line) =>
  account.startsWith(accounts.vatOnAssets) || account.startsWith(accounts.vatOnPurchases);

const markedAs = (line: Line, type_operation_tva: string): Line => ({
  ...line,
  categories: { ...line.categories, type_operation_tva },
});

/** A return tells VAT apart that an earlier one lacks. */
const apart = (line: Line): Line => (isDeducted(line) ? markedAs(line, "deduction_omise") : line);

const waiting = ({ amount }: Line): Line => ({ account: accounts.vatWaiting, amount });

/** What the buyer owes himself was due then: that return has to be corrected. */
const isDeductedLater = (journal: string, lines: readonly Line[]) =>
  journal === "AC" && !lines.some(({ vatBase }) => vatBase) && bearsVat(lines);

/** Of goods that a customer never pays: it comes back once he knows of it, and not with the return of that day. */
function lostVat(lines: readonly Line[]): Line | undefined {
  const [vat, ...others] = lines.filter(
    ({ account, amount }) => account.startsWith("4457") && amount > 0,
  );
  const net = balanceOf(lines.filter(({ account }) => account.startsWith("654")));
  // Of several rates nobody tells which part of the loss bore which.
  if (!vat || others.length > 0 || net <= 0) return undefined;
  const rate = Math.round((1000 * vat.amount) / net) / 10;
  return { ...vat, vatBase: { net: negate(net), rate } };
}

/** By which a later return deducts what waited until then. */
const deduction = (entry: Entry, date: Day, vat: readonly Line[]): Entry => ({
  ...entry,
  journal: "OD",
  date,
  label: `TVA déduite plus tard ${entry.label}`,
  lines: [...vat.map(apart), ...vat.map(waiting).map(mirrored)],
});

/**
 * A purchase that comes to light after the VAT of its day was declared is booked in the next period
 * that is still to be declared, whose return tells its VAT apart. Where that lies in the next year, the
 * charge stays in its own and the VAT alone follows, by a second entry. A closed year takes nothing more:
 * there somebody chose whether the whole purchase counts in the one in work.
 */
export async function deductedLater(
  tx: Reader,
  entry: Entry,
  before: readonly StoredEntry[],
  countedLater: string | undefined,
): Promise<readonly [Entry, ...Entry[]]> {
  const { journal, date, lines } = entry;
  const isAwaited = countedLater === "awaited";
  if (isAwaited || (countedLater && (await isInClosedExercise(tx, date)))) {
    // Where no return has to tell its VAT apart, it counts beside its payment, though the next year has begun.
    const isNext = isAwaited || !lines.some(isDeducted);
    const day = await firstOpenDay(tx, isNext ? date : undefined);
    return [{ ...entry, date: day ?? date, lines: lines.map(apart) }];
  }
  const lost = lostVat(lines);
  if (!lost && !isDeductedLater(journal, lines)) return [entry];
  if (!(await isVatOver(tx, date)) || (await isCorrectedInPlace(tx, date, before))) return [entry];
  const later = await laterDeduction(tx, date);
  if (!later) return [entry];
  if (lost) {
    const isLost = ({ account, amount }: Line) => account === lost.account && amount > 0;
    return [
      { ...entry, lines: lines.map((line) => (isLost(line) ? waiting(line) : line)) },
      deduction(entry, later.day, [lost]),
    ];
  }
  if (later.in_same_year) return [{ ...entry, date: later.day, lines: lines.map(apart) }];
  return [
    { ...entry, lines: lines.map((line) => (isDeducted(line) ? waiting(line) : line)) },
    deduction(entry, later.day, lines.filter(isDeducted)),
  ];
}

/** An entry as it is while its VAT can't be deducted yet. */
export const withWaitingVat = ({ lines, ...entry }: Entry): Entry => ({
  ...entry,
  lines: mergeLines(lines.map((line) => (isDeducted(line) ? waiting(line) : line))),
});

/** VAT that a payment makes due on a bill of a later day. */
export interface BilledVat {
  readonly day: Day;
  readonly vat: readonly Line[];
}

export const deductedBy = ({ lines }: Entry) => balanceOf(lines.filter(isDeducted));

/** An entry as it is while this VAT can't be deducted yet. */
function without(vat: readonly Line[], { lines, ...entry }: Entry): Entry {
  const parts = mergeLines(lines).flatMap((line) => {
    if (!isDeducted(line)) return line;
    const later = balanceOf(vat.filter(({ account }) => account === line.account));
    const now = Math.max(line.amount - Math.max(later, 0), Math.min(line.amount, 0)) as Cents;
    return [{ ...line, amount: now }, waiting({ ...line, amount: subtract(line.amount, now) })];
  });
  return { ...entry, lines: mergeLines(parts) };
}

/** What one payment made due of several bills is deducted in the return of each: gives the first that has some. */
async function firstDeduction(tx: Reader, entry: Entry, billed: readonly BilledVat[]) {
  for (const due of [entry.date, ...billed.map(({ day }) => day).toSorted()]) {
    const later: Line[] = [];
    for (const { day, vat } of billed) if (await ofLaterReturn(tx, due, day)) later.push(...vat);
    const part = later.length > 0 ? without(later, entry) : entry;
    if (deductedBy(part) > 0) return { due, part };
  }
  return { due: entry.date, part: entry };
}

/**
 * VAT on services falls due with their payment. A later return deducts it where that of this day is filed already, or
 * where the bill is of a later one. What was moved or spent stays on its day, and 471 in its year: there the entry is not
 * `whole`, and the VAT follows by another one.
 */
export async function deductedWithPayment(
  tx: Reader,
  entry: Entry,
  before: readonly StoredEntry[],
  billed: readonly BilledVat[],
): Promise<{ readonly entry: Entry; readonly whole: boolean }> {
  const { date, lines } = entry;
  const isDeducting = !lines.some(({ vatBase }) => vatBase) && deductedBy(entry) > 0;
  if (!isDeducting) return { entry, whole: true };
  const { due, part } = await firstDeduction(tx, entry, billed);
  const whole = deductedBy(part) === deductedBy(entry);
  const ofBill = due > date ? await ofLaterReturn(tx, date, due) : undefined;
  const isFiled = (await isVatDeclared(tx, due)) && !(await isCorrectedInPlace(tx, due, before));
  const afterFiled = isFiled ? await laterDeduction(tx, due) : undefined;
  const later = afterFiled ?? ofBill;
  if (!later) return { entry: part, whole };
  const now = withWaitingVat(entry);
  const isInYear = later.in_same_year && ofBill?.in_same_year !== false;
  const isMovable = isInYear && now.lines.every(({ account }) => account.startsWith("4"));
  if (now.lines.length > 0 && !isMovable) return { entry: now, whole: false };
  const moved = afterFiled ? part.lines.map(apart) : part.lines;
  return { entry: { ...part, date: later.day, lines: moved }, whole };
}

/** Whether an entry replaces one whose VAT was taken back in the same return: that one is corrected for both. */
export async function isCorrectedInPlace(
  tx: Reader,
  date: Day,
  before: readonly StoredEntry[],
): Promise<boolean> {
  const reversal = await tx.first(
    `SELECT 1 FROM journal_entry_header back JOIN period vat ON vat.type = 'TVA'
       AND back.entry_date BETWEEN start_date AND end_date AND $1 BETWEEN start_date AND end_date
     WHERE reversal_of_header_id = ANY ($2) LIMIT 1`,
    [date, before.flatMap(({ id, lines }) => (bearsVat(lines.map(readLine)) ? id : []))],
  );
  return reversal !== undefined;
}

/**
 * Purchases may be approved after their return was sent, and before anybody noted that: approved entries stay, so
 * another one takes their VAT out of that return. Gives the new entries.
 */
export async function deferDeductions(
  tx: Transaction,
  approved: readonly StoredEntry[],
): Promise<string[]> {
  const written: string[] = [];
  for (const { source_doc_id, ...purchase } of approved) {
    const lines = purchase.lines.map(readLine);
    const vat = lines.filter(isDeducted);
    if (purchase.reversed || vat.length === 0) continue;
    if (!isDeductedLater(purchase.journal_code, lines)) continue;
    const later = await laterDeduction(tx, purchase.entry_date);
    // Without a later return, or in a closed period, that one has to be corrected.
    if (!later || (await closedPeriod(tx, purchase.entry_date, true))) continue;
    const entry: Entry = {
      journal: "OD",
      date: purchase.entry_date,
      label: purchase.label,
      reference: purchase.piece_ref ?? "",
      voucherDate: purchase.piece_date,
      lines: [],
    };
    const postponed = {
      ...entry,
      label: `TVA à déduire plus tard ${entry.label}`,
      lines: [
        ...vat.map(waiting),
        ...vat.map((line) => markedAs(mirrored(line), "deduction_reportee")),
      ],
    };
    for (const own of [postponed, deduction(entry, later.day, vat)]) {
      written.push(await savePending(tx, own, { source_doc_id, source_txn_id: null }));
    }
  }
  return written;
}
