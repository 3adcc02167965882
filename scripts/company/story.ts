/*
 * Simulates the company's months in order, each with its pieces, its bank movements and a closing
 * statement. One Teller runs through all of them, because the balance and the payments still to
 * come pass from one month to the next. Within a month, pieces are added until one place is left,
 * payments due by its end are taken, and the statement is made from these. withVat works
 * afterwards on a finished month and replaces its statement.
 */
import {
  addDays,
  addMonths,
  type Day,
  endOfMonth,
  startOfMonth,
} from "../../platform/accounting/records/days";
import { type Chance, chanceFrom } from "./chance";
import type { CompanyProfile } from "./companies";
import { bankName, type Piece, PieceWriter, toCent } from "./pieces";
import { beginnings, riddles } from "./special-pieces";
import { monthly, occasional, type Trade } from "./trades";

export interface Movement {
  readonly day: Day;
  readonly label: string;
  /** Euros; payments of the company are below zero. */
  readonly amount: number;
  /** The piece that it pays, or the category that explains it; unexplained without both. */
  readonly pays?: Piece;
  readonly category?: string;
}

export interface Month {
  readonly first: Day;
  /** The statement is the last one. */
  readonly pieces: readonly Piece[];
  readonly movements: readonly Movement[];
  /** What was on the account before. */
  readonly opening: number;
}

interface StoryOptions {
  readonly company: CompanyProfile;
  /**
   * The total aimed at. It can be exceeded, since a month has at least two pieces.
   */
  readonly pieces: number;
  readonly seed: number;
  /** Nothing is dated later. */
  readonly today: Day;
}

/** A month of a small company brings about so many pieces. */
const piecesOfMonth = 12;

/** What happens to the company, month by month: the year before this one at the earliest. */
export function tellStory({ company, pieces, seed, today }: StoryOptions): Month[] {
  const thisMonth = Number(today.slice(5, 7));
  // The cap reaches back to January of last year: in March it is 15 months. 300 pieces would ask
  // for 25 months, so they become 15 months of 20.
  const count = Math.min(Math.max(Math.round(pieces / piecesOfMonth), 1), 12 + thisMonth);
  const teller = new Teller(company, chanceFrom(seed), today);
  return Array.from({ length: count }, (_, index) => {
    const first = addMonths(startOfMonth(today), index + 1 - count);
    // Differences of rounded-down running totals lose nothing: 50 pieces over 4 months give 12,
    // 13, 12 and 13.
    const share = Math.floor((pieces * (index + 1)) / count) - Math.floor((pieces * index) / count);
    // Two is the least, one piece and the statement. Months must be told from the oldest on, as
    // the teller keeps its state.
    return teller.month(first, Math.max(share, 2), index === 0);
  });
}

class Teller {
  private readonly writer: PieceWriter;
  /** Payments that are still to come. */
  private coming: Movement[] = [];
  private balance = 0;

  constructor(
    private readonly company: CompanyProfile,
    private readonly chance: Chance,
    private readonly today: Day,
  ) {
    this.writer = new PieceWriter(company);
  }

  month(first: Day, count: number, opens: boolean): Month {
    const pieces: Piece[] = [];
    /** False when the month is full, or the day still to come. */
    const add = (piece: Piece) => {
      // One place stays free for the statement. Days compare as text, which works because they are
      // written year first.
      const fits = pieces.length < count - 1 && piece.day <= this.today;
      if (fits) pieces.push(piece);
      return fits;
    };
    const isNow = first === startOfMonth(this.today);
    if (opens) {
      const label = `VIR APPORT ${bankName(this.company.manager)}`;
      this.coming.push({ day: first, label, amount: 25_000, category: "apport_associe" });
      for (const piece of beginnings(this.writer, first)) add(piece);
    }
    // The six trades fall on the 2nd, 6th, 10th, 14th, 18th and 22nd. Those that no longer fit
    // still use up a number of the writer.
    for (const [index, trade] of monthly.entries()) {
      this.deal(trade, addDays(first, 1 + index * 4), add);
    }
    for (const [index, employee] of this.company.employees.entries()) {
      this.employ(employee, index, first, add);
    }
    if (first.slice(5, 7) === "11") this.owePropertyTax(first, add);
    if (isNow) for (const piece of riddles(this.writer, this.today)) add(piece);
    // Offsets up to 27 exist in every month, even February. A day after today falls back to the
    // first, which always fits, so each round adds a piece and the loop ends.
    while (pieces.length < count - 1) {
      const day = addDays(first, this.chance.between(0, 27));
      // The month that is under way has fewer days to choose from.
      this.deal(this.chance.oneOf(occasional), day <= this.today ? day : first, add);
    }
    this.coming.push(due(addDays(first, 4), "FRAIS TENUE DE COMPTE", 12.5, "services_bancaires"));
    // Has neither piece nor category on purpose of the data: it is the movement that stays
    // unexplained.
    if (isNow) this.coming.push({ day: first, label: "CB 4471 PLACE DU MARCHE", amount: -63.4 });
    const last = isNow ? this.today : endOfMonth(first);
    const movements = this.takeMovements(last);
    // The opening must be read before the next line moves the balance on.
    const month = { first, movements, opening: this.balance };
    this.balance = sumOf(movements, this.balance);
    return { ...month, pieces: [...pieces, statementOf(this.company, month, last)] };
  }

