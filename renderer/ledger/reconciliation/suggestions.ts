import { addDays } from "../../../platform/accounting/records/days";
import { toCents } from "../../../platform/accounting/records/money";
import { isOfTill, isRepeated, namedIn } from "../../../platform/accounting/records/settling";
import { formatDate } from "../../forms/document-values";
import { groupBy, joined } from "../../foundation/values";
import { plainText } from "../../kit/plain-text";
import { formatAmount } from "../../tables/amount";
import { amountCents, amountToReconciliationInput } from "../records/amounts";
import { categoriesTold } from "./category-words";
import {
  distance,
  fitsSide,
  type Known,
  type Movement,
  pieceChoice,
  pieceName,
  type TransferChoice,
  transferChoices,
} from "./counterparts";
import type { PayablePiece } from "./reconciliation-sql";
import type { SettlementLine } from "./settlement-lines";
import { saysTakenBack, saysTakings } from "./unexplained";

/** Lines that likely say where money went, with the reasons for it. */
export interface Suggestion {
  readonly label: string;
  readonly description: string;
  readonly lines: readonly SettlementLine[];
  /** So likely that it is filled in at once, unless others are too. */
  readonly isSure?: boolean;
  /** Its piece is paid already, or only its amount fits: another one may be missing. */
  readonly isDoubtful?: boolean;
}

export const toldWords = { number: "Numéro reconnu", name: "Nom reconnu" } as const;

const pieceLine = (piece: PayablePiece, movement: Movement): SettlementLine => ({
  kind: "PIECE",
  choice: piece.id,
  amount: amountToReconciliationInput(pieceChoice(piece, movement).amount),
});

/** Some of these pieces that come to exactly so many cents, less their credit notes. */
function summingUpTo(
  pieces: readonly PayablePiece[],
  cents: number,
  sign: number,
): readonly PayablePiece[] | undefined {
  const [first, ...others] = pieces;
  if (cents === 0) return [];
  if (!first) return undefined;
  const rest = summingUpTo(others, cents - first.sign * sign * amountCents(first.open), sign);
  return rest ? [first, ...rest] : summingUpTo(others, cents, sign);
}

/** In days. */
const USUAL_TRANSFER = 3;
/** What card services keep of a sale, at most. */
const HIGHEST_FEE = 0.05;
/** Of more pieces too many sums are possible to mean anything. */
const MOST_TOGETHER = 12;

const saysCheques = (text: string) => /\b(cheques?|chqs?)\b/.test(plainText(text));

/** "REMISE CB 24/11" */
const saysDay = (text: string, date: string | null) =>
  date !== null && new RegExp(`\\b${date.slice(8)}[/.-]?${date.slice(5, 7)}`).test(text);

const isPayslip = ({ nature }: PayablePiece) => nature === "BULLETIN_PAIE";

/** Whoever pays by card is not named by the transfer that the service makes of it, less its fee. */
function payoutsOf(
  sales: readonly PayablePiece[],
  open: readonly PayablePiece[],
  named: ReadonlySet<PayablePiece>,
  movement: Movement,
): readonly Suggestion[] {
  const against = open.filter(({ sign }) => sign < 0);
  const found = sales.flatMap((sale): readonly Suggestion[] => {
    const refunds = against.filter(
      ({ party, date }) =>
        party !== null && party === sale.party && (date ?? "") <= (movement.operation_date ?? ""),
    );
    const [likely] = [refunds, []].flatMap((taken) => {
      const back = taken.reduce((sum, one) => sum + amountCents(one.open), 0);
      const cents = amountCents(sale.open) - back - amountCents(movement.amount);
      const fee = cents / 100;
      // Billed, it counts there already, and the bill is paid by it.
      const bill = against.find(
        (one) =>
          one.open === fee &&
          !taken.includes(one) &&
          (named.has(one) || one.category === "services_bancaires"),
      );
      // A platform that brings the customers keeps more, and bills it.
      const isBilled = bill !== undefined && named.has(bill);
      const isUsual = cents > 0 && (isBilled || cents <= amountCents(sale.open) * HIGHEST_FEE);
      return isUsual ? [{ taken, back: back / 100, fee, bill }] : [];
    });
    if (!likely) return [];
    const { taken, back, fee, bill } = likely;
    return [
      {
        label: pieceName(sale),
        description: joined(
          sale.date && formatDate(sale.date),
          formatAmount(sale.open),
          `Moins ${back > 0 ? `${formatAmount(back)} d’avoirs et ` : ""}${formatAmount(fee)} de frais${bill ? " facturés" : "\u00a0?"}`,
        ),
        lines: [
          ...[sale, ...taken, ...(bill ? [bill] : [])].map((one) => ({
            ...pieceLine(one, movement),
            amount: amountToReconciliationInput(one.open),
          })),
          ...(bill ? [] : [{ kind: "FEE", choice: "", amount: amountToReconciliationInput(-fee) }]),
        ],
        isSure: bill !== undefined,
        isDoubtful: bill === undefined && !saysTakings(movement.label),
      },
    ];
  });
  return found.toSorted((one, other) => Number(other.isSure) - Number(one.isSure));
}

