import { isOfTerminal, saysCheques } from "../records/bank-texts";
import { addDays, type Day, readDay } from "../records/days";
import { toCents, toEuros, total } from "../records/money";
import { inEuros, inFewWords, joined } from "../records/texts";
import { dayIn } from "../records/till-reports";
import { isBilled, pieceName } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { mayBeOwedBefore } from "./owed-before";
import { type Proposal, stateBy } from "./proposal";
import { summingUpTo } from "./summing-up";

/** In days: some come later than was agreed, and cheques are brought to the bank once a week. */
const LATE = 10;

/** What a payment may be for: the next part of an invoice, or a whole one of these days. */
interface Due {
  readonly piece: LikelyPiece;
  readonly day: Day;
  readonly open: number;
  readonly sign: 1;
  readonly isPart: boolean;
}

/**
 * "490,00 € le 08/01, 400,00 € le 09/02": parts of an invoice that are paid by card or cheque, which name nobody. With them
 * a day's cards pay whole invoices too.
 */
export function proposeToldParts(likely: Likely): readonly Proposal[] {
  const { movement, moved, payable } = likely;
  const { label, amount, operation_date: date } = movement;
  const isByCard = isOfTerminal(label);
  if (amount <= 0 || !date || !(isByCard || saysCheques(label))) return [];
  const until = (isByCard && dayIn(label, date)) || date;
  const all = payable
    .filter((piece) => isBilled(piece) && !piece.is_foreign)
    .flatMap((piece): readonly Due[] => {
      const parts = partsLeft(piece);
      const due = parts?.findLast(({ day }) => day <= until);
      if (parts) return due ? [{ ...due, piece, sign: 1, isPart: true }] : [];
      return [{ piece, sign: 1, isPart: false, day: piece.date ?? "", open: piece.open }];
    })
    .filter(({ day }) => day <= until && day >= addDays(until, -LATE))
    .toSorted(
      (one, other) => Number(other.isPart) - Number(one.isPart) || other.day.localeCompare(one.day),
    );
  // No cheque tells the day on which it was written.
  const ofDay = isByCard ? all.filter(({ day }) => day === until) : [];
  const cents = toCents(moved);
  const own = summingUpTo(ofDay, cents, 1) ? ofDay : all;
  const found = summingUpTo(own, cents, 1) ?? [];
  if (!found.some(({ isPart }) => isPart)) return [];
  /** Two pupils owe the same part. */
  const isOneOfSeveral = found.some((one) => {
    const others = own.filter((other) => other !== one);
    return (summingUpTo(others, cents, 1)?.length ?? Infinity) <= found.length;
  });
  /** Not on its day: others owed as much when the books began, or pay a first part now. */
  const isOfOther =
    own === all &&
    (mayBeOwedBefore(likely) ||
      (isByCard && payable.some((one) => one.date === until && isBilled(one) && one.open > moved)));
  const [first] = found;
  return [
    {
      label: first && found.length === 1 ? pieceName(first.piece) : `${found.length} pièces`,
      description: joined(
        ...found.map(({ piece, day, open, isPart }) =>
          joined(
            found.length > 1 && `${piece.party} ${inEuros(open)}`,
            isPart && `Part du ${inFewWords(day)}`,
          ),
        ),
        "Somme exacte",
      ),
      lines: found.map(({ piece, open }) => ({ kind: "PIECE", choice: piece.id, amount: open })),
      state: stateBy(false, isOneOfSeveral || isOfOther),
    },
  ];
}

const sumTold = String.raw`(?<sum>\d[\d\s.]*(?:,\d\d)?)\s?€`;
const dayTold = String.raw`\d\d?\/\d\d(?:\/(?:\d{4}|\d\d))?`;
const between = "[^\\d€]{1,12}";
/** "400 € le 08/02", "3 x 400 € : 08/02, 08/03 et 08/04", or "08/02 : 400 €". */
const partsTold = [
  `${sumTold}(?<days>(?:${between}${dayTold})+)`,
  `(?<days>${dayTold})${between}${sumTold}`,
].map((part) => new RegExp(part, "g"));

/** Those that aren't paid yet, where an invoice tells its parts. */
function partsLeft({ says, date, open, paid }: LikelyPiece) {
  const invoiced = date ?? "";
  const year = Number(invoiced.slice(0, 4));
  /** Without its year it is the next such day. */
  const readPart = (told: string) => {
    const [day, month, own] = told.split("/");
    return [own ?? year, year + 1]
      .flatMap((one) => readDay(`${day}/${month}/${one}`) ?? [])
      .find((one) => one >= invoiced);
  };
  const toldBy = (pattern: RegExp) =>
    [...(says ?? "").matchAll(pattern)].flatMap(({ groups: { sum = "", days = "" } = {} }) =>
      [...days.matchAll(new RegExp(dayTold, "g"))].flatMap(([told]) => {
        const day = readPart(told);
        return day ? [{ day, open: toEuros(toCents(sum.replace(/[\s.]/g, ""))) }] : [];
      }),
    );
  const sumOf = (parts: ReturnType<typeof toldBy>) => total(parts.map((part) => part.open));
  const parts = partsTold
    .map(toldBy)
    .find((told) => told.length > 0 && sumOf(told) === total([open, paid]));
  return parts?.filter(
    (part, place) => sumOf(parts.slice(0, place + 1)) > toCents(paid) && part.open <= open,
  );
}