  /** An invoice or a receipt, with its payment. */
  private deal(trade: Trade, day: Day, add: (piece: Piece) => boolean): void {
    const { chance, writer } = this;
    const net = chance.between(trade.from * 100, trade.to * 100) / 100;
    // The rate is a percentage in text: 5400 at "20.00" gives 6480. Without a rate gross equals
    // net.
    const gross = toCent(net * (1 + Number(trade.vat ?? 0) / 100));
    const write = trade.nature === "FRAIS" ? "receipt" : "invoice";
    const piece = writer[write](trade, day, { net, gross });
    // A piece that was not added must have no payment, or the bank would refer to a piece that
    // nobody has. An unpaid one is kept, without a movement.
    if (!add(piece) || chance.happens(trade.unpaid ?? 0)) return;
    // Banks have rates of their own.
    const euros = trade.currency
      ? toCent(gross * trade.currency.rate * (1 + chance.between(-8, 8) / 1000))
      : gross;
    // Receipts have no numero_facture, and the filter drops the gap: CB CAFE DES ARTS.
    const label = [trade.by, bankName(trade.party), piece.data.numero_facture].filter(Boolean);
    this.coming.push({
      day: addDays(day, chance.between(...trade.paidAfter)),
      label: label.join(" "),
      amount: trade.nature === "FACTURE_CLIENT" ? euros : -euros,
      pays: piece,
    });
  }

  private employ(employee: string, rank: number, first: Day, add: (piece: Piece) => boolean): void {
    // The first employee has 2100 gross, 462 own share and 45 tax, which leaves 1593. The month
    // after, 1323 goes out on the 15th for both shares and 45 on the 18th.
    const gross = 2100 + rank * 350;
    const [own, employer, tax] = [toCent(gross * 0.22), toCent(gross * 0.41), 45 + rank * 20];
    const net = toCent(gross - own - tax);
    const pays = this.writer.payslip(employee, first, { gross, own, employer, tax, net });
    if (!add(pays)) return;
    const next = addMonths(first, 1);
    this.coming.push(
      { day: pays.day, label: `VIR SALAIRE ${bankName(employee)}`, amount: -net, pays },
      due(addDays(next, 14), "PRLV URSSAF PAYS DE LOIRE", own + employer, "urssaf"),
      due(addDays(next, 17), "PRLV DGFIP PAS", tax, "prelevement_obligatoire"),
    );
  }

  private owePropertyTax(first: Day, add: (piece: Piece) => boolean): void {
    // A notice of 4 November is paid on 15 December, so its payment waits in coming for the next
    // month.
    const until = addDays(addMonths(first, 1), 14);
    const pays = this.writer.propertyTax(addDays(first, 3), until, 587);
    if (add(pays)) this.coming.push({ day: until, label: "PRLV DGFIP CFE", amount: -587, pays });
  }

  /**
   * Removes what it returns, so no payment is booked twice. What falls after the given day stays
   * for a later month, or is never shown if no month follows.
   */
  private takeMovements(until: Day): Movement[] {
    const isDue = ({ day }: Movement) => day <= until;
    const taken = this.coming.filter(isDue).sort(byDay);
    this.coming = this.coming.filter((movement) => !isDue(movement));
    return taken;
  }
}

export function statementOf(
  { bank: banque, iban }: CompanyProfile,
  month: Pick<Month, "first" | "movements" | "opening">,
  last: Day,
): Piece {
  const { first, movements, opening } = month;
  // Splits a signed amount into sens and a positive montant; the csv joins them again. Zero counts
  // as CREDIT.
  const line = (type: string, day: Day, libelle: string, amount: number) => ({
    type,
    date_operation: day,
    libelle,
    sens: amount < 0 ? "DEBIT" : "CREDIT",
    montant: Math.abs(amount),
  });
  return {
    name: `Relevé ${first.slice(0, 7)}`,
    nature: "RELEVE_BANCAIRE",
    day: last,
    paper: "csv",
    data: {
      banque,
      iban,
      operations: [
        line("SOLDE", first, "Solde initial", opening),
        ...movements.map(({ day, label, amount }) => line("MOUVEMENT", day, label, amount)),
        line("SOLDE", last, "Solde final", sumOf(movements, opening)),
      ],
    },
  };
}

const sumOf = (movements: readonly Movement[], opening: number) =>
  toCent(opening + movements.reduce((sum, { amount }) => sum + amount, 0));

/** The month with the VAT that the return of the month before asked for; `before` was paid earlier. */
export function withVat(company: CompanyProfile, month: Month, vat: number, before: number): Month {
  const last = month.pieces.at(-1)?.day ?? month.first;
  const payment = due(addDays(month.first, 20), "PRLV DGFIP TVA", vat, "tva_paiement");
  // Nothing is paid for a zero or negative return, nor when the 21st lies after the statement's
  // day.
  const isPaid = vat > 0 && payment.day <= last;
  const movements = [...month.movements, ...(isPaid ? [payment] : [])].sort(byDay);
  const paid = { ...month, movements, opening: toCent(month.opening - before) };
  // Relies on the statement being the last piece: it is cut off and made anew, so that its lines
  // and balances include the VAT.
  return { ...paid, pieces: [...month.pieces.slice(0, -1), statementOf(company, paid, last)] };
}

const byDay = (one: Movement, other: Movement) => (one.day < other.day ? -1 : 1);

const due = (day: Day, label: string, amount: number, category: string): Movement => ({
  day,
  label,
  amount: -toCent(amount),
  category,
});