/** What a movement was most likely for. */
export function suggestionsFor(known: Known, movement: Movement): readonly Suggestion[] {
  const { pieces = [], movements = [], categories = [], usual = [] } = known;
  const moved = Math.abs(movement.amount);
  const toldOf = namedIn(movement.label, known.company);
  const told = groupBy(pieces, ({ party, number }) => toldOf({ thirdParty: party, number }));
  // Whoever tells a number means no other piece of the same party.
  const numbered = new Set(told.get("number"));
  const named = numbered.size > 0 ? numbered : new Set(told.get("name"));
  const isAlong = ({ sign }: PayablePiece) => sign * movement.amount > 0;
  const isExact = ({ open }: PayablePiece) => open === moved;
  const daysTo = ({ date }: PayablePiece) => distance(date, movement.operation_date);
  // Some bill their subscription a day or two after they took its price.
  const isWritten = ({ date }: PayablePiece) =>
    (date ?? "") <= addDays(movement.operation_date ?? "9999-01-01", 3);
  const open = pieces
    .filter(({ open }) => open > 0)
    .toSorted(
      (one, other) =>
        Number(isWritten(other)) - Number(isWritten(one)) || daysTo(one) - daysTo(other),
    );
  const payable = open.filter(isAlong);
  const isExpected = payable.some((piece) => isExact(piece) && named.has(piece));
  /** "PRLV URSSAF" 412,00 once more, of a schedule of 1 648,00: its piece got as much before. */
  const isInstalment = (piece: PayablePiece) =>
    !isExpected &&
    named.has(piece) &&
    piece.open > moved &&
    isRepeated(toCents(moved), toCents(piece.paid));
  const instalments = payable.filter(isInstalment);
  /** Told without its paper, which is there, a cost would stand in the books twice. */
  const hasPaper = (category: string) =>
    instalments.length > 0 ||
    payable.some((piece) => isExact(piece) && piece.category === category);
  const stateOf = ({ open, is_given_up }: PayablePiece) => {
    if (open > 0) return formatAmount(open);
    return is_given_up ? "Soldée par une écriture" : "Déjà réglée";
  };
  const isPaidAgain = (piece: PayablePiece) =>
    piece.open === 0 && isAlong(piece) && !piece.is_given_up;
  /** "383,04" paid as 383,00. */
  const roundingOf = (piece: PayablePiece) => {
    const cents = amountCents(moved) - amountCents(piece.open);
    const isRounded = cents !== 0 && Math.abs(cents) < 100;
    return isRounded && isAlong(piece) && named.has(piece) && !piece.is_foreign ? cents / 100 : 0;
  };
  const linesOf = (piece: PayablePiece) => {
    const rounding = roundingOf(piece);
    if (rounding === 0) return [pieceLine(piece, movement)];
    return [
      { kind: "PIECE", choice: piece.id, amount: amountToReconciliationInput(piece.open) },
      { kind: "ROUNDING", choice: "", amount: amountToReconciliationInput(rounding) },
    ];
  };
  /** Who sold something before may have bought something now. */
  const isOtherSum = (piece: PayablePiece) =>
    piece.open === 0 && !isAlong(piece) && piece.paid !== moved;
  const suggestPiece = (piece: PayablePiece): Suggestion => ({
    label: pieceName(piece),
    description: joined(
      piece.date && formatDate(piece.date),
      stateOf(piece),
      isPaidAgain(piece) && "Payée deux fois ?",
      piece.open === 0 && !isAlong(piece) && "Remboursement ?",
      piece.is_overpaid && "Trop réglée",
      isExact(piece) && "Montant exact",
      roundingOf(piece) !== 0 && "À l’arrondi près",
      named.has(piece) && toldWords[numbered.has(piece) ? "number" : "name"],
    ),
    lines: linesOf(piece),
    isSure: isExact(piece) && named.has(piece),
    // Takings name nobody.
    isDoubtful:
      isPaidAgain(piece) ||
      isOtherSum(piece) ||
      (!named.has(piece) && !saysTakings(movement.label)),
  });
  /** A bill of each month: what is paid once more has one of its own. */
  const isSeries = ({ party }: PayablePiece) =>
    pieces.filter((one) => one.party === party && one.open === 0 && isAlong(one)).length > 1;
  const ofOneParty = groupBy(
    open.filter((piece) => named.has(piece)),
    ({ party }) => party ?? "",
  );
  // The bank tells a deposit of cheques in one sum, and nobody who wrote them: one invoice of 500 is likelier
  // than 200 and 300 of others.
  const cheques =
    movement.amount > 0 && saysCheques(movement.label) && !payable.some(isExact)
      ? [["", payable] as const]
      : [];
  // The wages of a month often leave in one transfer, which names nobody.
  const wages = [["Salaires", payable.filter(isPayslip)] as const];
  const together = [...ofOneParty, ...cheques, ...wages].flatMap(([party, own]): Suggestion[] => {
    const likely = own.slice(0, MOST_TOGETHER);
    const found = summingUpTo(likely, amountCents(moved), Math.sign(movement.amount)) ?? [];
    if (found.length < 2) return [];
    return [
      {
        label: joined(party, `${found.length} pièces`),
        description: joined(
          ...found.map((piece) => formatAmount(isAlong(piece) ? piece.open : -piece.open)),
          "Somme exacte",
        ),
        // All of each: what a credit note takes off an invoice is more than what moved.
        lines: found.map((piece) => ({
          ...pieceLine(piece, movement),
          amount: amountToReconciliationInput(piece.open),
        })),
        isSure: party !== "",
      },
    ];
  });
  const isBefore = ({ date }: PayablePiece) => (date ?? "") <= (movement.operation_date ?? "");
  const rank = (piece: PayablePiece) =>
    (piece.open < moved && !piece.is_foreign ? 2 : 0) + (isBefore(piece) ? 0 : 1);
  // What was paid by card is a part of a day's till, and the bank keeps its fee.
  const isOfMonth = ({ date }: PayablePiece) =>
    date?.slice(0, 7) === movement.operation_date?.slice(0, 7);
  // A closing of the whole month bears its last day.
  const tills = payable.filter(
    (piece) =>
      saysTakings(movement.label) &&
      isOfTill(piece.party) &&
      (isBefore(piece) || isOfMonth(piece)) &&
      piece.open > moved,
  );
  const ofDay = tills.filter(({ date }) => saysDay(movement.label, date));
  const sales = (ofDay.length > 0 ? ofDay : payable).filter(
    (piece) => !named.has(piece) && !piece.is_foreign && isBefore(piece),
  );
  const lessFee = movement.amount > 0 ? payoutsOf(sales, open, named, movement) : [];
  const isTold = ({ id }: PayablePiece) =>
    [...together, ...lessFee].some(({ lines }) => lines.some(({ choice }) => choice === id));
  const till = [...ofDay, ...tills].slice(0, 1).filter((piece) => !isTold(piece));
  const transfers = transferChoices(movements, movement, { days: USUAL_TRANSFER });
  const slowTransfers = transfers.length > 0 ? [] : transferChoices(movements, movement);
  const line = (kind: string, choice: string) => [
    { kind, choice, amount: amountToReconciliationInput(moved) },
  ];
  const suggestTransfer = ({
    value,
    label,
    detail = "",
    isUndone,
  }: TransferChoice): Suggestion => ({
    label: joined(isUndone ? "Annulation" : "Virement entre comptes", label),
    description: detail,
    lines: line("TXN_TO_TXN", value),
  });
  const settled = pieces
    .filter((piece) => piece.open === 0 && named.has(piece))
    .filter((piece) => !isAlong(piece) || !isSeries(piece))
    // While an invoice of 100 is open, 100 are hardly for one of 250 that is paid already.
    .filter(({ paid }) => !isExpected || paid === moved);
  /** "VIR LOLA VEY" 240, whose invoice of 240 counts as paid in cash: hardly for what another one owes. */
  const isOnceMore = (piece: PayablePiece) =>
    isPaidAgain(piece) && piece.paid === moved && !payable.some((one) => named.has(one));
  return [
    ...payable.filter((piece) => isExact(piece) && named.has(piece)).map(suggestPiece),
    ...instalments.map((piece) => ({ ...suggestPiece(piece), isSure: true })),
    ...together,
    ...transfers.map((one) => ({ ...suggestTransfer(one), isSure: transfers.length === 1 })),
    ...usual.flatMap(({ category, date, is_undone }) => {
      if (hasPaper(category)) return [];
      const known = categories.find((one) => one.category === category);
      const label = known && fitsSide(known, movement) ? known.label : undefined;
      const description = `${is_undone ? "Annule" : "Comme"} le mouvement du ${formatDate(date)}`;
      return label ? [{ label, description, lines: line("DIRECT", category), isSure: true }] : [];
    }),
    ...categoriesTold(known, movement)
      .filter(({ category }) => category !== usual[0]?.category)
      .filter(({ category }) => !hasPaper(category))
      .map(({ category, label, meaning }) => ({
        label,
        description: joined("Sans pièce", meaning, "Nom reconnu"),
        lines: line("DIRECT", category),
      })),
    ...settled.filter(isOnceMore).map(suggestPiece),
    ...payable
      .filter((piece) => isExact(piece) !== named.has(piece) && !isTold(piece))
      .filter((piece) => !isInstalment(piece))
      // 100 are rather a part of 250 than too much for 80, and rather for a piece that was written by then.
      .toSorted((a, b) => rank(a) - rank(b))
      .map(suggestPiece),
    ...till.map(suggestPiece),
    ...slowTransfers.map(suggestTransfer),
    ...lessFee,
    ...settled.filter((piece) => !isOnceMore(piece)).map(suggestPiece),
    ...pieces
      .filter((piece) => saysTakenBack(movement.label) && !named.has(piece) && !isAlong(piece))
      .filter(({ open, paid }) => open === 0 && paid === moved)
      .map(suggestPiece),
  ].slice(0, 3);
}
